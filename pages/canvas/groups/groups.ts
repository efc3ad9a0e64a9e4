import { createStore } from 'zustand/vanilla';
import { type Box, boundsOf, boxOf } from '../board/boxes.ts';
import { canvasErrorText, canvasRevisionConflict } from '../document/canvas-error-text.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase, ChangeMark } from '../document/document.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { readCanvasGroup } from '../document/read-records.ts';
import type { GroupsState } from '../workspace/workspace.ts';
import { frameWithTitle } from './frame-box.ts';

const mostMembers = 200;
const longestTitle = 200;

type Action = 'create' | 'rename' | 'delete';

interface Change {
  title?: string;
  /** The keys of the cards. */
  node_ids?: readonly string[];
  bbox?: Box;
}

/** The groups of an open canvas, one change at a time. A change that is tried again is sent as it was the first time. */
export function createCanvasGroups(document: CanvasDocumentBase, { flushLayout }: LayoutSaving) {
  const { apiClient, canvasId } = document;
  const state = createStore<GroupsState>(() => ({ groups: [], busy: false, error: '' }));
  const prepared = new Map<string, ChangeMark>();
  let isLocked = false;
  /** Lists that were asked for before the last change began are out of date. */
  let readCount = 0;
  let isRead = false;

  const show = (changes: Partial<GroupsState>) => document.isWanted() && state.setState(changes);

  /** False: there is no list yet. The one that a change has overtaken doesn't count. */
  async function refresh(): Promise<boolean> {
    readCount += 1;
    const ticket = readCount;
    try {
      const { groups } = (await apiClient.listCanvasGroups(canvasId)) as { groups: unknown[] };
      const readable = groups.flatMap((group) => readCanvasGroup(group) ?? []);
      if (ticket === readCount) {
        isRead = true;
        show({ groups: readable, error: '' });
      }
      return isRead;
    } catch (error) {
      if (ticket === readCount) show({ error: canvasErrorText(error, '读取分组失败') });
      return false;
    }
  }

  async function markOf(signature: string): Promise<ChangeMark> {
    const known = prepared.get(signature);
    if (known) return known;
    const { revision } = (await apiClient.listCanvasGroups(canvasId)) as { revision: unknown };
    if (!Number.isSafeInteger(revision) || Number(revision) < 0) throw new Error('画布版本无效，请重新打开');
    const mark = { expected_revision: Number(revision), client_op_id: `canvas-group:${crypto.randomUUID()}` };
    prepared.set(signature, mark);
    return mark;
  }

  async function send(action: Action, groupId: string, body: object): Promise<void> {
    const others = () => state.getState().groups.filter(({ id }) => id !== groupId);
    if (action === 'delete') {
      const reply = (await apiClient.deleteCanvasGroup(canvasId, groupId, body)) as { deleted?: unknown } | null;
      if (reply?.deleted !== true) throw new Error('服务端未确认分组删除');
      show({ groups: others() });
      return;
    }
    const reply = (await (action === 'create'
      ? apiClient.createCanvasGroup(canvasId, body)
      : apiClient.patchCanvasGroup(canvasId, groupId, body))) as { group?: unknown } | null;
    const group = readCanvasGroup(reply?.group);
    if (!group) throw new Error('服务端未返回分组');
    show({ groups: [...others().filter(({ id }) => id !== group.id), group] });
  }

  /** The revision, the change and the reading after it share a turn: groups don't tell which revision they lead to. */
  async function change(action: Action, groupId: string, { node_ids, ...body }: Change): Promise<boolean> {
    if (!document.isWanted() || isLocked) return false;
    isLocked = true;
    readCount += 1;
    show({ busy: true, error: '' });
    const signature = JSON.stringify([action, groupId, body, node_ids]);
    try {
      if (!(await flushLayout())) return false;
      await document.turn(async () => {
        if (!document.isWanted()) return;
        // A copy may have got its id by now.
        const members = node_ids && { node_ids: node_ids.map(document.currentId) };
        await send(action, groupId, { ...body, ...members, ...(await markOf(signature)) });
        prepared.delete(signature);
        await document.read().catch(() => document.forgetRevision());
      });
      // The others would stay away until the next try.
      if (!isRead) await refresh();
      return document.isWanted();
    } catch (error) {
      if (canvasRevisionConflict(error)) {
        prepared.delete(signature);
        await document.reload();
        await refresh();
      } else {
        // The change may have been made all the same.
        document.forgetRevision();
      }
      show({ error: canvasErrorText(error, '分组未能保存，请重试') });
      return false;
    } finally {
      isLocked = false;
      show({ busy: false });
    }
  }

  return {
    state,
    refresh,
    /** For whoever can't do without them. False: they couldn't be read, which the notice says. */
    areRead: async (): Promise<boolean> => isRead || refresh(),

    createGroup(nodes: readonly CanvasNode[]): Promise<boolean> {
      const ids = nodes.map(({ id }) => document.keyOf(id));
      const isCount = ids.length > 0 && ids.length <= mostMembers && new Set(ids).size === ids.length;
      const bbox = boundsOf(nodes.map(boxOf));
      const isPlace = bbox && Object.values(bbox).every(Number.isFinite) && bbox.width > 0 && bbox.height > 0;
      const error = isCount ? '节点位置无效' : '请选择 1–200 个不重复的节点';
      if (isCount && isPlace) return change('create', '', { title: '分组', node_ids: ids, bbox });
      show({ error });
      return Promise.resolve(false);
    },

    async renameGroup(groupId: string, title: string): Promise<boolean> {
      const name = title.trim().slice(0, longestTitle);
      return name !== '' && change('rename', groupId, { title: name });
    },

    removeGroup: (groupId: string) => change('delete', groupId, {}),

    /** Those members of each group that are still there, and its frame with the title. */
    framed: (): readonly { nodes: readonly CanvasNode[]; box: Box }[] =>
      state.getState().groups.flatMap((group) => {
        const nodes = group.node_ids.flatMap((id) => document.nodeOf(id) ?? []);
        const box = frameWithTitle(nodes.map(boxOf));
        return box ? { nodes, box } : [];
      }),

    clearError: () => show({ error: '' }),
  };
}

export type CanvasGroups = ReturnType<typeof createCanvasGroups>;
