/*
 * Works out from the state of the page what the next run would order and whether it may start. The
 * settings, photo and poses are put together into a request, and a shortened form of it goes
 * through the draft check before anything is uploaded. The message that bars a run is found by
 * going through the obstacles in a fixed order, and the button adds conditions of its own. The
 * functions only read the view and the pending records, so they can be called at any time, and the
 * submission uses the same ones again at the press.
 */
import { errorMessage } from '../../core/base/error-message.ts';
import { mostPoseBytes } from '../assets/own-picture.ts';
import { isMannequinCondition, mannequinCondition } from '../assets/pose-condition.ts';
import { matchFolderPhotos } from '../folder/folder-batch.ts';
import { hasMatchingUnknownRequest, keysUnderWay } from '../requests/open-requests.ts';
import type { PosePendingRecord } from '../requests/pending-records.ts';
import { poseCountChoices } from '../requests/pose-models.ts';
import { type PoseSource, receiptKey, sourceOfSelection, templateKey } from '../requests/pose-sources.ts';
import { type PoseRequestInput, poseDraftProblem } from '../requests/request-body.ts';
import { isTerminal } from '../results/task-view.ts';
import { isFrozen, selectedOption, shownChoice, usableModels } from './model-choices.ts';
import type { PoseView } from './pose-view.ts';

/** The poses of the next run, in their order. */
export function runSources(view: PoseView): PoseSource[] {
  const { folderPlan: plan } = view;
  if (!isFrozen(view) || !plan) return view.confirmedSelection.map(sourceOfSelection);
  // A frozen plan outranks the present selection. Two photos in three poses make six jobs, and the
  // three of the first photo give the poses, put in order by their index.
  const ofFirstPhoto = plan.jobs.filter(({ photoKey }) => photoKey === plan.photos[0]?.key);
  return ofFirstPhoto.toSorted((one, other) => one.poseIndex - other.poseIndex).map(({ source }) => source);
}

/**
 * For a folder this is the number of poses, not of pictures: four poses for ten photos give 4.
 */
export const outputCount = (view: PoseView): number =>
  view.mode === 'image' ? runSources(view).length : view.choice.count;

export const countChoices = (view: PoseView): number[] =>
  poseCountChoices(view.mode, selectedOption(view)?.countValues);

/**
 * The folder switch counts in image mode only, whatever it is set to in the others.
 */
const isFolderRun = ({ mode, folderMode }: PoseView) => mode === 'image' && folderMode;

/**
 * An asset id from an earlier upload isn't enough: the file itself must be there. A folder counts
 * once it has been read and has at least one photo.
 */
const hasCustomerInput = (view: PoseView): boolean =>
  isFolderRun(view) ? !view.folderReading && view.folderPhotos.length > 0 : view.customerImages[0]?.file !== undefined;

/**
 * The fields after the spread win over fields of the same name in the choice. Only image mode has
 * its poses here; in smart mode they are drawn during the submission.
 */
export function requestInput(view: PoseView): PoseRequestInput {
  const { mode, customerAssetId, textPrompt } = view;
  return {
    ...shownChoice(view),
    mode,
    customerAssetId,
    count: outputCount(view),
    ...(mode === 'text' ? { textPrompt } : { conditionKind: mannequinCondition.conditionKind }),
    ...(mode === 'image' && { poseSources: runSources(view) }),
  };
}

/** One of the requests as it will be, before photo and poses are settled. */
function preflightInput(view: PoseView): PoseRequestInput {
  const { mode, smartSource, templates, readyPoses } = view;
  const input = requestInput(view);
  // A photo that is chosen but not uploaded has no id yet. This text fills the place for the draft
  // check and goes into no request.
  const customerAssetId = view.customerAssetId || (hasCustomerInput(view) ? 'local-selection-preflight' : '');
  // One picture and at most one pose stand for the whole run, so three chosen poses are checked as
  // a single request.
  const preflight = { ...input, count: 1, customerAssetId };
  if (mode === 'text') return preflight;
  if (mode === 'image') return { ...preflight, poseSources: input.poseSources?.slice(0, 1) };
  // The poses of a smart run aren't drawn yet, so the first usable one of the chosen source takes
  // their place. Without one the list is empty, and the draft check decides what that means.
  const pose = readyPoses.find((own) => isMannequinCondition({ ...own }));
  const own = pose ? [{ conditionReceiptId: pose.receiptId }] : [];
  const system = templates.slice(0, 1).map(({ templateId }) => ({ templateId }));
  return { ...preflight, poseSources: smartSource === 'mine' ? own : system };
}

