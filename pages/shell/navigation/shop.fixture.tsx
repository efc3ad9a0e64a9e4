/*
 * Stands in for the service, the disk and the local library, so that a page can be opened in a
 * test and its orders followed. A test prepares `shop`, above all its `ends`, and then calls
 * open(). A submit puts its body into `received`, and take() uses up the next end to decide
 * whether the order is charged, fails or throws. Outside of poses, later queries answer from
 * `taken`. This state lives in `shop` and not in the client, so it outlives quit() and another
 * open() within the same test.
 */
import { flushSync } from 'react-dom';
import { beforeEach, expect, vi } from 'vitest';
import type { ImportAssetsRequest } from '../../../bridge/assets.ts';
import type { SaveImagesReply, SaveImagesRequest } from '../../../bridge/images.ts';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { detailCollageSubmission } from '../../core/api/legacy-generation/detail-collage.ts';
import { legacySubmission } from '../../core/api/legacy-generation/dispatch.ts';
import { gptWhiteBackgroundSubmission } from '../../core/api/legacy-generation/white-background.ts';
import { poseSubmitBody } from '../../core/api/pose/requests.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { hasEnded } from '../../core/base/task-states.ts';
import { imageService, lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { createLegacySweep } from '../../core/tasks/older-requests/legacy-sweep.ts';
import { rememberDefaultOutputRoot } from '../../core/tasks/output-folders.ts';
import { noDownload, savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { loadGenerationTasks, upsertGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { taskParts } from '../../core/tasks/task-parts.ts';
import { posePage } from '../../pose/workspace/pose-page.fixture.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { motionCapability } from '../../video/motion/motion-capability.fixture.ts';
import { photo } from './order-pages.fixture.ts';
import type { PageInputs } from './page-inputs.ts';
import { wordService } from './word-service.fixture.ts';
import { WorkspacePageRouter } from './workspace-page-router.tsx';

/** Another seller each time: what has been tried for one isn't tried again. */
let session = { access_token: 't', actor_user_id: 7 };
/** Each photo has an address of its own. */
let uploads = 0;

/** Nobody pays for what has failed. */
type Taken = 'running' | 'completed' | 'failed';

/**
 * Built by a function so that no array or map is shared between tests. The three promises are read
 * at the moment of a call, so a test has to set them before the step that they should hold up.
 */
const newShop = () => ({
  /** Ids of what was paid for. */
  charges: [] as string[],
  /** Of the next requests, in their order. Later ones are made at once. What is unanswered is made, too. */
  ends: [] as ('refused' | 'repriced' | 'unsent' | 'lost' | 'unanswered' | Taken)[],
  /** Until then no photo reaches the service. */
  uploading: undefined as Promise<void> | undefined,
  /** Until then nothing that is running is made. */
  drawing: undefined as Promise<void> | undefined,
  /** Until then the disk writes nothing. */
  saving: undefined as Promise<void> | undefined,
  /** Ids of what got lost on its way. */
  lost: [] as string[],
  /** By request: how it stands. */
  taken: new Map<string, Taken>(),
  /** Bodies of what was ordered, as they have reached the service. */
  received: [] as Fields[],
  /** Addresses of what the service has made or will make. */
  made: [] as string[],
  files: [] as { image: string; path: string }[],
  // A test replaces this to decide by folder. It isn't asked while the line is down.
  refusalOfSave: (_folder: string): string => '',
  /** Pictures in the library of this computer. */
  assets: [] as object[],
  /** No picture can be downloaded. */
  isLineDown: false,
  /** The service of 模特换姿, which remembers its tasks. */
  poses: undefined as ReturnType<typeof posePage> | undefined,
});

/** The service and the disk of the seller. Whoever imports this file gets new ones for each test. */
export let shop: ReturnType<typeof newShop>;

// The new seller must be in place before the account scope begins, and the scope before the output
// folder is remembered. The stubs read `shop` when they are called, so they see what a test
// changes later.
beforeEach(() => {
  session = { ...session, actor_user_id: session.actor_user_id + 1 };
  beginAccountScope(session);
  rememberDefaultOutputRoot('D:\\图片');
  shop = newShop();
  // Gives one address for each tile: a count of 2 gives tile/0/ and tile/1/ before the address of
  // the picture. With the line down the addresses are still there, but `ok` is false.
  const sliceGeneratedImage = async ({ url = '', displayOutputCount = 1 }) => ({
    ok: !shop.isLineDown,
    previewUrls: Array.from({ length: displayOutputCount }, (_, place) => `plrn-local://tile/${place}/${url}`),
  });
  vi.stubGlobal('pelorin', {
    ...disk(),
    ...libraryHost(),
    sliceGeneratedImage,
    productPackagePrepareDirectory: async ({ parentDir = '', folderName = '' }) => ({
      ok: true,
      outputDir: `${parentDir}\\${folderName}`,
    }),
    productPackageWriteFiles: async () => ({ ok: true }),
  });
  // Vitest runs a function returned from beforeEach after the test, so the stubbed host doesn't
  // leak into the next one.
  return () => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  };
});

/** Remembers which picture has become which file. */
function disk() {
  const host = savingHost((_image, _place, folder) => (shop.isLineDown ? noDownload : shop.refusalOfSave(folder)));
  return {
    ...host,
    // Waits for `saving` before anything is written. A saved path belongs to the image at the same
    // place of the request. Places without a path are skipped, so `files` holds only what was
    // really written.
    async saveGeneratedImages(request: SaveImagesRequest): Promise<SaveImagesReply> {
      await shop.saving;
      const reply = await host.saveGeneratedImages(request);
      for (const [place, path] of reply.savedPaths.entries()) {
        if (path) shop.files.push({ image: String(request.images?.[place]), path });
      }
      return reply;
    },
  };
}

/** The library of this computer, and the pictures of poses. */
function libraryHost() {
  const bytes = async () => new Uint8Array(await (await photo('')).arrayBuffer());
  return {
    // The name serves as the id, which is also what readLocalAssetFile takes. Two files of the
    // same name become two items with one id.
    async importLocalAssets({ files = [] }: ImportAssetsRequest) {
      const items = files.map(({ name }) => ({ id: name, name, kind: 'image' }));
      shop.assets.push(...items);
      return { ok: true, items };
    },
    listLocalAssets: async () => ({ ok: true, items: shop.assets, root: '' }),
    readLocalAssetFile: async (name: string) => ({ ok: true, name, bytes: await bytes() }),
    poseDownloadTemplate: bytes,
  };
}

/**
 * Uses up one end for each request and is the only place that charges outside of what the pages do
 * themselves. With `ends` of failed, unanswered: the first request is taken without a charge and
 * returns 'failed', the second is charged and completed but throws, and a third finds the list
 * empty and completes. Refused, repriced, unsent and lost throw before anything is taken or
 * charged.
 */
function take(id: string): Taken {
  const end = shop.ends.shift();
  if (end === 'refused') throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
  if (end === 'repriced') throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '');
  if (end === 'unsent') throw transportError('network_error', { neverLeft: true });
  // A lost request is noted here but gets no entry in `taken`, so a later lookup doesn't find it.
  // The shift above has already happened, so a retry gets the next end.
  if (end === 'lost') shop.lost.push(id);
  if (end === 'lost') throw transportError('network_error');
  const state = end === 'unanswered' ? 'completed' : (end ?? 'completed');
  shop.taken.set(id, state);
  // Looks at `drawing` only once, now. If it is set after the request was taken, the entry in the
  // map stays 'running', though stateOf() still looks at the newer promise.
  if (state === 'running') void shop.drawing?.then(() => shop.taken.set(id, 'completed'));
  if (state !== 'failed') shop.charges.push(id);
  if (end === 'unanswered') throw transportError('network_error');
  return state;
}

/**
 * An id that was never taken counts as running. While `drawing` is pending the answer waits with
 * it, and then says 'completed'. Without `drawing` the await gives undefined and the state stays
 * 'running'. Completed and failed are answered at once.
 */
async function stateOf(id: string): Promise<Taken> {
  const state = shop.taken.get(id) ?? 'running';
  return (state === 'running' && (await shop.drawing?.then(() => 'completed' as const))) || state;
}

const olderAddress = (id: string) => `https://img.example/${id}.png`;
/** As many as were ordered. */
function olderAddresses(id: string): string[] {
  // The count comes from the body as it was received. An order `r` of 3 gives r.png, r-1.png and
  // r-2.png; a count that is absent, zero or no number gives one address.
  const { output_count: count } = shop.received.find((body) => body.client_request_id === id) ?? {};
  return Array.from({ length: Number(count) || 1 }, (_, place) => olderAddress(place > 0 ? `${id}-${place}` : id));
}
/**
 * The task id is the request id behind `of-`; queryTask and lookForLost() cut that prefix off
 * again to find the request. Result addresses are there only once it is completed.
 */
const olderReply = (id: string, status: Taken) => ({
  task_id: `of-${id}`,
  client_request_id: id,
  query_path: `/client/generation/tasks/of-${id}`,
  status,
  ...(status === 'completed' && { result_urls: olderAddresses(id) }),
});

const olderTask = async (id: string) => olderReply(id, await stateOf(id));

/**
 * Each call makes a new client, but charges, states and bodies are kept in `shop`. A page opened
 * later can therefore find what an earlier one ordered.
 */
function service(): ApiClient {
  const { api, answers } = imageService();
  answers.submit = (id) => {
    const state = take(id);
    shop.made.push(`https://media.example/${id}.png`);
    return taskReply(id, state);
  };
  answers.query = async (id) => taskReply(id, await stateOf(id));
  // Goes by charges and not by `taken`, so a request that was taken but failed is answered with
  // 'not_found'.
  answers.lookup = (id) => lookupAnswer(id, shop.charges.includes(id) ? 'accepted' : 'not_found');
  // Wraps a function that forms the body into a submit of the older road. onBody is awaited before
  // the body counts as received, so if it throws, the service has got nothing and no end is used
  // up.
  const submitOlder =
    (form: (request: Fields) => { body: Fields }) => async (request: Fields, onBody?: (body: Fields) => void) => {
      const { body } = form(request);
      await onBody?.(body);
      shop.received.push(body);
      const id = String(body.client_request_id);
      // Only the newer road knows its price beforehand.
      if (shop.ends[0] === 'repriced') shop.ends[0] = 'refused';
      const status = take(id);
      shop.made.push(olderAddress(id));
      return olderReply(id, status);
    };
  return {
    ...api,
    // Sends every upload through uploadViaServer, which is where `uploading` can hold it up.
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
    async uploadViaServer() {
      await shop.uploading;
      return { url: `https://up.example/${++uploads}.png`, asset_id: 'p' };
    },
    listPoseTemplates: async () => ({
      items: [{ templateId: 'a', name: '站', effectPreviewUrl: 'https://img.example/a' }],
    }),
    getEcommerceSetCapabilities: async () => ({}),
    fetchVideoCapabilities: async () => ({
      models: [{ id: 'video_google_omni', available: true }, filmModel, motionCapability],
    }),
    fetchFeaturePermissions: async () => ({}),
    fetchAccountHistory: async () => ({}),
    fetchMotionTransferOptions: async () => ({ data: motionCapability }),
    // The body is already formed here, so it is passed through as it is to share the recording and
    // the ends of the older road.
    submitMotionTransfer: (body: Fields, _capability: unknown, onBody: (body: Fields) => void) =>
      submitOlder(() => ({ body }))(body, onBody),
    ...toolService(),
    ...wordService((body) => shop.received.push(body)),
    ...voiceService(),
    submitGenerationV2: (form: Fields, onBody?: (body: object) => void) =>
      api.submitGenerationV2(form, (body) => {
        // A copy, taken before the caller sees the body, so that fields it sets afterwards don't
        // change the record.
        shop.received.push({ ...body });
        return onBody?.(body);
      }),
    submitGeneration: submitOlder(legacySubmission),
    submitWhiteBgGpt: submitOlder(gptWhiteBackgroundSubmission),
    submitDetailGeneration: submitOlder(detailCollageSubmission),
    async generateContentPackage(body: Fields) {
      shop.received.push(body);
      // Nobody has a text whose reply got lost.
      if (shop.ends[0] === 'unanswered') shop.ends[0] = 'lost';
      return { success: take(String(body.client_request_id)) !== 'failed', body: '很好看' };
    },
    // Newer tasks are answered by the image service. Any other id is taken to begin with `of-`:
    // of-abc asks for the request abc.
    queryTask: async (taskId: string, route?: 'v2') =>
      route === 'v2' ? api.queryTask(taskId, route) : olderTask(taskId.slice('of-'.length)),
  } as unknown as ApiClient;
}

const filmModel = {
  ...{ model_id: 'video_full', display_name: 'full', tier: 'full', resolution: '720p', available: true },
  field_schema: { duration: { enum: [5] }, aspect_ratio: { enum: ['9:16'] } },
};

const wordsOfJobs = { running: 'processing', completed: 'succeeded', failed: 'failed' } as const;

/** What the service has taken of the requests that name this, the newest first. */
const jobsNaming = (field: string) =>
  shop.received
    .flatMap((body) => {
      // Only bodies with a state in `taken` become jobs, so refused and lost requests don't appear
      // in the lists. The field tells the kinds apart: preparation_id for video tools, script_text
      // for voices.
      const id = String(body.client_request_id);
      const state = shop.taken.get(id);
      return state && body[field] ? { ...body, task_id: `of-${id}`, status: wordsOfJobs[state] } : [];
    })
    .toReversed();

/** Reads every film at once, and calls each by another id. */
function toolService() {
  // Both variables belong to one client. The counter gives p1, p2 and so on, and `metadata` is
  // that of the latest upload, which goes into each answer and each submitted job.
  let read = 0;
  let metadata: Fields = {};
  const quotes = ['1080p', '4k'].map((resolution) => ({ tool: 'enhance_fast', resolution, points: 6 }));
  const outputs = [{ kind: 'video', url: 'https://img.example/1.mp4' }];
  const jobs = () => jobsNaming('preparation_id').map((job) => ({ ...job, job_id: job.task_id, outputs }));
  return {
    async prepareVideoToolsUpload({ fileName, size }: Fields) {
      metadata = { file_name: fileName, size };
      return { uploadUrl: 'https://up.example', objectKey: 'o' };
    },
    uploadVideoToolsFile: async () => {},
    completeVideoToolsUpload: async () => ({ asset_id: 'p' }),
    prepareVideoTool: async () => ({ preparation_id: `p${++read}`, status: 'ready', quotes, metadata }),
    getVideoToolsCapabilities: async () => ({}),
    listVideoToolJobs: async () => ({ items: jobs() }),
    getVideoToolJob: async (id: string) => jobs().find((job) => job.job_id === id),
    async submitVideoTool(body: Fields) {
      // Must come before jobs(), which is derived from `received`. The list has the newest first,
      // so the job at place 0 is the one just submitted. If take() throws, the body stays recorded
      // but is no job.
      shop.received.push({ ...body, metadata });
      take(String(body.client_request_id));
      return jobs()[0];
    },
  };
}

function voiceService() {
  const result = { audio_url: 'https://img.example/1.mp3' };
  // Worked out anew with each call, so an audio that was running gets its result as soon as its
  // state in `taken` changes.
  const audios = () =>
    jobsNaming('script_text').map((audio) => ({ ...audio, ...(audio.status === 'succeeded' && { result }) }));
  return {
    listDigitalHumanTtsTasks: async () => ({ items: audios() }),
    getDigitalHumanTtsTask: async (id: string) => audios().find((audio) => audio.task_id === id),
    async submitDigitalHumanTtsTask(body: Fields) {
      shop.received.push(body);
      take(String(body.client_request_id));
      return audios()[0];
    },
  };
}

function poseService() {
  // Made once for each test and then kept, so that tasks are still known when the page is opened
  // again.
  shop.poses ??= posePage();
  const { api, answers } = shop.poses;
  // take() decides here too, and its errors pass through. Only the word for a running task
  // differs.
  answers.refuse = (id) => {
    const state = take(id);
    return state === 'running' ? 'processing' : state;
  };
  return {
    ...api,
    async uploadPoseAsset(...photo: Parameters<typeof api.uploadPoseAsset>) {
      await shop.uploading;
      return api.uploadPoseAsset(...photo);
    },
    async submitPose(...request: Parameters<typeof api.submitPose>) {
      shop.received.push({ ...poseSubmitBody(request[0]) });
      // Must be read before the submit, which uses up the end. It is turned into 'completed' so
      // that the task really comes into being; the connection breaks only after the reply is there
      // and its address is noted.
      const isUnanswered = shop.ends[0] === 'unanswered';
      if (isUnanswered) shop.ends[0] = 'completed';
      const reply = await api.submitPose(...request);
      const { mainTaskId: taskId } = reply;
      const { statuses } = answers;
      // The entry goes away once `drawing` resolves. Without `drawing` the task keeps its state.
      if (statuses.get(taskId) === 'processing') void shop.drawing?.then(() => statuses.delete(taskId));
      shop.made.push(`https://media.example/${taskId}.png`);
      if (isUnanswered) throw transportError('network_error');
      return reply;
    },
  };
}

/** The program ends. It is begun with the next page that opens. */
export function quit(): void {
  // At once: otherwise the next page takes over the state of this one.
  flushSync(() => render(null));
  beginAccountScope(session);
}

/** Other pages make so much that the list of tasks has no room for what was finished before. */
export async function fillTaskList(): Promise<void> {
  // An unfinished task would not be among what was finished before, so all of them must have ended
  // first.
  await expect.poll(() => loadGenerationTasks().every(hasEnded)).toBe(true);
  // One minute ahead, so that the 120 others are newer than whatever the test itself has finished.
  const updatedAt = new Date(Date.now() + 60_000).toISOString();
  const others = Array.from({ length: 120 }, (_, place) =>
    storedTask({ page: 'poster', id: `other-${place}-${session.actor_user_id}`, updatedAt, status: '已完成' }),
  );
  upsertGenerationTasks(others);
}

/** All that is written down becomes older by some days. */
export function agePageStore(days: number): void {
  // Fractions work as well: with 1/24 a time of 10:00 becomes 09:00.
  const earlier = (time: string) => new Date(Date.parse(time) - days * 86_400_000).toISOString();
  for (const [key, text] of Object.entries(localStorage)) {
    // Touches only ISO times in fields whose name ends in `At`, in every entry of the storage.
    // Times kept as numbers or under other names stay as they are.
    localStorage.setItem(key, text.replaceAll(/(?<=At":")\d{4}-[^"]+(?=")/g, earlier));
  }
}

/** `others`: calls that the service answers in another way. */
export function open(id: PageId, businessMode: BusinessMode = 'domestic', others: Partial<ApiClient> = {}) {
  // `others` comes last and so wins over the usual answers. The pose page has a client of its own
  // and gets none of the other services.
  const apiClient = { ...(id === 'pose_studio' ? poseService() : service()), ...others };
  const callbacks = { canOpen: () => true, onTaskSettled: () => {} };
  const inputs = { title: '', businessMode, apiClient, session, active: true, ...callbacks } as const;
  render(
    <Layer>
      <WorkspacePageRouter {...(inputs as unknown as PageInputs)} page={id} entry={undefined} />
    </Layer>,
  );
}

/** The program asks the service for what it has lost, as it does all the time. */
export async function lookForLost(): Promise<void> {
  // One hour, so that requests just made don't look fresh to the sweep.
  agePageStore(1 / 24);
  const client = {
    // Goes by `taken`, so a failed request is found as well. One that got lost on its way is
    // answered as not found.
    lookupOriginalGenerationRequest: async (id: string) =>
      (shop.taken.has(id)
        ? { kind: 'accepted', taskId: `of-${id}`, queryPath: `/client/generation/tasks/of-${id}` }
        : { kind: 'unresolved', reason: 'not_found' }) as never,
    // Doesn't wait until it is made.
    async queryTask(taskId: string) {
      const id = taskId.slice('of-'.length);
      return olderReply(id, shop.taken.get(id) ?? 'running');
    },
  };
  // Two sweeps, one after the other: the first by the present time, the second by a clock that is
  // 3,600,000 ms, one hour, ahead. What the first puts off by the clock for less than that is due
  // in the second.
  for (const later of [0, 3_600_000]) {
    const clock = { ...taskParts.clock, now: () => Date.now() + later };
    await createLegacySweep(client, session.actor_user_id, { ...taskParts, clock }).sweep();
  }
}
