/** A ratio of the pages. "1:18" and "1:1.5" are none: they are scales. */
const ratio = String.raw`(?<!\d)(?:1\s*[:：]\s*1|4\s*[:：]\s*3|3\s*[:：]\s*4|4\s*[:：]\s*5|9\s*[:：]\s*16|16\s*[:：]\s*9)(?!\.?\d)`;

const opening = new RegExp(
  String.raw`^\s*${ratio}\s*(?:竖版|横版|方图|画幅|画布|比例|移动端|主图|详情页|海报|图片)?[，,、；;：:\s-]*`,
);
const namedRatio = new RegExp(
  String.raw`(?:画布比例|图片比例|输出比例|比例|尺寸|画幅)\s*[:：为是]?\s*${ratio}[，,、；;。]?`,
  'g',
);
const ratioAsFormat = new RegExp(
  String.raw`(?:按|以|采用|使用)?\s*${ratio}\s*(?:比例|画布|画幅|竖版|横版|构图|尺寸)[，,、；;。]?`,
  'g',
);

/**
 * The ratio of an image is a field of its own: named in the prompt as well, it would be drawn or contradict the field.
 * A ratio that says something else, such as a mixture, stays.
 */
export function stripRatioMentions(prompt: string): string {
  return prompt
    .replace(opening, '')
    .replace(namedRatio, '')
    .replace(ratioAsFormat, '')
    .replace(/^[，,、；;。:\s-]+/, '')
    .replace(/\s{2,}/g, ' ')
    .trim();
}

/** The writer sometimes returns its own instructions in place of a prompt. */
export function isTemplateInstructionText(prompt: string): boolean {
  return /Asset\s+type\s*[:：]|画布尺寸\s*[:：]|移动端详情页套图中的/i.test(prompt);
}

export function hasPromptBeyondRatio(prompt: string): boolean {
  return stripRatioMentions(prompt) !== '' && !isTemplateInstructionText(prompt);
}
