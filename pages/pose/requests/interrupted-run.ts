/** What the seller reads of a run that ended because he left the page or changed what it was ordered with. */
export const interruptedText = (unsent = 1, ordered = unsent): string =>
  `页面或参数已变化，${unsent < ordered ? `${unsent} 张` : ''}尚未提交生成`;
