/*
 * Picks the sentence by the first evidence that holds: a known sentence among the payload's texts,
 * then a failure code, then the HTTP status.
 */
import { collectErrorTexts, errorCodeFromPayload, httpStatusFromError } from './search-payload.ts';

const noPermission = '当前账号没有视频生成功能权限';
const channelDown = '视频生成通道暂时不可用，积分已返还，请稍后重试';
const notConfigured = '视频生成通道尚未配置';

/** The customer's sentence for the failures that all video pages know; '' for any other. */
export function classifyVideoFailureMessage(error: unknown): string {
  const texts = collectErrorTexts(error).map((text) => text.trim());
  const known = [noPermission, channelDown, notConfigured].find((text) => texts.includes(text));
  if (known) return known;
  const code = errorCodeFromPayload(error);
  if (code === 'account_permission_denied') return noPermission;
  if (code === 'processor_not_configured') return notConfigured;
  const status = httpStatusFromError(error);
  // The codes left here, upstream_permission_denied and upstream_failed, count as a channel that
  // is down whatever the status; a 500 without a code gives ''.
  return code !== '' || status === 502 || status === 503 ? channelDown : '';
}
