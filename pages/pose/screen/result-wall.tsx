/*
 * Draws the result side of the pose page: the notice about poses still being prepared, the wall of
 * ordered requests, the list of earlier tasks and the details of the opened one. ResultWall hands
 * the workspace and one snapshot of its state down to its parts, which read from the snapshot and
 * send presses to the workspace. Two hooks decide when the page scrolls, one for the head of the
 * wall and one for the details at the bottom. A press in the history has to reach the second hook
 * before the task is asked for, since the scroll happens when the task's id changes.
 */
import { PersonStanding } from 'lucide-react';
import { type CSSProperties, Fragment, type RefObject, useEffect, useRef } from 'react';
import type { PoseTaskSummary } from '../../core/api/pose/history.ts';
import { localTimeText } from '../../core/base/local-time.ts';
import { useLatest } from '../../forms/use-latest.ts';
import { Button, Empty, Message, Points, SectionHead, Wall } from '../../ui/index.ts';
import { poseStatusLabel, resultsOf } from '../results/task-view.ts';
import { poseNames } from '../workspace/library-entries.ts';
import { preparedPose } from '../workspace/pose-recovery.ts';
import { type PoseView, poseModes } from '../workspace/pose-view.ts';
import { taskItemsByBatch } from '../workspace/task-items.ts';
import { nextPressNote } from './card-words.ts';
import s from './pose.module.css';
import { type PoseParts, PoseResultCard, PoseTaskItemCard } from './task-cards.tsx';

/** Everything that was ordered, and what becomes of it. A part without content isn't there. */
export function ResultWall({ work, view }: PoseParts) {
  const { currentTask, folderPlan } = view;
  // The order matters below: the first item stands for the newest run, and a photo's name is drawn
  // where the photo key differs from that of the item before, so items of one photo have to be
  // neighbours.
  const items = taskItemsByBatch(view.taskItems);
  const isFolder = items.some(({ folderPhotoKey }) => folderPhotoKey);
  // Jobs per photo, handed to the stylesheet as --poses: 12 jobs over 4 photos give 3. Without a
  // folder plan it is 1.
  const poses = folderPlan ? folderPlan.jobs.length / folderPlan.photos.length : 1;
  // An empty wall passes undefined here, and the hook then leaves the page where it is.
  const newestRun = useNewestRun(items[0]?.batchId, view.busy);
  // The ref goes to the details and the callback to the history, so that a press up there can lead
  // to a scroll down here.
  const [details, bringUp] = useOpenedTask(view);
  // Once for all cards: a folder has hundreds.
  const names = poseNames(view);
  return (
    <>
      <Preparations work={work} view={view} />
      {(items.length > 0 || !currentTask) && (
        <div ref={newestRun} className={s.heading}>
          <SectionHead title="任务与成品" note={items.length || undefined} />
        </div>
      )}
      {items.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: the wall inside is the list
        <div
          role="group"
          aria-label="独立姿势任务"
          className={isFolder ? s.matrix : undefined}
          style={{ '--poses': poses } as CSSProperties}
        >
          <Wall>
            {items.map((item, place) => (
              <Fragment key={item.clientRequestId}>
                {item.folderPhotoKey && item.folderPhotoKey !== items[place - 1]?.folderPhotoKey && (
                  <li className={s.photo}>{item.folderPhotoName}</li>
                )}
                {!item.folderPhotoKey && items[place - 1]?.folderPhotoKey && <li className={s.rest} aria-hidden />}
                <PoseTaskItemCard
                  work={work}
                  item={item}
                  pose={names.get(item.receiptId)}
                  note={nextPressNote(item, view.taskItems, view.busy)}
                />
              </Fragment>
            ))}
          </Wall>
        </div>
      )}
      {items.length === 0 && !currentTask && (
        <Empty icon={PersonStanding} title="成品将在这里显示">
          上传模特图并选择姿势后，生成结果会显示在这里。
        </Empty>
      )}
      <History work={work} view={view} onSelect={bringUp} />
      <CurrentTaskDetails ref={details} work={work} view={view} />
    </>
  );
}

/** A new run stands above all others: its first cards come into view, wherever the wall was. */
function useNewestRun(batchId: string | undefined, busy: boolean) {
  // Stays null while the heading isn't drawn, hence the optional call in the effect.
  const top = useRef<HTMLDivElement>(null);
  // Read through a function, so that the effect sees the present value without depending on busy.
  // As a dependency, busy would scroll the wall again whenever it turned true for the same batch.
  const isOrdered = useLatest(busy);
  useEffect(() => {
    // A first batch that turns up while nothing is being ordered, such as one restored on loading,
    // doesn't move the page. With 'nearest' a heading that is already in view stays put.
    if (batchId && isOrdered()) top.current?.scrollIntoView({ block: 'nearest' });
  }, [batchId, isOrdered]);
  return top;
}

