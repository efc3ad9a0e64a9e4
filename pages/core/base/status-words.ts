/**
 * What a status means. It may be a number or English word of the service, a provider's state, an HTTP status or one of
 * the pages' own Chinese words. The tests overlap on purpose (生成完成但保存失败 is both done and failed): every caller asks
 * in the order that it needs. What none of them recognises is still running.
 */

const unavailableCodes = [
  'not_configured',
  'disabled',
  'unavailable',
  'processor_not_configured',
  'feature_not_configured',
  'model_not_configured',
  'provider_not_configured',
  'channel_not_configured',
  'processor-not-configured',
  'feature-not-configured',
  'model-not-configured',
  'provider-not-configured',
  'channel-not-configured',
];
const unavailableWords = ['未开通', '未配置', '暂未开放', '暂不可用', '不可用', '已禁用'];

export const taskUnavailableMessage = '该功能处理通道暂未开通，请联系客服处理';

const includesAny = (text: string, words: readonly string[]) => words.some((word) => text.includes(word));

export function isTaskUnavailable(text: string): boolean {
  const code = text.toLowerCase().replace(/\s+/g, '_');
  return includesAny(code, unavailableCodes) || includesAny(text, unavailableWords);
}

export function isTaskDone(text: string): boolean {
  if (text === '2') return true;
  // "incomplete" contains "complete", and 未完成 contains 完成.
  const rest = text.toLowerCase().replace(/incomplete|unsuccessful|未完成|未成功/g, ' ');
  return includesAny(rest, ['success', 'done', 'complete', '完成', '成功']);
}

const failedCodes = new Set(['-1', 'timeout', 'timed_out', 'expired', '3', '4']);
const failedWords = ['fail', 'error', 'cancel', 'unsuccessful', '失败', '取消', '超时', '未成功'];

export function isTaskFailed(text: string): boolean {
  const status = text.toLowerCase();
  const code = Number(status);
  return (
    failedCodes.has(status) ||
    (Number.isFinite(code) && code >= 400) ||
    includesAny(status, failedWords) ||
    isTaskUnavailable(text)
  );
}

/** Texts in a failed reply that tell of a failure although its status doesn't. */
export function isFailureMessage(text: string): boolean {
  const words = ['timeout', '错误', '异常', '繁忙', '未扣点', '无结果', '没有返回', '拒绝'];
  return text !== '' && (isTaskFailed(text) || includesAny(text.toLowerCase(), words));
}

/** The video model wants a first frame that the seller hasn't given. */
export function isMissingFirstFrameText(text: string): boolean {
  const lower = text.toLowerCase();
  const namesFrame = lower.includes('首帧') || /first[_ -]?frame/.test(lower);
  return namesFrame && includesAny(lower, ['必须', '需要', '缺少', '提供', '上传', 'required', 'missing']);
}

export function isDeviceReplacedText(text: string): boolean {
  if (includesAny(text, ['其他设备', '新设备登录', '本设备已下线', '设备被替换', '设备已替换'])) return true;
  const lower = text.toLowerCase();
  return lower.includes('device') && includesAny(lower, ['replac', 'kicked', 'other', 'offline']);
}

interface QuotedTask {
  generationRoute?: unknown;
  taskId?: unknown;
  generationSubmissionState?: unknown;
  status?: unknown;
}

/** The seller gave up a quoted request before anything was sent: no points were charged. */
export function isCancelledGenerationQuote(task: QuotedTask): boolean {
  return (
    task.generationRoute === 'v2' &&
    !task.taskId &&
    (task.generationSubmissionState === 'unconfirmed' || task.generationSubmissionState === 'quote_changed') &&
    (task.status === '已放弃报价' || task.status === '已取消报价')
  );
}
