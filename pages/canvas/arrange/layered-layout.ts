/*
 * Gives cards new places by laying out blocks instead of single cards: a group moves as one box,
 * and every other card is a block of its own. Each block goes to ELK under the id of its first
 * card, and that id leads from the returned coordinates back to the cards. The engine starts with
 * the first layout that has cards and is shared by later ones.
 */
import type { ELK } from 'elkjs/lib/elk-api.js';
import workerUrl from 'elkjs/lib/elk-worker.min.js?url';
import type { CanvasEdge, CanvasNode, Point } from '../document/canvas-records.ts';
import { type Block, blocksOf } from './blocks.ts';

const defaultLayoutOptions = {
  'elk.algorithm': 'layered',
  'elk.direction': 'RIGHT',
  'elk.spacing.nodeNode': '88',
  'elk.spacing.edgeNode': '56',
  'elk.layered.spacing.nodeNodeBetweenLayers': '156',
  'elk.separateConnectedComponents': 'true',
  'elk.layered.nodePlacement.strategy': 'NETWORK_SIMPLEX',
};

const grid = 12;

/**
 * Holds the promise and not the engine, so that calls which overlap during the import wait for the
 * same one.
 */
let engine: Promise<ELK> | undefined;

/** It works beside the page, which would stand still for a second otherwise. */
async function startEngine(): Promise<ELK> {
  const { default: Engine } = await import('elkjs/lib/elk-api.js');
  return new Engine({ defaultLayoutOptions, workerUrl });
}

const snapped = (value: number) => grid * Math.round(value / grid);

/** New places for the cards, in layers from left to right, the first of them at `origin`. A group stays as it is. */
export async function runLayeredLayout(
  nodes: readonly CanvasNode[],
  edges: readonly CanvasEdge[],
  origin: Point,
  groups: readonly Block[] = [],
): Promise<Map<string, Point>> {
  if (nodes.length === 0) return new Map();
  /** By the first card of each. */
  const blocks = new Map(blocksOf(nodes, groups).map((block) => [block.nodes[0]?.id ?? '', block]));
  const blockIdOf = new Map([...blocks].flatMap(([id, block]) => block.nodes.map((node) => [node.id, id])));
  const lines = edges.flatMap((edge) => {
    const [source, target] = [blockIdOf.get(edge.source_node_id), blockIdOf.get(edge.target_node_id)];
    // Leaves out lines within a block and lines to cards that are not being laid out, as happens
    // with a selection.
    return source && target && source !== target ? { sources: [source], targets: [target] } : [];
  });
  engine ??= startEngine();
  const { children = [] } = await (await engine).layout({
    id: 'canvas-virtual-root',
    children: [...blocks].map(([id, { box }]) => ({ id, width: box.width, height: box.height })),
    edges: lines.map((line, index) => ({ id: `canvas-edge-${index}`, ...line })),
  });
  const places = children.map(({ id, x = Number.NaN, y = Number.NaN }) => {
    // The sum is not finite as soon as one coordinate is missing, and a card must not be placed at
    // NaN.
    if (!Number.isFinite(x + y)) throw new Error(`布局未返回节点坐标：${id}`);
    return { id, x, y };
  });
  const left = Math.min(...places.map(({ x }) => x));
  const top = Math.min(...places.map(({ y }) => y));
  return new Map(
    places.flatMap(({ id, x, y }) => {
      // The corner of the block is snapped, not each card, or a group would lose its shape. With
      // the corner at 144, 120 and a box from 100, 60, a card at 120, 100 goes to 164, 160.
      const corner = { x: snapped(x + origin.x - left), y: snapped(y + origin.y - top) };
      const { nodes: moved = [], box = corner } = blocks.get(id) ?? {};
      const placeOf = ({ position }: CanvasNode): Point => ({
        x: corner.x + (position.x - box.x),
        y: corner.y + (position.y - box.y),
      });
      return moved.map((node) => [node.id, placeOf(node)] as const);
    }),
  );
}
