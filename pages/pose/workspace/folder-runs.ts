/*
 * Runs the chosen poses over the photos of a folder, as a batch that can be continued later.
 * Reading a folder fills the view with photos; submitting takes the stored plan or makes a new
 * one, puts its cards on the wall and hands it to the runner, which saves its progress through the
 * callbacks given here. The stored plan, the records of pending requests and the view have to
 * agree, so plans are stored before the first job is sent and read back after the run. Starting
 * anew clears the plan but spares requests that have already left.
 */
import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { writeStoredJson } from '../../core/base/page-storage.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import {
  folderBatchKey,
  matchFolderPhotos,
  type PoseFolderBatch,
  planFolderBatch,
  reissueQuoteChangedJobs,
  settingsOf,
} from '../folder/folder-batch.ts';
import { leftOutOfFolder, scanFolderPhotos } from '../folder/folder-photos.ts';
import { runPoseFolderBatch } from '../folder/run-folder-batch.ts';
import { interruptedText } from '../requests/interrupted-run.ts';
import { offeredChoice, selectedOption, shownChoice } from './model-choices.ts';
import type { PoseBase } from './pose-base.ts';
import { runSources } from './request-input.ts';
import { folderTaskItem } from './restore-items.ts';
import type { TaskItems } from './task-items.ts';

/** So long is the record of one job's request. */
const recordLength = 1200;

