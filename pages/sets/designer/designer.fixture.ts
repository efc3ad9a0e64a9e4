import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { imageService } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { createImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { chooseOutputDir } from '../../core/tasks/saving/move-to-folder.ts';
import type { ResultsToSave } from '../../core/tasks/saving/save-results.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { pageStore } from '../../core/tasks/store/memory-storage.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { createTaskStore, taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';
import { pageId } from './designer-base.ts';
import { createDesignerWork, type DesignerWork } from './designer-work.ts';
import type { SetMaterial } from './materials.ts';

/** A photo that is with the service. The page gives it a number. */
export const materialOf = (name: string, role = 'reference'): SetMaterial => {
  const url = `https://up.example/${name}.png`;
  const identity = { id: name, token: '', label: '', asset_id: `asset-${name}`, signature: name };
  return { ...identity, url, preview_url: url, role, fileName: `${name}.png` };
};

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };

/** Prompts as the service writes them. */
export const analysisReply = (count: number, changes: Fields = {}) => ({
  status: 'completed',
  data: {
    analysis_id: 'a1',
    items: Array.from({ length: count }, (_, place) => ({ index: place + 1, prompt: `4:5 竖版，第 ${place + 1} 屏` })),
  },
  ...changes,
});

/** The page for product sets without a screen, on a clock that moves only when it is told to. */
export function designerPage() {
  let account = beginAccountScope(session);
  const storage = pageStore();
  const newer = imageService();
  const sentOlder: Fields[] = [];
  const analyses: Fields[] = [];
  const saved: ResultsToSave[] = [];
  const answers = Object.assign(newer.answers, {
    submitOlder: (body: Fields): unknown => ({ task_id: `old_${body.client_request_id}`, status: 'processing' }),
    queryOlder: (taskId: string): unknown => ({
      status: 'completed',
      charged_points: '0.8',
      result_urls: [`https://media.example/${taskId}.png`],
    }),
    analyse: (_body: Fields): unknown => ({ task_id: 'an1', status: 'running' }),
    queryAnalysis: (_taskId: string): unknown => analysisReply(4),
    querySet: (_taskId: string): unknown => ({ status: 'running' }),
    /** The reason why an image can't be saved. */
    save: (_image: string, _folder: string): string => '',
    canSave: (): boolean => true,
  });
  const api = {
    ...newer.api,
    submitGeneration: async (body: Fields, onBody?: (body: Fields) => void) => {
      await onBody?.(body);
      sentOlder.push(body);
      return answers.submitOlder(body);
    },
    queryTask: async (taskId: string, route?: string) =>
      route === 'v2' ? answers.query(taskId.slice('v2_'.length)) : answers.queryOlder(taskId),
    analyzeEcommerceSet: async (body: Fields) => {
      analyses.push(body);
      return answers.analyse(body);
    },
    getEcommerceSetAnalysisTask: async (taskId: string) => answers.queryAnalysis(taskId),
    getEcommerceSetTask: async (taskId: string) => answers.querySet(taskId),
    getEcommerceSetCapabilities: async () => ({}),
  };

  let time = Date.now();
  const waiting = new Set<{ until: number; go: () => void }>();
  const clock = {
    now: () => time,
    pause: (ms: number) => new Promise<void>((go) => waiting.add({ until: time + ms, go })),
  };
  /** Lets time pass, second by second, and everything happen that is due. */
  async function pass(seconds: number): Promise<void> {
    for (let second = 0; second <= seconds; second += 1) {
      const due = [...waiting].filter(({ until }) => until <= time);
      for (const pause of due) {
        waiting.delete(pause);
        pause.go();
      }
      if (due.length > 0 || second === 0) await new Promise((resolve) => setTimeout(resolve, 0));
      if (second < seconds) time += 1_000;
    }
  }

  const host = savingHost((image, _, folder) => answers.save(image, folder));
  const pages: DesignerWork[] = [];
  const announce = (event: string) => event === taskStoreChangeEvent && pages.at(-1)?.followTasks();
  const store = createTaskStore({ storage, now: clock.now, announce });
  /** What the list had dropped when the program ended. */
  let forgotten = new Set<StoredGenerationTask>();
  const tasks = {
    ...store,
    droppedGenerationTasks: () => store.droppedGenerationTasks().filter((task) => !forgotten.has(task)),
  };

  /** The page as it is after a start of the program, or after signing in again. */
  function open(): DesignerWork {
    const work = createDesignerWork({
      account,
      apiClient: api as unknown as ApiClient,
      businessMode: 'domestic',
      page: () => ({ session, outputDir: page.outputDir }),
      parts: {
        tasks,
        storage,
        ledger: createImageRecoveryLedger(storage),
        clock,
        upload: (async (_client: unknown, files: readonly File[]) =>
          files.map(({ name }) => ({ url: `https://up.example/${name}`, assetId: `asset-${name}` }))) as never,
        save: (results) => {
          saved.push(results);
          return host.save(results);
        },
        canSave: () => answers.canSave(),
        keepPreviews: () => undefined,
        announceQuotaChange: () => undefined,
        refuseFullDisk: async () => undefined,
        announceLateAnswer: () => pages.at(-1)?.takeLateAnswer(),
      },
    });
    pages.push(work);
    work.start();
    return work;
  }

  const page = {
    storage,
    answers,
    /** Bodies of the older road, ids of the newer one, and analyses, in the order in which they left. */
    sentOlder,
    sentNewer: newer.sent,
    analyses,
    saved,
    open,
    pass,
    pause: clock.pause,
    /** The program dies, or the seller signs out. */
    leave(work: DesignerWork): void {
      account = beginAccountScope(session);
      work.stop();
      forgotten = new Set(store.droppedGenerationTasks());
    },
    chooseFolder(folder: string): void {
      page.outputDir = folder;
      chooseOutputDir(pageId, folder, { apiClient: api, businessMode: 'domestic' });
    },
    tasks,
    /** Nobody works for some days, and the page stays open. */
    async rest(days: number): Promise<void> {
      time += days * 86_400_000;
      await pass(1);
    },
    /** So many records of other pages end that the list of tasks has no place for others. */
    async workElsewhere(count = 120): Promise<void> {
      const updatedAt = new Date(time).toISOString();
      const idOf = (place: number) => `${updatedAt} ${place}`;
      const others = Array.from({ length: count }, (_, place) =>
        storedTask({ id: idOf(place), updatedAt, createdAt: updatedAt, status: '已完成' }),
      );
      tasks.upsertGenerationTasks(others);
      await pass(1);
    },
    put: (records: readonly StoredGenerationTask[]) => tasks.upsertGenerationTasks(records),
    /** The record of the newest set, and its images in their order. */
    set() {
      const orderOf = ({ createdAt, id }: StoredGenerationTask) => `${createdAt} ${id}`;
      const all = tasks.loadGenerationTasks().toSorted((one, other) => orderOf(one).localeCompare(orderOf(other)));
      const set = all.filter(({ id, generationBatchId }) => id === generationBatchId).at(-1);
      return {
        set,
        images: all.filter(({ id, generationBatchId }) => id !== set?.id && generationBatchId === set?.id),
      };
    },
    /** Where the page saves. */
    outputDir: 'D:\\out',
  };
  return page;
}

/** Everything that a set needs. */
export function fill(work: DesignerWork, { model = 'image_gpt_2_5', count = 4 } = {}): void {
  work.updateMaterials(() => [materialOf('cup', 'product')]);
  work.changeSetModel(model);
  work.changeSetCount(count);
  for (let index = 1; index <= count; index += 1) work.updateSetItem(index, `杯子在第 ${index} 屏`);
}
