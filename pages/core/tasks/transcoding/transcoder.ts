import type { FFmpeg } from '@ffmpeg/ffmpeg';
import workerAddress from '@ffmpeg/ffmpeg/worker?worker&url';
import { race } from '../../base/race.ts';
import { VideoExportError } from './video-export-error.ts';

const startLimitMs = 45_000;

let started: FFmpeg | undefined;
let isBusy = false;

/** The transcoder has one thread and one space for files, so a second job is refused, not queued. */
export async function aloneInTranscoder<Result>(refusal: string, job: () => Promise<Result>): Promise<Result> {
  if (isBusy) throw new VideoExportError('EXPORT_BUSY', refusal);
  isBusy = true;
  try {
    return await job();
  } finally {
    isBusy = false;
  }
}

/** Loads the transcoder with the first job and keeps it. `coreFolder` is seen from the page. */
export async function ensureFfmpeg(coreFolder = './ffmpeg'): Promise<FFmpeg> {
  if (started?.loaded) return started;
  const [{ FFmpeg: Transcoder }, script, program] = await Promise.all([
    import('@ffmpeg/ffmpeg'),
    readCoreFile(`${coreFolder}/ffmpeg-core.js`, 'text/javascript'),
    readCoreFile(`${coreFolder}/ffmpeg-core.wasm`, 'application/wasm'),
  ]);
  const transcoder = new Transcoder();
  const coreURL = URL.createObjectURL(script);
  const wasmURL = URL.createObjectURL(program);
  const classWorkerURL = new URL(workerAddress, document.baseURI).href;
  const timedOut = () => new VideoExportError('CORE_TIMEOUT', '本地视频处理组件启动超时');
  try {
    await race({ timeoutMs: startLimitMs, timedOut }, () => transcoder.load({ classWorkerURL, coreURL, wasmURL }));
  } catch (error) {
    transcoder.terminate();
    throw error;
  } finally {
    URL.revokeObjectURL(coreURL);
    URL.revokeObjectURL(wasmURL);
  }
  started = transcoder;
  return transcoder;
}

/** A page that is a file gets no reply for a missing one: its `fetch` fails. */
async function readCoreFile(address: string, type: string): Promise<Blob> {
  try {
    const reply = await fetch(address);
    if (!reply.ok) throw new Error(`${address}: ${reply.status}`);
    return new Blob([await reply.arrayBuffer()], { type });
  } catch (error) {
    throw new VideoExportError('CORE_MISSING', '本地视频处理组件读取失败', error);
  }
}

/** Failures don't matter: the next job writes files of the same names. */
export const deleteFiles = (transcoder: FFmpeg, names: readonly string[]): Promise<unknown> =>
  Promise.allSettled(names.map((name) => transcoder.deleteFile(name)));

/** The bytes of a file that a job has made; nothing where it made none. */
export async function readOutput(transcoder: FFmpeg, name: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const bytes = await transcoder.readFile(name).catch(() => undefined);
  return bytes instanceof Uint8Array ? new Uint8Array(bytes) : undefined;
}

/** Times and rates in an argument: at most six decimals, none that say nothing. */
export const plainNumber = (value: number): string => String(Number(value.toFixed(6)));
