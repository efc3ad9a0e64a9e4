/*
 * Turns a failed request into the text the seller reads, and tells from the status whether the
 * service has given a final answer about a task. For the text, the status and message of the error
 * go through an ordered list of rules, and where none holds the message itself is shown. Both
 * questions read the status through the same helper, and no state is kept between calls.
 */
import { customerMessage, friendlyErrorText } from '../../core/api/error-texts/customer-message.ts';
import { errorHttpStatus, errorPayloadOrSelf } from '../../core/api/error-texts/search-payload.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { replyErrorText } from './service-replies.ts';

type Kind = EcommerceSetPendingTask['kind'];

/**
 * A listed status or a match in the text is enough; the two need not agree.
 */
interface Rule {
  statuses?: readonly number[];
  words?: RegExp;
  /** Only for requests of this kind. */
  kind?: Kind;
  text: string;
}

/**
 * Browsers word a lost connection differently, and Node adds codes such as ECONNRESET.
 */
const lostConnection =
  /failed to fetch|networkerror|network error|load failed|econnreset|econnrefused|socket hang up|网络中断|网络异常/i;

/** The first that holds. */
const rules: readonly Rule[] = [
  {
    statuses: [402],
    words: /insufficient|quota|余额不足|积分不足|额度不足/i,
    text: '积分不足，请充值或续费后重试。',
  },
  {
    statuses: [401, 403],
    words: /permission_denied|forbidden|权限不足|无权限|未开通/i,
    text: '权限不足，当前账号暂不能使用该功能。',
  },
  {
    statuses: [408, 504],
    words: /timeout|timed out|超时/i,
    text: '服务响应超时，任务可能仍在后台处理中，请到任务记录查看。',
  },
  { statuses: [0], words: lostConnection, text: '网络故障，任务可能仍在后台处理中，客户端不会重复提交。' },
  {
    kind: 'analysis',
    statuses: [502],
    words: /模型|analysis|分析异常|分析失败/i,
    text: '模型分析异常，可稍后重试分析，或填完逐图提示词直接生成。',
  },
  {
    statuses: [502, 503],
    words: /provider|channel|upstream|api_key|secret|token/i,
    text: '服务暂时不可用，请稍后重试。',
  },
];

/** What the seller reads of a failed analysis or set, given as an error or as a failed reply. */
export function setDesignerErrorText(error: unknown, kind: Kind): string {
  // Returned before the rules run, so words in a refusal can't trip one of them.
  if (error instanceof Refusal) return error.message;
  const status = errorHttpStatus(error);
  const text = baseText(error);
  // Order decides: a 504 whose text mentions quota gets the text about points. The 502 rule for
  // analysis must stay ahead of the general one, which would hide it.
  const rule = rules.find(
    (known) =>
      (!known.kind || known.kind === kind) &&
      ((status !== undefined && known.statuses?.includes(status)) || known.words?.test(text)),
  );
  if (rule) return rule.text;
  return friendlyErrorText(text.replace(/(?:请稍后重试[。.]?\s*){2,}/g, '请稍后重试。').trim());
}

function baseText(error: unknown): string {
  if (error instanceof Error) return friendlyErrorText(error.message);
  const payload = errorPayloadOrSelf(error);
  return friendlyErrorText(replyErrorText(payload, customerMessage(payload)));
}

/**
 * These 4xx answers concern login, rights, timing or rate, so the task may still exist.
 */
const openRefusals = [401, 403, 408, 425, 429];

/** Whether the service has said that it knows no such task. Everything else says something of the question alone. */
export function isLastWord(error: unknown): boolean {
  const status = errorHttpStatus(error) ?? 0;
  // 404 gives true; 429, 500 and a missing status, taken as 0, give false.
  return status >= 400 && status < 500 && !openRefusals.includes(status);
}
