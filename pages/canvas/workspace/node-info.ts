/*
 * Writes a card as lines of text: title and type, then the model and the body if there are any.
 */
import type { CanvasNode } from '../document/canvas-records.ts';
import { nodeDocumentText, nodeTypeLabel } from '../document/node-reading.ts';

/** A card as text for the clipboard. */
export function nodeInfoText(node: CanvasNode, modelLabel: string): string {
  const message = typeof node.editor_state?.message === 'string' ? node.editor_state.message : '';
  const isText = node.type === 'markdown';
  // A text card gives its own text and falls back to the message when that is empty.
  const body = (isText && nodeDocumentText(node)) || message;
  return [
    `# ${node.title}`,
    `类型：${nodeTypeLabel(node)}`,
    modelLabel && `模型：${modelLabel}`,
    body.trim() && `${isText ? '正文' : '创作要求'}：${body}`,
  ]
    .filter(Boolean)
    .join('\n');
}
