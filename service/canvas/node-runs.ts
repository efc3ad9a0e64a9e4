/*
 * Starts the generation that a canvas card asks for and later carries its outcome back into the
 * card. startRun chooses one of two ways to a task and adds to canvas.runs an entry that holds
 * just the ids of task and card and two flags. settleRuns compares the clock and the task's
 * progress with these flags and moves each open run forward, first to shown, then to over.
 * runRecord changes nothing and words the same run for the client. Cards change only in
 * settleRuns, so it has to run before anyone reads a card that should be up to date.
 */
import type { CanvasNode, CanvasRun } from '../../pages/canvas/document/canvas-records.ts';
import { isAudioNode, nodeDocumentText } from '../../pages/canvas/document/node-reading.ts';
import { derivativeSpecOf } from '../../pages/canvas/video-actions/derivative-spec.ts';
import { type Ctx, refuse, type ServiceContext } from '../app.ts';
import { progressOf, resultAddresses, startTask } from '../generation-tasks.ts';
import type { GenerationTask, Hundredths } from '../records.ts';
import type { CanvasRow, RunRow } from './canvas-rows.ts';
import { actionResult, isVideoAction, startVideoAction } from './video-actions.ts';

const longestSides: Record<string, number> = { '1K': 1024, '2K': 2048, '4K': 4096 };
/**
 * Both prices are in hundredths of a point: a picture costs 1 point, a second of film 0.3.
 */
const picturePrice: Hundredths = 100;
const secondPrice: Hundredths = 30;

/**
 * What the client reads for each progress of a task. A review counts as running, so a client keeps
 * waiting through it.
 */
const statuses = {
  submitted: 'pending',
  running: 'running',
  needs_review: 'running',
  completed: 'succeeded',
  failed: 'failed',
} as const;

/** What a card runs with lies in the card. Connected pictures are drawn into the result, connected texts join the prompt. */
export function startRun(context: ServiceContext, c: Ctx, canvas: CanvasRow, node: CanvasNode): RunRow {
  const spec = derivativeSpecOf(node);
  // Refused before anything is started, so a card that carries a run gets neither a second task
  // nor a second entry in canvas.runs.
  if (node.active_run) refuse(409, '该节点正在生成');
  const task = spec ? startVideoAction(context, c, canvas, node, spec) : startGeneration(context, c, canvas, node);
  const run = { taskId: task.id, nodeId: node.id, isShown: false, isOver: false };
  canvas.runs.push(run);
  return run;
}

function startGeneration(context: ServiceContext, c: Ctx, canvas: CanvasRow, node: CanvasNode): GenerationTask {
  const settings = node.editor_state ?? {};
  if (node.type === 'markdown' || isAudioNode(node)) refuse(422, '该节点不支持生成');
  if (!settings.logical_model_key) refuse(422, '请先选择模型');
  // Sources come in the order of the edges, which is also their order in prompt and references. An
  // edge whose card is gone adds nothing.
  const sources = canvas.edges
    .filter((edge) => edge.target_node_id === node.id)
    .flatMap((edge) => canvas.nodes.filter(({ id }) => id === edge.source_node_id));
  const isFilm = node.type === 'video';
  // A missing, zero or unreadable count becomes 1.
  const count = Number(settings.generate_count) || 1;
  // The request id is built from canvas and card alone, so a later run of the same card repeats
  // it. Empty texts drop out of the prompt, while a source without an address keeps its place in
  // references as null. Two pictures cost 2 * 100 = 200; a film without a duration counts as 5
  // seconds and costs 30 * 5 = 150.
  return startTask(context, c, {
    route: 'canvas',
    clientRequestId: `${canvas.id}:${node.id}`,
    model: String(settings.logical_model_key),
    workspace: 'canvas',
    businessMode: String(settings.business_mode),
    body: {
      prompt: [settings.message, ...sources.map(nodeDocumentText)].filter(Boolean).join('\n'),
      references: sources.map(({ current_payload: payload }) => payload?.download_url ?? null),
    },
    outputs: Array.from({ length: count }, () => ({ ...pictureSize(settings), rows: 1, cols: 1 })),
    ...(isFilm && { film: true }),
    points: isFilm ? Math.round(secondPrice * Number(settings.duration_seconds || 5)) : picturePrice * count,
    wallet: isFilm ? 'video' : 'image',
  });
}