/** The chosen poses over every photo of a folder. */
export function createFolderRuns(base: PoseBase, items: TaskItems) {
  const { apiClient, accountScope, storage, view, folders, pending, newId, isWanted } = base;
  // A second folder may be picked while the first is still being scanned; this tells the readings
  // apart.
  const beginRead = newestOnly();

  // Plan and damage mark are set together, so the view doesn't show one without the other.
  const readPlan = () =>
    view.setState({ folderPlan: folders.read() ?? undefined, isFolderPlanDamaged: folders.isDamaged() });

  function newPlan(): PoseFolderBatch {
    const state = view.getState();
    return planFolderBatch({
      ...settingsOf(shownChoice(state)),
      accountScope,
      photos: state.folderPhotos,
      poseSources: runSources(state),
      newRequestId: newId,
    });
  }

  /** Every job gets a record of its own before it leaves, and there must be room for all of them. */
  function storeNewPlan(plan: PoseFolderBatch): void {
    // A trial of the space, made by storing blanks: 100 jobs take 120,000 characters. The plan is
    // written while the blanks still lie there, which proves that both fit together.
    const reserve = `pose:reserve:${accountScope}`;
    const hasRoom =
      writeStoredJson(storage, reserve, ' '.repeat(plan.jobs.length * recordLength)) &&
      writeStoredJson(storage, folderBatchKey(accountScope), plan);
    // Taken away before the refusal throws, or the blanks would go on filling the storage.
    storage.removeItem(reserve);
    refuseUnless(hasRoom, '图片或姿势过多，请分批处理');
  }

  return {
    readPlan,

    setFolderMode(folderMode: boolean): void {
      base.change({ folderMode });
      // The folder mode changes what a request is made of, so the input counts as new.
      base.bumpInputVersion();
    },

    async readModelFolder(files: readonly File[]): Promise<void> {
      if (view.getState().busy) return;
      const isNewest = beginRead();
      const isCurrent = () => isNewest() && isWanted();
      // The old photos go at once, so a failed reading leaves none behind to be submitted.
      view.setState({ folderReading: true, folderPhotos: [] });
      base.bumpInputVersion();
      base.show('正在读取文件夹图片…', 'busy');
      try {
        refuseUnless(files.length > 0, '请重新选择含模特图的文件夹');
        const folderPhotos = await scanFolderPhotos(files);
        if (!isCurrent()) return;
        const stored = folders.read();
        // The new folder has to fit a batch that is still stored. If this throws, the photos
        // aren't taken over and the message is shown.
        if (stored) matchFolderPhotos(stored, folderPhotos);
        readPlan();
        view.setState({ folderPhotos, folderLeftOut: leftOutOfFolder(files), notice: undefined });
      } catch (error) {
        if (isCurrent()) base.showFailure(error);
      } finally {
        // An overtaken reading leaves the mark alone, as it belongs to the newer one.
        if (isCurrent()) view.setState({ folderReading: false });
      }
    },

    /** Goes on with the stored batch, or begins one. */
    async submitFolder(capabilities: PoseCapabilities, isCurrent: () => boolean): Promise<void> {
      const { folderPhotos } = view.getState();
      if (folderPhotos.length === 0 || !selectedOption(view.getState())) return;
      refuseUnless(!folders.isDamaged(), '本地任务记录读取失败，请联系客服');
      const stored = folders.read();
      // A stored batch goes on with its own settings, whatever the fields show by now. Jobs whose
      // price has changed are issued again first.
      const plan = stored ? reissueQuoteChangedJobs(stored, pending, newId) : newPlan();
      // Stands before the saving, so a plan that is refused here isn't written.
      matchFolderPhotos(plan, folderPhotos);
      if (stored) folders.save(plan);
      else storeNewPlan(plan);
      // What a card already knew is laid down first and the plan's fields over it, so a continued
      // batch keeps its results. The batch's old cards are taken out before the new ones go in,
      // which avoids duplicates and keeps the plan's order.
      view.setState(({ taskItems }) => {
        const known = new Map(taskItems.map((item) => [item.clientRequestId, item]));
        const cards = plan.jobs.map((job, index) => ({
          ...known.get(job.clientRequestId),
          ...folderTaskItem(plan, job, index),
        }));
        return {
          folderPlan: plan,
          taskItems: [...taskItems.filter(({ batchId }) => batchId !== plan.batchId), ...cards],
        };
      });
      let wasLeft = false;
      const { jobs } = await runPoseFolderBatch({
        plan,
        files: folderPhotos,
        store: {
          save(batch) {
            // After the next sign-in the seller may have given it up, or gone on with it.
            if (isWanted()) folders.save(batch);
          },
        },
        api: apiClient,
        pending,
        capabilities,
        newRequestId: newId,
        tags: { outputDir: base.page().outputDir },
        isCurrent() {
          // Stays true once set: the runner may have stopped at that moment, even if a later check
          // would pass again.
          wasLeft ||= !isCurrent();
          return isCurrent();
        },
        onProgress(folderPlan, job) {
          view.setState({ folderPlan });
          items.upsertTaskItem(folderTaskItem(folderPlan, job, folderPlan.jobs.indexOf(job)));
        },
      });
      if (!isWanted()) return;
      readPlan();
      const unsent = jobs.filter(({ status }) => status === 'queued').length;
      // Having left matters only if something was held back. With 4 of 10 jobs still queued, the
      // text is made from 4 and 10; with none queued the run goes on to its normal message.
      refuseUnless(!wasLeft || unsent === 0, interruptedText(unsent, jobs.length));
      if (!isCurrent()) return;
      // One unclear request outweighs refused ones in the message, since its outcome is still
      // open.
      if (jobs.some(({ status }) => status === 'submit_unknown')) base.show('部分任务正在恢复连接', 'busy');
      else if (jobs.some(({ status }) => status !== 'accepted')) base.show('部分任务未提交', 'danger');
      else base.show('文件夹任务已提交。');
    },

    /** Gives up what is unsent. Requests that have left keep their records, and their pictures still come. */
    async startNewFolderBatch(): Promise<void> {
      const agreed = await base.page().confirm({
        title: '新建批次',
        body: '新建批次会清除本地未提交清单；已受理任务仍会自动同步结果。确定继续？',
        action: '新建批次',
      });
      // Asked after the dialog, as a run may have begun while it stood open.
      if (!agreed || !isWanted() || view.getState().busy) return;
      folders.clear();
      // The next folder begins with what the fields show.
      base.change((state) => ({ choice: offeredChoice(state, shownChoice(state)) }));
      // These requests have records of their own, apart from the plan just cleared. Their cards
      // must stay to receive the pictures: of 5 cards in the batch with 2 such records, 2 remain,
      // and cards of other batches aren't touched.
      const left = new Set(pending.readAll().map(({ body }) => body.clientRequestId));
      view.setState(({ folderPlan, taskItems }) => ({
        folderPlan: undefined,
        isFolderPlanDamaged: false,
        folderPhotos: [],
        notice: undefined,
        taskItems: taskItems.filter(
          ({ batchId, clientRequestId }) => batchId !== folderPlan?.batchId || left.has(clientRequestId),
        ),
      }));
      base.bumpInputVersion();
    },
  };
}

export type FolderRuns = ReturnType<typeof createFolderRuns>;
