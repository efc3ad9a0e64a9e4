import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import { recordText } from '../core/base/reply-readers.ts';
import type { VideoToolJob, VideoToolOutput, VideoToolQuote } from './tool-jobs.ts';

/** What the tool costs for the video that was read. Without a quote nothing may start. */
export function videoToolQuote(
  preparation: VideoToolJob,
  tool: string,
  resolution: string,
): VideoToolQuote | undefined {
  if (preparation.status !== 'ready') return undefined;
  return preparation.quotes.find((quote) => quote.tool === tool && quote.resolution === resolution);
}

const isVoiceJob = ({ tool }: VideoToolJob) => tool === 'separate_voice';

export function videoToolOutputs(job: VideoToolJob): VideoToolOutput[] {
  if (job.status !== 'succeeded') return [];
  const outputOf = (kind: string) => job.outputs.filter((output) => output.kind === kind).slice(0, 1);
  if (isVoiceJob(job)) return [...outputOf('voice'), ...outputOf('background')];
  const videos = outputOf('video');
  if (videos.length > 0 || !job.video_url) return videos;
  return [{ kind: 'video', label: '', url: job.video_url }];
}

/** Whether to ask again. A succeeded job may still wait for its outputs. */
export function videoToolJobPending(job: VideoToolJob): boolean {
  if (job.status === 'failed' || job.status === 'ready') return false;
  return job.status !== 'succeeded' || videoToolOutputs(job).length !== (isVoiceJob(job) ? 2 : 1);
}

const statusTexts = new Map([
  ['failed', '处理失败'],
  ['manual_review', '后台处理中'],
  ['queued', '排队中'],
  ['submission_uncertain', '正在同步任务'],
]);

export function videoToolStatusText(job: VideoToolJob): string {
  if (job.status === 'succeeded') return videoToolJobPending(job) ? '结果同步中' : '已完成';
  return statusTexts.get(job.status) ?? '处理中';
}

/** Why a job has failed, as the seller reads it. */
export const videoToolFailure = (job: VideoToolJob): string =>
  messageForSeller(recordText(job, ['message', 'error_message']), '处理失败，请重新提交');

const finalStatuses = [400, 401, 402, 403, 404, 413, 415, 422, 429];

/** Asking again would change nothing. */
export function isFinalToolHttpError(error: unknown): boolean {
  return error instanceof Error && 'status' in error && finalStatuses.includes(Number(error.status));
}

export function resolutionLabel(resolution: string): string {
  return resolution === 'source' ? '' : resolution.toUpperCase();
}