/** Whether the service is at work on the same photo in one of these poses. */
function isUnderWay(view: PoseView, records: readonly PosePendingRecord[]): boolean {
  const input = requestInput(view);
  if (hasMatchingUnknownRequest(records, input)) return true;
  // The comparison pose by pose is for a single photo with chosen poses. Other runs are held up
  // here only by a matching request whose fate is unknown.
  if (view.mode !== 'image' || view.folderMode) return false;
  const isRunning = ({ body }: PosePendingRecord) => {
    const item = view.taskItems.find(({ clientRequestId }) => clientRequestId === body.clientRequestId);
    // A record whose card has no task yet counts as running, as nothing shows that it has ended.
    return !item?.task || !isTerminal(item.task.status);
  };
  const busyKeys = keysUnderWay(records, input, isRunning);
  // One busy pose bars the whole run: with three chosen and one of them under way, he must first
  // change the selection.
  return view.confirmedSelection.some((key) => busyKeys.has(key));
}

/** Whether the service has taken every job of the folder. */
export const isFolderDone = (view: PoseView): boolean =>
  isFrozen(view) && view.folderPlan?.jobs.every(({ status }) => status === 'accepted') === true;

/** What keeps the run from starting; '' when nothing does. The first reason that holds is the one to mend first. */
export function blockingMessage(view: PoseView, records: readonly PosePendingRecord[]): string {
  const { mode, modeAvailability, capabilities, folderPlan, folderPhotos, confirmedSelection: chosen } = view;
  const isFolder = isFolderRun(view);
  if (mode !== 'image' && modeAvailability[mode] !== 'available') return '当前换姿模式尚未就绪，请重新检查模式';
  // Also without its photos: they aren't needed any more.
  if (isFolderDone(view)) return '本批已提交；如需处理其他文件夹请新建批次';
  if (!hasCustomerInput(view)) return isFolder ? '请先选择含模特图的文件夹' : '请先选择模特图片';
  if (isFolder && view.isFolderPlanDamaged) return '本地任务记录读取失败，请联系客服';
  if (isFolder && folderPlan) {
    try {
      // Called only for what it throws: the text of the error becomes the message.
      matchFolderPhotos(folderPlan, folderPhotos);
    } catch (error) {
      return errorMessage(error, '');
    }
  }
  // Exactly the upper limit is still allowed, and an empty file isn't. Photos of a folder aren't
  // measured here.
  const bytes = view.customerImages[0]?.file?.size ?? 0;
  if (!isFolder && (bytes < 1 || bytes > mostPoseBytes)) return '模特图片须大于 0 且不超过 20 MiB';
  if (!capabilities) return '模型能力尚未就绪';
  if (usableModels(view).length === 0) return '当前没有可用图片模型，请稍后重试或检查服务';
  if (mode === 'image') {
    if (outputCount(view) === 0) return '请先选择至少 1 张已确认的姿势参考图';
    // Chosen keys can outlive the lists they came from. The keys are built the same way on both
    // sides, so a template that is gone is found by comparing text.
    const templates = new Set(view.templates.map(({ templateId }) => templateKey(templateId)));
    if (chosen.some((key) => key.startsWith('template:') && !templates.has(key))) return '所选模板已失效，请重新选择';
    // A receipt of another kind of condition is left out first, so choosing it gives the same
    // message as one that isn't ready.
    const ready = view.readyPoses.filter((pose) => isMannequinCondition({ ...pose }));
    const receipts = new Set(ready.map(({ receiptId }) => receiptKey(receiptId)));
    if (chosen.some((key) => key.startsWith('receipt:') && !receipts.has(key))) {
      return '所选人偶姿势尚未就绪，请重新选择';
    }
  }
  if (isUnderWay(view, records)) return '所选任务正在处理中，可继续选择其他图片或姿势';
  // Comes last because it needs the capabilities, which were found to be there further up. Its
  // text is passed on as it is.
  return poseDraftProblem(preflightInput(view), capabilities);
}

export function canSubmit(view: PoseView, records: readonly PosePendingRecord[], isSignedIn: boolean): boolean {
  // Each chosen pose is ordered as one picture, so five poses need only 1 among the choices. A
  // text run of three needs 3 among them.
  const wanted = view.mode === 'image' ? 1 : outputCount(view);
  return (
    isSignedIn &&
    blockingMessage(view, records) === '' &&
    selectedOption(view) !== undefined &&
    countChoices(view).includes(wanted) &&
    !view.busy &&
    !view.deletingAssetId &&
    !view.libraryOpen
  );
}
