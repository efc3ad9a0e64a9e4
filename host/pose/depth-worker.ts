import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { parentPort, workerData } from 'node:worker_threads';
import { env, InferenceSession, Tensor } from 'onnxruntime-web/wasm';
import { type DepthInput, depthToGray, isDepthInput } from './depth-pixels.ts';
import type { DepthConfiguration, DepthReply } from './depth-service.ts';

// The thread of the depth model: one request after the other, in the order of their arrival.

const { modelPath, wasmDir, threads } = workerData as DepthConfiguration;
let session: Promise<InferenceSession> | undefined;
let last: Promise<void> = Promise.resolve();

parentPort?.on('message', (request: DepthInput & { type: string; requestId: string }) => {
  if (request?.type !== 'infer' || typeof request.requestId !== 'string') return;
  last = last.then(async () => {
    const reply = await answer(request);
    parentPort?.postMessage({ requestId: request.requestId, ...reply }, reply.ok ? [reply.gray.buffer] : []);
  });
});
parentPort?.on('close', () => session?.then((open) => open.release()).catch(() => {}));

async function answer(request: DepthInput): Promise<DepthReply> {
  if (!isDepthInput(request)) return { ok: false, code: 'DEPTH_INPUT_INVALID' };
  let model: InferenceSession;
  try {
    session ??= openModel();
    model = await session;
  } catch {
    session = undefined;
    return { ok: false, code: 'DEPTH_MODEL_UNAVAILABLE' };
  }
  try {
    return { ok: true, ...(await infer(model, request)) };
  } catch {
    return { ok: false, code: 'DEPTH_INFERENCE_FAILED' };
  }
}

async function openModel(): Promise<InferenceSession> {
  env.wasm.numThreads = threads === 4 ? 4 : 1;
  env.wasm.simd = true;
  env.wasm.wasmPaths = pathToFileURL(wasmDir + path.sep).href;
  env.logLevel = 'error';
  return InferenceSession.create(await readFile(modelPath), {
    executionProviders: ['wasm'],
    graphOptimizationLevel: 'all',
  });
}

async function infer(model: InferenceSession, { input, width, height }: DepthInput) {
  const [inputName = ''] = model.inputNames;
  const [outputName = ''] = model.outputNames;
  const outputs = await model.run({ [inputName]: new Tensor('float32', input, [1, 3, height, width]) });
  const { data, dims } = outputs[outputName] as Tensor;
  const [depthHeight = 0, depthWidth = 0] = dims.slice(-2);
  const gray = depthToGray(data);
  if (dims.length < 2 || gray.length !== depthWidth * depthHeight) throw new Error('unexpected shape');
  return { gray, width: depthWidth, height: depthHeight };
}
