/*
 * Starts the work that a card derives from videos on the same canvas, and says which fields such a
 * result adds to its card. startVideoAction checks the sources and then starts a task that bears
 * the action's name as its model. That name is the only link back: isVideoAction and actionResult
 * look it up among the keys of actionResults, so no ordinary model may share a name with an
 * action.
 */
import type { CanvasNode } from '../../pages/canvas/document/canvas-records.ts';
import { isFilmNode } from '../../pages/canvas/document/node-reading.ts';
import type { CanvasDerivativeSpec, VideoAction } from '../../pages/canvas/video-actions/derivative-spec.ts';
import { type Ctx, refuse, type ServiceContext } from '../app.ts';
import { resultAddresses, startTask } from '../generation-tasks.ts';
import type { GenerationTask, Hundredths } from '../records.ts';
import type { CanvasRow } from './canvas-rows.ts';

/**
 * Half a point for an action, whatever the number of clips or pictures.
 */
const actionPrice: Hundredths = 50;

/**
 * These end in still pictures. Their tasks get no film mark, and the card then receives an image
 * instead of a video.
 */
const pictureActions: readonly VideoAction[] = ['video_keyframe_grid', 'video_frame_capture'];

const script = `# 脚本拆解

| 镜头 | 时间 | 画面 | 声音 |
| --- | --- | --- | --- |
| 1 | 0–1.5 秒 | 商品正面，镜头慢慢推近 | 轻快音乐 |
| 2 | 1.5–4 秒 | 转到侧面，露出缝线和鞋底 | 旁白：一双鞋，走一整个春天 |`;

/** The videos that the action works on. It never begins with one that isn't there. */
function sourcesOf(canvas: CanvasRow, { action, params, source_node_id }: CanvasDerivativeSpec): CanvasNode[] {
  // Anything but a list counts as no clips, which the limit below refuses.
  const clips = Array.isArray(params?.clips) ? params.clips : [];
  const ids = action === 'video_concat' ? clips.map((clip) => clip?.source_node_id) : [source_node_id];
  if (action === 'video_concat' && (ids.length < 2 || ids.length > 8)) refuse(422, '请选择 2–8 个视频片段');
  // Keeps the order of the clips, and a clip chosen twice appears twice. The first one that is
  // missing, no film or without an address stops the whole action.
  return ids.map((id) => {
    const source = canvas.nodes.find((node) => node.id === id);
    return source && isFilmNode(source) && source.current_payload?.download_url
      ? source
      : refuse(422, '所选视频素材已不可用，请重新选择');
  });
}

export function startVideoAction(
  context: ServiceContext,
  c: Ctx,
  canvas: CanvasRow,
  node: CanvasNode,
  spec: CanvasDerivativeSpec,
): GenerationTask {
  // Read before the task is started, so a refused source leaves no task behind.
  const references = sourcesOf(canvas, spec).map(({ current_payload: payload }) => payload?.download_url);
  // Only the grid has several outputs: a max_grid_images of 9 orders nine pictures.
  const count = spec.action === 'video_keyframe_grid' ? Number(spec.params.max_grid_images) : 1;
  return startTask(context, c, {
    route: 'canvas',
    clientRequestId: `${canvas.id}:${node.id}`,
    model: spec.action,
    workspace: 'canvas',
    businessMode: 'domestic',
    body: { params: spec.params, references },
    outputs: Array.from({ length: count }, () => ({ width: 1280, height: 720, rows: 1, cols: 1 })),
    ...(!pictureActions.includes(spec.action) && { film: true }),
    points: actionPrice,
    wallet: 'video',
  });
}

export const isVideoAction = ({ model }: GenerationTask) => model in actionResults;

type Result = Record<string, unknown>;

const none = () => ({});
/**
 * The type demands an entry for each action, even an empty one, because isVideoAction goes by
 * these keys.
 */
const actionResults: Record<VideoAction, (urls: readonly (string | undefined)[]) => Result> = {
  // A picture without an address keeps its place as an empty object: [a, undefined, b] becomes [{
  // url: a }, {}, { url: b }].
  video_keyframe_grid: (urls) => ({ derivative: { images: urls.map((url) => (url ? { url } : {})) } }),
  video_shot_clips: none,
  video_trim: none,
  video_crop: none,
  video_frame_capture: none,
  // Replaces just these two fields; type and asset_type stay 'video'.
  video_audio_separate: () => ({ media_type: 'audio', mime_type: 'audio/mp4' }),
  video_script_breakdown: () => ({ type: 'markdown', markdown: script, text: script }),
  video_concat: none,
};

/** What the card holds beside its media. */
export const actionResult = (context: ServiceContext, task: GenerationTask): Result =>
  isVideoAction(task) ? actionResults[task.model as VideoAction](resultAddresses(context, task)) : {};
