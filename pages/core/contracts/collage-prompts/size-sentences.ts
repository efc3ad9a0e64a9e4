const sizeSentences = {
  '1:1': '整张母图目标尺寸为 2880x2880，最终每格裁切后为 1440x1440。',
  '3:4': '整张母图目标尺寸为 2160x2880，最终每格裁切后为 1080x1440。',
  '9:16': '整张母图目标尺寸为 2016x3584，最终每格裁切后为 1008x1792。',
};

/** States the mother image's size for the tiles' ratio; ratios without a size of their own get that of another one. */
export function sizeSentence(tileRatio: string, otherwise: '1:1' | '3:4'): string {
  const ratio = tileRatio.replace(/\s+/g, '');
  return Object.entries(sizeSentences).find(([known]) => known === ratio)?.[1] ?? sizeSentences[otherwise];
}