/** The opened task stands below all others: it comes into view when the seller has asked for it. */
function useOpenedTask({ currentTask, busy }: PoseView) {
  const details = useRef<HTMLDivElement>(null);
  // A ref and not state: the press itself needs no new drawing, the note only has to last until
  // the task arrives.
  const wasAsked = useRef(false);
  // The effect depends on the id alone, so news about the same task, such as a changed status,
  // doesn't scroll.
  const taskId = currentTask?.mainTaskId;
  const isOrdered = useRef(busy);
  // Runs after each drawing, and stands before the scrolling effect because React runs the effects
  // of a component in their order. Behind it, the scroll would judge by the busy of the drawing
  // before.
  useEffect(() => {
    isOrdered.current = busy;
  });
  useEffect(() => {
    // Either a press in the history or an order under way is reason enough. A task that appears
    // for neither reason is drawn without a scroll.
    if (taskId && (wasAsked.current || isOrdered.current)) details.current?.scrollIntoView({ block: 'nearest' });
    // The wish is used up by this change of task. Kept, it would also scroll to a later task that
    // nobody asked for.
    wasAsked.current = false;
  }, [taskId]);
  const bringUp = () => {
    wasAsked.current = true;
  };
  return [details, bringUp] as const;
}

function Preparations({ work, view: { preparations, busy } }: PoseParts) {
  // No preparations, no notice; the button below needs a prepared pose besides.
  if (preparations.length === 0) return null;
  // A timeout takes the place of the count, even when other poses are still being worked on.
  const text = work.hasTimedOutPreparation()
    ? '部分姿势处理超时，其他姿势可继续使用'
    : `${preparations.length} 张姿势正在处理`;
  return (
    <Message
      tone="warning"
      className={s.preparing}
      action={
        preparedPose(preparations) && (
          <Button paid size="xs" disabled={busy} onClick={() => void work.confirmPreparedPose()}>
            <Points>确认转换（预计 0.50 点，实际扣点以最终结果为准）</Points>
          </Button>
        )
      }
    >
      {text}
    </Message>
  );
}

function History({ work, view, onSelect }: PoseParts & { onSelect: () => void }) {
  const { historyItems, historyCursor, currentTask, busy, isPaging } = view;
  // An empty list with a cursor still has more to load, so the section stays for the sake of its
  // button.
  if (historyItems.length === 0 && !historyCursor) return null;
  return (
    <div className={s.section}>
      <SectionHead title="云端历史任务" />
      <div className={s.history}>
        {historyItems.map((task) => (
          <button
            key={task.mainTaskId}
            type="button"
            aria-pressed={task.mainTaskId === currentTask?.mainTaskId}
            onClick={() => {
              // Has to come before the request: the scrolling effect looks for this mark when the
              // new task id is drawn.
              onSelect();
              void work.selectHistoryTask(task.mainTaskId);
            }}
          >
            {historyText(task, view.taskItems.find((item) => item.mainTaskId === task.mainTaskId)?.task?.status)}
          </button>
        ))}
      </div>
      {historyCursor && (
        <div>
          <Button size="s" disabled={busy || isPaging} onClick={() => void work.loadMoreHistory()}>
            加载更多历史任务
          </Button>
        </div>
      )}
    </div>
  );
}

/** What the page has learned of a task is newer than the list. */
function historyText({ createdAt, count, mode, ...listed }: PoseTaskSummary, status = listed.status): string {
  // A mode that isn't in the list gives undefined, which the filter below takes out, so no
  // separator is left dangling at the end.
  const label = poseModes.find(({ value }) => value === mode)?.label;
  return [localTimeText(createdAt), `${count} 张`, poseStatusLabel(status), label].filter(Boolean).join(' · ');
}

function CurrentTaskDetails({ work, view, ref }: PoseParts & { ref: RefObject<HTMLDivElement | null> }) {
  const { currentTask: task } = view;
  // Without a task the ref stays empty, which the scrolling hook allows for.
  if (!task) return null;
  const { mainTaskId, mode, status, chargedPoints, refundedPoints, subTasks } = task;
  // Looked for in text tasks alone. The first unmatched picture speaks for the whole task, so
  // several of them still give one warning.
  const unmatched = mode === 'text' && subTasks.find(({ poseMatchStatus }) => poseMatchStatus === 'unmatched');
  return (
    <div ref={ref} className={s.section}>
      <SectionHead
        title="历史任务详情"
        note={`任务 ${mainTaskId} · ${poseStatusLabel(status)}`}
        end={
          <>
            {chargedPoints && <Points>{`实扣 ${chargedPoints} 点`}</Points>}
            {refundedPoints && <Points>{`已退 ${refundedPoints} 点`}</Points>}
          </>
        }
      />
      {unmatched && (
        <Message tone="warning" aria-label="姿势匹配提醒">
          {unmatched.poseWarning || '该描述暂无匹配姿势，姿势可能不稳定'}
        </Message>
      )}
      {status === 'quality_pending' && resultsOf(task).length > 0 && (
        <Message tone="info">图片已返回，仍在验姿；可以预览或保存待验图。</Message>
      )}
      <Wall>
        {subTasks.map((item, index) => (
          <PoseResultCard key={item.subTaskId} work={work} view={view} item={item} place={index + 1} />
        ))}
      </Wall>
    </div>
  );
}
