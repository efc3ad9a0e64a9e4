/*
 * Turns whatever an upload threw into one short line for the page. A `Refusal` already carries its
 * text; other errors are matched against known failures first and go through `customerMessage`
 * only when none fits.
 */
import { customerMessage } from '../../api/error-texts/customer-message.ts';
import { Refusal } from '../../base/refusal.ts';

const networkText = '素材上传网络异常，已尝试备用上传通道';

/**
 * The first pattern that matches wins, so a text that names both a signature and the network is
 * shown as a signature failure.
 */
const knownFailures: readonly (readonly [RegExp, string])[] = [
  [/HTTP ?403|SignatureDoesNotMatch|AccessDenied|签名|signature/i, '素材上传签名校验失败，请重新提交'],
  [/HTTP ?413|Payload Too Large|Entity Too Large|文件过大|too large/i, '素材文件过大，请压缩后重新上传'],
  [/Failed to fetch|network|fetch failed|服务器连接失败|网络连接失败/i, networkText],
];

const withoutErrorName = (text: string) => text.replace(/^\s*Error:\s*/i, '');

/** The line that a page shows when an upload failed. */
export function uploadErrorDetail(error: unknown): string {
  // This comes before the patterns because a refusal may quote a file name, and a name such as
  // 签名.webp would match one of them.
  if (error instanceof Refusal) return error.message;
  const text = withoutErrorName(error instanceof Error ? error.message : String(error ?? ''));
  const known = knownFailures.find(([pattern]) => pattern.test(text));
  if (known) return known[1];
  const message = customerMessage(error).trim();
  if (!message || /network_?error|fetch/i.test(message)) return networkText;
  return collapseRetryPhrases(withoutErrorName(message)).slice(0, 120);
}

/** Messages that were put together ask for another try several times over. */
export function collapseRetryPhrases(text: string): string {
  return text.replace(/(?:请稍后重试[，,。\s]*){2,}/g, '请稍后重试');
}
