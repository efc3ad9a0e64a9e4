import { type AccountScopeSnapshot, accountScopedKey } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { readStoredJson, type TextStore, writeStoredJson } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { isEcommerceSetCount } from '../../core/contracts/ecommerce-set/counts.ts';
import { isSetMode, isSetModel, type SetChoices } from './set-choices.ts';

const mostImages = 12;

/** What was typed and chosen, as a restart finds it. Photos aren't kept. */
export interface SetPromptDraft extends Pick<SetChoices, 'mode' | 'count' | 'model'> {
  version: 1;
  /** Of all twelve images, '' where there is none. */
  prompts: string[];
  /** Those typed since an analysis was ordered, which leaves them alone. Older drafts don't have it. */
  typedRows?: readonly number[];
  /** Those that stand as an analysis wrote them. Earlier drafts don't have it. */
  analysedRows?: readonly number[];
  /** By place, the product photos that it was ordered for. Earlier drafts don't have them. */
  analysedPhotos?: readonly string[];
  /** The record whose images stood beside the prompts, '' for none. */
  setId?: string;
  /** These three were chosen last. Earlier drafts don't have them. */
  ratio?: string;
  resolution?: string;
  format?: string;
}

const draftKeyOf = (account: AccountScopeSnapshot, businessMode: BusinessMode) =>
  `${accountScopedKey(accountKeys.setPromptDraft, account)}:${businessMode}`;

export function readSetPromptDraft(
  storage: TextStore,
  account: AccountScopeSnapshot,
  businessMode: BusinessMode,
): SetPromptDraft | undefined {
  const draft = account.accountScope && readStoredJson(storage, draftKeyOf(account, businessMode));
  return isDraft(draft) ? draft : undefined;
}

function isDraft(draft: unknown): draft is SetPromptDraft {
  if (!isRecord(draft) || draft.version !== 1) return false;
  const { count, mode, model, prompts, typedRows = [], analysedRows = [], analysedPhotos = [] } = draft;
  const { setId = '', ratio = '', resolution = '', format = '' } = draft;
  const isWhole = Array.isArray(prompts) && prompts.length === mostImages;
  return (
    isEcommerceSetCount(count) &&
    isSetMode(mode) &&
    isSetModel(model) &&
    isWhole &&
    Array.isArray(typedRows) &&
    Array.isArray(analysedRows) &&
    Array.isArray(analysedPhotos) &&
    [setId, ratio, resolution, format, ...prompts].every((text) => typeof text === 'string')
  );
}

export function writeSetPromptDraft(
  storage: TextStore,
  account: AccountScopeSnapshot,
  businessMode: BusinessMode,
  { prompts, ...draft }: Omit<SetPromptDraft, 'version'>,
): void {
  if (!account.accountScope) return;
  const all = Array.from({ length: mostImages }, (_, place) => prompts[place] ?? '');
  writeStoredJson(storage, draftKeyOf(account, businessMode), { version: 1, ...draft, prompts: all });
}
