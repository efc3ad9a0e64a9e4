/*
 * Decides for a right click whether the card menu opens, and for which card. The handler runs in
 * the capture phase, ahead of the menu's own bubbling handler, and notes the card's id in
 * screen.contextMenu; the menu items then act on that id.
 */
import { Copy, FileText, Trash2 } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { ContextMenu } from '../../ui/index.ts';
import { useCanvas, useScreen } from './open-canvas.tsx';
import { isEditable } from './typing.ts';

/** The menu of the card under the pointer. Its fields have the one for texts, and the empty board has none. */
export function CardMenu({ children }: { children: ReactNode }) {
  const canvas = useCanvas();
  const nodeId = useScreen(({ contextMenu }) => contextMenu?.nodeId) ?? '';

  function chooseCard(event: MouseEvent): void {
    if (isEditable(event.target)) {
      // Stopped but not prevented: the card menu doesn't hear of the click, and the browser still
      // opens its own.
      event.stopPropagation();
      return;
    }
    const card = (event.target as Element).closest<HTMLElement>('[data-canvas-node-shell-id]');
    const id = card?.dataset.canvasNodeShellId;
    if (id) {
      canvas.screen.setState({ contextMenu: { nodeId: id, x: event.clientX, y: event.clientY } });
      return;
    }
    // Neither menu may open here, so both the default and the further way are cut off.
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <ContextMenu
      items={[
        { label: '创建副本', icon: Copy, run: () => void canvas.duplicateNode(nodeId) },
        { label: '复制节点信息', icon: FileText, run: () => void canvas.copyNodeInfo(nodeId) },
        'line',
        { label: '删除', icon: Trash2, danger: true, run: () => void canvas.removeNode(nodeId) },
      ]}
    >
      <div onContextMenuCapture={chooseCard} style={{ display: 'contents' }}>
        {children}
      </div>
    </ContextMenu>
  );
}
