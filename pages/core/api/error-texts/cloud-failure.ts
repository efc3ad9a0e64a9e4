import { isRecord, readFirstText } from '../../base/read-first.ts';
import { isDeviceReplacedText, isMissingFirstFrameText, taskUnavailableMessage } from '../../base/status-words.ts';
import { errorCodeFromPayload, mentionsUpstreamOrPermission } from './search-payload.ts';
import { isPlainChinese, safeSentence } from './technical-text.ts';

/** The payload as text; for records that includes the names of their fields. */
function errorPayloadText(payload: unknown): string {
  return typeof payload === 'string' ? payload : JSON.stringify(payload ?? {});
}

/** What the reply says about its failure. Lists and records under these names hold no sentence. */
export function errorPayloadMessage(payload: unknown): string {
  if (typeof payload === 'string') return payload;
  return isRecord(payload) ? readFirstText(payload, ['detail', 'reason', 'message', 'msg', 'error']) : '';
}

/** The service's own reason without its full stop; '' when a seller can't read it, or it speaks of suppliers. */
export function reasonForSeller(payload: unknown): string {
  const reason = safeSentence(errorPayloadMessage(payload), '').replace(/。$/, '');
  const isChinese = /\p{Script=Han}/u.test(reason) && isPlainChinese(reason);
  return isChinese && !mentionsUpstreamOrPermission(reason) ? reason : '';
}

