import { refuseUnless } from '../refuse-unless.ts';
import { isWholeNumber } from '../whole-number.ts';

export function isEcommerceSetCount(value: unknown): value is number {
  return isWholeNumber(value, 1, 12);
}

export function requireEcommerceSetCount(value: unknown): number {
  refuseUnless(isEcommerceSetCount(value), '套图数量必须为 1–12 的整数');
  return value;
}

/** Catches every item that was dropped on the way: the images of a set are paid for one by one. */
export function assertConsecutiveItemIndexes(items: readonly { index: number }[], count: number): void {
  refuseUnless(
    items.length === count && items.every((item, position) => item.index === position + 1),
    '套图图片索引必须从 1 连续对应所选数量',
  );
}
