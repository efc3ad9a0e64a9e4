/*
 * Shows the menu that adds cards, open or shut by the screen store. The link store decides its
 * form: after a drop it stands at the drop point and offers only the kinds of card, otherwise it
 * is marked as beside the rail and also offers the two media sources. The rows only pass the
 * choice on to the canvas.
 */
import { FileText, FolderOpen, Image, type LucideIcon, Upload, Video, Volume2 } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useStore } from 'zustand';
import { FloatMenu, MenuItemButton } from './float-menu.tsx';
import s from './insert-menu.module.css';
import { useCanvas, useScreen } from './open-canvas.tsx';
import type { CanvasWorkspace } from './workspace.ts';

type InsertKind = Parameters<CanvasWorkspace['insertNode']>[0];

const kinds: readonly { kind: InsertKind; label: string; icon: LucideIcon }[] = [
  { kind: 'markdown', label: '文本', icon: FileText },
  { kind: 'image', label: '图片', icon: Image },
  { kind: 'video', label: '视频', icon: Video },
  { kind: 'audio', label: '音频', icon: Volume2 },
];

/** What the menu needs to the right and below its corner. */
const room = { width: 196, height: 268 };
const edge = 8;

/** Beside the rail, or where a line was dropped on the empty board. */
export function InsertMenu() {
  const canvas = useCanvas();
  const isOpen = useScreen(({ insertMenuOpen }) => insertMenuOpen);
  const drop = useStore(canvas.link, (state) => state.drop);
  const stage = useStore(canvas.stage);
  // This return has to stay below the store hooks, because React needs the same hooks in the same
  // order on each render.
  if (!isOpen) return null;

  // Turns a screen point into one on the board and keeps the menu inside it. On a stage 1000 wide,
  // a drop 900 from the left gives min(900, 1000 - 196) = 804. On a stage 150 wide the limit would
  // be -46, so `edge` wins and the menu starts at 8.
  function placeAt({ x, y }: { x: number; y: number }): CSSProperties {
    const { left, top } = canvas.boardRect();
    return {
      left: Math.max(edge, Math.min(x - left, stage.width - room.width)),
      top: Math.max(edge, Math.min(y - top, stage.height - room.height)),
    };
  }

  return (
    <FloatMenu
      label="添加节点"
      className={s.menu}
      data-beside-rail={!drop || undefined}
      style={drop ? placeAt(drop.screen) : undefined}
    >
      {kinds.map(({ kind, label, icon }, index) => (
        <MenuItemButton
          key={kind}
          icon={icon}
          label={label}
          first={index === 0}
          onClick={() => void canvas.insertNode(kind)}
        />
      ))}
      {!drop && <SourceRows />}
    </FloatMenu>
  );
}

/** New media for the selected card. A text card has no place for them. */
function SourceRows() {
  const canvas = useCanvas();
  return (
    <>
      <hr />
      <MenuItemButton icon={Upload} label="本地上传" onClick={() => void canvas.insertMedia('file')} />
      <MenuItemButton icon={FolderOpen} label="从资产库选择" onClick={() => void canvas.insertMedia('library')} />
    </>
  );
}
