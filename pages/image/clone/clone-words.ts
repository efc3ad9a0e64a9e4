import { namedByCode, type TaskWords } from '../../core/tasks/older-requests/older-task-steps.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import type { OrderWords } from '../order-words.ts';

const oneClone: TaskWords = {
  sending: { status: '提交任务', progress: 40, message: '已上传 2 个文件' },
  accepted: namedByCode,
  withoutResults: '图片正在同步',
};

/** For one of several, whose count stands in the record that sums them up. */
const cloneOfSeveral: TaskWords = {
  ...oneClone,
  sending: { status: '提交中', progress: 30 },
  saving: '已生成，正在保存',
  saved: '已生成并保存',
};

/** What the record of a clone says, among so many of its press. */
export const cloneWords = (count: number): TaskWords => (count > 1 ? cloneOfSeveral : oneClone);

const pressForOne: OrderWords = {
  starting: '正在上传素材',
  steps: { sending: '正在提交生成任务', saving: '正在准备本地预览' },
  accepted: (_, taskId) => (taskId ? `服务端已接收，${publicTaskCode(taskId)}` : '服务端已接收任务'),
  made: () => '正在准备本地预览',
  done: () => '已自动保存到输出目录',
};

const pressForSeveral = (total: number): OrderWords => ({
  starting: '正在上传素材',
  steps: { sending: `正在提交 ${total} 个复刻任务`, saving: '正在保存本地结果' },
  accepted: (count) => `已提交 ${count}/${total} 个复刻任务`,
  made: (count) => `已处理 ${count}/${total} 张`,
  done: () => `已自动保存 ${total} 张图片`,
});

/** What the page says of so many clones. */
export const cloneOrderWords = (count: number): OrderWords => (count > 1 ? pressForSeveral(count) : pressForOne);
