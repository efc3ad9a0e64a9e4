import { requireThat } from '../form-check.ts';

export function isEcommerceSetCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 1 && Number(value) <= 12;
}

export function requireEcommerceSetCount(value: unknown): number {
  requireThat(isEcommerceSetCount(value), '套图数量必须为 1–12 的整数');
  return value;
}

/** Catches every item that was dropped on the way: the images of a set are paid for one by one. */
export function assertConsecutiveItemIndexes(items: readonly { index: number }[], count: number): void {
  requireThat(
    items.length === count && items.every((item, position) => item.index === position + 1),
    '套图图片索引必须从 1 连续对应所选数量',
  );
}
