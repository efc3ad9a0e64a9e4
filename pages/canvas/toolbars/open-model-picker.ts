/*
 * Opens the model picker under a card by writing its position to the screen store, together with
 * the card it is for. An unknown card changes nothing.
 */
import { boxOf } from '../board/boxes.ts';
import { toScreen } from '../board/viewport.ts';
import type { CanvasWorkspace } from '../workspace/workspace.ts';

/** Under the card, whose composer then shows what was picked. */
export function openModelPicker(canvas: CanvasWorkspace, nodeId: string): void {
  const node = canvas.document.getState().nodeById.get(nodeId);
  if (!node) return;
  const { x, y, width, height } = boxOf(node);
  // The middle of the card's lower edge, converted with the current pan and zoom.
  const foot = toScreen(canvas.view.getState(), { x: x + width / 2, y: y + height });
  // The board's corner is added to reach window coordinates: with left 200 and foot.x 500, x is
  // 200 + 500 - 150 = 550.
  const { left, top } = canvas.boardRect();
  canvas.screen.setState({
    directGenerationNodeId: nodeId,
    modelPicker: { nodeId, x: left + foot.x - 150, y: top + foot.y + 12 },
  });
}
