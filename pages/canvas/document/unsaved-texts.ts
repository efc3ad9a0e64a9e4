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
  /** A film was ordered with this script: the seller has seen what feeds it beside that. */
  isOrdered?: boolean;
}

type Entry = readonly [nodeId: string, text: UnsavedText];
type Entries = readonly Entry[];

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

/** What the store had no room for, by its key. Until the program ends, whoever opens the canvas reads it here. */
const unstored = new Map<string, Entries>();

/** They show in their fields again when the canvas was left or the program has ended. Whoever has the canvas open reads the same. */
export function createUnsavedTexts({ name, earlierNames = [], account, canvasId, store }: UnsavedTextsSetup) {
  const [key = '', ...earlierKeys] = [name, ...earlierNames].map((one) =>
    accountScopedKey(`${one}:${encodeURIComponent(canvasId)}`, account),
  );
  /** Every letter that is typed asks several times, and the texts may be long. */
  let last: { json: string; entries: Entries } | undefined;

  const entriesIn = (keys: readonly string[]): Entries => [
    ...new Map(keys.flatMap((one) => readStoredJson(store(), one)).filter(isEntry)),
  ];

  function read(): Entries {
    const json = store().getItem(key);
    if (unstored.has(key) || json === null) return unstored.get(key) ?? entriesIn(earlierKeys);
    if (json !== last?.json) last = { json, entries: entriesIn([key]) };
    return last.entries;
  }

  const of = (nodeId: string): UnsavedText | undefined => new Map(read()).get(nodeId);

  /** None: the canvas has it. */
  function keep(nodeId: string, text?: UnsavedText): void {
    const all = read();
    const others = all.filter(([id]) => id !== nodeId);
    if (!text && others.length === all.length) return;
    const next = text ? [...others, [nodeId, text] as const].slice(-mostTexts) : others;
    if (writeStoredJson(store(), key, next)) unstored.delete(key);
    else unstored.set(key, next);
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

function isEntry(entry: unknown): entry is Entry {
  const [nodeId, kept] = Array.isArray(entry) ? entry : [];
  if (!isText(nodeId) || !isRecord(kept) || !isText(kept.text) || !isText(kept.script ?? '')) return false;
  return Array.isArray(kept.began) && kept.began.every(isText);
}
