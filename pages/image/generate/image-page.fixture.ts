import type { SaveImagesRequest } from '../../../bridge/images.ts';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { imageService } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { createImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { movedClock } from '../../core/tasks/moved-clock.fixture.ts';
import { createLegacySweep } from '../../core/tasks/older-requests/legacy-sweep.ts';
import { die } from '../../core/tasks/older-requests/unlucky-seller.fixture.ts';
import { chooseOutputDir } from '../../core/tasks/saving/move-to-folder.ts';
import { saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { pageStore } from '../../core/tasks/store/memory-storage.fixture.ts';
import { createTaskStore } from '../../core/tasks/store/task-store.ts';
import { createPageWork, type PageWork } from './page-work.ts';
import { type PageWorkParts, pageId } from './page-work-base.ts';
import type { Submission } from './task-records.ts';

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };

/** What the service has made for a task. */
export const pictures = (taskId: string, count: number) =>
  Array.from({ length: count }, (_, index) => `https://media.example/${taskId}_${index + 1}.png`);

/** The image page without a page, on a clock that moves while something is being submitted, or when it is told to. */
export function imagePage() {
  let account = beginAccountScope(session);
  const storage = pageStore();
  const newer = imageService();
  const sent: Fields[] = [];
  const saved: (SaveImagesRequest & { images: string[] })[] = [];
  const files: { image: string; folder: string }[] = [];
  const answers = Object.assign(newer.answers, {
    submitOlder: (body: Fields): unknown => ({ task_id: `old_${body.client_request_id}`, status: 'processing' }),
    queryOlder: (taskId: string): unknown => ({
      task_id: taskId,
      status: 'completed',
      charged_points: '2',
      result_urls: pictures(taskId, Number(sent.at(-1)?.output_count)),
    }),
    lookupOlder: (_id: string): unknown => ({ kind: 'unresolved', reason: 'not_found' }),
    /** How long the files take. */
    upload: async (): Promise<void> => undefined,
    /** The reason why an image can't be saved, by its place. */
    save: (_index: number, _folder: string): string => '',
  });
  const api = {
    ...newer.api,
    submitGeneration: async (body: Fields, onBody?: (body: Fields) => void) => {
      await onBody?.(body);
      sent.push(body);
      return answers.submitOlder(body);
    },
    queryTask: async (taskId: string, route?: string) =>
      route === 'v2' ? answers.query(taskId.slice('v2_'.length)) : answers.queryOlder(taskId),
    lookupOriginalGenerationRequest: async (id: string) => answers.lookupOlder(id),
  } as unknown as ApiClient;

  const { clock, pass, passWhile } = movedClock();
  const host = savingHost((_, index, folder) => answers.save(index, folder));
  const pelorin = {
    ...host,
    async saveGeneratedImages(request: SaveImagesRequest) {
      const { images = [], outputDir: folder = '' } = request;
      saved.push({ ...request, images });
      const reply = await host.saveGeneratedImages(request);
      files.push(...images.flatMap((image, place) => (reply.savedPaths[place] ? { image, folder } : [])));
      return reply;
    },
  };

  let outputDir = 'D:\\out';
  const pages: PageWork[] = [];
  const announce = () => pages.at(-1)?.followTasks();
  const tasks = createTaskStore({ storage, now: clock.now, announce });
  // A choice of folder moves pictures in the store of the window.
  Object.defineProperty(globalThis, 'window', { value: { pelorin, dispatchEvent: announce }, configurable: true });
  const parts: PageWorkParts = {
    tasks,
    ledger: createImageRecoveryLedger(storage),
    clock,
    upload: (async (_client: unknown, chosen: readonly File[]) => {
      await answers.upload();
      return chosen.map(({ name }) => `https://up.example/${name}`);
    }) as never,
    save: (results) => saveResultsForPreview(results, pelorin),
    canSave: () => true,
    keepPreviews: () => undefined,
    announceQuotaChange: () => undefined,
  };
  /** The page as it is after a start of the program. */
  const open = (businessMode: BusinessMode = 'domestic') => {
    const work = createPageWork({
      account,
      apiClient: api,
      businessMode,
      page: () => ({ session, outputDir }),
      parts,
    });
    pages.push(work);
    work.start();
    const submitImageRequest = (given: Submission) => passWhile(work.submitImageRequest(given));
    return { ...work, submitImageRequest, press: work.submitImageRequest };
  };
  return {
    storage,
    answers,
    /** Bodies of the older road, and ids of the newer one, in the order in which they left. */
    sent,
    sentIds: newer.sent,
    saved,
    /** Where each image lies. */
    files,
    open,
    pass,
    clock,
    /** The program dies in the middle of its work. Gives what the shell does from its next start on. */
    async restart() {
      pages.at(-1)?.stop();
      await die();
      account = beginAccountScope(session);
      return createLegacySweep(api, session.actor_user_id, parts);
    },
    chooseFolder(folder: string): void {
      outputDir = folder;
      chooseOutputDir(pageId, folder, { apiClient: api, businessMode: 'domestic' });
    },
    store: tasks,
    /** What a card or another page does to a task. */
    patch: tasks.patchGenerationTask,
    remove: (id: string) => tasks.writeGenerationTasks(tasks.loadGenerationTasks().filter((task) => task.id !== id)),
    /** The requests of the newer road, as a later start of the program will find them. */
    ledger: () => createImageRecoveryLedger(storage).readImageRecoveryLedger('domestic'),
    /** As the wall shows them, oldest number first. */
    tasks: () => tasks.loadGenerationTasks().toSorted((one, other) => one.id.localeCompare(other.id)),
  };
}

export function submission(model: string, changes: Partial<Submission['form']> = {}, files: string[] = []): Submission {
  const images = files.map((name, index) => ({
    id: name,
    file: new File([name], name, { type: 'image/png', lastModified: 1 }),
    url: `blob:${name}`,
    fileName: name,
    role: 'product',
    label: `商品图${index + 1}`,
    insertedToken: `[参考图:商品图${index + 1}]`,
  }));
  const [prompt, ratio, resolution, format, count] = ['晨光中的保温杯', '1:1', '1K', 'JPEG', 4];
  const params = { ratio, resolution, format, count };
  const form = { prompt, prompt_text: prompt, image_refs: images, model, ...params, params, ...changes };
  return { form, images };
}
