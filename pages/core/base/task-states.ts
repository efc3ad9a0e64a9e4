import { isTaskDone, isTaskFailed } from './status-words.ts';

export type TaskState =
  /** On its way to the service, or with it. */
  | 'open'
  /** It never left, and may still be sent. */
  | 'waiting'
  /** Nobody knows how far it is, or whether the service has it: it is asked for. */
  | 'lost'
  /** The service has made it, and its files are still to come. */
  | 'made'
  /** Its files could not be saved, or not all of them. */
  | 'unsaved'
  | 'saved'
  /** Some of it failed, and the rest is saved. */
  | 'partly'
  | 'failed'
  /** Given up before it left. */
  | 'cancelled';

/**
 * Every word that the record of paid work may have. The seller reads the word, the program goes by its state. A new word has
 * to stand here before anybody can write it.
 */
export const taskStates = {
  准备中: 'open',
  上传素材: 'open',
  上传商品图: 'open',
  准备生成: 'open',
  准备提交: 'open',
  提交任务: 'open',
  提交白底图任务: 'open',
  创建任务: 'open',
  提交中: 'open',
  已提交: 'open',
  排队中: 'open',
  上传处理中: 'open',
  生成中: 'open',
  等待结果: 'open',
  回执异常: 'open',
  等待继续生成: 'waiting',
  准备失败: 'waiting',
  报价变化: 'waiting',
  等待恢复: 'lost',
  正在恢复连接: 'lost',
  待保存结果: 'made',
  保存中: 'made',
  保存失败: 'unsaved',
  保存部分失败: 'unsaved',
  已完成: 'saved',
  部分完成: 'partly',
  部分成功: 'partly',
  生成失败: 'failed',
  提交失败: 'failed',
  部分失败: 'failed',
  失败: 'failed',
  已取消生成: 'cancelled',
  已取消报价: 'cancelled',
  已放弃报价: 'cancelled',
} as const satisfies Record<string, TaskState>;

/** Records of earlier versions have other words, too. Only `taskStateOf` knows them. */
export type TaskStatus = keyof typeof taskStates;

/** A record, or as much of one as tells its state. Older ones may hold any text. */
interface Stated {
  readonly status?: string;
}

const isKnown = (status: string): status is TaskStatus => Object.hasOwn(taskStates, status);

/** Words of earlier versions for work that was still open. The last one stood for what the service looked at by hand. */
const earlierLost = /核对|待恢复|恢复连接|(?:查询|恢复|连接).*失败|查询中断|查询暂停|^操作失败，请稍后重试$/s;

export function taskStateOf({ status = '' }: Stated): TaskState {
  if (isKnown(status)) return taskStates[status];
  if (earlierLost.test(status)) return 'lost';
  if (/保存.*失败/s.test(status)) return 'unsaved';
  if (isTaskDone(status)) return 'saved';
  return isTaskFailed(status) ? 'failed' : 'open';
}

/** In one of these states. */
export const isAt = (task: Stated, ...wanted: readonly TaskState[]): boolean => wanted.includes(taskStateOf(task));

/** Nothing more happens to it by itself. */
export const hasEnded = (task: Stated): boolean => isAt(task, 'unsaved', 'saved', 'partly', 'failed', 'cancelled');

/** The word of a generation that failed, which stays when some of its images are saved; otherwise ''. */
export const keptFailure = ({ status }: { readonly status?: TaskStatus }): TaskStatus | '' =>
  (isAt({ status }, 'failed') && status) || '';

/** What a record says after the service has said this. It has saved nothing of it yet. */
export function wordOfStatus(status: string): TaskStatus {
  if (isTaskDone(status)) return '待保存结果';
  if (isTaskFailed(status)) return '生成失败';
  if (/queue|pending|排队/i.test(status)) return '排队中';
  return /upload|上传/i.test(status) ? '上传处理中' : '生成中';
}
