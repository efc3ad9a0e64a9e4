/*
 * Offers the client's pose operations on top of send and two calls borrowed from other groups.
 * Runs live on two roads: a submit, a lookup or a history page that yields queryRoute 'v2' puts
 * the task id into newerTasks, and queryPoseTask reads that set to choose the road. The set lives
 * in memory for one poseMethods call, so a new client learns a v2 task again from such a reply or
 * from the caller's route. A run that isn't settled ends as a 202 error or as null, which tells
 * callers to look it up rather than submit again.
 */
import type { PoseAssetKind } from '../../../../bridge/pose.ts';
import { type Fields, isRecord } from '../../base/read-first.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { isOnNewerRoad } from '../../contracts/generation-v2/models.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { isReceiptResultUrl } from '../../contracts/web-address.ts';
import { newestPoseRuns, type PoseTaskSummary, readPoseHistoryCursor, readPoseHistoryPages } from '../pose/history.ts';
import { type PoseSubmitReceipt, parsePoseSubmitReceipt, poseReceiptObject, requireReceipt } from '../pose/receipts.ts';
import {
  assertPoseCapabilities,
  assertPoseQuote,
  type PoseQuoteRequest,
  type PoseSubmitRequest,
  poseQuoteBody,
  poseSubmitBody,
} from '../pose/requests.ts';
import { type PoseMode, type PoseTaskView, poseTaskViewFromReply } from '../pose/task-view.ts';
import { uploadPoseAsset } from '../pose/upload-asset.ts';
import { refusal } from '../transport/reply-envelope.ts';
import { normalizeTaskResponse } from '../transport/task-reply.ts';
import type { accountMethods } from './account.ts';
import type { generationV2Methods } from './generation-v2.ts';
import { path, query } from './path.ts';
import { type Body, limitedTo, refusable, type Send, whole } from './send.ts';

type OtherCalls = Pick<ReturnType<typeof accountMethods>, 'fetchAccountHistory'> &
  Pick<ReturnType<typeof generationV2Methods>, 'queryTask'>;

interface PoseDepthRequest {
  clientRequestId: string;
  referenceAssetId: string;
  depthAssetId: string;
}

/**
 * Goes with both mannequin writes, prepare and confirm, but not with their lookups.
 */
const mannequin = { ...limitedTo(120), headers: { 'X-Pose-Mannequin-Contract': '2' } };
const isMissing = (error: unknown) => error instanceof ApiRequestError && error.status === 404;

/**
 * Turns a 404 into null for "there is none". Other failures still reject, so an outage isn't taken
 * for an absence.
 */
const orNull = (read: Promise<unknown>) =>
  read.catch((error: unknown) => {
    if (isMissing(error)) return null;
    throw error;
  });

/** Whether the service has the run and hasn't settled it: it is looked up later and never submitted again. */
const isUnsettled = ({ status, task_id }: Fields) => status === 'needs_reconcile' && task_id === null;
/**
 * The service echoes the request id with a prefix: r1 comes back as pose:r1.
 */
const isOfRequest = (reply: Fields, requestId: string) => reply.client_request_id === `pose:${requestId}`;

