import { randomUUID } from 'node:crypto';
import { Worker } from 'node:worker_threads';
import type { Size } from '../../bridge/collage-geometry.ts';
import { type DepthInput, isDepthInput } from './depth-pixels.ts';

/** What the thread of the model is started with. */
export interface DepthConfiguration {
  modelPath: string;
  /** Holds the files of the model's runtime. */
  wasmDir: string;
  threads: number;
}

interface DepthMap extends Size {
  gray: Uint8Array<ArrayBuffer>;
}

export type DepthReply = ({ ok: true } & DepthMap) | { ok: false; code: string };

interface Pending {
  resolve(map: DepthMap): void;
  reject(error: Error): void;
}

export interface DepthService {
  infer(request: DepthInput): Promise<DepthMap>;
  /** For good. */
  close(): void;
}

const longestInference = 120_000;

/** Runs the depth model on a thread of its own, which starts with the first request. */
export function createPoseDepthService({
  workerUrl,
  ...configuration
}: DepthConfiguration & { workerUrl: URL | string }): DepthService {
  let isClosed = false;
  let thread: ReturnType<typeof startThread> | undefined;

  function startThread() {
    const worker = new Worker(workerUrl, { workerData: configuration });
    const pending = new Map<string, Pending>();
    const end = (code: string) => {
      if (thread?.worker === worker) thread = undefined;
      for (const { reject } of pending.values()) reject(new Error(code));
      pending.clear();
    };
    worker.on('message', ({ requestId, ...reply }: DepthReply & { requestId: string }) => {
      const { resolve, reject } = pending.get(requestId) ?? {};
      pending.delete(requestId);
      if (reply.ok && reply.gray instanceof Uint8Array) resolve?.(reply);
      else reject?.(new Error(reply.ok ? 'DEPTH_INFERENCE_FAILED' : reply.code));
      // A runtime that once failed to load fails as long as its thread lives.
      if (reply.ok || reply.code !== 'DEPTH_MODEL_UNAVAILABLE') return;
      if (thread?.worker === worker) thread = undefined;
      if (pending.size === 0) worker.terminate();
    });
    worker.on('error', () => end('DEPTH_WORKER_FAILED'));
    worker.on('exit', () => end('DEPTH_WORKER_EXITED'));
    return { worker, pending, end };
  }

  return {
    infer(request) {
      return new Promise((resolve, reject) => {
        if (isClosed) throw new Error('pose depth service closed');
        if (!isDepthInput(request)) throw new Error('DEPTH_INPUT_INVALID');
        thread ??= startThread();
        const { worker, pending } = thread;
        const requestId = randomUUID();
        const timer = setTimeout(() => {
          pending.delete(requestId);
          reject(new Error('DEPTH_TIMEOUT'));
        }, longestInference);
        const settled = () => clearTimeout(timer);
        pending.set(requestId, {
          resolve: (map) => {
            settled();
            resolve(map);
          },
          reject: (error) => {
            settled();
            reject(error);
          },
        });
        const { input, width, height } = request;
        worker.postMessage({ type: 'infer', requestId, input, width, height });
      });
    },
    close() {
      if (isClosed) return;
      isClosed = true;
      const { worker } = thread ?? {};
      thread?.end('DEPTH_CANCELED');
      worker?.terminate();
    },
  };
}
