import { useRef, useState } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { drawableAddress } from '../../core/base/drawable-address.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { finiteNumberOr, idText, recordOrEmpty, scalarText } from '../../core/base/reply-readers.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';

export interface CanvasListItem {
  id: string;
  title?: string;
  cover_preview_url?: string | null;
  node_count?: number;
  updated_at?: string;
}

const canvasesAtOnce = 50;

/** A field of the wrong kind counts as missing: it would take the whole window down. */
function readItem(record: unknown): CanvasListItem | [] {
  const { id, title, cover_preview_url: cover, node_count: count, updated_at: time } = recordOrEmpty(record);
  if (!idText(id)) return [];
  return {
    id: idText(id),
    title: scalarText(title),
    cover_preview_url: drawableAddress(cover) ?? null,
    node_count: finiteNumberOr(count, 0),
    updated_at: scalarText(time),
  };
}

type ListClient = Pick<ApiClient, 'listCanvases' | 'createCanvas' | 'duplicateCanvas' | 'deleteCanvas'>;

/** In both markets they stay away at once, whatever a reading brings of them, unless the service refuses. */
export const deletedCanvases = createStore<{ ids: readonly string[] }>(() => ({ ids: [] }));

/** The canvases of the signed-in account. `busy` is "create", or the id of the canvas that something happens to. */
export function useCanvasList(client: ListClient) {
  const [items, setItems] = useState<readonly CanvasListItem[]>([]);
  const [loading, setLoading] = useState(true);
  const [error, setError] = useState('');
  const [loadError, setLoadError] = useState('');
  const [busy, setBusy] = useState('');
  const deletedIds = useStore(deletedCanvases, ({ ids }) => ids);
  /** What deletions have brought to the first place, and what was there before them. */
  const [heirs, setHeirs] = useState<Readonly<Record<string, string>>>({});
  /** Why some of them are back. */
  const [refusals, setRefusals] = useState<Readonly<Record<string, string>>>({});
  const [hasOlder, setHasOlder] = useState(false);
  /** Grows as the reading of older ones begins: whoever makes a copy meanwhile sees them, too. */
  const limit = useRef(canvasesAtOnce);
  const [begin] = useState(newestOnly);
  const newest = useRef<Promise<void>>(undefined);

  /**
   * Leaves what shows as it is until the answer comes. All readings end with the one that began last: a late older one would
   * take away a copy that was just made.
   */
  function load(more = 0): Promise<void> {
    const isNewest = begin();
    limit.current += more;
    async function read(): Promise<void> {
      try {
        const { items: listed } = recordOrEmpty(await client.listCanvases(limit.current));
        if (!isNewest()) return newest.current;
        const records = Array.isArray(listed) ? listed : [];
        setItems(records.flatMap(readItem));
        setHasOlder(records.length >= limit.current);
        setLoadError('');
      } catch (cause) {
        if (!isNewest()) return newest.current;
        limit.current -= more;
        setLoadError(canvasErrorText(cause, '画布列表加载失败'));
      }
      setLoading(false);
    }
    newest.current = read();
    return newest.current;
  }

  function loadAtPress(more = 0): void {
    setLoading(true);
    setError('');
    setLoadError('');
    void load(more);
  }

  async function act<Result>(
    what: string,
    fallback: string,
    action: () => Promise<Result>,
  ): Promise<Result | undefined> {
    setBusy(what);
    setError('');
    try {
      return await action();
    } catch (cause) {
      setError(canvasErrorText(cause, fallback));
      return undefined;
    } finally {
      setBusy('');
    }
  }

  const shown = items.filter(({ id }) => !deletedIds.includes(id));
  const [first, second] = shown;
  const firstId = first && (heirs[first.id] ?? first.id);

  return {
    items: shown,
    /** Stays the same through deletions. A copy, or what was worked on, comes first and moves all others. */
    firstId,
    loading,
    error,
    loadError,
    busy,
    refusals,
    hasOlder,
    load,
    reload: () => loadAtPress(),
    loadOlder: () => loadAtPress(canvasesAtOnce),
    /** The seller turns to a canvas. When he comes back, an empty list says nothing until it is read. */
    leave() {
      setLoading(true);
      setError('');
      setRefusals({});
    },

    create: () =>
      act('create', '新建画布失败', async () => {
        const created = (await client.createCanvas({ title: '未命名画布' })) as CanvasListItem | null;
        if (!created?.id) throw new Error('新建画布失败');
        return created;
      }),
    duplicate: (id: string) =>
      act(id, '复制失败', async () => {
        await client.duplicateCanvas(id);
        await load();
      }),
    /** Others are deleted or made meanwhile, so it leaves `busy` alone. */
    remove: async (id: string) => {
      setError('');
      if (firstId && second && id === first?.id) setHeirs({ ...heirs, [second.id]: firstId });
      deletedCanvases.setState(({ ids }) => ({ ids: [...ids, id] }));
      try {
        await client.deleteCanvas(id);
      } catch (cause) {
        await load(); // only the reply may have got lost
        deletedCanvases.setState(({ ids }) => ({ ids: ids.filter((other) => other !== id) }));
        setRefusals((others) => ({ ...others, [id]: canvasErrorText(cause, '删除失败') }));
      }
    },
  };
}

export type CanvasList = ReturnType<typeof useCanvasList>;
