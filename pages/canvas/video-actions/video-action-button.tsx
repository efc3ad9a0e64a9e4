import { useStore } from 'zustand';
import { Button, type ButtonProps } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeBusy } from '../document/node-reading.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';
import { actionRefusal, type VideoAction } from './derivative-spec.ts';

/** Whether the service or an upload is at work on this card. */
export function useIsOccupied(node: CanvasNode): boolean {
  const uploadingNodeId = useStore(useCanvas().flights, (state) => state.uploadingNodeId);
  return isNodeBusy(node) || uploadingNodeId === node.id;
}

const unavailable = '视频处理暂不可用';

/** Why the service can't do this with the card's video now; '' when it can. */
export function useVideoActionObstacle(node: CanvasNode, action: VideoAction): string {
  const isOccupied = useIsOccupied(node);
  const refusal = useDocument(({ models }) => actionRefusal(models, action, unavailable));
  // Waiting doesn't help against the service's own reason.
  if (refusal && refusal !== unavailable) return refusal;
  if (isOccupied) return '处理中，请稍候';
  return canvasNodeAsset(node) ? refusal : '暂无可处理的视频素材';
}

type VideoActionButtonProps = Omit<ButtonProps, 'disabled'> & {
  node: CanvasNode;
  action: VideoAction;
  /** With the reason, where the button knows one. */
  disabled?: boolean | string;
  /** What it does, for as long as it can be pressed. */
  description: string;
};

/** One of the things that the service makes of a video. Where it can't, the button says why. */
export function VideoActionButton({ node, action, description, disabled, ...button }: VideoActionButtonProps) {
  const reason = useVideoActionObstacle(node, action) || (disabled === true ? unavailable : disabled || '');
  return <Button kind="quiet" paid size="s" {...button} title={reason || description} disabled={reason !== ''} />;
}
