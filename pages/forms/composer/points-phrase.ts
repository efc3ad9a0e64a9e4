/** The price in an estimate, short enough to stand beside the button. */
export function pointsPhrase(label: string): string {
  const [price] = /\d+(?:\.\d+)?\s*点(?:\/\S*)?/.exec(label) ?? [];
  return price ?? (label.includes('预计扣点') ? label : '');
}
