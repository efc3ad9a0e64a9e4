import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { ApiRequestError, isLostReply } from '../../core/base/request-errors.ts';
import type { DocumentState } from '../workspace/workspace.ts';
import { canvasErrorText, canvasRevisionConflict } from './canvas-error-text.ts';
import type { CanvasEdge, CanvasNode } from './canvas-records.ts';
import {
  emptyDocument,
  foreignChanges,
  isSame,
  joinedBy,
  mergedDocument,
  placeOf,
  withNodes,
} from './document-state.ts';
import { nextCanvasOpId } from './operation-ids.ts';
import { readCanvasDocument, readCanvasNode } from './read-records.ts';
import { requestQueue } from './request-queue.ts';
import { changedElsewhere, createSetbacks } from './setbacks.ts';

export interface DocumentSetup {
  account: AccountScopeSnapshot;
  apiClient: ApiClient;
  canvasId: string;
}

/** What every change tells the service. */
export interface ChangeMark {
  client_op_id: string;
  expected_revision: number;
}

/** A file on its way into a card. */
export interface Arrival {
  /** The card has it. */
  isSaved: boolean;
}

type TakeSettings = (nodes: readonly CanvasNode[]) => void;

/** The pages on which each canvas is open: it can be in both markets. What one of them hears of the settings, all show. */
const openPages = new Map<string, Set<TakeSettings>>();

/**
 * The page's copy of a canvas, and the way to the service's own: every change and every reading waits for its turn and
 * names the revision that holds then. What is asked for is sent, also when the canvas has been closed meanwhile; a change
 * of account drops it.
 */
