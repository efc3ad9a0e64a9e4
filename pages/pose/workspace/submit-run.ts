/*
 * Carries a press from the settings to the sent requests and the cards that show them. It uploads
 * the photo if needed, draws poses for a smart run, and then sends a folder, a single picture or a
 * batch. The page is remembered at the start and compared after the waits, so that a change in
 * between stops what hasn't been sent. What was sent stays in the pending records, and these
 * decide whether an error is a real failure or an open question. At the end the cards are brought
 * up to date, from the records if the page has changed.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { refuseChangedFile } from '../../core/api/uploads/moved-file.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { refuseUnreadablePictures } from '../../core/tasks/uploads/unreadable-pictures.ts';
import { listMannequinAssets, listMannequinTemplates } from '../assets/pose-lists.ts';
import { readAllPages } from '../assets/read-all-pages.ts';
import { pickSmartPoseSources } from '../own-poses/smart-sources.ts';
import { type PoseBatchProgress, runPoseBatch } from '../requests/batch-runner.ts';
import { interruptedText } from '../requests/interrupted-run.ts';
import { hasMatchingUnknownRequest } from '../requests/open-requests.ts';
import { photoFileOf } from '../requests/pending-records.ts';
import { cardKeyOf, type PoseSource } from '../requests/pose-sources.ts';
import type { PoseRequestInput } from '../requests/request-body.ts';
import { runPoseSingle } from '../requests/single-runner.ts';
import type { CurrentTask } from './current-task.ts';
import type { FolderRuns } from './folder-runs.ts';
import type { PoseBase } from './pose-base.ts';
import { canSubmit, requestInput } from './request-input.ts';
import type { TaskRestore } from './restore-tasks.ts';
import type { TaskHistory } from './task-history.ts';
import type { TaskItems } from './task-items.ts';
import { recovering } from './task-questions.ts';

interface RunParts {
  items: TaskItems;
  current: CurrentTask;
  restore: TaskRestore;
  folderRuns: FolderRuns;
  history: TaskHistory;
}

/** Orders the pictures that the seller has set up. What is unsent ends when photo, settings or page change meanwhile. */
export function createSubmission(base: PoseBase, parts: RunParts) {
  const { items, current, restore, folderRuns, history } = parts;
  const { apiClient, view, pending, newId, isWanted, isShown } = base;
  let isRunning = false;

  function showProgress({ source, status, error, ...item }: PoseBatchProgress): void {
    // A step reported as failed may still be open in its record. If that says `submit_unknown`,
    // the card shows this and not a failure, since the picture may yet be made.
    const stored = status === 'failed' ? pending.find(item.clientRequestId)?.status : undefined;
    const isOpen = stored === 'submit_unknown' || stored === 'quote_changed';
    items.upsertTaskItem({
      ...item,
      receiptId: cardKeyOf(source),
      status: isOpen ? stored : status,
      error: error === undefined ? undefined : messageForSeller(error),
    });
  }

  async function run(): Promise<void> {
    // Remembered before the first wait. Later it would compare the page with a state that had
    // already changed.
    const { isSameMode, isSameInput, isSamePhoto } = base.remember();
    const isCurrent = () => isShown() && isSameMode() && isSameInput() && isSamePhoto();
    const { mode, folderMode, capabilities, customerImages } = view.getState();
    const photoFile = photoFileOf(customerImages[0]?.file);
    if (!capabilities) return;
    if (mode === 'image' && folderMode) {
      await folderRuns.submitFolder(capabilities, isCurrent);
      return;
    }
    // As they were at the press: the models may be read anew during the upload, and no longer have them.
    const settings = requestInput(view.getState());
    // Also read before the upload, so the pictures belong to the folder chosen at the press.
    const { outputDir } = base.page();
    const input: PoseRequestInput = { ...settings, customerAssetId: await uploadedPhoto(isCurrent) };
    // A new photo had no asset id when the button was checked, so only now can the finished
    // request be compared with those of unknown fate.
    if (hasMatchingUnknownRequest(pending.readAll(), input)) {
      base.show('所选任务正在处理中，可继续选择其他图片或姿势');
      return;
    }
    const sending = { api: apiClient, pending, newRequestId: newId, tags: { photoFile, outputDir } };
    // From here on only the page and the input are compared, no longer the mode and the photo by
    // themselves.
    const isRunCurrent = () => isShown() && isSameInput();
    if (mode === 'text' && input.count === 1) {
      const onTask = (task: PoseTaskView) => {
        // The card is there before the task is shown, and it stays even if the input has changed
        // and the task isn't shown.
        restore.followSingles();
        if (isSameInput()) current.show(task);
      };
      const sendingOne = { ...sending, isCurrent: isRunCurrent, onTask };
      await runPoseSingle(sendingOne, input, capabilities).catch((error: unknown) => {
        // An error with a matching open record means that the order may have arrived. It is
        // reported as being recovered, and other errors go on to the caller.
        if (!hasMatchingUnknownRequest(pending.readAll(), input)) throw error;
        base.show(recovering, 'busy');
      });
    } else {
      const poseSources = mode === 'smart' ? await drawSources(input.count, isCurrent) : input.poseSources;
      // Drawing poses can take several pages of lists, so the run is checked once more before
      // anything is ordered.
      refuseUnless(isCurrent(), interruptedText());
      // The number follows the poses: three poses make a count of 3. A text run of two has no
      // poses and keeps its 2.
      const order = { ...input, count: poseSources?.length ?? input.count, ...(poseSources && { poseSources }) };
      const sendingAll = { ...sending, isCurrent: isRunCurrent, onProgress: showProgress };
      const outcomes = await runPoseBatch(sendingAll, order, capabilities);
      // Only an error without a record counts as failed here. With a record, the request has its
      // own trace to be followed.
      const failed = outcomes.find(({ error, clientRequestId: id }) => error !== undefined && !pending.find(id));
      // Neither an error nor a task id means that the run ended before this one's turn. Two of
      // five are reported as such with both numbers.
      const unsent = outcomes.filter(({ error, mainTaskId }) => error === undefined && !mainTaskId);
      if (isWanted()) {
        // Otherwise its card says why.
        if (failed && !isRunCurrent()) base.showFailure(failed.error);
        else if (unsent.length > 0) base.showFailure(new Refusal(interruptedText(unsent.length, outcomes.length)));
      }
    }
    void history.refresh();
  }

  /** What the photo is called in the private store. Throws when the run is no longer wanted. */
  async function uploadedPhoto(isCurrent: () => boolean): Promise<string> {
    const { customerAssetId: known, customerImages } = view.getState();
    const file = customerImages[0]?.file;
    const goOn = () => refuseUnless(isCurrent(), interruptedText());
    if (!file) return known;
    // A photo is uploaded once and its id used again, but only after the check that the file
    // hasn't changed since.
    if (known) {
      await refuseChangedFile(file);
      goOn();
      return known;
    }
    view.setState({ uploadingCustomer: true });
    try {
      // Comes before the upload, so an unreadable picture never reaches the service.
      await refuseUnreadablePictures([file]);
      goOn();
      const { assetId } = await apiClient.uploadPoseAsset('customer', file);
      // Must stand before the id is stored, or the id of a photo that was replaced meanwhile would
      // end up with the new one.
      goOn();
      refuseUnless(Boolean(assetId), '客户图上传未返回资产 ID，请重试');
      view.setState({ customerAssetId: assetId });
      return assetId;
    } finally {
      // Runs on refusals and errors too, so the page doesn't go on showing an upload.
      view.setState({ uploadingCustomer: false });
    }
  }

  /** Poses for a run that leaves the choice to the program. */
  async function drawSources(count: number, isCurrent: () => boolean): Promise<PoseSource[] | undefined> {
    base.show('正在检查姿势来源…', 'busy');
    const { smartSource: sourceMode } = view.getState();
    const pages = { isCurrent, repeated: '姿势列表分页重复，请重试' };
    const isSystem = sourceMode === 'system';
    // Only the chosen source is read. The other gets an empty list, which is still truthy and so
    // passes the check at the end.
    const templates = isSystem
      ? await readAllPages({
          ...pages,
          readPage: (cursor) => listMannequinTemplates(apiClient, { limit: 50, cursor }),
          keyOf: ({ templateId }) => templateId,
          invalid: '姿势模板列表回执无效',
        })
      : [];
    const references = isSystem
      ? []
      : await readAllPages({
          ...pages,
          readPage: (cursor) => listMannequinAssets(apiClient, cursor),
          keyOf: ({ receiptId }) => receiptId,
          invalid: '我的姿势列表回执无效',
        });
    base.show('');
    // If either list comes back undefined, so does the result, and the caller checks whether the
    // run is still wanted.
    return templates && references && pickSmartPoseSources({ sourceMode, templates, references, count });
  }

  return {
    async submitPoseChange(): Promise<void> {
      // Checked again with the present state, because the button may have been drawn before the
      // last change.
      if (isRunning || !canSubmit(view.getState(), pending.readAll(), base.page().isSignedIn)) return;
      // Set before the first await, so a second press right after this one finds it.
      isRunning = true;
      const { isSameInput } = base.remember();
      view.setState({ busy: true, notice: undefined });
      try {
        await run();
      } catch (error) {
        // `run` throws for interruptions as well as for real errors, and both are shown here if
        // the page is still wanted.
        if (isWanted()) base.showFailure(error);
      } finally {
        // Reset even if the page is no longer wanted, while the view is touched only if it is.
        isRunning = false;
        if (isWanted()) {
          view.setState({ busy: false, uploadingCustomer: false });
          // Reports of what was sent were dropped since the change: its records know more than the cards.
          if (isSameInput() && isShown()) restore.followSingles();
          else void restore.restoreTasks();
        }
      }
    },
  };
}
