import type { CanvasNode, CanvasRun } from '../document/canvas-records.ts';
import { derivativeSpecOf } from '../video-actions/derivative-spec.ts';

const actionLabels: Record<string, string> = {
  video_script_breakdown: '正在分析视频并生成脚本…',
  video_keyframe_grid: '正在抽帧…',
  video_shot_clips: '正在按镜头拆分视频…',
  video_trim: '正在处理视频…',
  video_audio_separate: '正在处理视频…',
};

/** What a card says while it runs. Until the service has named the run, it is being submitted. */
export function nodeRunningLabel(node: CanvasNode, run: Pick<CanvasRun, 'run_kind'> | undefined): string {
  const { type, active_run } = node;
  const actionLabel = !run && actionLabels[derivativeSpecOf(node)?.action ?? ''];
  if (actionLabel) return actionLabel;
  if (!run && !active_run) return '正在提交…';
  if (run?.run_kind === 'derivative') return '正在处理视频…';
  return type === 'video' ? '正在生成视频…' : '正在生成图片…';
}
