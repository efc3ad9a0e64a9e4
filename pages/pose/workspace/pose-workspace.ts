/*
 * Builds the pose page's working object: one shared base is created from the setup, each helper
 * gets that base, and their methods are joined with a few local ones into a single returned
 * object. State lives in the base's view and pending stores, which the helpers and the local
 * methods read at call time. The open, followTasks, refreshWhileShown and followPreparations
 * methods start work and return the function that ends it, so a caller has to keep that function
 * and call it. Choosing a mode only changes state; its models and lists come from a separate
 * loadMode call.
 */
import type { PoseMode } from '../../core/api/pose/task-view.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import { createCloudPreviews } from './cloud-previews.ts';
import { createCurrentTask } from './current-task.ts';
import { createPoseDeletion } from './delete-pose.ts';
import { createFolderRuns } from './folder-runs.ts';
import { createTaskFollower } from './follow-tasks.ts';
import { createLibraryLists } from './library-lists.ts';
import { createLibrarySelection } from './library-selection.ts';
import { createModelChoices, shownChoice } from './model-choices.ts';
import { dropOutdatedMarks } from './outdated-marks.ts';
import { orderedPictures, ownPictures } from './own-pictures.ts';
import { createOwnPoseBase } from './own-pose-base.ts';
import { createOwnPoseWork } from './own-pose-work.ts';
import { createOwnUploads } from './own-uploads.ts';
import { createPaging } from './paging.ts';
import { createPoseBase, type PoseSetup } from './pose-base.ts';
import { createPoseRecovery } from './pose-recovery.ts';
import { firstForm, type SmartSource } from './pose-view.ts';
import { blockingMessage, canSubmit } from './request-input.ts';
import { createTaskRestore } from './restore-tasks.ts';
import { createPoseResumption } from './resume-pose.ts';
import { createSubmission } from './submit-run.ts';
import { createResultSaving, createTaskHistory } from './task-history.ts';
import { createTaskItems } from './task-items.ts';
import { createTaskQuestions } from './task-questions.ts';

/**
 * The first run comes after ms, not at once. The timer ignores what the job returns, so it does
 * not wait for a promise before the next run.
 */
const every = (ms: number, job: () => unknown) => {
  const timer = setInterval(job, ms);
  return () => clearInterval(timer);
};

/**
 * The work of the pose page for one sign-in. While the page is hidden only what is paid for goes on: nothing leaves that
 * would cost points.
 */
