import type { CanvasRecord } from '../../pages/canvas/document/canvas-records.ts';
import { bodyOf, type Ctx, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { type Body, type Change, cardChanges, copyOfNode, groupChanges, nodeOf } from '../canvas/board-changes.ts';
import type { CanvasRow } from '../canvas/canvas-rows.ts';
import { canvasModelRoutes } from '../canvas/model-routes.ts';
import { runRecord, settleRuns, startRun } from '../canvas/node-runs.ts';
import { points } from '../points.ts';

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

  const change: Change = (method, path, make) => {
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
  };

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
    const nodes = source.nodes.map(copyOfNode);
    const copy = { ...structuredClone(source), id: state.id('canvas_'), title: `${source.title} 副本`, nodes };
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

  cardChanges(change, state);
  groupChanges(change, state);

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
}

function assertRevision({ revision }: CanvasRow, { expected_revision: expected }: Body): void {
  if (Number(expected) === revision) return;
  const detail = { code: 'canvas.revision_conflict', expected_revision: Number(expected), actual_revision: revision };
  refuse(409, '', undefined, { detail });
}
