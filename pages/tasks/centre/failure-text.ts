/*
 * Turns the reason given for a failed task into a sentence for the seller. The trimmed text goes
 * through several stages and the first hit wins: a bare word of success, a known code, the first
 * fitting pattern, and at last the text itself with its underscores as spaces.
 */
import { keyOfText } from '../page-names.ts';
import { withoutUnderscores } from './centre-labels.ts';

/** Only where the rules below would say something else. */
const knownReasons = new Map(
  Object.entries({
    output_moderation: '生成结果未通过内容安全审核，请调整素材或描述后重试',
    input_moderation: '提交内容未通过安全审核，请调整素材或描述后重试',
    prompt_moderation: '提交内容未通过安全审核，请调整素材或描述后重试',
    content_moderation: '提交内容未通过安全审核，请调整素材或描述后重试',
    content_filter: '内容安全审核未通过，请调整素材或描述后重试',
    request_failed: '请求失败，请稍后重试',
    upstream_failed: '生成服务处理失败，请稍后重试',
    insufficient_points: '点数不足，请充值后重试',
    disabled: '该功能暂未开放',
    unsupported_platform: '暂不支持该平台链接',
    private_or_protected: '该链接可能需要登录或不可公开访问，暂无法处理',
    unauthorized: '登录已失效，请重新登录后再试',
  }),
);

/**
 * For a failed task whose reason is nothing but a word of success.
 */
const contradictory = '任务状态异常，请重新提交或联系客服';

/** Asked in this order, after the reasons known by their code. */
const rules: readonly (readonly [words: RegExp, text: string])[] = [
  [
    /(?:processor[_\s-]*not[_\s-]*(?:configured|ready)|(?:feature|model)[_\s-]*not[_\s-]*configured)/i,
    '该功能处理通道暂未开通，请联系客服处理',
  ],
  [/moderation|safety|content_filter/i, '内容安全审核未通过，请调整素材或描述后重试'],
  [/system|server|internal/i, '系统处理异常，请稍后重试'],
  [/timeout|time_out|timed out/i, '处理超时，请稍后重试'],
  [/request|network|fetch/i, '请求失败，请检查网络后重试'],
  [/generate.*image|image.*failed/is, '图片生成失败，请稍后重试或调整素材'],
  [/^(?!.*[\p{Script=Han}，。！？]).*(?:generate|generation|failed|error)/isu, '生成失败，请稍后重试'],
];

/** Why a task failed, as the seller reads it; '' when nobody said. */
export function taskCenterFailureText(reason: string): string {
  // A text such as "request timeout" fits two patterns and gets the timeout sentence, since that
  // rule stands earlier. The last pattern passes over text containing Chinese.
  const text = reason.trim();
  if (/^(?:成功|已完成|success|succeeded|completed|done)$/i.test(text)) return contradictory;
  const known = knownReasons.get(keyOfText(text));
  return known ?? rules.find(([words]) => words.test(text))?.[1] ?? withoutUnderscores(text);
}
