/*
 * Picks the icon that stands for a card's kind.
 */
import { FileText, Image, type LucideIcon, Video, Volume2 } from 'lucide-react';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isAudioNode } from '../document/node-reading.ts';

export function nodeKindIcon(node: Pick<CanvasNode, 'type' | 'editor_state'>): LucideIcon {
  // Asked first, because a sound card also has one of the three types below and would otherwise
  // get that type's icon.
  if (isAudioNode(node)) return Volume2;
  return { markdown: FileText, image: Image, video: Video }[node.type];
}
