import { type AccountScopeSnapshot, accountScopedKey } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { readStoredJson, type TextStore, writeStoredJson } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';

/** What was typed into a card and could not be saved. */
export interface UnsavedText {
  text: string;
  /** It may take the place of these texts only. */
  began: readonly string[];
}

interface UnsavedTextsSetup {
  /** Where they are kept. */
  name: string;
  account: AccountScopeSnapshot;
  canvasId: string;
  businessMode: BusinessMode;
  store: () => TextStore;
}

const mostTexts = 50;

/** They show in their fields again when the canvas was left or the program has ended. */
export function createUnsavedTexts({ name, account, canvasId, businessMode, store }: UnsavedTextsSetup) {
  const key = accountScopedKey(`${name}:${businessMode}:${encodeURIComponent(canvasId)}`, account);

  function read(): [string, UnsavedText][] {
    const list = readStoredJson(store(), key);
    return Array.isArray(list) ? list.filter(isEntry) : [];
  }

  const of = (nodeId: string): UnsavedText | undefined => new Map(read()).get(nodeId);

  /** None: the canvas has it. */
  function keep(nodeId: string, text?: UnsavedText): void {
    const all = read();
    const others = all.filter(([id]) => id !== nodeId);
    const next = text ? [...others, [nodeId, text]].slice(-mostTexts) : others;
    if (text || others.length < all.length) writeStoredJson(store(), key, next);
  }

  return {
    /** With the ids of their cards, the oldest first. */
    all: read,
    of,
    keep,

    /** The service has made the card and given it another id. */
    rename(localId: string, id: string): void {
      const text = of(localId);
      if (!text) return;
      keep(id, text);
      keep(localId);
    },
  };
}

export type UnsavedTexts = ReturnType<typeof createUnsavedTexts>;

const isText = (value: unknown) => typeof value === 'string';

function isEntry(entry: unknown): entry is [string, UnsavedText] {
  const [nodeId, kept] = Array.isArray(entry) ? entry : [];
  return isText(nodeId) && isRecord(kept) && isText(kept.text) && Array.isArray(kept.began) && kept.began.every(isText);
}
