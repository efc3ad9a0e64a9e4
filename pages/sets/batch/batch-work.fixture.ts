/*
 * Builds orders and a whole batch environment for tests, with storage in memory, a clock moved by
 * the test and an API client that answers locally. `batchPages` wires the store, follower and work
 * together and records calls in `sent`, `saved`, `uploaded` and `queried`. The functions in
 * `answers` are looked up at each call, so a test can replace one midway to delay or fail a step.
 * Calling `start` again gives a fresh follower and work over the same storage.
 */
import { vi } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { movedClock } from '../../core/tasks/moved-clock.fixture.ts';
import { createLegacySweep } from '../../core/tasks/older-requests/legacy-sweep.ts';
import type { ResultsToSave } from '../../core/tasks/saving/save-results.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import { createTaskStore } from '../../core/tasks/store/task-store.ts';
import { normalizeTemplateRecord, type TemplateRecord } from '../../forms/templates/template-record.ts';
import { createBatchFollower } from './batch-follower.ts';
import { noBatchMaterials, withProducts } from './batch-lines.ts';
import type { BatchSettings } from './batch-settings.ts';
import { type BatchOrder, createBatchWork } from './batch-work.ts';
import { linesOf, thingOfLine } from './ordered-lines.ts';
import { startBatchRun } from './start-batch-run.ts';

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };

const settings: BatchSettings = {
  outputDir: 'D:\\素材',
  imageModel: 'image_gpt',
  imageRatio: '3:4',
  imageResolution: '1K',
  matchMode: 'normal',
  videoRatio: '9:16',
  videoDuration: '6',
  videoResolution: '720P',
  videoTaskCount: 3,
  videoScripts: [],
};

/**
 * Content and time depend on nothing but the name, so two calls with one name give files that look
 * alike.
 */
export const photo = (name: string): File => new File([name], name, { type: 'image/jpeg', lastModified: 1 });

/** A template for detail pages that says so. */
export function template(name: string, payload: Fields = {}): TemplateRecord {
  const record = normalizeTemplateRecord({ id: name, name, group: 'detail', workspace: '详情页图片', payload });
  // Throws at once, so a test gets a real record and needn't check for a missing one.
  if (!record) throw new Error(`No template: ${name}`);
  return record;
}

type OrderChanges = Partial<Omit<BatchOrder, 'settings' | 'materials'>> & {
  settings?: Partial<BatchSettings>;
  materials?: Partial<BatchOrder['materials']>;
};

/** A batch of these photos. */
export function batchOrder(photos: readonly string[], { settings: own, materials, ...changes }: OrderChanges = {}) {
  // Given materials replace whole fields. Passing `productFiles` here doesn't rebuild the
  // bindings, which still follow from `photos`.
  const products = { ...withProducts(noBatchMaterials, photos.map(photo)), ...materials };
  return {
    taskType: 'detail',
    templates: [],
    orderedPictures: new Map<string, File>(),
    ...changes,
    settings: { ...settings, ...own },
    materials: products,
  } as const;
}