/** The service refuses ticket contents above its own length limit. */
export function isContentTooLongText(text: string): boolean {
  return /内容过长|string_too_long|at most 5000|body["',:[\](){}\s]*content/i.test(text);
}

interface Failure {
  status: number;
  code: string;
  /** What the reply says, '' when it says nothing. */
  message: string;
  /** The message, else the whole payload as text. */
  text: string;
  /** The whole payload as text, field names included, and the same in lower case. */
  raw: string;
  lower: string;
}

type Rule = readonly [holds: (failure: Failure) => boolean, customerText: string | ((failure: Failure) => string)];

const texts = {
  noPermission: '当前账号没有权限，请联系管理员',
  serviceDown: '生成服务暂时不可用，请稍后重试',
  firstFrame: '当前视频模型需要 1 张首帧图，请上传参考图片后再生成。',
  ticketTooLong: '工单内容过长，请缩短描述或取消诊断日志后重试',
  deviceReplaced: '账号已在其他设备登录，本设备已下线',
  wrongPassword: '账号或密码错误',
  signInExpired: '登录状态已失效，请重新登录后重试',
  refused: '请求被拒绝，请稍后重试',
  outputCount: '输出张数未通过服务端校验，请联系管理员确认生成规则',
  parameters: '任务参数未通过服务端校验，请联系管理员确认接口规则',
} as const;

const serviceWords = /upstream|provider|model failed|grok|internal channel|internal route/i;
const outputCountWords = /output[\s_-]?count|输出张数|输出数量/i;
const codeWords = /captcha|sms|verification[\s_-]?code|verify[\s_-]?code|验证码|短信/i;
const chineseSentence = /^[\u4e00-\u9fa5，。、“”：（）()\s\w.-]+$/;

const isWrongPassword = ({ text, lower }: Failure) =>
  /密码错误/.test(text) || /invalid credential|wrong password/.test(lower);

function refusedParameter({ text }: Failure): string {
  if (outputCountWords.test(text)) return texts.outputCount;
  if (/workspace|business[\s_-]?mode|model|param|参数|字段/i.test(text)) return texts.parameters;
  if (/url|素材|图片|地址/i.test(text)) return '素材地址未通过服务端校验，请稍后重试';
  return '提交参数不完整，请检查后重试';
}

/** The first rule that holds decides. The order matters: most texts match several. */
const rules: readonly Rule[] = [
  [({ code }) => code === 'account_permission_denied', texts.noPermission],
  [({ code }) => code === 'upstream_permission_denied' || code === 'upstream_failed', texts.serviceDown],
  [({ text }) => isMissingFirstFrameText(text), texts.firstFrame],
  [
    ({ text }) =>
      /processor[\s_-]?not[\s_-]?(?:configured|ready)|(?:feature|model)[\s_-]?not[\s_-]?configured/i.test(text),
    taskUnavailableMessage,
  ],
  [({ status, text }) => status === 422 && isContentTooLongText(text), texts.ticketTooLong],
  [
    ({ text, lower }) =>
      isDeviceReplacedText(text) || (/device/.test(lower) && /replac|kicked|other|offline/.test(lower)),
    texts.deviceReplaced,
  ],
  [({ status, text }) => status === 502 && /(?:提示词|内容)正在审核/.test(text), '提示词正在审核，请稍后重试'],
  [
    ({ status, lower }) => status === 0 || /failed to fetch|fetch failed|network/.test(lower),
    '服务器连接失败，请稍后重试',
  ],
  [
    ({ text }) => (serviceWords.test(text) || /上游|线路|模型/.test(text)) && !/https?:\/\//.test(text),
    texts.serviceDown,
  ],
  [({ status }) => status === 401, (failure) => (isWrongPassword(failure) ? texts.wrongPassword : texts.signInExpired)],
  [
    ({ status }) => status === 403,
    ({ text }) =>
      /登录设备|设备数量|上限/.test(text) ? safeSentence(text, '账号登录设备已达上限，请联系管理员') : texts.refused,
  ],
  [({ status }) => status === 404, '接口暂不可用，请联系管理员'],
  [
    ({ status, raw, lower }) => status === 408 || status === 504 || /timeout|time-out/.test(lower) || /超时/.test(raw),
    '生成服务响应超时，请稍后重试',
  ],
  [({ status }) => status === 502, texts.serviceDown],
  [
    // "rate" only at the start of a word: generate and separate contain it too.
    ({ status, raw, lower }) =>
      status === 429 || /too frequent|too many|(?<![a-z])rate/.test(lower) || /频繁/.test(raw),
    '发送太频繁',
  ],
  [({ status, lower }) => status === 422 || /validation/.test(lower), refusedParameter],
  [({ text }) => serviceWords.test(text) || /上游|模型/.test(text), texts.serviceDown],
  [({ text }) => outputCountWords.test(text), texts.outputCount],
  [({ text }) => /business[\s_-]?mode|workspace|model|工作区/i.test(text), texts.parameters],
  [({ text }) => /quota|balance|point|charged|额度|余额|扣点/i.test(text), '额度不足或扣点校验未通过'],
  [({ text }) => /permission|forbidden|权限/i.test(text), texts.refused],
  [
    ({ raw, lower }) => /unauthorized/.test(lower) || /请先登录|登录已失效|登录状态已失效|未登录/.test(raw),
    texts.signInExpired,
  ],
  [isWrongPassword, texts.wrongPassword],
  [({ raw, lower }) => /upload/.test(lower) || /上传/.test(raw), '素材上传失败，请稍后重试'],
  [({ raw }) => /短信服务/.test(raw), '短信服务暂不可用，请稍后重试'],
  [({ status }) => status === 503, '当前服务暂不可用，请稍后重试'],
  [({ text, raw, lower }) => codeWords.test(text) && (/expired/.test(lower) || /过期/.test(raw)), '验证码已过期'],
  [
    ({ text, raw, lower }) =>
      codeWords.test(text) && (/invalid|wrong|incorrect/.test(lower) || /错误|不正确/.test(raw)),
    '验证码错误',
  ],
  [({ message }) => chineseSentence.test(message), ({ message }) => safeSentence(message)],
];

/** The customer's sentence for a failed cloud call. */
export function apiErrorMessage(status: number, payload: unknown): string {
  const raw = errorPayloadText(payload);
  const message = errorPayloadMessage(payload);
  const code = errorCodeFromPayload(payload);
  const failure: Failure = { status, code, message, text: message || raw, raw, lower: raw.toLowerCase() };
  const customerText = rules.find(([holds]) => holds(failure))?.[1] ?? '操作失败，请稍后重试';
  return typeof customerText === 'string' ? customerText : customerText(failure);
}

/** The customer's sentence when the content generator fails. */
export function copywritingErrorMessage(status: number, payload: unknown): string {
  const text = errorPayloadMessage(payload) || errorPayloadText(payload);
  const lower = text.toLowerCase();
  const balanceTooLow = '主账号余额不足，请充值后再试';
  if (status === 404 || status === 405 || status === 501) return '文案接口暂未上线，请联系管理员';
  if (status === 401 || /unauthorized/.test(lower) || /登录/.test(text)) return texts.signInExpired;
  if (/主账号余额不足/.test(text)) return safeSentence(text, balanceTooLow);
  if (/insufficient balance/.test(lower)) return balanceTooLow;
  if (/余额不足/.test(text)) return safeSentence(text, balanceTooLow);
  if (/子账号|额度|配额/.test(text) || /quota|limit/.test(lower)) {
    return safeSentence(text, '子账号额度不足，请联系主账号调整额度');
  }
  // An empty reply says nothing that could be shown.
  if (text !== '{}' && isPlainChinese(text)) return safeSentence(text, '文案生成失败，请稍后重试');
  return apiErrorMessage(status, payload);
}
