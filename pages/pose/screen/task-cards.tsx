/*
 * Draws the cards for pose results in two settings: one for a request on the wall, one for a
 * picture of the opened task. Both work out their words, errors and save button and leave the
 * common frame to ResultCard, which picks between the picture and a placeholder. The cards hold no
 * state of their own; presses go to the workspace. Whether a picture may be opened is handed along
 * as a function, so it can be asked again at the time of use.
 */
import { ChevronRight, Clock, ImageOff } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import type { PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';
import { publicTaskFailureMessage } from '../../core/tasks/public-texts.ts';
import { Badge, Button, Card, CardStage, Icon, Points, Progress } from '../../ui/index.ts';
import { PoseResultImage } from '../results/result-image.tsx';
import { hasPoseResult, resultsOf } from '../results/task-view.ts';
import type { PoseTaskItem, PoseView } from '../workspace/pose-view.ts';
import type { PoseWorkspace } from '../workspace/pose-workspace.ts';
import { type CardWords, itemWords, resultWords, syncingResult } from './card-words.ts';
import s from './pose.module.css';

/** What the page's parts are given. */
export interface PoseParts {
  work: PoseWorkspace;
  view: PoseView;
}

type ResultCardProps = {
  work: PoseWorkspace;
  title: string;
  words: CardWords;
  /**
   * Undefined until the request has a known task; the card then shows its stage text instead of a
   * picture.
   */
  task: PoseTaskView | undefined;
  /** The picture that it shows. */
  result: PoseSubTask | undefined;
  label: string;
  /** Whether the picture may still be opened. */
  isCurrentResult: () => boolean;
  /**
   * Comes from the caller because the two settings save differently: one request's results, or
   * those of the opened task. It is shown only beside a result.
   */
  save: ReactNode;
  error?: string | undefined;
  outcome?: string | undefined;
  children?: ReactNode;
};

/**
 * What isn't named here, such as title, error, outcome and children, passes straight on to Card.
 */
function ResultCard({ work, words, task, result, label, isCurrentResult, save, ...card }: ResultCardProps) {
  const { state, badge, stage, status } = words;
  // Hands over the check itself and not its present answer, so the workspace can ask it later,
  // when the card may show something else.
  const preview = () => task && result && work.openResultPreview(task.mainTaskId, result, isCurrentResult);
  // Only failed and idle cards have an icon of their own. For other states the lookup gives
  // undefined, and the prop is then left out instead of being passed as undefined.
  const icon = { fail: ImageOff, idle: Clock }[state as string];
  return (
    <Card
      {...card}
      picture={
        task && result ? (
          <PoseResultImage
            client={work.apiClient}
            mainTaskId={task.mainTaskId}
            item={result}
            label={label}
            onPreview={preview}
          />
        ) : (
          <CardStage {...(icon && { icon })} failed={state === 'fail'}>
            {stage}
          </CardStage>
        )
      }
      progress={(state === 'run' || state === 'fail') && <Progress state={state} aria-label="生成进度" />}
      badge={
        <span title={status}>
          <Badge state={state} bare>
            {badge}
          </Badge>
        </span>
      }
      waiting={task?.status === 'quality_pending'}
      actions={
        result && (
          <>
            <Button kind="quiet" size="xs" disabled={!isCurrentResult()} onClick={preview}>
              查看
            </Button>
            {save}
          </>
        )
      }
    />
  );
}

/** What is said of a request while the service can't be asked about it. */
const recovering = '正在恢复连接';

/** Why the service gave the task up. */
const failureOf = (task: PoseTaskView | undefined) => (task?.message ? publicTaskFailureMessage(task) : undefined);

/**
 * The pose and the note arrive as finished strings, which memo compares by value. Handing over the
 * whole view instead would redraw each card with every change of the page's state.
 */
type PoseTaskItemCardProps = {
  work: PoseWorkspace;
  item: PoseTaskItem;
  /** What the library calls its pose now, where that is known: its number is only the place in its run. */
  pose: string | undefined;
  /** What is to be known before the next press. */
  note: string;
};

/** One request and its picture. A folder has hundreds, and typing changes none of them. */
export const PoseTaskItemCard = memo(function PoseTaskItemCard({ work, item, pose, note }: PoseTaskItemCardProps) {
  const { clientRequestId: id, task, error, saving, saved } = item;
  // The card has room for one picture and takes the first result; without a task or a result this
  // is undefined.
  const [result] = resultsOf(task);
  const isChecking = task?.status === 'quality_pending';
  // The first picture with a code speaks for the task, even if others carry one too.
  const errorCode = task?.subTasks.find((one) => one.errorCode)?.errorCode;
  const words = itemWords(item);
  // This one text in the error field isn't a failure. It is kept out of the red error line and
  // shown as a plain paragraph, unless the badge already says the same.
  const isRecovering = error === recovering;
  // The request's own error goes before the reason that the task gives.
  const reason = isRecovering ? undefined : error || failureOf(task);
  // A failed save is reported as an error, but only where no other reason stands. A successful one
  // goes to the outcome line, where it takes precedence over the note.
  const isUnsaved = saved?.tone === 'danger';
  const saveLabel = isChecking ? '保存待验图' : '保存这张';
  return (
    <ResultCard
      work={work}
      title={`姿势 ${item.batchIndex + 1}`}
      words={words}
      task={task}
      result={result}
      label="查看该姿势结果"
      isCurrentResult={() => Boolean(task && result && work.isCurrentItemResult(id, task, result))}
      error={reason || (isUnsaved ? saved.text : undefined)}
      outcome={(!isUnsaved && saved?.text) || note || undefined}
      save={
        <Button kind="quiet" size="xs" busy={saving && '保存中…'} onClick={() => void work.saveTaskItemResults(id)}>
          {saveLabel}
        </Button>
      }
    >
      {pose && (
        <p>
          <span className="cut" title={pose}>{`姿势库：${pose}`}</span>
        </p>
      )}
      {isChecking && result && <p title="图片已返回，仍在验姿；可以预览或保存待验图。">待验图可预览、保存</p>}
      {errorCode && <p className="code">{errorCode}</p>}
      {isRecovering && words.badge !== recovering && <p>{recovering}</p>}
      {syncingResult(task) && !result && <p>图片正在同步</p>}
      <TaskDetails item={item} />
    </ResultCard>
  );
});

function TaskDetails({ item: { mainTaskId, receiptId, task } }: { item: PoseTaskItem }) {
  const { chargedPoints, refundedPoints } = task ?? {};
  // Nothing to tell, so no empty fold-out is drawn.
  if (!mainTaskId && !receiptId && !chargedPoints && !refundedPoints) return null;
  // 'template:a' becomes 'a'. Another receipt gives false here and is shown whole, as a reference
  // picture.
  const template = receiptId.startsWith('template:') && receiptId.slice('template:'.length);
  return (
    <details className={s.details}>
      <summary>
        任务详情 <Icon of={ChevronRight} size={12} />
      </summary>
      {mainTaskId && <p title={mainTaskId}>{`任务 ${mainTaskId}`}</p>}
      {receiptId && <p title={receiptId}>{template ? `模板 ${template}` : `参考图 ${receiptId}`}</p>}
      {chargedPoints && (
        <p>
          实扣 <Points>{`${chargedPoints} 点`}</Points>
        </p>
      )}
      {refundedPoints && (
        <p>
          已退 <Points>{`${refundedPoints} 点`}</Points>
        </p>
      )}
    </details>
  );
}

/** One result of the opened task. */
export function PoseResultCard({ work, view, item, place }: PoseParts & { item: PoseSubTask; place: number }) {
  // Saving is held back while the page is busy, as the button stores the results of the opened
  // task and not just this picture.
  const { currentTask: task, busy } = view;
  if (!task) return null;
  return (
    <ResultCard
      work={work}
      title={`第 ${place} 张`}
      words={resultWords(task, item)}
      task={task}
      result={hasPoseResult(item) ? item : undefined}
      label={`查看第${place}张结果`}
      isCurrentResult={() => work.isCurrentTaskResult(task, item)}
      error={failureOf(task)}
      save={
        <Button kind="quiet" size="xs" disabled={busy} onClick={() => void work.saveCurrentTaskResults()}>
          {task.status === 'quality_pending' ? '保存待验图' : '保存结果'}
        </Button>
      }
    >
      {item.errorCode && <p className="code">{item.errorCode}</p>}
    </ResultCard>
  );
}
