/*
 * Runs the pose workspace in tests against a service that lives in memory. Tasks, preparations,
 * confirmations, uploads and storage belong to one posePage call and outlast each open, so a test
 * can end one start and see what the next one recovers. The routes that a client has learned are
 * cleared at each open. Tests steer the service by changing the fields of answers, and read from
 * sent which requests left and in what order.
 */
import { vi } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { mannequinCondition } from '../assets/pose-condition.ts';
import type { PoseRequestBody } from '../requests/request-body.ts';
import { createPoseWorkspace } from './pose-workspace.ts';

export const refusal = (status: number, payload: Fields = {}) => new ApiRequestError(status, payload, '服务拒绝了请求');
/**
 * Status 0 stands for a request without any reply, so the caller can't tell whether the service
 * took it.
 */
export const lostReply = () => new ApiRequestError(0, { code: 'network_error' }, '服务器连接失败，请稍后重试');

/** Lets everything go on that waits for no timer. */
export const settled = () => new Promise((done) => setTimeout(done));

const template = (templateId: string) => ({
  templateId,
  enabled: true,
  mannequinStatus: 'ready',
  ...mannequinCondition,
});
const optionOf = (sizeTier: string) => ({
  generationMode: 'standard',
  sizeTier,
  aspectRatios: ['1:1', '3:4'],
  countValues: [1, 2, 3, 4],
});

/** A picture that no program can open. */
export const broken = '坏图.jpg';

