import { hostErrorMessage } from '../../core/base/error-message.ts';
import { Refusal } from '../../core/base/refusal.ts';

export const reportNotSaved = '报告保存未完成，生成结果和原任务仍保留';

/**
 * What the host answers about a product's folder. It rejects with the system's own English, whose "permission denied" would
 * read as if the account had no right: then the reason given here stands in.
 */
export async function folderReply<Reply>(
  reply: Promise<Reply> | undefined,
  reason: string,
): Promise<Reply | undefined> {
  try {
    return await reply;
  } catch (error) {
    const message = hostErrorMessage(error);
    throw new Refusal(/^\p{Script=Han}/u.test(message) ? message : reason, { cause: error });
  }
}
