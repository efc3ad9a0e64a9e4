/*
 * Draws the stored tasks of one page and business mode as a wall of cards, or a notice when none
 * is left. useStoredTasks delivers them newest first and brings a new rendering when its list
 * changes; what is drawn on each card is then worked out from the task during rendering. The
 * handlers are collected as the remaining props and reach each card unchanged, so callers should
 * keep them identical between renderings, or memo cannot skip any.
 */
import { Image, type LucideIcon, Video } from 'lucide-react';
import { memo } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { withMediaEnding } from '../../core/tasks/file-names.ts';
import { makesFilms } from '../../core/tasks/page-facts.ts';
import { closeGenerationTask } from '../../core/tasks/store/task-store.ts';
import { Empty, Wall } from '../../ui/index.ts';
import { previewSlotCount, taskCardImages, taskPreviewMode } from './card-images.ts';
import { mayRemoveTask, taskModelLabel } from './card-state.ts';
import { TaskCard, type TaskCardHandlers } from './task-card.tsx';
import { shownTasks, useStoredTasks } from './use-stored-tasks.ts';

type TaskMediaWaterfallProps = TaskCardHandlers & {
  businessMode: BusinessMode;
  page: string;
  /** Leaves out the others. Give the same function with every rendering. */
  shows?: (task: StoredGenerationTask) => boolean;
  /** How many of the newest have a card in any case. */
  limit?: number;
  emptyIcon?: LucideIcon;
  emptyTitle?: string;
  emptyDescription?: string;
};

/** The result wall of a page: its tasks as cards, the newest first. What is typed into the page leaves it alone. */
export const TaskMediaWaterfall = memo(function TaskMediaWaterfall({
  businessMode,
  page,
  shows = () => true,
  limit = 30,
  emptyIcon = makesFilms({ page }) ? Video : Image,
  emptyTitle = '暂无任务',
  emptyDescription = '提交任务后，会在这里显示生成进度、结果缩略图和失败原因。',
  ...handlers
}: TaskMediaWaterfallProps) {
  // The filter runs before the limit, so tasks left out by shows use up none of it. The limit
  // counts settled tasks only: with 30, three tasks that must stay and 80 settled ones give at
  // least 33 cards and at most 63.
  const tasks = shownTasks(useStoredTasks(page, businessMode).filter(shows), limit);
  if (tasks.length === 0) {
    return (
      <Empty icon={emptyIcon} title={emptyTitle}>
        {emptyDescription}
      </Empty>
    );
  }
  const previewMode = taskPreviewMode(page);
  return (
    <Wall {...(makesFilms({ page }) && { min: 220 })}>
      {tasks.map((task) => {
        // Read once for both the card and its slot count, so the two agree.
        const images = taskCardImages(task);
        return (
          <TaskCard
            key={task.id}
            {...handlers}
            task={task}
            images={images}
            previewMode={previewMode}
            slotCount={previewSlotCount(task, images.length, previewMode)}
            model={taskModelLabel(task)}
            onRemove={mayRemoveTask(task) ? closeGenerationTask : undefined}
            onImageContextMenu={openMediaMenu}
          />
        );
      })}
    </Wall>
  );
});

/**
 * Without the desktop bridge or its menu the whole chain ends quietly, catch included. A menu that
 * fails is ignored as well.
 */
function openMediaMenu({ title }: StoredGenerationTask, asset: string): void {
  desktopBridge()
    ?.showMediaContextMenu?.({ asset, suggestedName: withMediaEnding(title || '生成图片') })
    .catch(() => undefined);
}
