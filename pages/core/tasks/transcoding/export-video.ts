/*
 * Runs one export from the source files to a finished MP4. `exportMp4` takes the transcoder for
 * itself and turns failures into `VideoExportError`; `runExport` writes the films into the
 * transcoder's file system, runs the command, reads the result and clears up. File names and
 * arguments come from the same project, so numbers and files match.
 */
import type { FFmpeg } from '@ffmpeg/ffmpeg';
import { recordExportJob } from './editor-database.ts';
import {
  type ArgumentOptions,
  buildExportArgs,
  type ExportProject,
  inputCount,
  inputName,
} from './export-arguments.ts';
import { aloneInTranscoder, deleteFiles, ensureFfmpeg, readOutput } from './transcoder.ts';
import { VideoExportError } from './video-export-error.ts';

export interface ExportOptions extends ArgumentOptions {
  /** The films, in the order of their numbers. */
  inputs: ReadonlyMap<string, File | Uint8Array>;
  onLog?: (line: string) => void;
  /** From 0 to 1. */
  onProgress?: (fraction: number) => void;
  signal?: AbortSignal;
}

/**
 * So many of the last log lines are quoted when FFmpeg fails.
 */
const namedLines = 8;

/** Makes one film of an edited project. A cancelled export ends in the background: the next job waits for that. */
export function exportMp4(project: ExportProject, options: ExportOptions): Promise<File> {
  return aloneInTranscoder('已有视频正在导出', async () => {
    try {
      return await runExport(await ensureFfmpeg(), project, options);
    } catch (error) {
      // Asked first, because an abort surfaces as some other error; after it, every failure counts
      // as a cancellation.
      if (options.signal?.aborted) throw new VideoExportError('EXPORT_CANCELLED', '视频导出已取消', error);
      throw error instanceof VideoExportError ? error : new VideoExportError('FFMPEG_FAILED', '视频导出失败', error);
    }
  });
}

async function runExport(transcoder: FFmpeg, project: ExportProject, options: ExportOptions): Promise<File> {
  const { inputs, outputPath = 'export.mp4', onLog, onProgress, signal } = options;
  const lines: string[] = [];
  // Listed before anything is written, so a half-made output is deleted too.
  const files = [outputPath];
  const log = ({ message }: { message: string }) => {
    const line = message.trim();
    if (!line) return;
    lines.push(line);
    onLog?.(line);
  };
  const progress = ({ progress: fraction }: { progress: number }) => {
    // Values outside the range are clamped, 1.02 to 1, and NaN or infinity is not reported.
    if (Number.isFinite(fraction)) onProgress?.(Math.min(1, Math.max(0, fraction)));
  };
  transcoder.on('log', log);
  transcoder.on('progress', progress);
  try {
    // The place in the map is the film's number; the keys are not looked at. Films beyond the
    // highest number used are not loaded.
    const sources = [...inputs.values()].slice(0, inputCount(project));
    for (const [index, source] of sources.entries()) {
      // Noted before the write, so that a write that breaks off is cleared up as well.
      files.push(inputName(index));
      // The transcoder takes the bytes away from whoever gives them.
      const bytes = source instanceof File ? new Uint8Array(await source.arrayBuffer()) : source.slice();
      await transcoder.writeFile(inputName(index), bytes, { signal });
    }
    // -1 sets no time limit; only the signal ends a long export early.
    const exitCode = await transcoder.exec(buildExportArgs(project, options), -1, { signal });
    if (exitCode) {
      const reason = lines.length > 0 ? `：${lines.slice(-namedLines).join(' | ')}` : '';
      throw new VideoExportError('FFMPEG_FAILED', `FFmpeg 导出失败，退出码 ${exitCode}${reason}`);
    }
    const film = await readOutput(transcoder, outputPath);
    if (!film) throw new VideoExportError('OUTPUT_MISSING', 'FFmpeg 未返回 MP4 数据');
    // Only a note: the film is there without it.
    await recordExportJob(film.length).catch(() => {});
    return new File([film], outputPath, { type: 'video/mp4' });
  } finally {
    // Runs after success, failure and cancellation alike. Listeners left on the transcoder would
    // go on reporting to this export's callbacks.
    await deleteFiles(transcoder, files);
    transcoder.off('log', log);
    transcoder.off('progress', progress);
  }
}
