/*
 * Keeps the selection of the history and runs one action at a time on a list of assets. `run`
 * locks and hands the list to the placing or the downloading function, and both count items off
 * through `markDone`; what failed is then left selected with an error and can be retried. The lock
 * and the mounted flag are refs, since async work must see their present value, while the state is
 * what gets drawn.
 */
import { useEffect, useRef, useState } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasWorkspace } from '../workspace/workspace.ts';

export type BatchAction = 'use' | 'download';

interface Outcome {
  failed: readonly LibraryAsset[];
  /** Names what failed, and why. */
  message: string;
}

interface BatchState {
  isSelecting: boolean;
  selectedIds: ReadonlySet<string>;
  running: { action: BatchAction; done: number; total: number } | null;
  error: string;
  /** Can be tried again. */
  failed: { action: BatchAction; items: readonly LibraryAsset[] } | null;
}

const calm = { error: '', failed: null };
/**
 * The one empty set is shared by every reset, so selections are replaced by new sets and never
 * changed in place.
 */
const atRest: BatchState = { isSelecting: false, selectedIds: new Set(), running: null, ...calm };

/** What is done with many results at once. It ends with the panel, after the one that is on its way. */
export function useHistoryBatch(canvas: CanvasWorkspace) {
  // The account of the first render stays fixed, so a later sign-in can be told from it.
  const [account] = useState(currentAccountScope);
  const [state, setState] = useState(atRest);
  const isMounted = useRef(false);
  const isLocked = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const isCurrent = () =>
    isMounted.current && canvas.screen.getState().panel === 'history' && isAccountScopeCurrent(account);
  const change = (changes: Partial<BatchState>) => setState((now) => ({ ...now, ...changes }));

  // A failed item counts as done, too, but stays selected.
  function markDone({ id }: LibraryAsset, isPlaced: boolean): void {
    setState(({ running, selectedIds, ...now }) => ({
      ...now,
      running: running && { ...running, done: running.done + 1 },
      selectedIds: isPlaced ? new Set([...selectedIds].filter((selected) => selected !== id)) : selectedIds,
    }));
  }

  async function placeAll(items: readonly LibraryAsset[]): Promise<Outcome> {
    const failures = new Map<LibraryAsset, string>();
    for (const item of items) {
      // Asked before each item: the one under way is finished, the rest are neither placed nor
      // reported as failed.
      if (!isCurrent()) break;
      try {
        await canvas.placeHistoryAsset(item);
      } catch (error) {
        failures.set(item, `${item.name}：${canvasErrorText(error, '添加失败')}`);
      }
      markDone(item, !failures.has(item));
    }
    return { failed: [...failures.keys()], message: [...failures.values()].join('；') };
  }

  async function downloadAll(items: readonly LibraryAsset[]): Promise<Outcome> {
    const { failedAssetIds, canceled, message } = await canvas.downloadHistoryAssets(items, isCurrent);
    // Nothing is marked, so the whole selection stays as it was.
    if (canceled) return { failed: [], message: '' };
    const failed = items.filter(({ id }) => failedAssetIds.includes(id));
    for (const item of items) markDone(item, !failed.includes(item));
    return { failed, message };
  }

  async function run(action: BatchAction, items: readonly LibraryAsset[]): Promise<void> {
    // The ref blocks a second press that comes before `running` has been rendered.
    if (isLocked.current || !isCurrent() || items.length === 0) return;
    isLocked.current = true;
    change({ ...calm, running: { action, done: 0, total: items.length } });
    const work = action === 'use' ? placeAll(items) : downloadAll(items);
    const { failed, message } = await work.catch((error) => ({
      failed: items,
      message: canvasErrorText(error, '操作失败'),
    }));
    isLocked.current = false;
    change({ running: null });
    if (failed.length === 0 || !isCurrent()) return;
    const verb = action === 'use' ? '添加' : '下载';
    // A run from a single card's button also ends in selecting mode here. With 5 chosen and 2
    // failed, `markDone` has dropped 3, and the 2 stay for another try.
    setState((now) => ({
      ...now,
      isSelecting: true,
      selectedIds: new Set([...now.selectedIds, ...failed.map(({ id }) => id)]),
      failed: { action, items: failed },
      error: `${failed.length} 项${verb}失败${message && `：${message}`}`,
    }));
  }

  return {
    ...state,
    /** Another account has signed in: the list isn't its own. */
    isOutdated: !isAccountScopeCurrent(account),
    run: (action: BatchAction, items: readonly LibraryAsset[]) => void run(action, items),
    retry: () => state.failed && void run(state.failed.action, state.failed.items),
    toggleSelecting: () => change({ ...atRest, isSelecting: !state.isSelecting }),
    /** Another list shows. */
    clear: () => change({ ...calm, selectedIds: new Set() }),

    /** Selects all of them, or none when all are selected. */
    toggle(items: readonly LibraryAsset[]): void {
      if (isLocked.current || !isCurrent()) return;
      const selectedIds = new Set(state.selectedIds);
      // With 2 of 3 selected the third is added; the next press removes all 3.
      const isAll = items.every(({ id }) => selectedIds.has(id));
      for (const { id } of items) {
        if (isAll) selectedIds.delete(id);
        else selectedIds.add(id);
      }
      // A changed selection drops the old error and its retry.
      change({ ...calm, selectedIds });
    },
  };
}

export type HistoryBatch = ReturnType<typeof useHistoryBatch>;
