import { customerMessage } from '../core/api/error-texts/customer-message.ts';
import { Refusal } from '../core/base/refusal.ts';
import { ApiRequestError } from '../core/base/request-errors.ts';

export const closedServiceText = '数字人口播服务暂未开通，请联系管理员配置。';
export const closedChannelText = '数字人口播生成通道暂未开通，请联系管理员处理。';

const signInWords = /请先登录|登录已失效|登录状态已失效|未登录/;
const closedChannelWords =
  /provider not configured|not configured|处理通道暂未开通|processor[_-]?not[_-]?(?:configured|ready)/i;
const supplierWords =
  /upstream error|upstream[_-]?voice[_-]?id|api[_-]?base|upstream[_-]?key|\b(?:upstream|provider|channel|key)\b|上游/i;

/** The connection or the service failed for a moment. That says nothing about what is open to the seller. */
function isPassing(error: unknown): error is ApiRequestError {
  return error instanceof ApiRequestError && ([0, 408, 429].includes(error.status) || error.status >= 500);
}

/** A failure as the seller reads it. What it tells about the service's suppliers is replaced by the fallback. */
export function presenterErrorText(error: unknown, fallback?: string): string {
  const message = error instanceof Error ? error.message : String(error ?? '');
  if (isPassing(error) && !closedChannelWords.test(message)) return message;
  const customerText = customerMessage(error);
  const both = `${message} ${customerText}`;
  if (/unauthorized/i.test(both) || signInWords.test(message)) {
    return customerText || '登录状态已失效，请重新登录后重试';
  }
  if (error instanceof Refusal) return message;
  if (closedChannelWords.test(both)) return fallback ?? closedChannelText;
  const otherwise = fallback ?? '生成失败，请稍后重试。';
  return supplierWords.test(both) ? otherwise : customerText || otherwise;
}

/** Without its options the page offers nothing, so only a passing failure or an ended sign-in is named. */
export function optionsErrorText(error: unknown): string {
  const text = presenterErrorText(error, closedServiceText);
  return isPassing(error) || text.includes('登录') ? text : closedServiceText;
}

/** Whether a notice says that something isn't open. It is out of date once the service offers it. */
export const reportsClosedChannel = (text: string): boolean =>
  /生成通道暂未开通|视频生成服务暂未开通|processor[_-]?not[_-]?configured|provider not configured|upstream error/i.test(
    text,
  );
