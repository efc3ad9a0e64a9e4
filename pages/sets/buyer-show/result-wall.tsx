import { Camera } from 'lucide-react';
import { memo, type ReactNode, useEffect, useRef, useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { droppedGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { useNotice } from '../../forms/use-notice.ts';
import { openTaskFolder } from '../../tasks/cards/missing-files.ts';
import { inOrderOfCreation, shownTasks, useStoredTasks } from '../../tasks/cards/use-stored-tasks.ts';
import { Button, Empty, SectionHead, Viewer, Wall } from '../../ui/index.ts';
import { type BuyerShowPageId, photosOfShow, taskPreviewImages } from './buyer-show-workflow.ts';
import s from './result-wall.module.css';
import { maySaveShow, type SaveOriginal, saveShowAgain } from './save-show-again.ts';
import { ShowCard, ShowRow, type WallEntry } from './wall-entries.tsx';

/** Older ones that are settled are found on the history page. */
const shownRows = 30;

/** A stopped batch may have given up a hundred requests that never left. */
const wasWanted = (task: StoredGenerationTask) => !isAt(task, 'cancelled');

const noneHasComment = () => false;

type BuyerShowResultWallProps = {
  apiClient: ApiClient;
  businessMode: BusinessMode;
  page: BuyerShowPageId;
  /** The page is at work: nothing is saved meanwhile. */
  busy: boolean;
  /** Saves pictures of the newer road through the page's own workflow. */
  onSaveOriginal: SaveOriginal;
  /** Stands beside the photos. */
  renderComment?: ((task: StoredGenerationTask) => ReactNode) | undefined;
  /**
   * It was paid for and stands nowhere else, so its row stays: also when its photos failed and were made since, and when the
   * list of tasks has dropped them.
   */
  hasComment?: ((task: StoredGenerationTask) => boolean) | undefined;
};

/** The buyer shows of a page, the newest first. What is typed into the page leaves them alone. */
export const BuyerShowResultWall = memo(function BuyerShowResultWall(props: BuyerShowResultWallProps) {
  const { apiClient, businessMode, page, busy, onSaveOriginal, renderComment, hasComment = noneHasComment } = props;
  const listed = useStoredTasks(page, businessMode, wasWanted);
  const ids = new Set(listed.map(({ id }) => id));
  const dropped = pageTasks(page, businessMode, droppedGenerationTasks()).filter(({ id }) => !ids.has(id));
  const rows = inOrderOfCreation([...listed, ...dropped.filter(hasComment)]);
  const shown = new Set(
    shownTasks(
      rows.filter((task) => !isMadeGood(task)),
      shownRows,
    ),
  );
  const tasks = rows.filter((task) => shown.has(task) || hasComment(task));
  const [preview, setPreview] = useState<{ images: readonly string[]; position: number }>();
  const saving = useSaving(apiClient, onSaveOriginal);

  if (tasks.length === 0) return <Empty icon={Camera} title="生成后可在这里查看和保存图片" />;

  const entries = tasks.map((task): WallEntry => {
    const images = taskPreviewImages(task);
    const { id, outputDir } = task;
    return {
      task,
      images: Array.from({ length: photosOfShow }, (_, index) => images[index]),
      outcome: saving.outcomeOf(id),
      onOpen: (position) => setPreview({ images, position }),
      actions: (
        <>
          <Button
            size="xs"
            busy={saving.savingId === id && '保存中…'}
            disabled={busy || saving.savingId !== '' || !maySaveShow(task, images)}
            onClick={() => void saving.save(task, images)}
          >
            保存图片
          </Button>
          {outputDir && (
            <Button size="xs" onClick={() => void saving.openFolder(id, outputDir, images)}>
              打开目录
            </Button>
          )}
        </>
      ),
    };
  });
  return (
    <>
      {page === 'buyer_show_batch' ? (
        <>
          <SectionHead title="生成结果" note={tasks.length} />
          {/* Four photos on each card have to be told apart. */}
          <Wall min={200}>
            {entries.map((entry) => (
              <ShowCard key={entry.task.id} {...entry} />
            ))}
          </Wall>
        </>
      ) : (
        <ul className={s.shows}>
          {entries.map((entry) => (
            <ShowRow key={entry.task.id} {...entry} comment={renderComment?.(entry.task)} />
          ))}
        </ul>
      )}
      {preview && (
        <Viewer
          label="买家秀图片预览"
          closeLabel="关闭买家秀预览"
          title="买家秀"
          position={preview.position}
          count={preview.images.length}
          onMove={(position) => setPreview({ ...preview, position })}
          onClose={() => setPreview(undefined)}
        >
          <img src={preview.images[preview.position - 1]} alt={`买家秀第 ${preview.position} 张`} />
        </Viewer>
      )}
    </>
  );
});

/** One save at a time. What comes of it when the page has gone changes nothing. */
function useSaving(apiClient: ApiClient, saveOriginal: SaveOriginal) {
  const isMounted = useRef(false);
  const running = useRef(false);
  const [savingId, setSavingId] = useState('');
  const { press, message, about } = useNotice({});
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  async function save(task: StoredGenerationTask, images: readonly string[]) {
    if (running.current) return;
    running.current = true;
    setSavingId(task.id);
    const tell = press();
    const outcome = await saveShowAgain(task, images, { apiClient, saveOriginal, isWanted: () => isMounted.current });
    running.current = false;
    setSavingId('');
    tell(outcome, false, { tasks: [task.id] });
  }

  async function openFolder(id: string, folder: string, images: readonly string[]) {
    // A save that is under way still tells what came of it.
    const tell = running.current ? () => {} : press();
    tell(await openTaskFolder(folder, images), false, { tasks: [id] });
  }
  return { savingId, save, openFolder, outcomeOf: (id: string) => (about.includes(id) ? publicText(message) : '') };
}
