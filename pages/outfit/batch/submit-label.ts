import type { OutfitForm } from './outfit-form.ts';

interface Counts {
  /** Pictures that a press would make. */
  count: number;
  /** Pairs that are being made. */
  processing: number;
  isReady: boolean;
}

/** What the main button says, and so what is missing. */
export function submitLabel({ allocationDirty, pairs }: OutfitForm, { count, processing, isReady }: Counts): string {
  if (count > 0) return `开始生成（${count} 张）`;
  if (allocationDirty) return '填写数量后开始生成';
  if (processing > 0) return '所选组合正在处理';
  if (pairs.length > 0) return '所选组合均已完成';
  return isReady ? '填写数量后开始生成' : '添加衣服和模特';
}
