/*
 * Gathers the messages of three stores into one list, newest first. Each store has at most one
 * entry, which a new text replaces and an empty text removes.
 */
import { createStore } from 'zustand/vanilla';
import { deletedForGood } from '../document/node-reading.ts';
import { reconnecting } from '../runs/follow-runs.ts';
import { busyCard } from '../runs/open-runs.ts';
import { underWay } from '../runs/send-run.ts';
import { otherTexts } from './typed-prompts.ts';
import { hiddenForNow } from './undo-history.ts';
import type { CanvasWorkspace, Notice } from './workspace.ts';

/**
 * Compared as whole texts: a notice that joins one of these with another sentence counts as a
 * failure.
 */
const calm: readonly string[] = [reconnecting, underWay, busyCard, deletedForGood, hiddenForNow, otherTexts];

/** What the canvas has to say, the newest first. When that goes, the one before it shows again. */
export function createNotices({
  document,
  groupList,
  screen,
}: Pick<CanvasWorkspace, 'document' | 'groupList' | 'screen'>): CanvasWorkspace['notices'] {
  const notices = createStore<readonly Notice[]>(() => []);

  function hear(from: Notice['from'], text: string, isHint = false): void {
    const others = notices.getState().filter((notice) => notice.from !== from);
    const hasFailed = !isHint && !calm.includes(text);
    // The `true` replaces the state. Without it zustand would merge the array into a plain object.
    notices.setState(text ? [{ from, text, hasFailed }, ...others] : others, true);
  }

  // Only a change of text is heard, so other updates of a store don't bring its old notice back to
  // the front.
  document.subscribe(({ notice }, before) => notice !== before.notice && hear('document', notice));
  groupList.subscribe(({ error }, before) => error !== before.error && hear('groups', error));
  screen.subscribe(({ notice, hint }, before) => notice !== before.notice && hear('screen', notice, notice === hint));
  return notices;
}
