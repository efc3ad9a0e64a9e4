/*
 * Holds the texts of the older road, one set for the record of a single photo and one for the
 * whole press.
 */
import { namedByCode, type TaskWords } from '../../core/tasks/older-requests/older-task-steps.ts';
import type { OrderWords } from '../order-words.ts';

/** What the record of a photo says. */
export const whiteWords: TaskWords = {
  sending: { status: '提交白底图任务', progress: 40, message: '正在提交任务' },
  accepted: namedByCode,
  failure: '操作失败，请稍后重试',
  saved: '已自动保存白底图',
  withoutResults: '服务端已完成，等待结果同步',
  recovering: ({ submitted }) =>
    submitted?.taskId === '' ? { message: '服务端仍在生成中，客户端会继续保留任务记录，可稍后刷新历史结果' } : {},
};

/** What the page says of so many photos. */
export const whiteOrderWords = (total: number): OrderWords => ({
  starting: '正在上传商品图',
  steps: { sending: '正在批量提交白底图任务' },
  accepted: (count) => `已提交 ${count} 个白底图任务`,
  // The total is fixed when the press is made: two of five photos read 已完成 2/5 张.
  made: (count) => `已完成 ${count}/${total} 张`,
  done: () => '白底图已自动保存到输出目录',
  unsaved: '白底图本地保存失败',
});