/**
 * The longer side gets the full length of the tier: '2K' with '16:9' gives a scale of 2048 / 16 =
 * 128, hence 2048 × 1152. An unknown tier counts as 1024. A ratio that isn't made of numbers turns
 * the scale into NaN, and both sides fall back to the full length, a square.
 */
function pictureSize({ resolution, aspect_ratio }: Record<string, unknown>) {
  const side = longestSides[String(resolution)] ?? 1024;
  const [width = 1, height = 1] = String(aspect_ratio).split(':').map(Number);
  const scale = side / Math.max(width, height);
  return { width: Math.round(width * scale) || side, height: Math.round(height * scale) || side };
}

/**
 * A run keeps only the id, so its task has to stay in the records for as long as the run does.
 */
const taskOf = ({ state }: ServiceContext, { taskId }: RunRow) =>
  state.records.tasks.find(({ id }) => id === taskId) as GenerationTask;

/** Writes into the cards what has happened by now. A new run raises the revision, its end doesn't. */
export function settleRuns(context: ServiceContext, canvas: CanvasRow): void {
  // Runs that are over stay in the list for runRecord but are skipped here, so an old result can't
  // overwrite what the card got later.
  for (const run of canvas.runs.filter(({ isOver }) => !isOver)) {
    const task = taskOf(context, run);
    const node = canvas.nodes.find(({ id }) => id === run.nodeId);
    // The flag makes sure that a run raises the revision once, however often this is called. The
    // revision rises even if the card has been removed meanwhile.
    if (!run.isShown && context.state.clock.now() >= task.decidedAt) {
      run.isShown = true;
      canvas.revision += 1;
      if (node) Object.assign(node, { active_run: task.id, status: 'running', last_run_error: null });
    }
    // Comes after the step above, so a run whose task is decided and done by the first call passes
    // through both states in one go. A run that isn't shown yet can't end.
    const progress = progressOf(context, task);
    if (!run.isShown || (progress !== 'completed' && progress !== 'failed')) continue;
    // Set whether or not the card still exists; otherwise the run of a removed card would stay
    // open.
    run.isOver = true;
    if (node) finishNode(context, node, task);
  }
  context.state.save();
}

function finishNode(context: ServiceContext, node: CanvasNode, task: GenerationTask): void {
  const error = runError(context, task);
  // Clearing active_run is what lets startRun accept the card again.
  Object.assign(node, {
    active_run: null,
    status: error ? 'failed' : 'ready',
    last_run_error: error,
    updated_at: context.state.clock.iso(),
  });
  // After a failure the card keeps its former payload and version.
  if (error) return;
  const payload = resultPayload(context, node, task);
  node.current_payload = payload;
  node.last_output_payload = payload;
  node.current_version += 1;
}

/**
 * Takes the first address only, however many outputs the task has. The fields of a video action
 * come last because they replace some of those above, such as the type of a script.
 */
function resultPayload(context: ServiceContext, { title }: CanvasNode, task: GenerationTask) {
  const type = task.film ? 'video' : 'image';
  const [url] = resultAddresses(context, task);
  return {
    type,
    asset_type: type,
    media_type: type,
    preview_url: url,
    download_url: url,
    file_name: `${title}.${task.film ? 'mp4' : 'png'}`,
    mime_type: task.film ? 'video/mp4' : 'image/png',
    ...actionResult(context, task),
  };
}

/**
 * A task can complete and still count as an error here, when its first output has no address. That
 * is the one address resultPayload puts into the card.
 */
function runError(context: ServiceContext, task: GenerationTask): string | null {
  if (progressOf(context, task) === 'failed') return '内容安全审核未通过，请调整素材或描述后重试';
  return resultAddresses(context, task)[0] ? null : '生成完成，但没有可用结果';
}

/**
 * The error is worked out only for a run that settleRuns has ended, and it outranks the progress:
 * a completed task without a usable address reads as 'failed'. The result stays null until then,
 * and also if the card has been removed.
 */
export function runRecord(context: ServiceContext, canvas: CanvasRow, run: RunRow): CanvasRun {
  const task = taskOf(context, run);
  const node = canvas.nodes.find(({ id }) => id === run.nodeId);
  const error = run.isOver ? runError(context, task) : null;
  return {
    run_id: run.taskId,
    node_id: run.nodeId,
    canvas_id: canvas.id,
    status: error ? 'failed' : statuses[progressOf(context, task)],
    error_message: error,
    ...(isVideoAction(task) && { run_kind: 'derivative' }),
    result: node && run.isOver && !error ? resultPayload(context, node, task) : null,
  };
}
