import type { PoseMode } from '../../core/api/pose/task-view.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { TaskStatus } from '../../core/base/task-states.ts';
import { createLastOrders, type ShownOrder } from '../../core/tasks/last-orders.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
import type { PoseFolderBatch, PoseFolderJob } from '../folder/folder-batch.ts';
import { type PosePendingRecord, photoFileOf } from '../requests/pending-records.ts';
import { selectionKeyOf } from '../requests/pose-sources.ts';
import type { PoseRequestInput } from '../requests/request-body.ts';
import { hasOutcome } from '../requests/settled-records.ts';
import { hasAllResults, isFinished } from '../results/task-view.ts';
import { isFrozen } from './model-choices.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseTaskItem, PoseView } from './pose-view.ts';
import { requestInput } from './request-input.ts';

/** What has been ordered of the photos already, so that the seller reads what the next press makes again. */
export function createOrderedPoses({ view, pending, storage, accountScope }: PoseBase) {
  /** How the requests of earlier starts had ended by then. */
  const ended = new Map<string, TaskStatus>();
  const orders = createLastOrders({
    loadGenerationTasks: () => listedTasks(view.getState(), ended),
    watchGenerationTasks: (notify) =>
      view.subscribe(({ taskItems }, before) => {
        if (taskItems !== before.taskItems) notify();
      }),
  });

  /** It was never sent, or refused before it had a card: then it has no record either, or one that is settled. */
  function isVoid(id: string, state: string): boolean {
    if (state !== 'unlisted') return state === 'unsent';
    const record = pending.find(id);
    return !record || hasOutcome(record, storage, accountScope);
  }

  /**
   * Pictures whose poses nobody has chosen have numbers. Whoever orders some after others have failed gets those of the
   * failed ones: that makes them good. Next come those that he doesn't have yet, or he would pay for them again unawares.
   */
  function numberedThings(mode: PoseMode, photoFile: string, wishes: string, count: number): string[] {
    const things = Array.from({ length: Math.max(count, mostNumbered) }, (_, place) => thingOf(mode, photoFile, place));
    const known = orders.known.getState();
    const turnOf = (thing: string) => {
      const alike = (known[thing] ?? []).filter((order) => order.wishes === wishes);
      const requests = alike.flatMap((order) => Object.entries(order.requests));
      const [, last = 'made'] = requests.findLast(([id, state]) => !isVoid(id, state)) ?? [];
      if (last === 'failed') return 0;
      return last === 'made' ? 2 : 1;
    };
    return things.toSorted((one, other) => turnOf(one) - turnOf(other)).slice(0, count);
  }

  /** Notes what earlier starts have ordered, press by press. */
  function readRecords(): void {
    const presses = new Map<string, PosePendingRecord[]>();
    for (const record of pending.readAll()) {
      const id = record.body.clientRequestId;
      // Earlier versions didn't write it down.
      if (!record.photoFile) continue;
      presses.set(record.batchId ?? id, [...(presses.get(record.batchId ?? id) ?? []), record]);
      if (!hasOutcome(record, storage, accountScope)) continue;
      ended.set(id, record.hasEnded || record.status === 'quote_changed' ? '生成失败' : '已完成');
    }
    for (const [first, ...others] of presses.values()) {
      if (!first) continue;
      const { body, photoFile = '' } = first;
      const records = [first, ...others];
      const wishes = wishesOf(body);
      const numbered = numberedThings(body.mode, photoFile, wishes, records.length);
      const thingAt = (record: PosePendingRecord, place: number) => {
        const [source] = record.body.poseSources ?? [];
        const isChosen = body.mode === 'image' && source;
        return isChosen ? thingOf('image', record.photoFile ?? '', selectionKeyOf(source)) : (numbered[place] ?? '');
      };
      const requests = records.map((record, place) => ({
        thing: thingAt(record, place),
        id: record.body.clientRequestId,
      }));
      orders.note(requests, wishes);
    }
  }

  function shownOrder(view: PoseView): ShownOrder {
    const { mode, folderMode, folderPhotos, customerImages } = view;
    const input = requestInput(view);
    const wishes = wishesOf(input);
    const files = mode === 'image' && folderMode ? folderPhotos : customerImages.slice(0, 1).map(({ file }) => file);
    const poses = input.poseSources?.map(selectionKeyOf);
    const thingsOf = (photoFile: string) =>
      poses?.map((pose) => thingOf(mode, photoFile, pose)) ?? numberedThings(mode, photoFile, wishes, input.count);
    return { things: files.flatMap((file) => thingsOf(photoFileOf(file))), wishes };
  }

  /** What the next press sends of a folder that has begun. Otherwise it sends all that is set up. */
  function restOfFolder() {
    const state = view.getState();
    return isFrozen(state) && state.folderPlan && unsentJobs(state.folderPlan, pending.readAll());
  }

  return {
    follow(): () => void {
      readRecords();
      return orders.follow();
    },

    /** Called at the press. Gives what takes the ids of its requests, in the order of its pictures. */
    press(): (ids: readonly string[]) => void {
      const { things, wishes } = shownOrder(view.getState());
      return (ids) =>
        orders.note(
          ids.map((id, place) => ({ thing: things[place] ?? '', id })),
          wishes,
        );
    },

    noteFolder(plan: PoseFolderBatch): void {
      orders.note(unsentJobs(plan, pending.readAll()), wishesOf(plan));
    },

    /** How many pictures the next press sends. */
    pictureCount: (): number => (restOfFolder() || shownOrder(view.getState()).things).length,

    repeatWarning(): string {
      const state = view.getState();
      const rest = restOfFolder();
      if (rest && state.folderPlan) {
        // It goes on where it stopped, and makes again only what was ordered elsewhere meanwhile.
        const things = rest.map(({ thing }) => thing);
        const standing = orders.standing({ things, wishes: wishesOf(state.folderPlan) });
        return repeatWarning({ ...standing, failed: 0, added: 1 });
      }
      const standing = orders.standing(shownOrder(state));
      // Drawn poses are others each time.
      const remade = state.mode === 'smart' ? { ...standing, added: 0, unsaved: 0 } : standing;
      return repeatWarning(remade, someFailed[state.mode === 'image' && state.folderMode ? 'folder' : state.mode]);
    },
  };
}