/** The pages for batches without their screens, on a clock that moves when it is told to. */
export function batchPages() {
  beginAccountScope(session);
  const storage = memoryStorage();
  // The same storage is handed to the store and the follower, so code that reads the global sees
  // their records.
  vi.stubGlobal('localStorage', storage);
  // A count of 9 gives tiles 0 to 8; without a count there is one.
  const sliceGeneratedImage = async ({ displayOutputCount = 1 }) => ({
    ok: true,
    previewUrls: Array.from({ length: displayOutputCount }, (_, index) => `plrn-local://tile/${index}.png`),
  });
  vi.stubGlobal('window', { pelorin: { sliceGeneratedImage }, addEventListener() {}, dispatchEvent() {} });
  const { clock, pass, passWhile } = movedClock();
  const sent: Fields[] = [];
  const saved: ResultsToSave[] = [];
  const uploaded: string[] = [];
  const answers = {
    /** How long a file takes, or why it fails. */
    upload: async (_name: string): Promise<void> => undefined,
    // The id is made from the request's own, so a test can tell which request a task belongs to:
    // `a` gives `t_a`.
    submit: (body: Fields): unknown => ({ task_id: `t_${body.client_request_id}`, status: 'submitted' }),
    query: (taskId: string): unknown => ({ status: 'completed', result_urls: [`https://media.example/${taskId}.png`] }),
    /** The reason why an image can't be saved. */
    save: (_folder: string): string => '',
  };
  const submit = async (body: Fields, onBody?: (body: Fields) => void) => {
    // Awaited before the body is recorded: if the callback throws, nothing counts as sent. An
    // error from `answers.submit` comes after the recording, so that request does count.
    await onBody?.(body);
    sent.push(body);
    return answers.submit(body);
  };
  const queried: string[] = [];
  const api = {
    submitGeneration: submit,
    submitDetailGeneration: submit,
    async queryTask(taskId: string) {
      queried.push(taskId);
      return answers.query(taskId);
    },
  } as unknown as ApiClient;

  // Wrapped in a function, so that an `answers.save` replaced later still takes effect.
  const host = savingHost((_image, _place, folder) => answers.save(folder));
  const listeners = new Set<() => void>();
  const announce = () => {
    for (const listener of listeners) listener();
  };
  const parts = {
    tasks: createTaskStore({ storage, now: clock.now, announce }),
    clock,
    async upload(_client: unknown, [file]: readonly File[]) {
      // A name enters `uploaded` only once its upload has succeeded. One file is taken from each
      // call.
      await answers.upload(file?.name ?? '');
      uploaded.push(file?.name ?? '');
      return [`https://up.example/${file?.name}`];
    },
    save(results: ResultsToSave) {
      saved.push(results);
      return host.save(results);
    },
    keepPreviews: () => undefined,
    announceQuotaChange: () => undefined,
  };

  /** The program as it is after a start: two pages that look at the same batches. */
  function start() {
    const follower = createBatchFollower({ apiClient: api, parts, storage });
    // Each call makes another work on the same follower, as when a second page is opened.
    const open = () =>
      createBatchWork({
        apiClient: api,
        businessMode: 'domestic',
        parts: parts as never,
        follower,
        session: () => session,
      });
    const state = { businessMode: 'domestic', taskType: 'detail', isPreparing: false } as const;
    // The follower of an earlier start must no longer hear the store, or two of them would react
    // to each change.
    listeners.clear();
    listeners.add(() => follower.look(state));
    // Every change in the store is looked at twice, once for each task type.
    listeners.add(() => follower.look({ ...state, taskType: 'video' }));
    const work = open();
    // The pictures are read at the moment of the call and replace those in the order, just as the
    // page takes them from the view.
    const onPage = (order: BatchOrder) => ({ ...order, orderedPictures: work.view.getState().orderedPictures });
    return {
      work,
      openAnother: open,
      follower,
      run: (order: BatchOrder) => startBatchRun(work, onPage(order)),
      /** How much of what a press makes the seller has already. */
      countOwn(order: BatchOrder): number {
        const things = linesOf(onPage(order)).map((line) => thingOfLine('domestic', order, line));
        return countOwn(parts.tasks.ownThings(), things);
      },
      messages: () => follower.notices.getState().map(({ message }) => message),
      lookAfter: (taskType: BatchOrder['taskType'] = 'detail') => follower.lookAfter({ ...state, taskType }),
    };
  }

  /** The same seller, or another one; what has lost its page is looked after by the new sweep. */
  function signInAnew(actor_user_id = session.actor_user_id) {
    // Without an argument the same seller signs in again. Tasks stay in the store, and no new
    // follower is made here.
    beginAccountScope({ ...session, actor_user_id });
    return createLegacySweep(api, actor_user_id, parts);
  }

  // Sorted by id as text, so the order doesn't depend on the store, but `batch-10` comes before
  // `batch-2`.
  const lines = () => parts.tasks.loadGenerationTasks().toSorted((one, other) => one.id.localeCompare(other.id));
  return { api, answers, sent, saved, uploaded, queried, parts, lines, start, signInAnew, pass, passWhile };
}
