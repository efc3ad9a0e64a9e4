import { reasonForSeller } from '../api/error-texts/cloud-failure.ts';
import { Refusal } from '../base/refusal.ts';
import { ApiRequestError, isLostReply } from '../base/request-errors.ts';

/** A text has no record that leads back to it. When its reply is lost, the seller reads that it may have cost points. */
export const paidText = <Reply>(reply: Promise<Reply>): Promise<Reply> =>
  reply.catch((cause: unknown) => {
    if (!isLostReply(cause) || isUnpaid(cause)) throw cause;
    const reason = (cause instanceof ApiRequestError && reasonForSeller(cause.payload)) || '连接中断';
    // The service itself may say whether it has.
    throw new Refusal(reason.includes('扣点') ? reason : `${reason}，本次可能已扣点`, { cause });
  });

/** The service doesn't write such texts yet, or there are too few points for one. */
const isUnpaid = (error: unknown): boolean =>
  error instanceof ApiRequestError && (error.status === 501 || tooFewPoints.test(JSON.stringify(error.payload)));

const tooFewPoints = /(?:余额|额度|点数|积分)不足|insufficient[\s_-]*(?:balance|points|quota)/i;
