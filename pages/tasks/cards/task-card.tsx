/*
 * Draws one stored task as a card: taskCardState turns the record into badge, texts and flags, and
 * these decide which picture, progress bar and buttons appear. The buttons either call the page's
 * handlers or go through useResave, which saves again or opens the folder and keeps the one line
 * of outcome that both share. Looking at a result sets openIndex, and the dialog stands there as
 * long as that is set. The record itself isn't changed here; what saving does to it comes back
 * through the task prop.
 */
import { useRef, useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { storedTaskCost } from '../../core/tasks/cost-labels.ts';
import { makesFilms } from '../../core/tasks/page-facts.ts';
import { formatExactPoints } from '../../core/tasks/points.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { isSavedFile } from '../../forms/assets/read-asset.ts';
import { Badge, Button, Card, Points } from '../../ui/index.ts';
import { previewImagesForMode, type TaskPreviewMode } from './card-images.ts';
import { mayRegenerate, taskCardState } from './card-state.ts';
import { Film } from './film.tsx';
import { filesMissing, openTaskFolder } from './missing-files.ts';
import { orderWords } from './order-words.ts';
import { type OnResave, resaveResults } from './resave-results.ts';
import { ResultPreviewDialog } from './result-preview-dialog.tsx';
import s from './task-card.module.css';
import { TaskPreviewGrid, TaskProgressBar } from './task-preview-grid.tsx';

/** What a page does with the tasks on its cards. */
export interface TaskCardHandlers {
  /** Has the pictures when their files are gone and their addresses have run out. */
  apiClient: Pick<ApiClient, 'queryTask'>;
  /** Takes the task up again in the page. */
  onRestore?: ((task: StoredGenerationTask, images: readonly string[]) => void) | undefined;
  /** In place of saving the images as they are. */
  onResave?: OnResave | undefined;
  onRegenerate?: ((task: StoredGenerationTask) => void) | undefined;
  /** Its button stays, or the second click of a double one would meet what moves into its place. */
  isRegenerateLocked?: boolean;
  /** The points that it costs, '' where nobody knows. Absent: what the task has cost. */
  regeneratePrice?: string | undefined;
}

type TaskCardProps = TaskCardHandlers & {
  task: StoredGenerationTask;
  images: readonly string[];
  previewMode: TaskPreviewMode;
  slotCount: number;
  model: string;
  /** Absent: the record has to stay. */
  onRemove?: ((taskId: string) => void) | undefined;
  onImageContextMenu?: ((task: StoredGenerationTask, image: string) => void) | undefined;
};

/** One task on the result wall. It follows its record from the first step to the saved picture. */
export function TaskCard(props: TaskCardProps) {
  const { task, images, previewMode, slotCount, model, onRemove, onRestore, onRegenerate, onImageContextMenu } = props;
  const { title, taskId, outputDir, chargedPoints } = task;
  // The default applies when the prop is undefined, so a page that passes '' keeps an empty price
  // and doesn't fall back to the old one. Without it, charged points of '0.5' are formatted, while
  // missing, zero or unreadable ones give '', since Number(undefined) is NaN and NaN > 0 is false.
  const { isRegenerateLocked, regeneratePrice = Number(chargedPoints) > 0 ? formatExactPoints(chargedPoints) : '' } =
    props;
  const state = taskCardState(task);
  const { failed, completed, cancelled, awaitingRecovery, notAccepted, needsSeller, statusText } = state;
  const isWaiting = state.badge === 'wait';
  const isFilm = makesFilms(task);
  // Undefined for a task of pictures, and for a film that has no result yet. The grid then gets no
  // content of its own for the single square.
  const [film] = isFilm ? images : [];
  // Undefined means closed. The first picture has index 0, so this has to be compared with
  // undefined and not tested for truth.
  const [openIndex, setOpenIndex] = useState<number>();
  const resave = useResave(props);

  const look = () => {
    // Both may happen at one press: the page takes the task up and the dialog opens over it. A
    // task without images is just handed to the page.
    onRestore?.(task, images);
    if (images.length > 0) setOpenIndex(0);
  };
  // A finished picture speaks for itself, and where nothing goes on, nothing runs.
  const showsProgress = !notAccepted && !awaitingRecovery && !completed && !cancelled && !isWaiting;

  return (
    <Card
      title={title || '生成任务'}
      thing={task.details?.outfitPairId ?? task.details?.orderedThing}
      cutEnd={task.page === 'pose_generation'}
      namesFiles={task.page === 'outfit_batch'}
      badge={
        <Badge state={state.badge} bare>
          {statusText}
        </Badge>
      }
      error={state.failureText}
      outcome={resave.outcome}
      waiting={needsSeller}
      closeLabel="关闭任务卡片"
      onClose={onRemove && (() => onRemove(task.id))}
      picture={
        <TaskPreviewGrid
          mode={previewMode}
          images={previewImagesForMode(images, previewMode)}
          slotCount={slotCount}
          taskTitle={title}
          failed={failed}
          completed={completed}
          cancelled={cancelled}
          waiting={isWaiting}
          progress={completed || failed ? 100 : 0}
          pendingLabel={completed || (failed && !needsSeller) ? undefined : statusText}
          singleSquareContent={
            film && (
              <Film
                key={film}
                src={film}
                alt={`${title || '任务'}结果`}
                problem={isSavedFile(film) && filesMissing}
                onOpen={() => setOpenIndex(0)}
              />
            )
          }
          onOpen={setOpenIndex}
          onImageContextMenu={(image) => onImageContextMenu?.(task, image)}
        />
      }
      progress={showsProgress && <TaskProgressBar failed={failed} completed={completed} />}
      actions={
        <>
          {(onRestore || images.length > 0) && (
            <Button kind="quiet" size="xs" onClick={look}>
              查看
            </Button>
          )}
          {images.length > 0 && (
            <Button kind="quiet" size="xs" busy={resave.isRunning && '保存中…'} onClick={resave.run}>
              重新保存
            </Button>
          )}
          {onRegenerate && mayRegenerate(task) && (
            <Button kind="quiet" paid size="xs" disabled={isRegenerateLocked} onClick={() => onRegenerate(task)}>
              重新生成 <Points>{regeneratePrice}</Points>
            </Button>
          )}
          {outputDir && (
            <Button kind="quiet" size="xs" onClick={() => void resave.openFolder(outputDir)}>
              打开目录
            </Button>
          )}
        </>
      }
    >
      <Order task={task} />
      <p>{publicTaskCode(taskId) || `任务 ${task.id.slice(-6)}`}</p>
      <p className="num">
        {isFilm ? (
          task.details?.seconds && <span>{`${task.details.seconds} 秒`}</span>
        ) : (
          <span>{`${Number(task.outputCount) || images.length || 1} 张`}</span>
        )}
        {model && <span>{model}</span>}
        <Cost task={task} />
      </p>
      {openIndex !== undefined && (
        <ResultPreviewDialog
          title={title}
          images={images}
          areFilms={isFilm}
          index={openIndex}
          onClose={() => setOpenIndex(undefined)}
        />
      )}
    </Card>
  );
}

function Order({ task }: { task: StoredGenerationTask }) {
  const words = orderWords(task);
  // Without words there is no paragraph at all, so no empty line takes up room on the card.
  if (words.length === 0) return null;
  return (
    <p className={s.order} data-copyable title={words.join(' · ')}>
      {words.map((text) => (
        <span key={text} className="cut">
          {text}
        </span>
      ))}
    </p>
  );
}

function Cost({ task }: { task: StoredGenerationTask }) {
  const text = storedTaskCost(task);
  // The cost comes as text that may be a number or a sentence. '0.5' is finite and is shown as
  // points; words give NaN and stay plain text.
  return Number.isFinite(Number(text)) ? <Points>{text}</Points> : <span>{text}</span>;
}

/**
 * Holds what the two buttons of a card have in common. Both work with the task and images of the
 * render in which they were pressed.
 */
function useResave({ task, images, apiClient, onResave }: TaskCardProps) {
  // Kept beside the state because it changes at once. Two clicks before the next render would both
  // read isRunning as false, and the pictures would be saved twice.
  const running = useRef(false);
  const [isRunning, setRunning] = useState(false);
  const [outcome, setOutcome] = useState<string>();
  // Counts the presses of both buttons. If opening a folder was press 1 and saving became press 2,
  // the late answer about the folder finds 1 against 2 and is dropped, so it can't replace the
  // newer outcome.
  const lastPress = useRef(0);

  async function run() {
    // A press that is turned away here doesn't raise the count, so the answer of a folder that is
    // still opening remains welcome.
    if (running.current || images.length === 0) return;
    lastPress.current += 1;
    running.current = true;
    setRunning(true);
    try {
      // An undefined answer is set too. It clears what an earlier press has left, for instance
      // when the page's onResave has done the saving.
      setOutcome(await resaveResults(task, images, { apiClient, onResave }));
    } catch (error) {
      // The button doesn't wait for this promise, so a failure has to end here, as words on the
      // card.
      setOutcome(messageForSeller(error));
    } finally {
      // Also reached after a failure, or the button would stay busy and refuse later presses.
      running.current = false;
      setRunning(false);
    }
  }

  async function openFolder(folder: string) {
    // Raised before the wait, so that the number belongs to this press whatever is pressed
    // meanwhile.
    const press = ++lastPress.current;
    const problem = await openTaskFolder(folder, images);
    // A drive that has gone may take longer than saving elsewhere.
    if (press === lastPress.current) setOutcome(problem);
  }
  return { run, isRunning, outcome, openFolder };
}
