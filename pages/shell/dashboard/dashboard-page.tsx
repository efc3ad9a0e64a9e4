/*
 * Draws the seller's start page from what the browser already holds: the stored tasks, the session
 * handed in and the remembered save folder. The tasks are read once per drawing; the whole list
 * feeds the figures, while its first six feed the summary and decide where both buttons for all
 * tasks lead. The other parts are shortcuts that hand a page id to onNavigate. DashboardPage
 * subscribes to the save folder alone, not to the task store.
 */
import { FolderOpen, GalleryVerticalEnd, ListChecks, type LucideIcon, Package, ScrollText, Video } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { clientBusinessMode } from '../../core/base/business-mode.ts';
import { imageRemainingBalance, videoRemainingBalance } from '../../core/base/login-session.ts';
import type { PageId } from '../../core/base/page-id.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import { defaultOutputRootChangeEvent } from '../../core/base/storage-keys.ts';
import { rememberedDefaultOutputRoot } from '../../core/tasks/output-folders.ts';
import { formatExactPoints, pointsLabel } from '../../core/tasks/points.ts';
import { Button, Entries, Figures, OverviewPage, Panel, Path, Points } from '../../ui/index.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';
import { CommandBox } from './command-box.tsx';
import s from './dashboard.module.css';
import { dashboardStoredTasks, isDashboardFailedStatus, isDashboardRunningStatus } from './dashboard-tasks.ts';
import { RecentTasks } from './recent-tasks.tsx';

/**
 * What both lists of shortcuts share. The small list also uses page as its React key, so there a
 * page may stand just once.
 */
interface Entry {
  page: PageId;
  title: string;
  note: string;
}

/**
 * The big shortcuts. The page id is taken off before an item reaches Entries and lives on in its
 * onOpen. A page may be in both lists, as video is.
 */
const entries: (Entry & { icon: LucideIcon })[] = [
  { page: 'ecommerce_set_designer', title: '商品套图', note: '自定义主图与详情页套图', icon: GalleryVerticalEnd },
  { page: 'product_package', title: '商品素材包', note: '多商品素材批量输出', icon: Package },
  { page: 'video', title: '视频工作区', note: '视频生成、动作迁移、去水印', icon: Video },
  { page: 'content_agent', title: '文案脚本', note: '笔记、图文、口播和视频脚本文案', icon: ScrollText },
  { page: 'asset_library', title: '资产库', note: '生成资产和上传资产', icon: FolderOpen },
  { page: 'task_center', title: '统一任务队列', note: '执行中、历史和失败任务', icon: ListChecks },
];

const smallEntries: Entry[] = [
  { page: 'multi_image', title: '图片生成', note: '参考图或提示词生成' },
  { page: 'white', title: '白底图', note: '上架平台白底图' },
  { page: 'sku_image', title: 'SKU图片', note: '规格组合图' },
  { page: 'buyer_show', title: '买家秀', note: '真实用户照片感' },
  { page: 'video', title: '视频生成', note: '商品短视频' },
  { page: 'motion_transfer', title: '动作迁移', note: '参考动作生成' },
];

/** The first page after every sign-in. It reads everything afresh whenever it is drawn, and asks the service nothing. */
export function DashboardPage({
  session,
  onNavigate,
  pageCalled,
}: Pick<PageInputs, 'session' | 'onNavigate' | 'pageCalled'>) {
  const tasks = dashboardStoredTasks();
  // Relies on the stored order, since nothing is sorted here.
  const recent = tasks.slice(0, 6);
  // The history is that of one market.
  const isAbroad = recent.some(({ businessMode }) => clientBusinessMode(businessMode) === 'crossBorder');
  // Goes by the six that are listed and not by all tasks: one cross-border task in sixth place
  // leads to the task center, the same task in seventh place doesn't.
  const openAll = () => onNavigate(isAbroad ? 'task_center' : 'history');
  // The snapshot is a string, so two readings of an unchanged folder compare as equal. A new
  // object per reading would make React draw again and again. The subscribing function stands
  // outside the component for a similar reason: a new one per drawing would subscribe anew each
  // time.
  const saveFolder = useSyncExternalStore(followDefaultRoot, dashboardSaveFolderText);
  return (
    <OverviewPage
      title="工作台首页"
      note="集中查看用量、运行任务和常用入口，开始新的商品素材生产。"
      actions={<Button onClick={openAll}>查看全部任务</Button>}
    >
      <CommandBox onNavigate={onNavigate} pageCalled={pageCalled} />
      <Entries items={entries.map(({ page, ...entry }) => ({ ...entry, onOpen: () => onNavigate(page) }))} />
      <Numbers session={session} tasks={tasks} />
      <div className={s.recent}>
        <RecentTasks tasks={recent} onOpenAll={openAll} />
        <div className={s.side}>
          <Panel title="当前保存目录">
            <div className={s.folder}>
              <Path>{saveFolder}</Path>
            </div>
          </Panel>
          <Panel title="常用入口">
            <div className={s.entries}>
              {smallEntries.map(({ page, title, note }) => (
                <button key={page} type="button" onClick={() => onNavigate(page)}>
                  {title}
                  <small className="cut">{note}</small>
                </button>
              ))}
            </div>
          </Panel>
        </div>
      </div>
    </OverviewPage>
  );
}

/**
 * Counts over all stored tasks, so the figures can exceed the six rows below. A status that passes
 * both tests is counted as running and as failed.
 */
function Numbers({ session, tasks }: Pick<PageInputs, 'session'> & { tasks: readonly Fields[] }) {
  const countOf = (test: (status: string) => boolean) =>
    tasks.filter((task) => test(recordText(task, ['status']))).length;
  const failedCount = countOf(isDashboardFailedStatus);
  return (
    <Figures
      items={[
        {
          label: '钱包余额',
          value: (
            <>
              <Points>图片 {pointsLabel(imageRemainingBalance(session))}</Points>
              <Points>视频 {pointsLabel(videoRemainingBalance(session))}</Points>
            </>
          ),
        },
        { label: '今日消耗', value: <Points>{formatExactPoints(session?.today_used)} 点</Points> },
        { label: '运行任务', value: countOf(isDashboardRunningStatus) },
        { label: '失败待处理', value: failedCount, danger: failedCount > 0 },
      ]}
    />
  );
}

/**
 * An empty root means that none was chosen yet, hence || and not ??.
 */
export function dashboardSaveFolderText(): string {
  return rememberedDefaultOutputRoot() || '未设置';
}

/** The question for the folder may stand in front of this page. */
function followDefaultRoot(onChange: () => void): () => void {
  window.addEventListener(defaultOutputRootChangeEvent, onChange);
  // Needs the very function that was added, or the listener would outlive the page.
  return () => window.removeEventListener(defaultOutputRootChangeEvent, onChange);
}
