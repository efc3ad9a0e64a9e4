import { type AccountScopeSnapshot, accountScopedKey } from '../../core/base/account-scope.ts';
import { readStoredJson, type TextStore, writeStoredJson } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';

/** What was typed into a card and isn't saved yet. */
export interface UnsavedText {
  text: string;
  /** It may take the place of these texts only. */
  began: readonly string[];
  /** What of it is a script that lacks a card of its own. */
  script?: string;
}

interface UnsavedTextsSetup {
  /** Where they are kept. */
  name: string;
  /** Where earlier versions kept them. */
  earlierNames?: readonly string[];
  account: AccountScopeSnapshot;
  canvasId: string;
  store: () => TextStore;
}

/** Paid requests need room in the store, too. */
const mostTexts = 200;

/** They show in their fields again when the canvas was left or the program has ended. Whoever has the canvas open reads the same. */
export function createUnsavedTexts({ name, earlierNames = [], account, canvasId, store }: UnsavedTextsSetup) {
  const keyOf = (one: string) => accountScopedKey(`${one}:${encodeURIComponent(canvasId)}`, account);
  /** What the store had no room for. */
  let unstored: readonly [string, UnsavedText][] | undefined;

  const stored = (one: string) => readStoredJson(store(), keyOf(one));

  function read(): readonly [string, UnsavedText][] {
    const list = unstored ?? stored(name) ?? earlierNames.flatMap(stored);
    return Array.isArray(list) ? [...new Map(list.filter(isEntry))] : [];
  }

  const of = (nodeId: string): UnsavedText | undefined => new Map(read()).get(nodeId);

  /** None: the canvas has it. */
  function keep(nodeId: string, text?: UnsavedText): void {
    const all = read();
    const others = all.filter(([id]) => id !== nodeId);
    if (!text && others.length === all.length) return;
    const next = text ? [...others, [nodeId, text] as [string, UnsavedText]].slice(-mostTexts) : others;
    unstored = writeStoredJson(store(), keyOf(name), next) ? undefined : next;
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
  if (!isText(nodeId) || !isRecord(kept) || !isText(kept.text) || !isText(kept.script ?? '')) return false;
  return Array.isArray(kept.began) && kept.began.every(isText);
}
