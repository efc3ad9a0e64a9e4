import {
  isDeviceReplacedText,
  isMissingFirstFrameText,
  isTaskUnavailable,
  taskUnavailableMessage,
} from '../../base/status-words.ts';
import { internalTextPattern, isPlainChinese, safeUserMessage, technicalTextPattern } from './technical-text.ts';

export const generalFailure = '操作失败，请稍后重试';

type Rule = readonly [pattern: RegExp, customerText: string];

const firstMatch = (text: string, rules: readonly Rule[]) => rules.find(([pattern]) => pattern.test(text))?.[1];

const recoveryWording =
  /核对|待恢复|恢复原(?:任务|请求)|手动.{0,100}(?:查询|恢复)|请.{0,100}(?:恢复|继续查询|查询原任务)/s;

const recoveryTexts: readonly Rule[] = [
  [/已取消|任务取消/, '任务已取消'],
  [/已过期|任务过期/, '任务已过期'],
  [/已完成|生成成功/, '任务已完成'],
  [/生成失败|任务失败|处理失败|已失败/, '生成失败，请稍后重试'],
  [/超时/, '处理超时，结果将自动更新'],
];

/** A status or progress line of the service as the seller may read it. */
export function publicStatusText(text: string): string {
  const isRecovery = recoveryWording.test(text) && !isSaved(text);
  return isRecovery ? (firstMatch(text, recoveryTexts) ?? '正在恢复连接') : publicText(text);
}

const isSaved = (text: string) => /^(?:已保存|保存成功|结果已保存)/.test(text);

/** A line that was written for the seller, as it was noted: only what is technical in it gives way. */
export function publicText(text: string): string {
  const withoutAddresses = text.replace(/https?:\/\/[^\s<>"']*/gi, '[素材地址]');
  if (isSaved(text)) return withoutAddresses;
  const unfit = technicalTextPattern(withoutAddresses) || internalTextPattern(withoutAddresses);
  return unfit ? generalFailure : withoutAddresses;
}

/**
 * Asked in this order. An early rule wins over the sense of a text: whatever speaks of 不可用 counts as a feature that
 * isn't open yet.
 */
const messageRules: readonly (readonly [holds: RegExp | ((text: string) => boolean), customerText: string])[] = [
  [/目录没有写入权限|输出目录无法写入/, '目录没有写入权限，请重新选择目录'],
  [/无法创建保存目录/, '无法创建保存目录，请重新选择目录'],
  [/没有权限访问文件/, '没有权限访问文件，或文件正被其他程序使用'],
  [/磁盘空间不足/, '磁盘空间不足，请清理空间或重新选择目录'],
  [/保存下载超时/, '保存下载超时，可重新保存，无需重新生成'],
  [/资源超过 512 MB 保存上限/, '资源超过 512 MB 保存上限，请联系管理员'],
  [isMissingFirstFrameText, '当前视频模型需要 1 张首帧图，请上传参考图片后再生成。'],
  [isTaskUnavailable, taskUnavailableMessage],
  [/processor[\s_-]?not[\s_-]?ready/i, taskUnavailableMessage],
  [isDeviceReplacedText, '账号已在其他设备登录，本设备已下线'],
  [/failed to fetch|fetch failed|network/i, '网络连接失败，请检查网络后重试'],
  [/线路|上游/, '生成服务暂时不可用，请稍后重试'],
  [/unauthorized|请先登录|登录已失效|登录状态已失效|未登录/i, '登录状态已失效，请重新登录后重试'],
  [/password|credential|密码/i, '账号或密码错误'],
  [/forbidden|permission|权限/i, '当前账号没有权限，请联系主账号或管理员'],
  [/timeout|超时/i, '生成服务响应超时，请稍后重试'],
  [/upstream|provider|model failed|grok|上游|模型|系统繁忙/i, '生成服务繁忙，请稍后重试'],
];

/** Any error or value as the sentence that the seller reads. */
export function customerMessage(error: unknown): string {
  const text = publicStatusText(error instanceof Error ? error.message : String(error ?? ''));
  const rule = messageRules.find(([holds]) => (holds instanceof RegExp ? holds.test(text) : holds(text)));
  if (rule) return rule[1];
  return isPlainChinese(text) ? safeUserMessage(text) : generalFailure;
}

const classRules: readonly Rule[] = [
  [
    /failed to fetch|networkerror|network error|load failed|econnreset|econnrefused|socket hang up|网络中断|网络异常/i,
    '网络异常',
  ],
  [/timeout|timed out|超时/i, '服务响应超时'],
  [/insufficient|quota|积分不足|余额不足|额度不足/i, '积分不足'],
  [/permission_denied|forbidden|权限不足|无权限|未开通/i, '权限不足'],
  [
    /https?:\/\/|[a-z\d.-]\.(?:com|cn|net|org|io)\b|\/v\d+\/|stack|traceback|provider|channel|upstream|api[\s_-]?key|secret|token|\brequest\s+(?:failed|failure|error)\b|api\s+error/i,
    '服务暂时不可用，请稍后重试。',
  ],
];

/** Words of a text that was written for sellers and is shown as it is. */
const customerWords =
  /参数|图片|文件|格式|大小|类型|不能为空|必填|超过|至少|最多|不支持|请登录|账号|任务不存在|请求过于频繁|服务暂时不可用|模型分析异常|分析失败|生成失败|服务端未返回|素材上传失败|任务仍在后台|客户端未重复提交|操作失败/;

/** A failure text reduced to its class, or itself when it was written for sellers. */
export function friendlyErrorText(text: string): string {
  const shown = text.trim();
  if (shown === '') return `${generalFailure}。`;
  return firstMatch(shown, classRules) ?? (customerWords.test(shown) ? shown : `${generalFailure}。`);
}
