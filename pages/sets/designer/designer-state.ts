import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { type ImageWorkflowView, initialWorkflowView } from '../../core/tasks/image-requests/workflow-run.ts';
import type { SetSlots } from './image-results.ts';
import { type SetPromptItem, setPromptItems } from './image-types.ts';
import type { PromptOrigin } from './materials.ts';
import { firstChoices, type OlderSetCapabilities, type SetChoices } from './set-choices.ts';

export type SetPageStatus =
  | 'idle'
  | 'submitting'
  | 'analyzing'
  | 'analysis_failed'
  | 'analysis_success'
  | 'generating'
  | 'partial_success'
  | 'generation_failed'
  | 'save_failed'
  | 'all_success';

/** What the shown images were ordered as. */
export interface SetResultSpec {
  resolution: string;
  count: number;
  mode: string;
  format: string;
}

/** What the page knows. All that has to outlive it lies in records. */
export interface DesignerState extends SetChoices, PromptOrigin {
  /** The images of the set, one after the other. */
  rows: readonly SetPromptItem[];
  /** The prompts written by hand, by place: fewer rows don't lose them. */
  prompts: readonly string[];
  /** By place, the product photos that an analysis has written the prompt for; '' where nobody knows. */
  analysedPhotos: readonly string[];
  /** Photos or notes have changed since the analysis. */
  isStale: boolean;
  /** What the seller has done while an analysis was under way: its result leaves that alone. */
  meanwhile: { typedRows: readonly number[]; hasOtherInput: boolean };
  notes: string;
  capabilities: OlderSetCapabilities;

  status: SetPageStatus;
  message: string;
  /** The record whose images the rows show; '' for none. */
  currentSetId: string;
  /** All that is shown together: the record's first set, and what was made anew of it. */
  shownGroup: string;
  /** It is one task of the service, and not one for each image. */
  isWholeTask: boolean;
  slots: SetSlots;
  spec: SetResultSpec | undefined;

  /** The analysis that the page waits for, or a whole set of an earlier version. */
  pending: EcommerceSetPendingTask | undefined;
  /** The service hasn't answered to the last analysis: no other one leaves, also when the seller waits no longer. */
  isUnanswered: boolean;
  /** Those that it waits for no longer. */
  parked: readonly EcommerceSetPendingTask[];

  isUploading: boolean;
  /** The set of an older model whose images are being made. */
  runningSetId: string;
  /** Images that are being made anew, as `slotKey` names them. */
  regenerating: readonly string[];
  /** Sets of older models, some images of which are still open: each may be ordered anew once they have ended. */
  openDrafts: readonly string[];
  /** Those whose images are made, and some couldn't be saved: nobody should pay for them once more. */
  unsavedDrafts: readonly string[];
  /** An older model makes an image anew that belongs to another set than the shown one. */
  isRemaking: boolean;
  /** Records whose files are being written. */
  savingIds: readonly string[];
  /** What became of the images that the seller has saved. */
  saved: { message: string; hasFailed: boolean; isRunning: boolean } | undefined;

  /** The requests on the newer road, one for each image. */
  perImageWorkflow: ImageWorkflowView;
  /** Tasks of that road that make a whole set. Only earlier versions have started them. */
  wholeSetWorkflow: ImageWorkflowView;
}

export const firstState: DesignerState = {
  ...firstChoices,
  rows: setPromptItems(firstChoices),
  prompts: [],
  analysisId: '',
  analysedPrompts: [],
  analysedPhotos: [],
  isStale: false,
  meanwhile: { typedRows: [], hasOtherInput: false },
  materials: [],
  notes: '',
  capabilities: {},
  status: 'idle',
  message: '',
  currentSetId: '',
  shownGroup: '',
  isWholeTask: false,
  slots: {},
  spec: undefined,
  pending: undefined,
  isUnanswered: false,
  parked: [],
  isUploading: false,
  runningSetId: '',
  regenerating: [],
  openDrafts: [],
  unsavedDrafts: [],
  isRemaking: false,
  savingIds: [],
  saved: undefined,
  perImageWorkflow: initialWorkflowView,
  wholeSetWorkflow: initialWorkflowView,
};

/** Requests leave or are being prepared. What the seller writes meanwhile belongs to the next set. */
export const isSending = ({ perImageWorkflow, runningSetId, regenerating }: DesignerState): boolean =>
  perImageWorkflow.busy || runningSetId !== '' || regenerating.length > 0;

/** Choices for the whole set are closed. */
export const isBusy = (state: DesignerState): boolean =>
  isSending(state) || state.wholeSetWorkflow.busy || state.pending?.status === 'submitting';

/** An image of the shown set, whichever set shows later. */
export const slotKey = ({ shownGroup }: DesignerState, index: number): string => `${shownGroup}:${index}`;

/** The numbers of the images whose prompt the seller has typed, or changed since an analysis wrote it. */
export const typedPrompts = ({ rows, analysedPrompts }: Pick<DesignerState, 'rows' | 'analysedPrompts'>): number[] =>
  rows.flatMap(({ index, prompt }) => (prompt.trim() && prompt !== analysedPrompts[index - 1] ? index : []));
