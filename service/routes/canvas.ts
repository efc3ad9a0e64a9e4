import type { CanvasEdge, CanvasGroup, CanvasNode, CanvasRecord } from '../../pages/canvas/document/canvas-records.ts';
import { bodyOf, type Ctx, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import type { CanvasRow } from '../canvas/canvas-rows.ts';
import { canvasModelRoutes } from '../canvas/model-routes.ts';
import { runRecord, settleRuns, startRun } from '../canvas/node-runs.ts';
import { points } from '../points.ts';

type Body = Record<string, unknown>;
type Change = (canvas: CanvasRow, body: Body, c: Ctx) => unknown;

const root = '/client/canvas';

/** Boards of cards. Every change names the revision that it was made against, and a change with a known id isn't repeated. */
export function canvasRoutes(app: Routes, context: ServiceContext): void {
  const { state } = context;
  state.records.canvases ??= [];
  const rows = state.records.canvases;

  /** As it is now: what has run meanwhile stands in its cards. */
  function ownCanvas(c: Ctx): CanvasRow {
    const canvas = rows.find((row) => row.id === c.req.param('canvas') && row.accountId === c.get('account').id);
    if (!canvas) refuse(404, '画布不存在');
    settleRuns(context, canvas);
    return canvas;
  }

  const consumedBy = ({ runs }: CanvasRow) =>
    state.records.charges
      .filter(({ taskId, refunded }) => !refunded && runs.some((run) => run.taskId === taskId))
      .reduce((sum, charge) => sum + charge.points, 0);

  const recordOf = (canvas: CanvasRow): CanvasRecord => ({
    id: canvas.id,
    title: canvas.title,
    revision: canvas.revision,
    viewport: canvas.viewport,
    last_selected_node_id: canvas.selectedId,
    cover_node_id: canvas.coverId,
    total_consumed_credits: points(consumedBy(canvas)),
  });

  function listItem(canvas: CanvasRow) {
    const covers = [...canvas.nodes].sort((one) => (one.id === canvas.coverId ? -1 : 0));
    const cover = covers.find(({ type, current_payload }) => type === 'image' && current_payload?.preview_url);
    return {
      id: canvas.id,
      title: canvas.title,
      cover_preview_url: cover?.current_payload?.preview_url ?? null,
      node_count: canvas.nodes.length,
      updated_at: canvas.updatedAt,
    };
  }

  function change(method: string, path: string, make: Change): void {
    app.on(method, `${root}/:canvas/${path}`, async (c) => {
      const body = c.req.query('expected_revision') === undefined ? await bodyOf(c) : c.req.query();
      const canvas = ownCanvas(c);
      const operation = text(body.client_op_id);
      const answered = canvas.answers[operation];
      if (answered) return data(c, answered);
      assertRevision(canvas, body);
      const answer = make(canvas, body, c);
      canvas.revision += 1;
      canvas.updatedAt = state.clock.iso();
      // It names the new revision.
      const reply = path === 'snapshot' ? { revision: canvas.revision } : answer;
      if (operation) canvas.answers[operation] = reply;
      state.save();
      return data(c, reply);
    });
  }

  app.get(`${root}/model-routes`, (c) => data(c, canvasModelRoutes));

  app.get(root, (c) => {
    const own = rows.filter(({ accountId }) => accountId === c.get('account').id);
    own.sort((one, other) => other.updatedAt.localeCompare(one.updatedAt));
    return data(c, { items: own.slice(0, Number(c.req.query('limit')) || 30).map(listItem) });
  });

  app.post(root, async (c) => {
    const { title } = await bodyOf(c);
    const canvas: CanvasRow = {
      id: state.id('canvas_'),
      accountId: c.get('account').id,
      title: text(title) || '未命名画布',
      revision: 0,
      viewport: { x: 0, y: 0, zoom: 1 },
      selectedId: null,
      coverId: null,
      updatedAt: state.clock.iso(),
      nodes: [],
      edges: [],
      groups: [],
      runs: [],
      answers: {},
    };
    rows.push(canvas);
    state.save();
    return data(c, recordOf(canvas));
  });

  app.get(`${root}/:canvas`, (c) => {
    const canvas = ownCanvas(c);
    return data(c, { workspace: recordOf(canvas), nodes: canvas.nodes, edges: canvas.edges });
  });

  app.patch(`${root}/:canvas`, async (c) => {
    const { title } = await bodyOf(c);
    const canvas = ownCanvas(c);
    canvas.title = text(title) || refuse(422, '请填写画布名称');
    state.save();
    return data(c, recordOf(canvas));
  });

  app.delete(`${root}/:canvas`, (c) => {
    rows.splice(rows.indexOf(ownCanvas(c)), 1);
    state.save();
    return data(c, { deleted: true });
  });

  app.post(`${root}/:canvas/duplicate`, (c) => {
    const source = ownCanvas(c);
    const copy = { ...structuredClone(source), id: state.id('canvas_'), title: `${source.title} 副本` };
    rows.push({ ...copy, updatedAt: state.clock.iso(), runs: [], answers: {} });
    state.save();
    return data(c, recordOf(copy));
  });

  app.post(`${root}/:canvas/cover`, async (c) => {
    const { node_id } = await bodyOf(c);
    const canvas = ownCanvas(c);
    canvas.coverId = nodeOf(canvas, node_id).id;
    state.save();
    return data(c, recordOf(canvas));
  });

  change('PATCH', 'snapshot', (canvas, { viewport, last_selected_node_id: selected, nodes = [] }) => {
    const places = (nodes as Body[]).map((place) => ({ place, node: nodeOf(canvas, place.id) }));
    if (selected !== undefined) canvas.selectedId = selected === null ? null : nodeOf(canvas, selected).id;
    if (viewport) canvas.viewport = viewport as CanvasRow['viewport'];
    for (const { place, node } of places) Object.assign(node, placeOf(place), { z_index: place.z_index });
  });

  change('POST', 'nodes', (canvas, body) => {
    const { node_type: type } = body;
    if (type !== 'markdown' && type !== 'image' && type !== 'video') refuse(422, '节点类型不正确');
    const fields = { type, title: text(body.title), editor_state: body.editor_state ?? {}, ...placeOf(body) };
    return addNode(canvas, fields as Partial<CanvasNode>);
  });

  change('POST', 'nodes/duplicate', (canvas, body) => {
    const source = nodeOf(canvas, body.source_node_id);
    const position = { x: Number(body.position_x), y: Number(body.position_y) };
    const status = source.active_run ? 'ready' : source.status;
    const copy = { ...structuredClone(source), title: `${source.title} 副本`, position, status, active_run: null };
    return addNode(canvas, copy);
  });

  change('PATCH', 'nodes/:node', (canvas, body, c) => {
    const node = nodeOf(canvas, c.req.param('node'));
    const { title, editor_state, current_payload } = body;
    if (current_payload) node.current_version += 1;
    Object.assign(node, {
      ...(title !== undefined && { title }),
      ...(editor_state !== undefined && { editor_state }),
      ...(current_payload !== undefined && { current_payload }),
      updated_at: state.clock.iso(),
    });
    return node;
  });

  change('DELETE', 'nodes/:node', (canvas, _body, c) => {
    const { id } = nodeOf(canvas, c.req.param('node'));
    canvas.nodes = canvas.nodes.filter((node) => node.id !== id);
    canvas.edges = canvas.edges.filter((edge) => edge.source_node_id !== id && edge.target_node_id !== id);
    if (canvas.selectedId === id) canvas.selectedId = null;
    if (canvas.coverId === id) canvas.coverId = null;
    return { deleted: true };
  });

  change('POST', 'edges', (canvas, body) => {
    const edge: CanvasEdge = {
      id: state.id('edge_'),
      source_node_id: nodeOf(canvas, body.source_node_id).id,
      target_node_id: nodeOf(canvas, body.target_node_id).id,
      source_handle: null,
      target_handle: null,
      edge_type: body.edge_type as CanvasEdge['edge_type'],
      label: null,
      created_at: state.clock.iso(),
    };
    canvas.edges.push(edge);
    return edge;
  });

  change('DELETE', 'edges/:edge', (canvas, _body, c) => {
    const place = canvas.edges.findIndex(({ id }) => id === c.req.param('edge'));
    if (place < 0) refuse(404, '连线不存在');
    canvas.edges.splice(place, 1);
    return { deleted: true };
  });

  app.post(`${root}/:canvas/nodes/:node/run`, async (c) => {
    const body = await bodyOf(c);
    const canvas = ownCanvas(c);
    if (body.dry_run === true) return data(c, { dry_run: true });
    const operation = text(body.client_op_id) || refuse(422, '缺少请求编号');
    const known = canvas.answers[operation] as { taskId: string } | undefined;
    const answered = canvas.runs.find(({ taskId }) => taskId === known?.taskId);
    if (answered) return data(c, { run: runRecord(context, canvas, answered), replayed: true });
    assertRevision(canvas, body);
    const run = startRun(context, c, canvas, nodeOf(canvas, c.req.param('node')));
    canvas.answers[operation] = { taskId: run.taskId };
    settleRuns(context, canvas);
    // Until it is taken on, nobody hears of it.
    return data(c, { run: run.isShown ? runRecord(context, canvas, run) : null, replayed: false });
  });

  app.post(`${root}/:canvas/runs/:run/:action{refresh|cancel}`, (c) => {
    const canvas = ownCanvas(c);
    const run = canvas.runs.find(({ taskId, isShown }) => isShown && taskId === c.req.param('run'));
    if (!run) refuse(404, '任务不存在');
    if (c.req.param('action') === 'cancel') refuse(409, '已受理的任务暂不支持停止');
    return data(c, runRecord(context, canvas, run));
  });

  app.get(`${root}/:canvas/groups`, (c) => {
    const { groups, revision } = ownCanvas(c);
    return data(c, { groups, revision });
  });

  change('POST', 'groups', (canvas, { title, node_ids, bbox }) => {
    const group = { id: state.id('group_'), title, node_ids, bbox } as CanvasGroup;
    for (const id of group.node_ids) nodeOf(canvas, id);
    canvas.groups.push(group);
    return { group };
  });

  change('PATCH', 'groups/:group', (canvas, { title }, c) => {
    const group = groupOf(canvas, c);
    group.title = text(title);
    return { group };
  });

  change('DELETE', 'groups/:group', (canvas, _body, c) => {
    canvas.groups.splice(canvas.groups.indexOf(groupOf(canvas, c)), 1);
    return { deleted: true };
  });

  function addNode(canvas: CanvasRow, fields: Partial<CanvasNode>): CanvasNode {
    const now = state.clock.iso();
    const node = {
      z_index: Math.max(0, ...canvas.nodes.map(({ z_index }) => z_index)) + 1,
      status: 'idle',
      current_version: 1,
      current_payload: {},
      last_output_payload: null,
      last_run_error: null,
      last_run_failure_context: null,
      active_run: null,
      card_role: 'source',
      input_slot: null,
      ...fields,
      id: state.id('node_'),
      created_at: now,
      updated_at: now,
    } as CanvasNode;
    canvas.nodes.push(node);
    return node;
  }
}

function assertRevision({ revision }: CanvasRow, { expected_revision: expected }: Body): void {
  if (Number(expected) === revision) return;
  const detail = { code: 'canvas.revision_conflict', expected_revision: Number(expected), actual_revision: revision };
  refuse(409, '', undefined, { detail });
}

const nodeOf = ({ nodes }: CanvasRow, id: unknown): CanvasNode =>
  nodes.find((node) => node.id === id) ?? refuse(404, '节点不存在');

const groupOf = ({ groups }: CanvasRow, c: Ctx): CanvasGroup =>
  groups.find(({ id }) => id === c.req.param('group')) ?? refuse(404, '分组不存在');

const placeOf = (body: Body) => ({
  position: { x: Number(body.position_x), y: Number(body.position_y) },
  size: { width: Number(body.width), height: Number(body.height) },
});
