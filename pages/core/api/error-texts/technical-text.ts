const technicalTexts: readonly RegExp[] = [
  /\bHTTP\s*\d{3}\b/i,
  /诊断码/,
  /\b(?:TypeError|ReferenceError|SyntaxError|AxiosError|Traceback)\b/i,
  // A line of a stack trace.
  /^[ \t]*at\s+\S/im,
  // The start of a JSON object.
  /\{\s*["']\w+["']\s*:/,
  /(?:access[_-]?token|refresh[_-]?token|api[_-]?key|secret|password|(?:task|request|trace)[_-]?id|error[_-]?code)\s*[:=]/i,
  // A name in three or more parts, such as invalid_size_param.
  /\b[a-z]+(?:_[a-z0-9]+){2,}\b/i,
  // A path on Windows, then one elsewhere or of the service.
  /(?:\b[a-z]:\\|\\\\)\S/i,
  /(?:^|[\s:："'])\/(?:var|home|users|tmp|app|api|client|v\d+)\b/i,
];

const internalTexts: readonly RegExp[] = [
  /\b(?:token|session|authorization|bearer)\s*[:=]/i,
  /\b(?:internal|api|server|upstream|provider|unknown|request|network|invalid)_\w+/i,
  /\b(?:task|analysis|request|trace|client_request)_id\b/i,
  /\bError\s*:/i,
  /\bstack\b/i,
  /\bSELECT\s.{0,200}\sFROM\b|\bINSERT\s+INTO\b|\bUPDATE\s+\S+\s+SET\b|SQL(?:ite)?\s*(?:error|错误)/is,
  // The start of a JSON list.
  /\[\s*[{"']/,
  /(?:^|[\s:："'])\/[\w.-]+\/[\w./-]+/,
  /内部(?:失败|错误|异常)/,
  /服务端(?:内部)?异常/,
  /(?:任务|请求|追踪|流水)(?:号|ID)\s*[:：]/i,
];

/**
 * What a refusal names at its end is a file of the seller's own, whatever it is called: "IMG_2031_0001 (2).tiff". Another
 * refusal may follow.
 */
const namedFile = /：[^：\\/]+?\.[a-z]\w{1,4}(?=；|$)/gi;

function matchesAny(text: string, patterns: readonly RegExp[]): boolean {
  const sentence = text.replace(namedFile, '');
  return patterns.some((pattern) => pattern.test(sentence));
}

/** Whether the text shows how the program or the service works inside. */
export const technicalTextPattern = (text: string): boolean => matchesAny(text, technicalTexts);

/** Whether the text names sessions, ids, queries or paths of the service. */
export const internalTextPattern = (text: string): boolean => matchesAny(text, internalTexts);

/** The text when a seller may read it, else the general one. */
export function safeUserMessage(text: string, fallback = '操作失败，请稍后重试'): string {
  const shown = text.trim();
  const unfit = shown === '' || technicalTextPattern(shown) || internalTextPattern(shown) || /https?:\/\//i.test(shown);
  return unfit ? fallback : shown;
}

/** What the service says is kept with the tasks, and an endless text would leave no room for them. */
export const longestServiceText = 1_000;

/** The same for what the service says, with a final full stop; the general text keeps its own ending. */
export function safeSentence(text: string, fallback?: string): string {
  const sentence = text.trim();
  const ended = sentence === '' || sentence.endsWith('。') ? sentence : `${sentence}。`;
  return safeUserMessage(ended.slice(0, longestServiceText), fallback);
}

/** Chinese words for the seller, apart from web addresses and short names. */
export function isPlainChinese(text: string): boolean {
  return text.trim() !== '' && !/[a-z]{3}/i.test(text.replace(/https?:\/\/\S*/gi, ''));
}
