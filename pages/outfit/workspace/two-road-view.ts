import type { LoginSession } from '../../core/base/login-session.ts';
import type { TextStore } from '../../core/base/page-storage.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { ImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import type { ImageWorkflowView } from '../../core/tasks/image-requests/workflow-run.ts';
import type { Said } from '../../core/tasks/notice.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type {
  importAssetsToLibrary,
  libraryAssetAsFile,
  listLibraryAssets,
} from '../../forms/assets/library-bridge.ts';
import type { WorkSetup } from '../../forms/workspace-page.ts';
import type { OutfitLegacyParts, OutfitLegacyView } from '../older-road/road-view.ts';

/** What the work stands on. Tests hand in their own. */
export interface TwoRoadParts extends OutfitLegacyParts {
  ledger: ImageRecoveryLedger;
  /** Holds what the seller has arranged. */
  storage: TextStore;
  upload: typeof uploadFiles;
  listAssets: typeof listLibraryAssets;
  importAssets: typeof importAssetsToLibrary;
  readAsset: typeof libraryAssetAsFile;
}

/** As they are now: the page gives new ones with every rendering. */
export interface PageState {
  session: LoginSession | null;
  outputDir: string;
  chooseOutputDir: (folder: string) => void;
}

export interface TwoRoadSetup extends WorkSetup<TwoRoadParts> {
  state: () => PageState;
}

export type Activity = 'loading' | 'materials' | 'poses' | 'batch';

export interface TwoRoadView<Form> extends Said {
  /** What the seller has arranged. */
  form: Form;
  /** While something goes on, nothing can be changed. */
  activity: Activity | undefined;
  /** The draft can't be read or written: nothing can be changed or sent. */
  isBlocked: boolean;
  /** How far that is. */
  progress: string;
  tasks: readonly StoredGenerationTask[];
  newer: ImageWorkflowView;
  older: OutfitLegacyView;
}