/** The pose page without a page, and a service that takes every request unless told otherwise. */
export function posePage() {
  // Stands in for the browser's decoder: a picture opens unless it has the one broken name,
  // whatever its bytes are.
  vi.stubGlobal('createImageBitmap', async ({ name }: File) => {
    if (name === broken) throw new DOMException('', 'InvalidStateError');
    return { close: () => undefined };
  });
  const storage = memoryStorage();
  const host = savingHost();
  /** Request ids in the order in which they left, by kind. */
  const sent = { poses: [] as string[], sizes: [] as string[], photos: [] as string[], confirmations: [] as string[] };
  // From the request's id to the task's id. An entry means that the service took the request, even
  // if the reply was lost.
  const tasks = new Map<string, string>();
  const confirmed = new Map<string, Fields>();
  const answers = {
    /** What becomes of the reply to a request that the service has taken; `refuse` comes before it. */
    reply: async (): Promise<void> => undefined,
    /** It may also say how the task stands then, in place of `status`. */
    refuse: (_id: string): string | undefined => undefined,
    // Runs after the receipt is stored, so an error thrown here is a lost reply to a confirmation
    // that did happen.
    confirm: async (): Promise<void> => undefined,
    // Runs before a receipt exists, so an error thrown here leaves nothing for a later search to
    // find.
    refuseConfirmation: (): void => undefined,
    templates: async () => ({ items: ['t1', 't2', 't3'].map(template) as Fields[] }),
    status: 'completed',
    /** Of single tasks, by their ids. */
    statuses: new Map<string, string>(),
  };
  const shown = { active: true, isSignedIn: true, outputDir: 'D:\\result' };
  // One object that open, show and hide change in place; the workspace reads it anew through its
  // page function.
  const page = { ...shown, businessMode: 'domestic' as const, confirm: async () => true };

  const view = (mainTaskId: string): PoseTaskView => {
    // The status of the single task comes first, then the common one. Both are read at each call,
    // so a test can let a task finish between two queries.
    const status = (answers.statuses.get(mainTaskId) ?? answers.status) as PoseTaskView['status'];
    const points = { chargedPoints: '1.50', refundedPoints: '' };
    const result = status === 'completed' ? { genericResultUrl: `https://media.example/${mainTaskId}.png` } : {};
    const subTasks = [{ subTaskId: mainTaskId, status, ...points, ...result }];
    return { mainTaskId, queryRoute: 'v2', mode: 'image', status, estimatedGenerationPoints: '', ...points, subTasks };
  };
  // What the service doesn't know ends in a 404, as a refusal and not as an undefined value.
  const known = <Value>(found: Value | undefined): Value => {
    if (found === undefined) throw refusal(404);
    return found;
  };
  /** What the client of one start has learned: other tasks it asks for on the wrong route. */
  const routes = new Set<string>();
  const onRoute = (taskId: string) => {
    routes.add(taskId);
    return taskId;
  };
  // Serves both steps: preparePoseMannequin returns it as it is, and a confirmation spreads it and
  // replaces some fields.
  const preparation = ({ clientRequestId, referenceAssetId }: Fields) => ({
    ...mannequinCondition,
    status: 'ready',
    preparationId: `pmp_${clientRequestId}`,
    clientRequestId,
    referenceAssetId,
    chargedPoints: '0.00',
    conditionAssetId: 'c',
  });
  const uploaded: Fields[] = [];
  const preparations = new Map<unknown, ReturnType<typeof preparation>>();
  const api = {
    getPoseCapabilities: async (mode: string) => ({
      mode,
      models: [{ modelId: 'image_gpt_2_5', displayName: '', options: ['1K', '4K'].map(optionOf) }],
      mannequinPreparation: { enabled: true },
    }),
    // Looks the function up at each call, so a test may replace answers.templates after the page
    // has opened.
    listPoseTemplates: () => answers.templates(),
    listPoseAssets: async () => ({ items: [] }),
    listPoseUploadedReferences: async () => ({ items: uploaded }),
    listPoseTasks: async (_cursor?: string) => ({ items: [] as Fields[], nextCursor: '' }),
    // The id comes from the name alone: two files called 'a.png' give the same asset, and later
    // the same receipt.
    uploadPoseAsset: async (kind: string, { name, size }: File) => {
      const assetId = `asset-${name}`;
      if (kind === 'customer') sent.photos.push(name);
      else uploaded.push({ referenceAssetId: assetId, status: 'uploaded' });
      return { assetId, kind, size, mime: '', createdAt: '' };
    },
    // The order matters. The id is noted even if the request is then refused; refuse may throw
    // before a task exists; reply may throw once the task is stored, which leaves a task that the
    // client hasn't heard of.
    submitPose: async ({ clientRequestId: id, aspectRatio, sizeTier }: PoseRequestBody) => {
      sent.poses.push(id);
      sent.sizes.push(`${aspectRatio} ${sizeTier}`);
      const status = answers.refuse(id);
      // Numbers follow the tasks taken: the first is v2_1, and a refused request uses up none.
      const taskId = `v2_${tasks.size + 1}`;
      if (status) answers.statuses.set(taskId, status);
      tasks.set(id, taskId);
      await answers.reply();
      // The route is learned here, after the reply. When the reply is lost, the client has to find
      // the task by its request or name the route.
      return { mainTaskId: onRoute(known(tasks.get(id))), chargedPoints: '1.50', queryRoute: 'v2' };
    },
    findPoseTaskByRequest: async (id: string) => view(onRoute(known(tasks.get(id)))),
    queryPoseTask: async (taskId: string, route?: string) => {
      if (route === 'v2') onRoute(taskId);
      // A task that exists still gives a 404 if this start hasn't learned its route, for instance
      // after a new open without route 'v2'.
      return view(known([...routes].find((id) => id === taskId)));
    },
    deletePoseAsset: async () => undefined,
    preparePoseMannequin: async (body: Fields) => {
      preparations.set(body.clientRequestId, preparation(body));
      return preparations.get(body.clientRequestId);
    },
    findPoseMannequinPreparationByRequest: async (id: string) => preparations.get(id) ?? null,
    confirmPoseMannequin: async ({ clientRequestId, preparationId }: Fields) => {
      sent.confirmations.push(String(clientRequestId));
      answers.refuseConfirmation();
      // A confirmation names its preparation, not the request that made it, so the search goes
      // through the values.
      const { referenceAssetId } = known([...preparations.values()].find((one) => one.preparationId === preparationId));
      // The spread carries the confirmation's own request id and would derive another
      // preparationId from it, so the real one is put back after it. The receipt id follows the
      // asset: 'asset-a.png' gives 'pm_asset-a.png'.
      const receipt = {
        ...preparation({ clientRequestId, referenceAssetId }),
        preparationId,
        conditionReceiptId: `pm_${referenceAssetId}`,
        cached: false,
        chargedPoints: '0.50',
      };
      confirmed.set(String(clientRequestId), receipt);
      await answers.confirm();
      return receipt;
    },
    findPoseMannequinConfirmationByRequest: async (id: string) => confirmed.get(id) ?? null,
  };

  /** The page as it is after a start of the program; hidden where it opens behind another one. */
  async function open(active = true, { account = 7, save = host.save } = {}) {
    // A new start has a new client, which knows no routes yet, while the service keeps its tasks.
    routes.clear();
    page.active = active;
    const work = createPoseWorkspace({
      account: beginAccountScope({ actor_user_id: account }),
      apiClient: api as unknown as ApiClient,
      // A store of its own for each start: what one start tried, the next may try again.
      storage: { ...storage, length: storage.length, setItem: (key, text) => storage.setItem(key, text) },
      save,
      page: () => page,
    });
    const ends = [work.open(), work.followTasks()];
    let leave: (() => void) | undefined;
    // Sets active first, because the workspace asks the page whether it is shown. Waiting for
    // settled lets the first answers arrive before the test goes on.
    const show = async () => {
      page.active = true;
      leave = work.refreshWhileShown();
      work.loadMode();
      await settled();
    };
    const hide = () => {
      page.active = false;
      leave?.();
    };
    if (active) await show();
    else await settled();
    // Hides the page first, which ends the refreshing, and then runs what open and followTasks
    // gave back. Storage and service stay for the next open.
    const end = () => {
      for (const stop of [hide, ...ends]) stop();
    };
    // The name shown holds the getter itself, so a test calls it to read the state of that moment.
    return { ...work, show, hide, end, shown: work.view.getState };
  }
  // The api object is the one that each start receives, so a test can replace a method before it
  // opens the page.
  return { storage, host, sent, answers, api, page, open, taskOf: (id: string) => tasks.get(id) };
}

/** A photo as the composer holds it. */
export const photo = (name = 'a.png') => ({
  id: name,
  file: new File(['photo'], name, { type: 'image/png' }),
  url: `blob:${name}`,
  fileName: name,
  role: 'model',
  label: '',
  insertedToken: '',
});

/** Photos of a folder as its chooser gives them. */
export const folder = (name: string, ...photos: string[]) =>
  photos.map((photoName) =>
    Object.assign(new File([photoName], photoName, { type: 'image/png' }), {
      webkitRelativePath: `${name}/${photoName}`,
    }),
  );