export function createPoseWorkspace(setup: PoseSetup) {
  // The order matters from here on: later helpers take earlier ones as arguments, as the recovery
  // needs both ownPoses and ownWork.
  const base = createPoseBase(setup);
  const { view, pending } = base;
  const items = createTaskItems(base);
  const current = createCurrentTask(base, items);
  const questions = createTaskQuestions(base);
  const follower = createTaskFollower(base, items, current, questions);
  const restore = createTaskRestore(base, items, current, questions);
  const paging = createPaging(base);
  const history = createTaskHistory(base, paging);
  const previews = createCloudPreviews(base);
  const lists = createLibraryLists(base, paging);
  const library = createLibrarySelection(base, paging, previews, lists);
  const ownPoses = createOwnPoseBase(base);
  const ownWork = createOwnPoseWork(base);
  const recovery = createPoseRecovery(base, ownPoses, ownWork);
  const folderRuns = createFolderRuns(base, items);
  const choices = createModelChoices(base);

  /** Whatever is set differently from now on. */
  const change = (changes: { smartSource: SmartSource } | { textPrompt: string }) => {
    base.change(changes);
    base.bumpInputVersion();
  };

  // A revoked object URL can no longer be loaded, so pass only images that have left the page.
  const releaseImages = (images: readonly ComposerImage[]) => {
    for (const { url } of images) URL.revokeObjectURL(url);
  };

  // Helper methods are spread or copied without their helper, so they must not rely on this. Where
  // two spreads share a name, the later one wins.
  return {
    view,
    apiClient: base.apiClient,
    blockingMessage: () => blockingMessage(view.getState(), pending.readAll()),
    canSubmit: () => canSubmit(view.getState(), pending.readAll(), base.page().isSignedIn),
    /** What the next press makes, and what is there. */
    pictures: () => ({
      things: orderedPictures(view.getState(), pending.readAll()),
      own: ownPictures(pending.readAll()),
    }),
    ...choices,
    ...createSubmission(base, { items, current, restore, folderRuns, history }),
    ...createResultSaving(base, items, current),
    ...recovery,
    ...createOwnUploads(base, ownPoses, ownWork, lists),
    ...createPoseResumption(base, ownPoses, ownWork, recovery),
    ...createPoseDeletion(base, ownPoses, library, previews),
    loadMoreHistory: history.loadMoreHistory,
    openPoseLibrary: library.openPoseLibrary,
    togglePoseSelection: library.togglePoseSelection,
    closePoseLibrary: library.closePoseLibrary,
    loadMoreTemplates: library.loadMoreTemplates,
    loadMoreReadyPoses: library.loadMoreReadyPoses,
    loadMoreUploadedReferences: library.loadMoreUploadedReferences,
    setFolderMode: folderRuns.setFolderMode,
    readModelFolder: folderRuns.readModelFolder,
    startNewFolderBatch: folderRuns.startNewFolderBatch,
    showChosenPoses: previews.follow,

    selectSmartSource: (smartSource: SmartSource): void => change({ smartSource }),
    changeTextPrompt: (textPrompt: string): void => change({ textPrompt }),

    selectMode(mode: PoseMode): void {
      // Choosing the current mode again leaves uploads, selections and the model choice untouched.
      if (mode === view.getState().mode) return;
      library.close();
      ownWork.stopUploads();
      // Moving to 'image' keeps the selections; any other mode empties both lists, and the
      // predicate matches every local upload.
      if (mode !== 'image') {
        base.change({ draftSelection: [], confirmedSelection: [] });
        previews.dropLocalUploads(() => true);
      }
      // Each mode has models of its own.
      base.change({ mode, choice: firstForm.choice });
      base.show('');
      base.bumpInputVersion();
    },

    changeCustomerImages(customerImages: ComposerImage[]): void {
      // Images are compared by url, not by object. With a and b shown and b and c coming in, only
      // a is released; b stays loadable. The old list must be read before the new one replaces it.
      const kept = new Set(customerImages.map(({ url }) => url));
      releaseImages(view.getState().customerImages.filter(({ url }) => !kept.has(url)));
      base.change({ customerImages });
      view.setState({ customerAssetId: '', notice: undefined });
      base.bumpPhotoVersion();
      base.bumpInputVersion();
    },

    /** Begins the work and gives its end. */
    open(): () => void {
      base.setOpen(true);
      dropOutdatedMarks(base);
      // The plan must be read before folderMode is derived from the state: a plan or a damaged one
      // turns it on, and only neither leaves it off. The model choice is worked out after that,
      // from the updated state.
      folderRuns.readPlan();
      base.change(({ folderPlan, isFolderPlanDamaged }) => ({
        folderMode: folderPlan !== undefined || isFolderPlanDamaged,
      }));
      // Its settings hold for a single photo, too, until he chooses others: that may make a failed picture good.
      base.change((state) => ({ choice: shownChoice(state) }));
      ownPoses.readPreparations();
      // The images are looked up when the work ends, so those added since opening are released,
      // too.
      return () => {
        base.setOpen(false);
        ownWork.stopUploads();
        releaseImages(view.getState().customerImages);
      };
    },

    /** Follows what is paid for, whichever page shows. */
    followTasks(): () => void {
      // The page has opened behind another one.
      if (!base.isShown()) void restore.restoreTasks();
      // Nothing is polled at the start: the first polls come after 5 seconds, the first sweep
      // after 10.
      const stops = [
        every(5000, follower.pollItems),
        every(5000, follower.pollCurrentTask),
        every(10_000, follower.sweepSingles),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },

    /** The page shows: brings everything up to date. */
    refreshWhileShown(): () => void {
      void choices.checkModes();
      void history.refresh();
      // This is the counterpart to followTasks, which restores at its start only while the page is
      // hidden.
      void restore.restoreTasks();
      return () => {
        library.close();
        view.setState({ templatesComplete: false, previewRequest: undefined });
      };
    },

    /** Models and poses of the current mode. */
    loadMode(): void {
      void choices.loadModeCapabilities();
      void lists.loadLists();
    },

    /** Pictures that aren't poses yet. */
    followPreparations(): () => void {
      // Both timers start together, so runs come at 0.5, 10 and 20 seconds. Ending within the
      // first half second prevents even the first one.
      const first = setTimeout(recovery.recoverPosePreparations, 500);
      const stop = every(10_000, recovery.recoverPosePreparations);
      return () => {
        clearTimeout(first);
        stop();
      };
    },
  };
}

/**
 * Derived from the returned object, so a method added there appears here by itself.
 */
export type PoseWorkspace = ReturnType<typeof createPoseWorkspace>;
