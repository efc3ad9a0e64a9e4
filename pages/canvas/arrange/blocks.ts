import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { type Box, boundsOf } from '../board/boxes.ts';
import type { CanvasNode, Size } from '../document/canvas-records.ts';

/** Cards that keep their places to each other, and the room that they take up. */
export interface Block {
  nodes: readonly CanvasNode[];
  box: Box;
}

/** Room for the name above a card and for its ports. */
const margin: Size = { width: 96, height: 68 };

const lengthOf = (value: unknown) => (Number.isFinite(Number(value)) ? Math.max(0, Number(value)) : 0);

/** The size that a card takes up in the layout. One without a size is as high as its picture needs. */
export function layoutBoxOf({
  type,
  size,
  current_payload,
}: Pick<CanvasNode, 'type' | 'size' | 'current_payload'>): Size {
  const [width, height] = [lengthOf(size?.width), lengthOf(size?.height)];
  const room = (inner: Size) => ({ width: inner.width + margin.width, height: inner.height + margin.height });
  if (width > 0 && height > 0) return room({ width, height });
  const shown = Math.min(8192, Math.max(320, width));
  const attributes = recordOrEmpty(current_payload?.attributes);
  const pictureWidth = lengthOf(attributes.width_px ?? attributes.width);
  const pictureHeight = lengthOf(attributes.height_px ?? attributes.height);
  const hasPicture = type !== 'markdown' && pictureWidth > 0 && pictureHeight > 0;
  const fitted = Math.max(1, Math.round((shown * pictureHeight) / pictureWidth));
  return room({ width: shown, height: hasPicture ? fitted : height || 220 });
}

/** Groups that share a card are one. */
function joined(groups: readonly Block[]): readonly Block[] {
  return groups.reduce<readonly Block[]>((blocks, group) => {
    const members = new Set(group.nodes);
    const shares = ({ nodes }: Block) => nodes.some((node) => members.has(node));
    const all = [group, ...blocks.filter(shares)];
    const nodes = [...new Set(all.flatMap((block) => block.nodes))];
    return [
      ...blocks.filter((block) => !shares(block)),
      { nodes, box: boundsOf(all.map(({ box }) => box)) ?? group.box },
    ];
  }, []);
}

/** The groups, and every other card by itself, in the order of the cards. */
export function blocksOf(nodes: readonly CanvasNode[], groups: readonly Block[]): readonly Block[] {
  const groupOf = new Map(joined(groups).flatMap((block) => block.nodes.map((node) => [node, block] as const)));
  const alone = (node: CanvasNode): Block => ({ nodes: [node], box: { ...node.position, ...layoutBoxOf(node) } });
  return [...new Set(nodes.map((node) => groupOf.get(node) ?? alone(node)))];
}