export function createCanvasDocument({ account, apiClient, canvasId }: DocumentSetup) {
  const state = createStore<DocumentState>(() => emptyDocument);
  const turn = requestQueue(canvasId);
  let revision = 0;
  /** Until the canvas is read again, nobody knows its revision. */
  let isOutdated = true;
  let isOpen = true;
  let selectionCount = 0;
  /** Cards whose place the service doesn't know yet. */
  const unsavedPlaces = new Set<string>();
  /** The cards that the service has, as it gave them last. Undo can show others. */
  let held = new Map<string, CanvasNode>();
  /** What became of cards that the page had shown before the service knew them. */
  const heldIdOf = new Map<string, string>();
  const firstIdOf = new Map<string, string>();
  /** Deleted cards, as they were last. */
  const releasedNodes = new Map<string, CanvasNode>();
  /** The answers to them got lost, and the composer shows the pictures that they bring. By what they join. */
  const lostLines = new Set<string>();
  /** 生成 drew them from photos that the seller has taken out since. By what they join. */
  const unwantedLines = new Set<string>();
  /** Cards that get their content from the run of another one. The service doesn't say that they run. */
  const awaitingIds = new Set<string>();
  /** The file that was chosen last for each card, by the card's key, while it is on its way. */
  const arrivals = new Map<string, Arrival>();

  const isWanted = () => isAccountScopeCurrent(account);
  const currentId = (id: string) => heldIdOf.get(id) ?? id;
  const keyOf = (id: string) => firstIdOf.get(id) ?? id;
  const setbacks = createSetbacks(keyOf);
  const show = (changes: Partial<DocumentState>) => isWanted() && state.setState(changes);
  const showNodes = (nodes: readonly CanvasNode[]) => show(withNodes(nodes));

  const takeSettings: TakeSettings = (heard) => {
    const settings = new Map(heard.map(({ id, editor_state }) => [id, editor_state]));
    const { nodes } = state.getState();
    const isNews = ({ id, editor_state }: CanvasNode) => settings.has(id) && !isSame(settings.get(id), editor_state);
    if (!nodes.some(isNews)) return;
    showNodes(nodes.map((node) => (isNews(node) ? { ...node, editor_state: settings.get(node.id) ?? null } : node)));
  };
  const pages = openPages.get(canvasId) ?? new Set();
  openPages.set(canvasId, pages.add(takeSettings));
  const tellOthers: TakeSettings = (heard) => {
    for (const take of pages) if (take !== takeSettings) take(heard);
  };

  /** For use inside a turn. */
  async function read(): Promise<void> {
    const isFirst = state.getState().record === null;
    const countBefore = selectionCount;
    show({ loading: true, error: '' });
    try {
      const reply = readCanvasDocument(await apiClient.getCanvas(canvasId));
      if (!isWanted()) return;
      const shown = state.getState();
      const nodes = reply.nodes.map((node) => (awaitingIds.has(node.id) ? { ...node, status: 'running' } : node));
      const merged = mergedDocument(shown, { ...reply, nodes }, unsavedPlaces);
      const selectedId =
        isFirst && countBefore === selectionCount ? (reply.workspace.last_selected_node_id ?? null) : shown.selectedId;
      revision = reply.workspace.revision;
      isOutdated = false;
      if (!isFirst) for (const change of foreignChanges(shown, held, reply, lostLines)) setbacks.add(...change);
      lostLines.clear();
      held = new Map(reply.nodes.map((node) => [node.id, node]));
      show({
        ...merged,
        record: reply.workspace,
        selectedId: selectedId !== null && merged.nodeById.has(selectedId) ? selectedId : null,
        conflict: null,
      });
      tellOthers(reply.nodes);
    } finally {
      show({ loading: false });
    }
  }

  /** False: the canvas couldn't be read, and the page keeps what it had. */
  const reload = (isNeeded = () => true) =>
    turn(async () => {
      if (!isWanted()) return false;
      try {
        if (isNeeded()) await read();
        return isWanted();
      } catch (error) {
        show({ error: canvasErrorText(error, '画布加载失败') });
        return false;
      }
    });

  /** Says why a change failed. Whatever waits behind it finds the canvas read again. */
  function handleFailure(error: unknown, fallback: string): void {
    const conflict = canvasRevisionConflict(error);
    if (!conflict) {
      // The service may have made the change all the same.
      isOutdated ||= isLostReply(error) || (error instanceof ApiRequestError && error.status === 200);
      show({ notice: canvasErrorText(error, fallback) });
      return;
    }
    isOutdated = true;
    unsavedPlaces.clear();
    show({ conflict, notice: changedElsewhere });
    void reload(() => isOutdated);
  }

  /** For use inside a turn. */
  async function nextChange(): Promise<ChangeMark> {
    if (isOutdated) await read();
    return { client_op_id: nextCanvasOpId(), expected_revision: revision };
  }

  /**
   * For use inside a turn. Undefined: it failed, which the notice says, the account has changed, or it isn't needed any more
   * now that its turn has come.
   */
  async function changeInTurn<Result>(
    fallback: string,
    send: (mark: ChangeMark) => Promise<unknown>,
    onDone: (reply: unknown) => Result,
    isNeeded: () => boolean | Promise<boolean> = () => true,
  ): Promise<Result | undefined> {
    if (!isWanted()) return undefined;
    try {
      const mark = await nextChange();
      if (!(await isNeeded())) return undefined;
      const reply = await send(mark);
      if (!isWanted()) return undefined;
      revision += 1;
      return onDone(reply);
    } catch (error) {
      handleFailure(error, fallback);
      return undefined;
    }
  }

  const change: typeof changeInTurn = (...given) => turn(() => changeInTurn(...given));

  /**
   * For use inside a turn. The connection may break, or something else on the canvas change elsewhere: what fails gets a
   * second try. When that succeeds, nobody needs to read of the first.
   */
  async function tryTwice(attempt: () => Promise<boolean>): Promise<boolean> {
    const { notice: before } = state.getState();
    if (await attempt()) return true;
    const { notice: failure } = state.getState();
    const isDone = await attempt();
    const isMended = isDone && failure !== changedElsewhere && state.getState().notice === failure;
    if (isMended) show({ notice: before });
    return isDone;
  }

  /** Undo can show a card that the service no longer has. Whoever works on it learns so, and the card goes. */
  function checkHeld(id: string): void {
    if (held.has(id)) return;
    void reload();
    throw new Error('节点已不存在，请重试');
  }

  function updateNode(id: string, update: (node: CanvasNode) => CanvasNode): void {
    showNodes(state.getState().nodes.map((node) => (node.id === id ? update(node) : node)));
  }

  return {
    apiClient,
    canvasId,
    state,
    turn,
    isWanted,
    show,
    showNodes,
    read,
    reload: () => reload(),
    handleFailure,
    nextChange,
    change,
    changeInTurn,
    tryTwice,
    updateNode,
    unsavedPlaces,
    lostLines,
    unwantedLines,
    isUnwanted: (edge: CanvasEdge) => unwantedLines.has(joinedBy(edge, currentId)),
    awaitingIds,
    arrivals,
    setbacks,

    isOpen: () => isOpen && isWanted(),
    close: () => {
      isOpen = false;
      pages.delete(takeSettings);
    },

    /** Also by the id under which it showed first. */
    nodeOf: (id: string) => state.getState().nodeById.get(currentId(id)),
    isHeld: (id: string) => held.has(id),
    /** As the service gave it last, also while undo hides it. */
    heldNode: (id: string) => held.get(id),
    heldNodes: () => [...held.values()],
    checkHeld,
    /** The service's id of a card that was shown before the service knew it. */
    currentId,
    /** Stays the same for as long as the card shows: the id under which it showed first. */
    keyOf,

    /** What the page shows may be old. */
    isOutdated: () => isOutdated,
    /** The next change reads the canvas first. */
    forgetRevision: () => {
      isOutdated = true;
    },
    setRevision: (next: number) => {
      revision = next;
    },
    raiseRevision: () => {
      revision += 1;
    },

    /** The service has a new card, which may take the place of one that only the page had. */
    hold(node: CanvasNode, localId?: string): void {
      held.set(node.id, node);
      if (!localId) return;
      heldIdOf.set(localId, node.id);
      firstIdOf.set(node.id, localId);
      if (unsavedPlaces.delete(localId)) unsavedPlaces.add(node.id);
    },

    releasedNode: (id: string) => releasedNodes.get(id),
    release(id: string): void {
      const node = state.getState().nodeById.get(id);
      if (node) releasedNodes.set(id, node);
      held.delete(id);
      awaitingIds.delete(id);
      unsavedPlaces.delete(id);
    },

    /** The service's record of a card, without its place. */
    takeNode(reply: unknown): void {
      const next = readCanvasNode(reply);
      if (!next) return;
      held.set(next.id, next);
      updateNode(next.id, (node) => ({ ...next, ...placeOf(node) }));
      tellOthers([next]);
    },

    /** Counts, so that the first reading of the canvas doesn't undo a choice. */
    showSelection(id: string | null): void {
      selectionCount += 1;
      show({ selectedId: id });
    },
  };
}

export type CanvasDocumentBase = ReturnType<typeof createCanvasDocument>;
