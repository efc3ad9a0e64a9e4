import { messageForSeller } from '../../api/error-texts/message-for-seller.ts';
import { isRecord } from '../../base/read-first.ts';
import { generationV2ErrorCode } from '../../contracts/generation-v2/error-code.ts';

/** What the seller reads while the fate of a paid request is open. Each text promises that nothing is generated twice. */

export function errorStatusOf(error: unknown): number {
  return isRecord(error) && typeof error.status === 'number' ? error.status : 0;
}

export function errorMessageOf(error: unknown, fallback = '原任务暂不能继续，系统会继续查询'): string {
  return messageForSeller(error, fallback);
}

export function submitFailureMessage(error: unknown): string {
  const code = generationV2ErrorCode(error);
  if (code === 'QUOTE_CHANGED') return '服务端价格已更新，本次已停止；请再次点击生成继续原请求';
  if (code === 'TASK_PROTOCOL_UNVERIFIED') return '任务回执暂不可用，系统将继续查询；不会重复生成';

  const { payload, name } = isRecord(error) ? error : {};
  const reason = isRecord(payload) ? payload.code : undefined;
  const status = errorStatusOf(error);
  if (reason === 'request_timeout' || name === 'TimeoutError') return '提交响应超时，正在查询原请求；不会重复生成';
  if (reason === 'invalid_json') {
    return `服务端回执格式异常${status === 0 ? '' : `（${status}）`}，正在查询原请求；不会重复生成`;
  }
  if (status >= 500) return `生成服务暂时异常（${status}），正在查询原请求；不会重复生成`;
  if (status >= 400) return `服务端拒绝请求（${status}），系统将查询原请求；不会重复生成`;
  return '提交连接中断，正在查询原请求；不会重复生成';
}

/** The detail that says why the service has refused a request. A look-up has the last word on it. */
export const refusalReason = '未受理原因';

/** '' unless the service has answered that it won't take the request. */
export function reasonOfRefusal(error: unknown): string {
  const status = errorStatusOf(error);
  const isRefusal = status >= 400 && status < 500 && status !== 408;
  return isRefusal ? messageForSeller(error, '生成请求未受理') : '';
}

export function queryFailureMessage(error: unknown): string {
  const status = errorStatusOf(error);
  return status >= 400 ? `原任务查询暂时失败（${status}），稍后自动恢复` : '原任务查询连接中断，稍后自动恢复';
}
