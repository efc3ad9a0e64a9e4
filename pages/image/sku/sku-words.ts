import type { TaskWords } from '../../core/tasks/older-requests/older-task-steps.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import type { OrderWords } from '../order-words.ts';
import { skuQuantityLabel } from './sku-choices.ts';

/** What is said of a picture of one pack size, by whichever page orders it. */
export const skuWords = {
  sending: { status: '提交任务', progress: 40, message: '正在提交 SKU 图片任务' },
  accepted: ({ taskId }) => (taskId ? { message: '正在等待服务端生成' } : {}),
  saving: '正在保存 SKU 图片',
  withoutResults: '服务端已完成，但未返回图片链接',
  failure: 'SKU 图片生成失败，请稍后重试',
} satisfies TaskWords;

/** What the page's record of a pack size says. */
export const skuPageWords = (size: number): TaskWords => ({
  ...skuWords,
  saving: `已收到${skuQuantityLabel(size)} SKU 图片，正在保存`,
  saved: '已生成并保存 1 张 SKU 图片',
});

/** What the page says of so many pack sizes. */
export const skuOrderWords = (total: number): OrderWords => ({
  starting: '正在准备 SKU 图片任务',
  steps: { saving: skuWords.saving },
  accepted: (count) => `已提交 ${count}/${total} 个 SKU 任务`,
  allAnswered: '任务已提交，可继续创建下一组 SKU 图片',
  made: (count) => `已完成 ${count}/${total} 个 SKU 任务`,
  done: (taskId) => (taskId ? `已完成，${publicTaskCode(taskId)}` : '已完成 SKU 图片生成'),
  unsaved: '部分 SKU 图片保存失败',
});
