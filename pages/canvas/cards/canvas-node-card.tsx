/*
 * Puts a card together from its title, its body, the buttons that replace its media and, while it
 * is selected, the resize handles. Changes go out through the canvas taken from context and return
 * as a new node object, while media sizes go to the parent's callback. The component is memoised,
 * so a parent's render reaches it when one of its props has changed.
 */
import { FolderInput, Upload } from 'lucide-react';
import { memo } from 'react';
import { IconButton } from '../../ui/index.ts';
import { resizeHandles } from '../board/resize-node.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isDeletedNode, isNodeRunning } from '../document/node-reading.ts';
import { useCanvas } from '../workspace/open-canvas.tsx';
import { NodeBody } from './node-body.tsx';
import s from './node-card.module.css';
import { NodeTitle } from './node-title.tsx';

interface CanvasNodeCardProps {
  /** The same object for as long as its content is the same. */
  node: CanvasNode;
  isSelected: boolean;
  /** Anywhere on the board. */
  uploadingNodeId: string;
  /**
   * Gets the card as it was rendered, so that a size arriving late can be matched with the media
   * it was read from.
   */
  onMediaSize: (node: CanvasNode, width: number, height: number) => void;
}

/** What a card shows. Its place and size belong to the box around it, so moving it renders nothing here. */
export const CanvasNodeCard = memo(function CanvasNodeCard({
  node,
  isSelected,
  uploadingNodeId,
  onMediaSize,
}: CanvasNodeCardProps) {
  const canvas = useCanvas();
  const { id } = node;
  // Shared by the body and the two buttons below, so both ways of replacing media act on the same
  // card.
  const sources = {
    onUpload: () => canvas.pickReplacementFile(id),
    onPickAsset: () => canvas.openAssetPicker(id),
  };
  // An upload to another card gives no label here, but the body still learns of it and makes a
  // text field read-only.
  const isUploading = uploadingNodeId === id;
  // An upload takes precedence over a run when both apply; the empty string stands for a card that
  // isn't busy.
  const busyLabel = isUploading ? '素材上传中…' : isNodeRunning(node) ? canvas.nodeRunningLabel(node) : '';
  return (
    <>
      <NodeTitle node={node} onRename={(title) => canvas.patchNode(id, { title })} />
      <div className={s.body}>
        <NodeBody
          {...sources}
          node={node}
          busyLabel={busyLabel}
          isUploadingAny={uploadingNodeId !== ''}
          isNewText={canvas.screen.getState().newTextId === id}
          unsavedText={() => canvas.unsavedText(id)}
          onEditText={(...typed) => canvas.saveCardText(id, ...typed)}
          onDimensions={(width, height) => onMediaSize(node, width, height)}
          onDuration={(seconds) => void canvas.persistVideoMetadata(node, seconds)}
        />
      </div>
      {node.type !== 'markdown' && !isDeletedNode(node) && (
        <div className={s.replace}>
          <IconButton icon={Upload} label="从本地上传" kind="plain" onClick={sources.onUpload} />
          <IconButton icon={FolderInput} label="从资产库选择" kind="plain" onClick={sources.onPickAsset} />
        </div>
      )}
      {isSelected &&
        resizeHandles.map((handle) => (
          <i key={handle} className={s.resize} data-canvas-node-resize-handle={handle} aria-hidden="true" />
        ))}
    </>
  );
});
