import { Refusal } from '../../../core/base/refusal.ts';

/**
 * What was typed as an amount of points: to the cent, null for none. Throws what is wrong with it. An input method may write
 * it as １２。５.
 */
export function parsePointAmount(text: string, label: string): number | null {
  const amount = text.normalize('NFKC').replace('。', '.').trim();
  if (amount === '') return null;
  if (!/^\d+(?:\.\d{1,2})?$/.test(amount)) throw new Refusal(`${label}必须是大于等于 0 的数字，最多保留 2 位小数`);
  const number = Number(amount);
  if (!Number.isFinite(number)) throw new Refusal(`${label}必须是大于等于 0 的数字`);
  return number;
}
