export const poseWordBank = {
  背景: ['保持原有背景', '简洁摄影棚背景'],
  人物: ['双手叉腰', '侧身回眸', '自然坐姿', '轻盈半蹲'],
  服装: ['保持服装款式不变', '保持服装颜色不变'],
} as const;

export type WordCategory = keyof typeof poseWordBank;

/** The prompt with one more phrase at its end. */
export function withPhrase(prompt: string, phrase: string): string {
  const written = prompt.trim().replace(/[，,。；;\s]+$/, '');
  return written ? `${written}，${phrase}` : phrase;
}
