import { useState } from 'react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { mayRemoveTask } from '../../tasks/cards/card-state.ts';
import { ResultPreviewDialog } from '../../tasks/cards/result-preview-dialog.tsx';
import { useStoredTasks } from '../../tasks/cards/use-stored-tasks.ts';
import { Badge, Button, ButtonRow, Picture } from '../../ui/index.ts';
import { pageId } from './designer-base.ts';
import type { DesignerWork } from './designer-work.ts';
import { resultsOf } from './image-results.ts';
import { isImageOf, isReplaced, regenerationGroupId, regenerationsOf } from './regeneration-group.ts';
import { shownOutcome } from './set-progress.ts';
import s from './set-results.module.css';
import { mergeRegenerationGroup } from './set-slots.ts';
import { recordStatusLabel } from './shown-words.ts';

const mostEntries = 6;
/** Failures that were made good are needed to tell what their set shows. */
const all = () => true;

type SetHistoryProps = {
  work: DesignerWork;
  businessMode: BusinessMode;
  /** The page shows an earlier set from now on. */
  onShow: () => void;
};

/** The newest sets, each with its pictures. */
export function SetHistory({ work, businessMode, onShow }: SetHistoryProps) {
  const tasks = useStoredTasks(pageId, businessMode, all);
  const isImage = ({ id, generationBatchId: set }: StoredGenerationTask) => set !== undefined && set !== id;
  const hasSet = (task: StoredGenerationTask) => tasks.some(({ id }) => id === task.generationBatchId);
  // Of an image that was given up before it left there is nothing to see without its set.
  const isAlone = (task: StoredGenerationTask) => !hasSet(task) && !isAt(task, 'cancelled');
  const known = tasks.filter((task) => (!isImage(task) || isAlone(task)) && !isReplaced(task, tasks));
  const newest = known.slice(0, mostEntries);
  // Images that are made anew are newer than their set, and must not push it out.
  const groups = new Set(newest.map(({ id }) => regenerationGroupId(id, tasks)));
  const entries = known.filter((task) => newest.includes(task) || groups.has(task.id));
  if (entries.length === 0) return <p className="muted">暂无任务历史</p>;
  return (
    <div className={s.history}>
      {entries.map((task) => (
        <HistoryEntry key={task.id} task={task} tasks={tasks} work={work} onShow={onShow} />
      ))}
    </div>
  );
}

type HistoryEntryProps = Pick<SetHistoryProps, 'work' | 'onShow'> & {
  task: StoredGenerationTask;
  tasks: readonly StoredGenerationTask[];
};

/** What has become of a record. Images of a set that were made anew count, as when it is opened. */
function outcomeOf(task: StoredGenerationTask, tasks: readonly StoredGenerationTask[]) {
  const madeAnew = regenerationsOf(task.id, tasks).flatMap(({ image }) => image ?? []);
  if (madeAnew.length === 0) return { pictures: task.resultImages ?? [], ...recordStatusLabel(task) };
  const slots = mergeRegenerationGroup(task.id, tasks, false);
  const { status } = shownOutcome(task, slots, madeAnew);
  return { pictures: resultsOf(slots).map(({ url }) => url), ...recordStatusLabel(task, status) };
}

function HistoryEntry({ task, tasks, work, onShow }: HistoryEntryProps) {
  const { title = '商品套图', outputCount } = task;
  const { badge, label, pictures } = outcomeOf(task, tasks);
  const [isOpen, setOpen] = useState(false);
  const [opened, setOpened] = useState<number>();
  // With a record may go the only trace of a picture that is still being made.
  const mayGo = tasks.filter((one) => one === task || isImageOf(task.id, one)).every(mayRemoveTask);
  return (
    <details className={s.entry} name="set-history" onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary>
        <span className="cut" title={title}>
          {title}
        </span>
        <Badge state={badge}>{label}</Badge>
      </summary>
      {isOpen && (
        <div className={s.opened}>
          <div className={s.pictures}>
            {pictures.map((picture, place) => (
              <Picture
                key={picture}
                src={smallPreviewAddress(picture)}
                alt={`${title} 第 ${place + 1} 张`}
                fill
                onOpen={() => setOpened(place)}
              />
            ))}
          </div>
          <ButtonRow>
            <Button
              size="xs"
              onClick={() => {
                work.restoreTaskRecord(task);
                onShow();
              }}
            >
              {`查看 ${outputCount ?? pictures.length} 张`}
            </Button>
            <Button
              size="xs"
              kind="quiet"
              danger
              disabled={!mayGo}
              title={mayGo ? undefined : '任务仍在处理，完成后可删除'}
              onClick={() => work.deleteSetTask(task.id)}
            >
              删除任务
            </Button>
          </ButtonRow>
        </div>
      )}
      {opened !== undefined && (
        <ResultPreviewDialog title={title} images={pictures} index={opened} onClose={() => setOpened(undefined)} />
      )}
    </details>
  );
}
