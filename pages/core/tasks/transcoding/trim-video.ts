import type { FFmpeg } from '@ffmpeg/ffmpeg';
import { isRecord } from '../../base/read-first.ts';
import { aloneInTranscoder, deleteFiles, ensureFfmpeg, plainNumber, readOutput } from './transcoder.ts';
import { VideoExportError } from './video-export-error.ts';

export interface TrimOptions {
  startSeconds: number;
  endSeconds: number;
  signal?: AbortSignal | undefined;
}

const longestClip = 300;
const largestSource = 100 * 1024 * 1024;
/** How far past the end of a film a clip may ask: players round its length up. */
const endTolerance = 0.05;

const input = 'agent-trim-input.mp4';
const probe = 'agent-trim-probe.json';
const output = 'agent-trim-output.mp4';

/** Cuts a span out of a film on this computer and encodes it anew, with its sound. */
export async function trimMp4(source: File, { startSeconds, endSeconds, signal }: TrimOptions): Promise<File> {
  const isSpan = Number.isFinite(startSeconds) && Number.isFinite(endSeconds) && startSeconds >= 0;
  if (!isSpan || endSeconds <= startSeconds || endSeconds - startSeconds > longestClip)
    throw new VideoExportError('INVALID_RANGE', '裁剪范围须在视频内，且片段不超过 300 秒');
  if (!source.size || source.size > largestSource)
    throw new VideoExportError('SOURCE_TOO_LARGE', '本地裁剪请选择 100 MiB 以内的视频');
  signal?.throwIfAborted();

  return aloneInTranscoder('已有视频正在导出，请完成后再裁剪', async () => {
    const transcoder = await ensureFfmpeg();
    signal?.throwIfAborted();
    // Only its end stops a running command. The next job starts a new one.
    const stop = () => transcoder.terminate();
    signal?.addEventListener('abort', stop);
    try {
      const clip = await cut(transcoder, source, { startSeconds, endSeconds, signal });
      signal?.throwIfAborted();
      return new File([clip], `clip-${startSeconds}-${endSeconds}.mp4`, { type: 'video/mp4' });
    } catch (error) {
      // The end of the transcoder fails every waiting call with words of its own.
      signal?.throwIfAborted();
      // A core that broke down answers no more.
      if (!(error instanceof VideoExportError)) transcoder.terminate();
      throw error;
    } finally {
      signal?.removeEventListener('abort', stop);
      if (transcoder.loaded) await deleteFiles(transcoder, [input, probe, output]);
    }
  });
}

async function cut(transcoder: FFmpeg, source: File, { startSeconds, endSeconds, signal }: TrimOptions) {
  await transcoder.writeFile(input, new Uint8Array(await source.arrayBuffer()), { signal });
  const duration = await readDuration(transcoder);
  if (!(duration > startSeconds) || endSeconds > duration + endTolerance)
    throw new VideoExportError('INVALID_RANGE', '裁剪范围超出视频');

  const length = Math.min(endSeconds, duration) - startSeconds;
  const span = ['-ss', plainNumber(startSeconds), '-i', input, '-t', plainNumber(length)];
  const streams = ['-map', '0:v:0', '-map', '0:a?'];
  const video = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p'];
  const file = ['-c:a', 'aac', '-movflags', '+faststart', output];
  const exitCode = await transcoder.exec([...span, ...streams, ...video, ...file]);
  if (exitCode) throw new VideoExportError('FFMPEG_FAILED', '本地视频裁剪失败');
  const clip = await readOutput(transcoder, output);
  if (!clip?.length) throw new VideoExportError('OUTPUT_MISSING', '裁剪没有返回视频文件');
  return clip;
}

async function readDuration(transcoder: FFmpeg): Promise<number> {
  const wanted = ['-show_entries', 'format=duration:stream=codec_type,width,height', '-of', 'json'];
  const result = await transcoder.ffprobe(['-v', 'error', ...wanted, input, '-o', probe], 30_000);
  // This build says -1 when all went well.
  if (result !== 0 && result !== -1) throw new VideoExportError('INVALID_SOURCE', '读取视频信息失败');
  const { streams, format } = JSON.parse(String(await transcoder.readFile(probe, 'utf8')));
  const isPicture = (stream: unknown) =>
    isRecord(stream) && stream.codec_type === 'video' && Number(stream.width) > 0 && Number(stream.height) > 0;
  if (!Array.isArray(streams) || !streams.some(isPicture))
    throw new VideoExportError('INVALID_SOURCE', '素材没有可读取的视频画面');
  return Number(format?.duration);
}