export const poseMethods = (send: Send, { fetchAccountHistory, queryTask }: OtherCalls) => {
  /** Tasks that are known to run on the newer road. */
  const newerTasks = new Set<string>();

  // Hands the task back unchanged, so it can wrap a result or serve in a map. Ids are added and
  // never removed.
  const remember = <Task extends { mainTaskId: string; queryRoute?: 'v2' }>(task: Task): Task => {
    if (task.queryRoute) newerTasks.add(task.mainTaskId);
    return task;
  };

  return {
    getPoseCapabilities: async (mode: PoseMode, conditionKind?: string) => {
      const reply = await send.get(`/client/pose/capabilities${query({ mode, conditionKind })}`, limitedTo(15));
      return assertPoseCapabilities(reply, mode);
    },
    listPoseTemplates: (parameters: Fields = {}) => send.get(`/client/pose/templates${query(parameters)}`, refusable),

    uploadPoseAsset: (kind: PoseAssetKind, file: File) =>
      uploadPoseAsset(send.network().bridge, send.accessToken !== '', kind, file),
    listPoseAssets: (cursor?: string, conditionKind?: string) =>
      send.get(`/client/pose/assets${query({ limit: 20, cursor, conditionKind })}`, refusable),
    listPoseUploadedReferences: (cursor?: string) =>
      send.get(`/client/pose/assets/uploads${query({ limit: 20, cursor })}`, refusable),
    deletePoseAsset: async (assetId: string) => {
      // A blank id such as ' ' has to be caught here: path refuses the empty text but would encode
      // a blank as %20.
      refuseUnless(Boolean(assetId?.trim()), '姿势图片 ID 无效');
      const reply = recordOrEmpty(
        await send.delete(path`/client/pose/assets/${assetId}`, undefined, { ...refusable, ...limitedTo(30) }),
      );
      // A success status isn't enough; the reply must name this very asset and confirm the
      // deletion.
      refuseUnless(reply.assetId === assetId && reply.deleted === true, '删除结果暂未同步，请刷新');
      return reply;
    },
    // Being async, it turns a refused identifier into a rejected promise, so callers handle it
    // like a failed request.
    getPoseAssetAccess: async (assetId: string) => send.get(path`/client/pose/assets/${assetId}/access`),

    confirmPoseDepth: async ({ clientRequestId, referenceAssetId, depthAssetId }: PoseDepthRequest) =>
      send.post('/client/pose/depth/confirm', { clientRequestId, referenceAssetId, depthAssetId }),
    preparePoseMannequin: (body: Body) => send.post('/client/pose/mannequin/prepare', body, mannequin),
    getPoseMannequinPreparation: async (id: string) => send.get(path`/client/pose/mannequin/preparations/${id}`),
    findPoseMannequinPreparationByRequest: async (clientRequestId: string) =>
      orNull(send.get(path`/client/pose/mannequin/preparations/by-request/${clientRequestId}`)),
    confirmPoseMannequin: (body: Body) => send.post('/client/pose/mannequin/confirm', body, mannequin),
    findPoseMannequinConfirmationByRequest: async (clientRequestId: string) =>
      orNull(send.get(path`/client/pose/mannequin/confirmations/by-request/${clientRequestId}`)),

    quotePose: async (request: PoseQuoteRequest) =>
      assertPoseQuote(
        await send.post('/client/pose/quote', poseQuoteBody(request), { ...refusable, ...limitedTo(30) }),
        request.modelId,
      ),

    submitPose: async (request: PoseSubmitRequest): Promise<PoseSubmitReceipt> => {
      const body = poseSubmitBody(request);
      // The envelope is kept, since the checks below read client_request_id, status and task_id at
      // the top of the reply.
      const reply = await send.post('/client/pose/generate', body, { ...whole, ...limitedTo(120) });
      const isOwn = isRecord(reply) && isOfRequest(reply, request.clientRequestId);
      // The reply travels as the payload, and status 202 sets this case apart from a submit that
      // failed.
      if (isOwn && isUnsettled(reply)) throw new ApiRequestError(202, reply, '正在恢复连接');
      const isNewer = isOnNewerRoad(request.modelId);
      // A receipt of the newer road must echo the request id. An older one may come without it and
      // is normalized before it is parsed.
      refuseUnless(isOwn || !isNewer, '任务回执暂未同步');
      return remember(parsePoseSubmitReceipt(isNewer ? reply : normalizeTaskResponse(reply)));
    },

    /** Null: the service knows the request and hasn't settled it yet. */
    findPoseTaskByRequest: async (clientRequestId: string): Promise<PoseTaskView | null> => {
      const found = await send.get(path`/client/pose/tasks/by-request/${clientRequestId}`, whole);
      const reply = poseReceiptObject(found);
      // A reply with both fields is already a full view and goes out as it came. Anything else has
      // to be a receipt for this request.
      if (typeof reply.mainTaskId === 'string' && Array.isArray(reply.subTasks)) return found as PoseTaskView;
      requireReceipt(isOfRequest(reply, clientRequestId));
      if (isUnsettled(reply)) return null;
      const { mainTaskId, chargedPoints, queryRoute } = remember(parsePoseSubmitReceipt(reply));
      // A receipt becomes a view with the status 'submitted'; queryPoseTask gives the progress
      // from there on.
      const view = poseTaskViewFromReply(mainTaskId, { status: 'submitted', charged_points: chargedPoints });
      return { ...view, ...(queryRoute && { queryRoute }) };
    },

    queryPoseTask: async (taskId: string, route?: string): Promise<PoseTaskView> => {
      // A caller that kept the route teaches it to the client here, and later queries of this id
      // need no route.
      if (route === 'v2') newerTasks.add(taskId);
      if (newerTasks.has(taskId)) {
        const reply = recordOrEmpty(await queryTask(taskId, 'v2', 'image_gpt_2_5'));
        const data = recordOrEmpty(reply.data);
        // The top of the reply wins, and data fills in only what is undefined there; a null at the
        // top stays null.
        const { charged_points = data.charged_points, message = data.message } = reply;
        // The spread comes first, so that the id asked for and the two values chosen above
        // override those in data.
        const task = { ...data, task_id: taskId, charged_points, message };
        return { ...poseTaskViewFromReply(taskId, task), queryRoute: 'v2' };
      }
      // Only a 404 leads on to the pose route; other failures end the call here.
      const reply = await orNull(queryTask(taskId));
      if (reply !== null) return poseTaskViewFromReply(taskId, reply);
      // The older route doesn't know every pose run; the pose route does.
      const view = await send.get(path`/client/pose/tasks/${taskId}`);
      // Without a mainTaskId the reply is no task but a no sent with a success status, so it is
      // thrown as a refusal.
      if (!recordOrEmpty(view).mainTaskId) throw refusal(view);
      return view as PoseTaskView;
    },

    getPoseResultAccess: async (taskId: string, resultId: string) => {
      const reply = recordOrEmpty(await send.get(path`/client/pose/tasks/${taskId}/results/${resultId}/access`));
      const { url, expiresInSeconds } = reply;
      // Anything but an integer becomes 0 and then fails the range: 300 passes, while 301 and the
      // text '60' don't.
      const seconds = Number.isInteger(expiresInSeconds) ? Number(expiresInSeconds) : 0;
      refuseUnless(isReceiptResultUrl(url) && seconds >= 1 && seconds <= 300, '姿势结果访问回执无效');
      return { url, expiresInSeconds: seconds };
    },

    /** One page of both lists that know pose runs. */
    listPoseTasks: async (cursor = ''): Promise<{ items: PoseTaskSummary[]; nextCursor: string }> => {
      // Read first, so that a damaged cursor fails before a request is sent.
      const place = readPoseHistoryCursor(cursor);
      // Both lists are asked at once. One that is finished gives true in place of a page and isn't
      // asked again; a 404 of the pose route gives null, while a failed account history fails the
      // whole page.
      const [accountPage, posePage] = await Promise.all([
        place.genericDone || fetchAccountHistory(50, place.genericOffset),
        place.legacyDone || orNull(send.get(`/client/pose/tasks${query({ limit: 20, cursor: place.legacyCursor })}`)),
      ]);
      const { runs, nextCursor } = readPoseHistoryPages(place, accountPage, posePage);
      // Passing the runs through remember lets a v2 run picked from the history be queried on its
      // own road later.
      return { items: newestPoseRuns(runs.map(remember)), nextCursor };
    },
  };
};
