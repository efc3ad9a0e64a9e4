/*
 * Runs the pose dialog: it opens on a draft of the confirmed poses, reloads the lists behind it,
 * and turns the draft into the selection of the next run only on confirmation. Each opening and
 * closing replaces the check that says whether a load still belongs to the dialog, so late answers
 * are dropped. Templates can be chosen and confirmed only once their whole list has been read; the
 * seller's own poses need only be in the list known so far. Further pages are fetched by cursor
 * and tied to the dialog that asked for them.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { PoseTemplate } from '../assets/pose-condition.ts';
import { listMannequinTemplates, mergeListByKey } from '../assets/pose-lists.ts';
import { mostPoses } from '../folder/folder-batch.ts';
import { receiptKey, templateKey } from '../requests/pose-sources.ts';
import type { CloudPreviews } from './cloud-previews.ts';
import type { LibraryLists } from './library-lists.ts';
import type { Paging } from './paging.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseView } from './pose-view.ts';

const nothingLoading = { templates: false, uploads: false };

/** The poses that can be chosen, and those that are. */
export function createLibrarySelection(
  base: PoseBase,
  paging: Paging,
  previews: CloudPreviews,
  { hasLibrary, readTemplates, readReady, readUploaded }: LibraryLists,
) {
  const { apiClient, view, isShown, page } = base;
  /** Rises with every opening and closing. */
  const beginDialog = newestOnly();
  // The check of the latest opening or closing, kept here so that loadMore can tie a page to the
  // dialog it was asked from.
  let isDialogCurrent = beginDialog();

  const isLibraryOpen = () => isShown() && view.getState().libraryOpen && hasLibrary();

  async function reloadPoseLibrary(): Promise<void> {
    const isDialog = beginDialog();
    isDialogCurrent = isDialog;
    const isCurrent = () => isDialog() && isLibraryOpen();
    // Clearing templatesComplete bars templates from being chosen or confirmed until the new list
    // is whole, even though the old cards remain in the state.
    view.setState({
      templatesComplete: false,
      libraryLoading: { templates: true, uploads: true },
      libraryErrors: { templates: '', uploads: '' },
    });
    // Each list has its own flag and error, and the failure is caught here, so one list that fails
    // doesn't stop the other from finishing.
    const load = async (list: keyof PoseView['libraryErrors'], read: () => Promise<unknown>) => {
      let error = '';
      try {
        await read();
      } catch (failure) {
        error = messageForSeller(failure);
      }
      // After a close or a second opening the flags belong to someone else. An old load that
      // cleared them would end the loading state of the new one.
      if (!isCurrent()) return;
      view.setState(({ libraryLoading, libraryErrors }) => ({
        libraryLoading: { ...libraryLoading, [list]: false },
        libraryErrors: { ...libraryErrors, [list]: error },
      }));
    };
    await Promise.all([
      load('templates', async () => {
        const templates = await readTemplates(isCurrent);
        // All pages have been read at this point, so the cursor is emptied and loadMoreTemplates
        // has nothing left to fetch.
        if (templates && isCurrent()) view.setState({ templates, templatesComplete: true, templatesCursor: '' });
      }),
      load('uploads', () => Promise.all([readReady(isCurrent), readUploaded(isCurrent)])),
    ]);
  }

  function isChoosable(key: string): boolean {
    const { templates, templatesComplete, readyPoses } = view.getState();
    // A key without the template prefix is a receipt and is looked up among the ready poses,
    // whatever the state of the templates.
    if (!key.startsWith('template:')) return readyPoses.some((pose) => receiptKey(pose.receiptId) === key);
    return templatesComplete && templates.some((template) => templateKey(template.templateId) === key);
  }

  function close(): void {
    // Makes the checks of running loads false. They will no longer clear their loading flags,
    // which is why that is done here.
    isDialogCurrent = beginDialog();
    view.setState({ libraryOpen: false, libraryLoading: nothingLoading });
  }

  /** The poses of the next run. */
  function applyPoseSelection(keys: readonly string[]): void {
    // Matches uploads that have a receipt but aren't chosen. With receipt A among the keys, an
    // upload with receipt B matches, while one without a receipt doesn't.
    previews.dropLocalUploads(({ receiptId: id }) => Boolean(id) && !keys.includes(receiptKey(id ?? '')));
    base.change({ confirmedSelection: keys });
    base.bumpInputVersion();
  }

  /** The next page of a list in the open dialog. */
  async function loadMore(cursor: string, read: (isCurrent: () => boolean) => Promise<unknown>): Promise<void> {
    if (!cursor || !page().isSignedIn) return;
    const { isSameMode } = base.remember();
    // Copied, because the outer variable changes with the next opening. Read later, it would let a
    // page asked for in a closed dialog pass as one of the new dialog.
    const isDialog = isDialogCurrent;
    const isCurrent = () => isDialog() && isLibraryOpen() && isSameMode();
    await paging.during(async () => {
      try {
        await read(isCurrent);
      } catch (error) {
        if (isCurrent()) base.showFailure(error);
      }
    });
  }

  return {
    applyPoseSelection,
    close,

    openPoseLibrary(): void {
      const { mode, confirmedSelection, notice } = view.getState();
      if (!isShown() || !hasLibrary()) return;
      // What was said of an earlier run has no place in the library.
      const kept = notice?.tone === 'busy' ? notice : undefined;
      // Toggling works on this draft alone, so closing without confirmation leaves the confirmed
      // poses untouched.
      const draftSelection = mode === 'image' ? confirmedSelection : [];
      base.change({ draftSelection });
      view.setState({ libraryOpen: true, notice: kept });
      // Not awaited: the dialog opens at once with the poses already known, and the lists are
      // renewed behind it.
      void reloadPoseLibrary();
    },

    togglePoseSelection(key: string): void {
      const { busy, mode, draftSelection } = view.getState();
      const isChosen = draftSelection.includes(key);
      // A pose that is chosen can be taken out even if it is no longer offered; only adding needs
      // isChoosable.
      if (busy || mode !== 'image' || !(isChosen || isChoosable(key))) return;
      if (isChosen) base.change({ draftSelection: draftSelection.filter((chosen) => chosen !== key) });
      else if (draftSelection.length < mostPoses) base.change({ draftSelection: [...draftSelection, key] });
      else base.show(`一次最多选择 ${mostPoses} 个姿势`);
    },

    closePoseLibrary(confirm: boolean): void {
      const { busy, deletingAssetId, draftSelection, templatesComplete, libraryErrors } = view.getState();
      // A deletion holds the dialog open in either case. A busy page only prevents confirming, so
      // the dialog can still be dismissed.
      if (deletingAssetId || (confirm && busy)) return;
      if (confirm) {
        const chosen = draftSelection.filter((key) => key.startsWith('template:'));
        // Concerns drafts with templates only: one made of the seller's own poses can be confirmed
        // while templates are loading or have failed. The dialog stays open with its draft.
        if (chosen.length > 0 && (!templatesComplete || libraryErrors.templates)) return;
        if (!chosen.every(isChoosable)) {
          base.showFailure(new Refusal('所选姿势已下线，请从姿势库重新选择'));
          return;
        }
        applyPoseSelection(draftSelection);
      }
      close();
    },

    loadMoreTemplates(): Promise<void> {
      const { templatesCursor: cursor } = view.getState();
      return loadMore(cursor, async (isCurrent) => {
        const { items = [], nextCursor } = recordOrEmpty(await listMannequinTemplates(apiClient, { cursor }));
        if (!isCurrent()) return;
        // Merged into the state as it is now, not as it was before the wait. A reply without
        // nextCursor leaves an empty cursor, and loadMore then stops at once.
        view.setState(({ templates }) => ({
          templates: mergeListByKey(templates, items as PoseTemplate[], (template) => template.templateId),
          templatesCursor: String(nextCursor ?? ''),
        }));
      });
    },
    loadMoreReadyPoses(): Promise<void> {
      const { readyCursor } = view.getState();
      // The cursor goes along to readReady so that new poses are put after the known ones; without
      // it they would count as a first page and stand in front.
      return loadMore(readyCursor, (isCurrent) => readReady(isCurrent, readyCursor));
    },
    loadMoreUploadedReferences(): Promise<void> {
      const { uploadedCursor } = view.getState();
      return loadMore(uploadedCursor, (isCurrent) => readUploaded(isCurrent, uploadedCursor));
    },
  };
}

export type LibrarySelection = ReturnType<typeof createLibrarySelection>;
