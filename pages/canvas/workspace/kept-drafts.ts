import { createStore, type StoreApi } from 'zustand/vanilla';
import type { AccountScopeSnapshot } from '../../core/base/account-scope.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { GenerationPreparation } from '../runs/generation-preparation.ts';
import type { PreparedPictures } from '../runs/own-pictures.ts';
import type { CanvasGenerationForm } from '../settings/model-routes.ts';
import type { DraftState } from './workspace.ts';

export interface KeptDrafts {
  store: StoreApi<DraftState>;
  /** The settings that the cards had when this program heard of them last. */
  cardForms: Map<string, CanvasGenerationForm>;
  preparedPictures: PreparedPictures;
  /** On which the canvas is open. */
  pages: Set<{ document: CanvasDocumentBase; preparation: GenerationPreparation }>;
}

const keptDrafts = new WeakMap<AccountScopeSnapshot, Map<string, KeptDrafts>>();

/** What was chosen on a canvas and isn't ordered yet: the same in both markets, and there again until the seller signs out. */
export function keptDraftsOf(account: AccountScopeSnapshot, canvasId: string): KeptDrafts {
  const ofAccount = keptDrafts.get(account) ?? new Map<string, KeptDrafts>();
  keptDrafts.set(account, ofAccount);
  const kept = ofAccount.get(canvasId) ?? {
    store: createStore<DraftState>(() => ({ typedCount: 0, drafts: {} })),
    cardForms: new Map(),
    preparedPictures: new Map(),
    pages: new Set(),
  };
  ofAccount.set(canvasId, kept);
  return kept;
}
