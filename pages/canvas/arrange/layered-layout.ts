import type { ELK } from 'elkjs/lib/elk-api.js';
import workerUrl from 'elkjs/lib/elk-worker.min.js?url';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { CanvasEdge, CanvasNode, Point, Size } from '../document/canvas-records.ts';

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
/** Room for the name above a card and for its ports. */
const margin: Size = { width: 96, height: 68 };

let engine: Promise<ELK> | undefined;

/** It works beside the page, which would stand still for a second otherwise. */
async function startEngine(): Promise<ELK> {
  const { default: Engine } = await import('elkjs/lib/elk-api.js');
  return new Engine({ defaultLayoutOptions, workerUrl });
}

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

const snapped = (value: number) => grid * Math.round(value / grid);

/** New places for the cards, in layers from left to right, the first of them at `origin`. */
export async function runLayeredLayout(
  nodes: readonly CanvasNode[],
  edges: readonly CanvasEdge[],
  origin: Point,
): Promise<Map<string, Point>> {
  if (nodes.length === 0) return new Map();
  const ids = new Set(nodes.map(({ id }) => id));
  const inner = edges.filter((edge) => ids.has(edge.source_node_id) && ids.has(edge.target_node_id));
  engine ??= startEngine();
  const { children = [] } = await (await engine).layout({
    id: 'canvas-virtual-root',
    children: nodes.map((node) => ({ id: node.id, ...layoutBoxOf(node) })),
    edges: inner.map(({ source_node_id: source, target_node_id: target }, index) => ({
      id: `canvas-edge-${index}`,
      sources: [source],
      targets: [target],
    })),
  });
  const places = children.map(({ id, x = Number.NaN, y = Number.NaN }) => {
    if (!Number.isFinite(x + y)) throw new Error(`布局未返回节点坐标：${id}`);
    return { id, x, y };
  });
  const left = Math.min(...places.map(({ x }) => x));
  const top = Math.min(...places.map(({ y }) => y));
  return new Map(
    places.map(({ id, x, y }) => [id, { x: snapped(x + origin.x - left), y: snapped(y + origin.y - top) }]),
  );
}
