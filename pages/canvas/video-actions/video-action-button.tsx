import { useStore } from 'zustand';
import { Button, type ButtonProps } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeBusy } from '../document/node-reading.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';
import { actionRefusal, type VideoAction } from './derivative-spec.ts';

/** Whether the service or an upload is at work on this card, or its media are being saved. */
export function useIsOccupied(node: CanvasNode): boolean {
  const { uploadingNodeId, savingMedia } = useStore(useCanvas().flights);
  return isNodeBusy(node) || uploadingNodeId === node.id || savingMedia;
}

type VideoActionButtonProps = ButtonProps & {
  node: CanvasNode;
  action: VideoAction;
  /** What it does, for as long as it can be pressed. */
  description: string;
};

/** One of the things that the service makes of a video. Where it can't, the button says why. */
export function VideoActionButton({ node, action, description, ...button }: VideoActionButtonProps) {
  const isOccupied = useIsOccupied(node);
  const refusal = useDocument(({ models }) => actionRefusal(models, action, '视频处理暂不可用'));
  const hasMedia = canvasNodeAsset(node) !== undefined;
  const obstacle = isOccupied ? '处理中，请稍候' : hasMedia ? refusal : '暂无可处理的视频素材';
  return <Button kind="quiet" size="s" {...button} title={obstacle || description} disabled={obstacle !== ''} />;
}
