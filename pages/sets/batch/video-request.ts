/*
 * Builds the request body for one film out of its line, the uploaded picture and the batch
 * settings. Picture, script, size and duration each appear under several keys, at the top and
 * again in params, so a change to one of them has to reach all its copies.
 */
import type { Fields } from '../../core/base/read-first.ts';
import { batchVideoModelId } from '../../core/contracts/video/capability/omni-models.ts';
import { fileBaseName } from '../../core/tasks/file-names.ts';
import type { BatchLine } from './batch-lines.ts';
import type { BatchSettings } from './batch-settings.ts';
import { type RequestFrame, tickedTemplates } from './detail-request.ts';
import { batchVideoSize } from './video-lines.ts';

type FilmSettings = Pick<BatchSettings, 'videoRatio' | 'videoDuration' | 'videoResolution'>;

/** A film from a script and the picture that it begins with. */
export function videoRequest(
  { file, script = '' }: BatchLine,
  { picture, settings, ...frame }: RequestFrame & { picture: string; settings: FilmSettings },
): Fields {
  // The frame stays whole besides, because tickedTemplates takes it as well.
  const { id, businessMode, imageModel } = frame;
  const { videoRatio: ratio, videoDuration: duration, videoResolution: resolution } = settings;
  const model = batchVideoModelId();
  // 1080P with 9:16 gives 1080x1920 and 720P with 16:9 gives 1280x720. Any ratio but 16:9 comes
  // out upright.
  const size = batchVideoSize(resolution, ratio);
  // The client_request_id is the id of the stored task, which ties the request to its record.
  return {
    model,
    business_mode: businessMode,
    workspace: 'video',
    output_count: 1,
    client_request_id: id,
    urls: [picture],
    image_urls: [picture],
    size,
    resolution,
    aspectRatio: ratio,
    aspect_ratio: ratio,
    duration,
    prompt: script,
    user_requirements: script,
    params: {
      ...tickedTemplates(frame),
      video_script: script,
      selected_video_model: model,
      selected_video_duration: duration,
      video_duration_display: `${duration}秒`,
      video_resolution_tier: resolution,
      selected_video_resolution: resolution,
      video_size: size,
      resolution,
      output_resolution: size,
      display_output_count: '1',
      legacy_output_count: 1,
      server_output_count: 1,
      slice_rows: 1,
      slice_cols: 1,
      tile_ratio: '1:1',
      single_output: true,
      client_result_flow: 'single_output',
      selected_client_model: imageModel,
      batch_task_type: 'video',
      source_filename: file.name,
      product_folder_name: fileBaseName(file.name),
      reference_roles: { reference: [picture] },
    },
  };
}
