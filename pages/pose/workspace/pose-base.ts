import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { ResultsToSave, SaveOutcome } from '../../core/tasks/saving/save-results.ts';
import { createSellerForm } from '../../forms/seller-form.ts';
import type { useConfirm } from '../../ui/index.ts';
import { createPoseFolderBatchStore } from '../folder/folder-batch.ts';
import { createPoseMannequinController } from '../own-poses/mannequin-records.ts';
import { createPoseReferenceConfirmStore } from '../own-poses/reference-confirm.ts';
import type { PoseStorage } from '../requests/pending-storage.ts';
import { createPosePendingStore } from '../requests/pending-store.ts';
import { firstForm, firstState, type Notice } from './pose-view.ts';

export interface PoseSetup {
  account: AccountScopeSnapshot;
  apiClient: ApiClient;
  storage: PoseStorage & Pick<Storage, 'length' | 'key'>;
  save(results: ResultsToSave): Promise<SaveOutcome>;
  /** As they are now: the page gives new ones with every rendering. */
  page(): {
    active: boolean;
    isSignedIn: boolean;
    businessMode: BusinessMode;
    outputDir: string;
    confirm: ReturnType<typeof useConfirm>;
  };
}

/**
 * What all parts of the page share: whose work it is, its records, what the page sees, and the tests whether work that
 * waited is still wanted. Each piece of work asks the tests that fit it after every wait.
 */
export function createPoseBase(setup: PoseSetup) {
  const { account, apiClient, storage, page } = setup;
  const { view, change } = createSellerForm(firstForm, firstState);
  // Nobody signed in: nothing is read or sent, and the records of "signed-out" stay empty.
  const accountScope = account.accountScope || 'signed-out';
  const records = { accountScope, storage };
  let isOpen = false;
  const versions = { input: 0, photo: 0 };

  /** Neither the account nor the page has gone. */
  const isWanted = () => isOpen && isAccountScopeCurrent(account);
  const show = (text: string, tone: Notice['tone'] = 'info') =>
    view.setState({ notice: text ? { text, tone } : undefined });

  return {
    ...setup,
    accountScope,
    view,
    change,
    newId: () => crypto.randomUUID(),
    pending: createPosePendingStore({ ...records, api: apiClient }),
    folders: createPoseFolderBatchStore(accountScope, storage),
    mannequins: createPoseMannequinController({
      ...records,
      findPreparation: apiClient.findPoseMannequinPreparationByRequest,
      findConfirmation: apiClient.findPoseMannequinConfirmationByRequest,
    }),
    references: createPoseReferenceConfirmStore({
      ...records,
      async confirmDepth(record) {
        refuseUnless(isWanted(), '账号已切换，原参考图确认已停止');
        return apiClient.confirmPoseDepth(record);
      },
    }),

    setOpen(opened: boolean): void {
      isOpen = opened;
    },
    isWanted,
    /** The same, and the seller sees the page. */
    isShown: () => isWanted() && page().active,
    isReady: () => page().active && page().isSignedIn,

    /** Unsent requests of a run end with any change of what it was ordered with, and so does what was said of a failure. */
    bumpInputVersion: () => {
      versions.input += 1;
      if (view.getState().notice?.endsWithForm) show('');
    },
    bumpPhotoVersion: () => {
      versions.photo += 1;
    },
    /** Tests whether this is still as it is now. */
    remember() {
      const { mode } = view.getState();
      const { input, photo } = versions;
      return {
        isSameMode: () => view.getState().mode === mode,
        isSameInput: () => versions.input === input,
        isSamePhoto: () => versions.photo === photo,
      };
    },

    show,
    showFailure: (error: unknown, before = '') =>
      view.setState({ notice: { text: before + messageForSeller(error), tone: 'danger', endsWithForm: true } }),
  };
}

export type PoseBase = ReturnType<typeof createPoseBase>;
