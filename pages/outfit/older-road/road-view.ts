import type { OutfitDiagnosticEvent } from '../../../bridge/cloud.ts';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { AccountScopeSnapshot } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { ImageWorkflowOptions, WorkflowParts } from '../../core/tasks/image-requests/workflow-run.ts';
import type { OutfitJournal } from './journal.ts';
import type { OutfitLegacyPendingRequest, OutfitPage } from './pending-outfit.ts';

/** What a page says about its work on the older road. */
interface OutfitLegacyWorkflowOptions
  extends Pick<Required<ImageWorkflowOptions>, 'session' | 'draftRevisionRef' | 'notice'> {
  /** The page has put other records or pictures into the list of tasks. */
  onEvent?: (event: OutfitLegacyEvent) => void;
  onPreview?: (task: StoredGenerationTask, images: readonly string[]) => void;
}

export type OutfitEventState =
  | 'submitting'
  | 'accepted'
  | 'unknown'
  | 'lookup_retry'
  | 'query_retry'
  | 'query_protocol_error'
  | 'terminal_failed'
  | 'result_ready'
  | 'completed'
  | 'storage_blocked'
  | 'submit_rejected'
  | 'save_directory_changed';

export interface OutfitLegacyEvent {
  task: OutfitLegacyPendingRequest;
  state: OutfitEventState;
  message: string;
}

/** Requests that were written down and can be sent while nothing about them changes. */
export interface OutfitLegacyReview {
  reviewKey: string;
  /** The older road names no price before it is sent. */
  totalPoints: null;
  tasks: readonly OutfitLegacyPendingRequest[];
  revision: number;
}

export interface OutfitLegacyView {
  pending: readonly OutfitLegacyPendingRequest[];
  review: OutfitLegacyReview | null;
  busy: boolean;
}

/** What the work stands on. Tests hand in their own. */
export interface OutfitLegacyParts extends Omit<WorkflowParts, 'ledger'> {
  journal: OutfitJournal;
  /** Into the log that the support reads. */
  report: (event: OutfitDiagnosticEvent) => void;
}

export interface OutfitLegacySetup {
  account: AccountScopeSnapshot;
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask' | 'lookupOriginalGenerationRequest'>;
  businessMode: BusinessMode;
  page: OutfitPage;
  /** As they are now. */
  options: () => OutfitLegacyWorkflowOptions;
  parts: OutfitLegacyParts;
}

export const initialOutfitLegacyView: OutfitLegacyView = {
  pending: [],
  review: null,
  busy: false,
};
