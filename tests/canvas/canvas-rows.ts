/*
 * Writes canvases straight into the records of the running service, without a request from the
 * program, so that a test can have them there before a page asks. Two ready-made boards build
 * their cards with shared helpers for place, size and photo, join them by edges, and hand both to
 * the one function that stores a row.
 */
import { canvasNode } from '../../pages/canvas/document/canvas-node.fixture.ts';
import type { CanvasEdge, CanvasNode } from '../../pages/canvas/document/canvas-records.ts';
import type { Service } from '../../service/service.ts';

const photos = ['shoe-white', 'shoes-mint', 'shoe-amber', 'bag-blush', 'kettle', 'mug-sand', 'lamp-red', 'vase-sage'];

const photoOf = (name: string | undefined) => ({
  preview_url: `https://media.pelorin.example/products/${name}.jpg`,
});

const box = (x: number, y: number, width: number, height: number) => ({ position: { x, y }, size: { width, height } });

/**
 * The fields given win over the defaults, as they are spread last. The default id comes from the
 * two ends, so a second edge between the same cards needs an id of its own.
 */
export const edgeBetween = (source: string, target: string, edge: Partial<CanvasEdge> = {}): CanvasEdge => ({
  id: `${source}-${target}`,
  source_node_id: source,
  target_node_id: target,
  source_handle: null,
  target_handle: null,
  edge_type: 'instruction',
  label: null,
  created_at: '2026-01-01T00:00:00Z',
  ...edge,
});

/** The demo account's canvas, as if it had been made on another computer. */
export function putCanvas(service: Service, title: string, nodes: CanvasNode[], edges: CanvasEdge[]): void {
  // The id comes from the title, so a title used twice gives two rows with one id. The time is
  // that of the service's clock: for rows of different ages, advance it between calls.
  service.state.records.canvases?.push({
    id: `canvas-${title}`,
    accountId: 1001,
    title,
    revision: 1,
    viewport: { x: 0, y: 0, zoom: 1 },
    selectedId: null,
    coverId: null,
    updatedAt: service.clock.iso(),
    nodes,
    edges,
    groups: [],
    runs: [],
    answers: {},
  });
}

/** One of each: a text, photos, a result, a run under way and a failed one. */
export function putShoeCanvas(service: Service): void {
  const image = { type: 'image' } as const;
  const nodes = [
    canvasNode({
      id: 'text',
      title: '卖点文案',
      ...box(112, 130, 230, 192),
      current_payload: {
        text: '春季新款帆布鞋。米白鞋底，复古红鞋面。\n画面干净，薄荷绿纸背景，左侧柔光，突出缝线和鞋带。',
      },
    }),
    canvasNode({
      ...image,
      id: 'photo',
      title: '商品原图',
      ...box(112, 394, 230, 230),
      current_payload: photoOf('shoe-white'),
    }),
    canvasNode({
      ...image,
      id: 'mint',
      title: '主图 薄荷绿',
      ...box(430, 156, 280, 280),
      current_payload: photoOf('shoes-mint'),
      editor_state: { message: '换成薄荷绿纸背景，两只鞋前后错开，投影向右。' },
    }),
    canvasNode({
      ...image,
      id: 'amber',
      title: '主图 琥珀',
      ...box(812, 82, 240, 240),
      current_payload: photoOf('shoe-amber'),
    }),
    canvasNode({ type: 'video', id: 'film', title: '上脚短视频', ...box(812, 376, 240, 188), status: 'running' }),
    canvasNode({
      ...image,
      id: 'blue',
      title: '海报 蓝',
      ...box(1128, 132, 230, 208),
      status: 'failed',
      last_run_error: '图片内容没有通过审核',
    }),
  ];
  const joined = [
    ['text', 'mint'],
    ['photo', 'mint'],
    ['mint', 'amber'],
    ['amber', 'blue'],
  ] as const;
  const edges = joined.map(([source, target]) => edgeBetween(source, target));
  putCanvas(service, '春季帆布鞋上新', nodes, [...edges, edgeBetween('mint', 'film', { edge_type: 'derived' })]);
}

/** Two hundred pictures and what joins them. */
export function putLargeCanvas(service: Service): void {
  // Twenty to a row, 300 apart: index 21 lands in the second column of the second row, at x 360
  // and y 420. The eight photos repeat, so each is on 25 cards.
  const nodes = Array.from({ length: 200 }, (_, index) =>
    canvasNode({
      id: `picture-${index}`,
      type: 'image',
      title: `商品图 ${index + 1}`,
      ...box(60 + (index % 20) * 300, 120 + Math.floor(index / 20) * 300, 240, 240),
      current_payload: photoOf(photos[index % photos.length]),
    }),
  );
  // From index 200 on the pairs repeat, since 200 times 7 is a multiple of 200: edges 0 and 200
  // both join picture-0 to picture-1. Hence the ids by index.
  const edges = Array.from({ length: 250 }, (_, index) =>
    edgeBetween(`picture-${index % 200}`, `picture-${(index * 7 + 1) % 200}`, { id: `edge-${index}` }),
  );
  putCanvas(service, '两百张商品图', nodes, edges);
}
