/*
 * Gives refusals of the transcoding code a class of their own and a code from a closed list,
 * passed on to `Refusal` with the cause.
 */
import { Refusal } from '../../base/refusal.ts';

export type VideoExportCode =
  | 'NO_VIDEO'
  | 'MULTI_TRACK'
  | 'CORE_MISSING'
  | 'CORE_TIMEOUT'
  | 'EXPORT_BUSY'
  | 'FFMPEG_FAILED'
  | 'OUTPUT_MISSING'
  | 'EXPORT_CANCELLED'
  | 'INVALID_RANGE'
  | 'SOURCE_TOO_LARGE'
  | 'INVALID_SOURCE';

export class VideoExportError extends Refusal {
  override readonly name = 'VideoExportError';

  constructor(code: VideoExportCode, message: string, cause?: unknown) {
    super(message, { code, cause });
  }
}
