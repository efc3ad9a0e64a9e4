import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { build } from 'rolldown';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { createPoseDepthBridge } from './depth-map.ts';
import { depthSize, depthToGray, rgbToNchw } from './depth-pixels.ts';
import { createPoseDepthService } from './depth-service.ts';
import { assessPose, inspectPoseBytes } from './inspect-pose.ts';
import { tinyDepthModel } from './tiny-model.fixture.ts';

it.each([
  [1000, 1500, 350, 518],
  [1080, 1920, 294, 518],
  [3000, 1000, 518, 168],
  [100, 1, 518, 14],
  [10, 10, 518, 518],
])('scales %i x %i to %i x %i for the model', (width, height, scaledWidth, scaledHeight) => {
  expect(depthSize(width, height)).toEqual({ width: scaledWidth, height: scaledHeight });
});

it('sorts the pixels by colour and stretches depth over all greys', () => {
  const input = rgbToNchw(Uint8Array.of(255, 0, 0, 0, 255, 0), { width: 2, height: 1 });
  expect([...input].map((value) => Number(value.toFixed(3)))).toEqual([2.249, -2.118, -2.036, 2.429, -1.804, -1.804]);
  expect([...depthToGray(Float32Array.of(2, 4, 3))]).toEqual([0, 255, 128]);
  expect([...depthToGray(Float32Array.of(7, 7))]).toEqual([0, 0]);
  expect(() => depthToGray(Float32Array.of(1, Number.NaN))).toThrow('depth 含非有限数值');
});

describe('a picture', () => {
  const png = Buffer.from('89504e470d0a1a0a', 'hex');
  it.each([
    [png, 800, 1200, ''],
    [png, 799, 1300, '建议使用 800×1200 以上的清晰图片'],
    [png, 1300, 799, '建议使用 800×1200 以上的清晰图片'],
    [png, 0, 799, '图片尺寸无效'],
    [Buffer.from('GIF89a'), 800, 1200, '仅支持 jpg、jpeg、png、avif'],
    [Buffer.alloc(0), 800, 1200, '图片不能超过 20M，且不能为空'],
  ])('%j of %i x %i: %s', (bytes, width, height, said) => {
    let answer: string;
    try {
      answer = inspectPoseBytes(bytes, { width, height }).warning;
    } catch (error) {
      answer = (error as Error).message;
    }
    expect(answer).toBe(said);
  });

  const person = (top: number, bottom: number, scores: object = { visibility: 0.9, presence: 0.3 }) =>
    [top, top, bottom, bottom].map((y) => ({ x: 0.5, y, ...scores }));
  it.each([
    ['one person', [person(0.1, 0.9)], 'OK'],
    ['one that just fills enough of it', [person(0, 0.45)], 'OK'],
    ['a small one', [person(0.3, 0.74)], 'PERSON_TOO_SMALL'],
    ['one without scores', [person(0.1, 0.9, {})], 'LOW_CONFIDENCE'],
    ['one with three landmarks', [person(0.1, 0.9).slice(1)], 'LOW_CONFIDENCE'],
    ['two people', [person(0.1, 0.9), person(0.1, 0.9)], 'PERSON_COUNT'],
    ['nobody', [], 'PERSON_COUNT'],
  ])('with %s is judged %s', (_what, people, code) => {
    expect(assessPose(people)).toMatchObject({ ok: code === 'OK', code, detectedPeople: people.length });
  });
});

describe('the depth model', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'depth-'));
  const workerUrl = path.join(folder, 'depth-worker.mjs');
  const modelPath = path.join(folder, 'model.onnx');
  const wasmDir = path.join(folder, 'ort');
  const runtime = path.join(import.meta.dirname, '../../node_modules/onnxruntime-web/dist');
  const files = ['ort-wasm-simd-threaded.mjs', 'ort-wasm-simd-threaded.wasm'];
  const service = createPoseDepthService({ workerUrl, modelPath, wasmDir, threads: 1 });

  beforeAll(async () => {
    writeFileSync(modelPath, tinyDepthModel());
    const input = path.join(import.meta.dirname, 'depth-worker.ts');
    await build({ input, platform: 'node', logLevel: 'warn', output: { file: workerUrl, format: 'esm' } });
  });
  afterAll(() => {
    service.close();
    rmSync(folder, { recursive: true });
  });

  it('makes a grey picture, once its runtime is there', async () => {
    const picture = Buffer.from('89504e470d0a1a0a', 'hex');
    const { prepareDepth } = createPoseDepthBridge({ infer: service.infer, modelSha256: async () => 'digest' });
    const [width, height] = [518, 14];
    // Black on the left, white on the right.
    const rgb = new Uint8Array(3 * width * height).map((_, at) => (Math.floor(at / 3) % width < width / 2 ? 0 : 255));
    const request = { bytes: picture, width: 1000, height: 20, inputWidth: width, inputHeight: height, rgb };

    await expect(prepareDepth(request)).rejects.toThrow('DEPTH_MODEL_UNAVAILABLE');
    mkdirSync(wasmDir);
    for (const file of files) copyFileSync(path.join(runtime, file), path.join(wasmDir, file));

    const both = await Promise.all([prepareDepth(request), prepareDepth(request)]);
    for (const depth of both) {
      expect(depth).toMatchObject({ width, height, modelSha256: 'digest' });
      const { data, info } = await sharp(depth.pngBytes).raw().toBuffer({ resolveWithObject: true });
      expect([info.width, info.height, data[0], data[info.channels * (width - 1)]]).toEqual([width, height, 0, 255]);
    }
    await expect(prepareDepth({ ...request, rgb: rgb.subarray(1) })).rejects.toThrow('RGB 字节数与尺寸不符');

    service.close();
    await expect(prepareDepth(request)).rejects.toThrow('pose depth service closed');
  });
});
