import type { Fields } from '../../core/base/read-first.ts';
import type { CanvasNode, CanvasNodeType } from '../document/canvas-records.ts';
import { mediaKeyOf } from '../document/node-reading.ts';
import { nextCanvasOpId } from '../document/operation-ids.ts';
import type { CanvasModelRoutes } from '../settings/model-routes.ts';

/** What the service makes of a video. */
export type VideoAction =
  | 'video_keyframe_grid'
  | 'video_shot_clips'
  | 'video_trim'
  | 'video_crop'
  | 'video_frame_capture'
  | 'video_audio_separate'
  | 'video_script_breakdown'
  | 'video_concat';

/** Stored in the settings of a card that is made of videos: what its run does. */
export interface CanvasDerivativeSpec {
  action: VideoAction;
  params: Fields;
  /** Absent for videos that are joined: they are named in `params`. */
  source_node_id?: string;
}

export const derivativeSpecOf = ({ editor_state }: Pick<CanvasNode, 'editor_state'>) =>
  (editor_state?.canvas_derivative_spec ?? undefined) as CanvasDerivativeSpec | undefined;

/** The videos that a card is made of. */
export function sourceIdsOf({ action, params, source_node_id }: CanvasDerivativeSpec): readonly string[] {
  const clips = action === 'video_concat' && Array.isArray(params.clips) ? params.clips : [{ source_node_id }];
  return clips.map((clip) => String(clip?.source_node_id));
}

type SingleSourceAction = Exclude<VideoAction, 'video_concat'>;

const outputs: Record<SingleSourceAction, { type: CanvasNodeType; title: string }> = {
  video_keyframe_grid: { type: 'image', title: '分镜' },
  video_shot_clips: { type: 'video', title: '镜头拆分' },
  video_trim: { type: 'video', title: '视频裁剪' },
  video_crop: { type: 'video', title: '画面裁剪' },
  video_frame_capture: { type: 'image', title: '取帧' },
  video_audio_separate: { type: 'video', title: '分离音轨' },
  video_script_breakdown: { type: 'markdown', title: '脚本拆解' },
};

const splitLabels: Record<string, string> = {
  core_keyframes: '关键帧',
  per_second: '逐秒拆分',
  edit_cuts: '剪辑切点',
  complete_shots: '完整镜头',
};

const limited = (value: unknown, most: number, otherwise: number) =>
  Math.min(most, Math.max(1, Number(value) || otherwise));

function keyframeParams({ split_strategy, max_keyframes, max_grid_images, include_timestamps }: Fields) {
  const strategy = String(split_strategy || 'per_second');
  const isOnePicture = strategy === 'edit_cuts' || strategy === 'complete_shots';
  return {
    max_keyframes: strategy === 'complete_shots' ? 60 : limited(max_keyframes, 30, 30),
    split_strategy: strategy,
    max_grid_images: isOnePicture ? 1 : limited(max_grid_images, 8, 1),
    include_timestamps: include_timestamps === true,
  };
}

/** Where a card belongs in a grid of pictures. */
export interface GridPlace {
  /** Of the grid. */
  id: string;
  index: number;
}

export interface DerivedCards {
  type: CanvasNodeType;
  title: string;
  /** One for each card. */
  editorStates: readonly Fields[];
}

/** The cards that an action fills. Only the first of them is run. */
export function derivedCards(source: CanvasNode, action: SingleSourceAction, given: Fields): DerivedCards {
  const { type, title } = outputs[action];
  const grid = action === 'video_keyframe_grid' ? keyframeParams(given) : undefined;
  const spec = {
    action,
    output: { node_type: type, replace_mode: 'replace_current' },
    params: grid ?? given,
    source_node_id: source.id,
    source_version_policy: 'latest',
    target_role: 'primary',
    schema_version: 1,
  };
  const settings = {
    canvas_derivative_spec: spec,
    source_media: mediaKeyOf(source),
    ...(action === 'video_shot_clips' && { shot_split_source_version: source.current_version }),
  };
  const id = nextCanvasOpId();
  const count = grid?.max_grid_images ?? 1;
  const places = Array.from({ length: count }, (_, index): GridPlace => ({ id, index }));
  return {
    type,
    title: grid ? `${title}-${splitLabels[grid.split_strategy] ?? splitLabels.per_second}` : title,
    editorStates: count > 1 ? places.map((keyframe_grid) => ({ ...settings, keyframe_grid })) : [settings],
  };
}

/** Why the service doesn't offer the action; '' when it does. */
export function actionRefusal(models: CanvasModelRoutes | null, action: VideoAction, otherwise: string): string {
  const { available, reason } = models?.derivatives?.actions?.[action] ?? {};
  return available === true ? '' : reason || otherwise;
}

export const notOffered = '当前处理能力尚未开通';
