import { createContext, type ReactNode, use, useCallback, useMemo, useRef, useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { createNodeWatch, type FollowNode } from '../board/node-watch.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { hasSameContent } from '../document/node-reading.ts';
import type { CanvasWorkspace, DocumentState, ScreenState } from './workspace.ts';

const OpenCanvas = createContext<{ canvas: CanvasWorkspace; follow: FollowNode } | undefined>(undefined);

export function OpenCanvasProvider({ canvas, children }: { canvas: CanvasWorkspace; children: ReactNode }) {
  const value = useMemo(() => ({ canvas, follow: createNodeWatch(canvas.document) }), [canvas]);
  return <OpenCanvas value={value}>{children}</OpenCanvas>;
}

function useOpenCanvas() {
  const open = use(OpenCanvas);
  if (!open) throw new Error('No canvas is open');
  return open;
}

export const useCanvas = () => useOpenCanvas().canvas;

/** For what follows a card without rendering. */
export const useFollowNode = () => useOpenCanvas().follow;

/** Renders only when what is read from this card has changed. The card is undefined once it is gone. */
export function useNodePart<Part>(id: string, read: (node: CanvasNode | undefined) => Part): Part {
  const { canvas, follow } = useOpenCanvas();
  return useSyncExternalStore(
    useCallback((listener) => follow(id, listener), [follow, id]),
    () => read(canvas.document.getState().nodeById.get(id)),
  );
}

export function useNode(id: string): CanvasNode | undefined {
  const currentId = useCanvas().nodeOf(id)?.id;
  return useNodePart(currentId ?? id, (node) => node);
}

export const useDocument = <Part,>(select: (state: DocumentState) => Part): Part =>
  useStore(useCanvas().document, select);

export const useScreen = <Part,>(select: (state: ScreenState) => Part): Part => useStore(useCanvas().screen, select);

/** The content of a card. Dragging it renders nothing, so its place here may be an old one. */
export function useNodeContent(id: string): CanvasNode | undefined {
  const { canvas, follow } = useOpenCanvas();
  const known = useRef<CanvasNode>(undefined);
  return useSyncExternalStore(
    useCallback((listener) => follow(id, listener), [follow, id]),
    () => {
      const node = canvas.document.getState().nodeById.get(id);
      if (!node || !known.current || !hasSameContent(known.current, node)) known.current = node;
      return known.current;
    },
  );
}

/** The content of the single selected card. */
export const useSelectedNode = () => useNodeContent(useDocument(({ selectedId }) => selectedId) ?? '');

/** Two or more cards that are selected together, in the order of the board; none of them otherwise. */
export function useSelectedNodes(): readonly CanvasNode[] {
  const ids = useScreen(({ selectedNodeIds }) => selectedNodeIds);
  const nodes = useDocument(
    useShallow((state) => (ids.length > 1 ? state.nodes.filter(({ id }) => ids.includes(id)) : [])),
  );
  return nodes.length > 1 ? nodes : [];
}
