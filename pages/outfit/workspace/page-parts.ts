/*
 * Gathers the real implementations that the outfit pages work with: the shared image parts, the
 * older road's journal, the browser's local storage, uploads and the asset library.
 */
import { desktopBridge } from '../../core/base/desktop.ts';
import { pageParts as imageParts } from '../../core/tasks/image-requests/page-parts.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { importAssetsToLibrary, libraryAssetAsFile, listLibraryAssets } from '../../forms/assets/library-bridge.ts';
import { pageJournal } from '../older-road/journal.ts';
import type { TwoRoadParts } from './two-road-view.ts';

/** What the work of both pages stands on inside the program. */
export const pageParts: TwoRoadParts = {
  ...imageParts,
  journal: pageJournal,
  storage: localStorage,
  // Nobody waits for a report: without the desktop bridge it does nothing, and one that is
  // rejected is swallowed, so it can't disturb the work.
  report: (event) =>
    void desktopBridge()
      ?.outfitDiagnosticEvent?.(event)
      .catch(() => undefined),
  upload: uploadFiles,
  listAssets: listLibraryAssets,
  importAssets: importAssetsToLibrary,
  readAsset: libraryAssetAsFile,
};