export type OrderedPoses = ReturnType<typeof createOrderedPoses>;

const fewer = '再次生成会重做并重新扣点，只补失败的图片请减少张数';
const someFailed = {
  image: '再次生成会重做并重新扣点，请只选择失败的姿势',
  folder: '再次生成会重做并重新扣点，只补失败的图片请用单张模特图',
  text: fewer,
  smart: fewer,
};

/** Pictures of one press without chosen poses. */
const mostNumbered = 5;

/** A picture is a photo in one of its poses. */
const thingOf = (mode: PoseMode, photoFile: string, pose: string | number) => JSON.stringify([mode, photoFile, pose]);

type Wishes = Pick<PoseRequestInput, 'modelId' | 'sizeTier' | 'generationMode' | 'aspectRatio' | 'textPrompt'>;
const wishesOf = ({ modelId, sizeTier, generationMode, aspectRatio, textPrompt }: Wishes): string =>
  JSON.stringify([modelId, sizeTier, generationMode, aspectRatio, textPrompt?.trim()]);

/** What a press sends of a folder. The others are looked up. */
function unsentJobs({ jobs, photos }: PoseFolderBatch, records: readonly PosePendingRecord[]) {
  const files = new Map(photos.map((photo) => [photo.key, photoFileOf(photo)]));
  const sent = new Set(records.flatMap(({ status, body }) => (status === 'quote_changed' ? [] : body.clientRequestId)));
  const isUnsent = ({ status, clientRequestId }: PoseFolderJob) =>
    status !== 'accepted' && status !== 'submit_unknown' && !sent.has(clientRequestId);
  return jobs.filter(isUnsent).map(({ clientRequestId: id, photoKey, source }) => ({
    thing: thingOf('image', files.get(photoKey) ?? '', selectionKeyOf(source)),
    id,
  }));
}

/** As the list of tasks would have them, where none of these stands. */
function listedTasks({ taskItems }: PoseView, ended: ReadonlyMap<string, TaskStatus>): StoredGenerationTask[] {
  const known = [...ended].map(([id, status]) => ({ id, status }));
  // Of what had ended earlier a card knows nothing more before the service has answered.
  const items = taskItems.filter(({ clientRequestId, task }) => task || !ended.has(clientRequestId));
  return [...known, ...items.flatMap(listedItem)].map((task) => ({
    ...task,
    businessMode: 'domestic',
    workspace: 'pose',
  }));
}

type ListedItem = Pick<StoredGenerationTask, 'id' | 'status' | 'taskId' | 'generationSubmissionState'>;

function listedItem({ clientRequestId: id, status, mainTaskId, task, saved }: PoseTaskItem): ListedItem[] {
  const sent = { id, taskId: mainTaskId };
  if (task && isFinished(task)) {
    if (!hasAllResults(task)) return [{ ...sent, status: '生成失败' }];
    return [{ ...sent, status: saved?.tone === 'danger' ? '保存失败' : '已完成' }];
  }
  if (mainTaskId) return [{ ...sent, status: '生成中' }];
  if (status === 'failed' || status === 'quote_changed') return [{ id, status: '生成失败' }];
  if (status === 'submit_unknown') return [{ id, status: '等待恢复' }];
  // It waits for the next press.
  if (status === 'queued') return [];
  return [{ id, status: '提交中', generationSubmissionState: 'unconfirmed' }];
}
