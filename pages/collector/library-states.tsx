/*
 * Turns the library's view into badges and one status line. `ConnectionStates` looks up the pull's
 * state in a table and counts the batches that still wait for the cloud. `StatusLine` joins the
 * last message with the state of the chosen batch. Both draw from their props and keep no state.
 */
import { safeUserMessage } from '../core/api/error-texts/technical-text.ts';
import { Badge } from '../ui/index.ts';
import s from './collector-library.module.css';
import { type LibraryView, pendingCount } from './library-view.ts';

/**
 * A failed pull looks like one that hasn't begun; the status line is where the failure is told.
 */
const pullStates = {
  waiting: ['idle', '待同步'],
  running: ['run', '同步中'],
  done: ['done', '已完成'],
  failed: ['idle', '待同步'],
} as const;

/** How extension and cloud are connected. */
export function ConnectionStates({ view: { bridge, batches, pull } }: { view: LibraryView }) {
  const pending = pendingCount(batches);
  const [state, word] = pullStates[pull];
  return (
    <>
      <Badge state={bridge?.running ? 'done' : 'fail'}>浏览器插件连接：{bridge?.running ? '正常' : '异常'}</Badge>
      {bridge?.error && <p className={s.failure}>插件连接异常，请重启软件后重试</p>}
      <Badge state={state}>云端拉取：{word}</Badge>
      <Badge state={pending > 0 ? 'wait' : 'done'}>云端同步：{pending > 0 ? `${pending} 个待处理` : '正常'}</Badge>
    </>
  );
}

/** What happened last, and how the chosen batch stands. */
export function StatusLine({ view, isSignedIn }: { view: LibraryView; isSignedIn: boolean }) {
  const { status, hasFailed, filters } = view;
  const said = status || firstStatus(view, isSignedIn);
  // An empty message and a missing batch drop out, so no separator stands alone.
  const text = [said, filters.batch && batchState(filters.batch)].filter(Boolean).join(' · ');
  return (
    <p role="status" className={`cut ${s.status}`} title={text} data-failed={hasFailed || undefined}>
      {text}
    </p>
  );
}

/** Until the first reading has ended, and said how. */
function firstStatus({ running }: LibraryView, isSignedIn: boolean): string {
  if (!isSignedIn) return '请先登录Pelorin';
  return running > 0 ? '正在读取采集批次和商品明细。' : '';
}

/**
 * Any other status, such as `pending`, falls back to 待同步.
 */
const syncWords: Record<string, string> = { success: '成功', failed: '失败' };

function batchState({ cloudSyncStatus, cloudMessage }: { cloudSyncStatus: string; cloudMessage: string }): string {
  // An empty message stays empty, so no comma is left hanging.
  const message = cloudMessage && `，${safeUserMessage(cloudMessage, '同步详情暂不可用')}`;
  return `当前批次云端同步：${syncWords[cloudSyncStatus] ?? '待同步'}${message}`;
}
