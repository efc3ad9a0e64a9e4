import type { PoseTaskSummary } from '../../core/api/pose/history.ts';
import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import type { PoseMode, PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import type { PoseTemplate, ReadyPose, UploadedReference } from '../assets/pose-condition.ts';
import type { FolderSettings, PoseFolderBatch } from '../folder/folder-batch.ts';
import type { ScannedPhoto } from '../folder/folder-photos.ts';
import type { PoseMannequinRecord } from '../own-poses/mannequin-storage.ts';
import type { SaveReport } from '../results/auto-save.ts';

export const poseModes = [
  { value: 'smart', label: '智能换姿' },
  { value: 'text', label: '文字换姿' },
  { value: 'image', label: '以图换姿' },
] as const satisfies readonly { value: PoseMode; label: string }[];

export type ModeAvailability = 'checking' | 'available' | 'unavailable' | 'error';
export type SmartSource = 'system' | 'mine';

/** One request with a card on the wall, or one that is only followed until its picture is saved. */
export interface PoseTaskItem {
  clientRequestId: string;
  /** What the library calls its pose; '' without one. */
  receiptId: string;
  batchId: string;
  /** Its place in the run, from 0. */
  batchIndex: number;
  status:
    | 'queued'
    | 'uploading'
    | 'quoting'
    | 'submitting'
    | 'accepted'
    | 'submit_unknown'
    | 'quote_changed'
    | 'failed';
  /** A run of one picture shows as the current task, and has no card. */
  isSingle?: boolean;
  mainTaskId?: string | undefined;
  /** The route that knows the task. */
  queryRoute?: 'v2' | undefined;
  task?: PoseTaskView | undefined;
  error?: string | undefined;
  folderPhotoKey?: string | undefined;
  folderPhotoName?: string | undefined;
  saving?: boolean;
  /** What became of saving it. */
  saved?: SaveReport | undefined;
}

/** A picture of the seller's own, until the service lists it as a pose. */
export interface LocalUpload {
  id: string;
  /** Of its preparation. */
  clientRequestId: string;
  /** As the seller brought it. */
  picture: File;
  status: string;
  referenceAssetId?: string;
  receiptId?: string;
}

interface PreviewRequest {
  mainTaskId: string;
  item: PoseSubTask;
  isCurrentResult(): boolean;
}

export interface Notice {
  text: string;
  /** `busy`: what it speaks of goes on. */
  tone: 'info' | 'busy' | 'danger';
  /** It speaks of what was set up, and ends with its next change. */
  endsWithForm?: true;
}

/** What fits each other. */
export interface ModelChoice extends FolderSettings {
  count: number;
}

/** What the seller types and chooses. */
interface PoseForm {
  mode: PoseMode;
  choice: ModelChoice;
  smartSource: SmartSource;
  textPrompt: string;
  /** Only the first one counts. */
  customerImages: ComposerImage[];
  /** Keys in the order in which they were chosen. */
  draftSelection: readonly string[];
  confirmedSelection: readonly string[];
  folderMode: boolean;
}

/** What the page knows besides. */
interface PoseState {
  modeAvailability: Record<'smart' | 'text', ModeAvailability>;
  /** Of the current mode. */
  capabilities: PoseCapabilities | undefined;
  capabilitiesLoading: boolean;
  capabilitiesFailed: boolean;

  /** What the first one is called in the private store; '' until it is there. */
  customerAssetId: string;
  uploadingCustomer: boolean;
  busy: boolean;
  notice: Notice | undefined;

  taskItems: readonly PoseTaskItem[];
  currentTask: PoseTaskView | undefined;
  historyItems: readonly PoseTaskSummary[];
  historyCursor: string;
  previewRequest: PreviewRequest | undefined;

  libraryOpen: boolean;
  templates: readonly PoseTemplate[];
  templatesCursor: string;
  /** Whether all poses of the service are known: only then one can be chosen. */
  templatesComplete: boolean;
  readyPoses: readonly ReadyPose[];
  readyCursor: string;
  uploadedReferences: readonly UploadedReference[];
  uploadedCursor: string;
  libraryLoading: { templates: boolean; uploads: boolean };
  libraryErrors: { templates: string; uploads: string };
  /** One next page at a time, of whatever list. */
  isPaging: boolean;
  cloudPreviews: Readonly<Record<string, { picture?: File; error?: string }>>;

  localUploads: readonly LocalUpload[];
  uploadingReferences: boolean;
  deletedAssetIds: readonly string[];
  /** By receipt: what the seller called the picture. */
  receiptNames: Readonly<Record<string, string>>;
  deletingAssetId: string;
  /** Pictures that aren't poses yet. */
  preparations: readonly PoseMannequinRecord[];

  folderPhotos: readonly ScannedPhoto[];
  /** What the seller reads of the folder's other pictures. */
  folderLeftOut: string;
  folderPlan: PoseFolderBatch | undefined;
  /** What is stored of the last folder can't be read. */
  isFolderPlanDamaged: boolean;
  folderReading: boolean;
}

/** All that the page shows. */
export type PoseView = PoseForm & PoseState;

export const firstForm: PoseForm = {
  mode: 'image',
  choice: { modelId: '', sizeTier: '1K', generationMode: 'standard', aspectRatio: '', count: 1 },
  smartSource: 'system',
  textPrompt: '',
  customerImages: [],
  draftSelection: [],
  confirmedSelection: [],
  folderMode: false,
};

export const firstState: PoseState = {
  modeAvailability: { smart: 'checking', text: 'checking' },
  capabilities: undefined,
  capabilitiesLoading: false,
  capabilitiesFailed: false,
  customerAssetId: '',
  uploadingCustomer: false,
  busy: false,
  notice: undefined,
  taskItems: [],
  currentTask: undefined,
  historyItems: [],
  historyCursor: '',
  previewRequest: undefined,
  libraryOpen: false,
  templates: [],
  templatesCursor: '',
  templatesComplete: false,
  readyPoses: [],
  readyCursor: '',
  uploadedReferences: [],
  uploadedCursor: '',
  libraryLoading: { templates: false, uploads: false },
  libraryErrors: { templates: '', uploads: '' },
  isPaging: false,
  cloudPreviews: {},
  localUploads: [],
  uploadingReferences: false,
  deletedAssetIds: [],
  receiptNames: {},
  deletingAssetId: '',
  preparations: [],
  folderPhotos: [],
  folderLeftOut: '',
  folderPlan: undefined,
  isFolderPlanDamaged: false,
  folderReading: false,
};
