/*
 * Drives uploadMaterialFile against a scripted client and checks two things: what the upload ends
 * with, and which steps it took in which order. The helper `upload` plays the answers, runs
 * through all waiting times and returns the outcome, the steps as one string and the first
 * argument of each call. The tables use it for the choice of road, for repeated tries, for a
 * sign-out halfway and for size limits.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { type UploadOptions, uploadMaterialFile } from './upload-material.ts';

// Fake timers let the pauses between tries pass at once. Vitest runs the returned function after
// each test, which brings the real clock back.
beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const failed = (status: number, payload: unknown = {}) => new ApiRequestError(status, payload, `HTTP ${status}`);
/**
 * Status 0 is not among the permanent ones, so this failure is worth another try.
 */
const lost = failed(0, { code: 'network_error' });
const prepared = { upload_url: 'https://storage.example/a', objectKey: 'k', headers: { 'X-Sign': 's' }, uploadId: 7 };

type Step = 'config' | 'prepare' | 'put' | 'complete' | 'server';

/** A service that answers each step in turn, the last answer for good, and writes down what it was asked. */
function upload(answers: Partial<Record<Step, unknown[]>>, options: UploadOptions = {}, file = picture()) {
  const calls: string[] = [];
  const bodies: unknown[] = [];
  const answer = (step: Step, standard: unknown) => async (body?: unknown) => {
    // Counted before the push, so the first call of a step reads answer 0. A script of one answer
    // repeats it for each later call.
    const earlier = calls.filter((call) => call === step).length;
    calls.push(step);
    bodies.push(body);
    const script = answers[step] ?? [standard];
    const reply = script[earlier] ?? script.at(-1);
    if (reply instanceof Error) throw reply;
    // A function runs only when its step is reached, which lets a test change the account in the
    // middle of an upload.
    return reply instanceof Function ? reply() : reply;
  };
  const client = {
    fetchUploadConfig: answer('config', {}),
    prepareUpload: answer('prepare', prepared),
    uploadToOss: answer('put', undefined) as () => Promise<void>,
    completeUpload: answer('complete', { id: 'a1' }),
    uploadViaServer: answer('server', { data: { asset_url: 'https://cdn.example/a.png' } }),
  };
  // The catch is attached before the timers run, so a failure becomes its message and is never an
  // unhandled rejection.
  const outcome = uploadMaterialFile(client, file, 'reference', options).catch((error: Error) => error.message);
  // The first call is cut off because it is the fetch of the settings. With settings given in the
  // options nothing is fetched and the cut would take a real step, so those tests look at the
  // outcome or the bodies, not at `calls`.
  return vi.runAllTimersAsync().then(async () => ({ outcome: await outcome, calls: calls.slice(1).join(' '), bodies }));
}

const picture = (size = 3) => new File([new Uint8Array(size)], 'a.png', { type: 'image/png' });
const overServer = { url: 'https://cdn.example/a.png' };
const networkText = '素材上传失败，请检查网络后重试';
/**
 * One pass over the direct road whose put keeps failing: one signature, three tries.
 */
const pass = 'prepare put put put';

describe('the roads of an upload', () => {
  const serverFirst = { preferred_mode: 'server_proxy' };

  // The last column tells how long each road is tried. A put that keeps failing costs two passes
  // before the service gets the file; a lost connection to the service is tried three times before
  // storage, and three times more if storage is switched off. Permanent failures stop early: a 409
  // at `complete` ends everything after one call. A refused kind only moves on to the next of
  // `prepareKinds`.
  it.each<[what: string, answers: Parameters<typeof upload>[0], outcome: unknown, calls: string]>([
    ['goes direct', {}, { asset_id: 'a1', assetId: 'a1' }, 'prepare put complete'],
    ['needs no settings', { config: [failed(500)] }, { asset_id: 'a1', assetId: 'a1' }, 'prepare put complete'],
    ['is not signed in any more', { config: [failed(401)] }, 'HTTP 401', ''],
    ['finds its signature expired', { put: [failed(403)] }, overServer, `${pass} ${pass} server`],
    [
      'is asked for another kind',
      { prepare: [failed(422, { detail: 'unsupported kind' }), prepared] },
      { asset_id: 'a1', assetId: 'a1' },
      'prepare prepare put complete',
    ],
    ['gets no address', { prepare: [{}, prepared] }, { asset_id: 'a1', assetId: 'a1' }, 'prepare prepare put complete'],
    [
      'gets no reference at first',
      { complete: [{ ok: true }, { url: 'u' }] },
      { url: 'u' },
      'prepare put complete complete',
    ],
    ['is refused for good', { complete: [failed(409)] }, networkText, 'prepare put complete'],
    [
      'lacks a proof',
      { complete: [failed(409, { data: { error_code: 'UPLOAD_REUPLOAD_REQUIRED' } })] },
      '素材缺少当前账号的有效上传证明，请重新上传。',
      'prepare put complete',
    ],
    [
      'prefers the service',
      { config: [serverFirst], server: [lost, lost, { id: 1 }] },
      { asset_id: 1, assetId: 1 },
      'server server server',
    ],
    [
      'is too large for the service',
      { config: [serverFirst], server: [failed(413, { message: 'File too large' })] },
      '素材文件过大，请压缩后重试',
      'server',
    ],
    [
      'turns to storage',
      { config: [serverFirst], server: [lost] },
      { asset_id: 'a1', assetId: 'a1' },
      'server server server prepare put complete',
    ],
    [
      'has no other road',
      { config: [{ ...serverFirst, directUploadEnabled: 'OFF' }], server: [lost] },
      networkText,
      'server server server server server server',
    ],
    ['has no road at all', { config: [{ directUploadEnabled: 0, serverUploadEnabled: false }] }, networkText, ''],
  ])('a file that %s', async (_, answers, outcome, calls) => {
    const result = await upload(answers, { prepareKinds: ['image', ' reference '] });
    expect(result).toMatchObject({ outcome, calls });
  });

  it.each<[step: 'put' | 'server', calls: string, config?: object]>([
    ['put', 'prepare put'],
    ['server', 'server', serverFirst],
  ])('end with the sign-in, at the step %s', async (step, calls, config = {}) => {
    beginAccountScope({ actor_user_id: 7 });
    // The same lost connection would normally be tried again. Here the account scope has changed
    // by the time it is thrown, so one put or one post must be the last step.
    const signOut = () => {
      beginAccountScope();
      throw lost;
    };
    const result = await upload({ config: [config], [step]: [signOut] });
    expect(result).toMatchObject({ outcome: networkText, calls });
  });

  it('sends every name that the service reads', async () => {
    const { bodies } = await upload({});
    // The first body belongs to the fetch of the settings. For the put only the address is seen,
    // since the scripted client records just its first argument.
    expect(bodies.slice(1)).toEqual([
      {
        filename: 'a.png',
        fileName: 'a.png',
        contentType: 'image/png',
        content_type: 'image/png',
        size: 3,
        kind: 'reference',
      },
      prepared.upload_url,
      { objectKey: 'k', object_key: 'k', uploadId: 7, upload_id: 7 },
    ]);
  });
});

describe('the limits of the service', () => {
  const mebibyte = 1024 ** 2;
  // A limit is inclusive: 1048576 bytes pass, one more is refused. Null closes the direct road, so
  // 11 bytes against a service limit of 10 have nowhere to go. With 0 the direct limit is unknown
  // and the same file goes through. Preferring the service doesn't help a file that is too large
  // for it; it goes direct.
  it.each<[config: object, size: number, outcome: unknown]>([
    [{ directMaxBytes: mebibyte }, mebibyte, { asset_id: 'a1' }],
    [{ directMaxBytes: mebibyte }, mebibyte + 1, '素材超过服务器直传上限（1 MiB）'],
    [{ data: { direct_max_bytes: '2048' } }, 2049, '素材超过服务器直传上限（2048 B）'],
    [{ directMaxBytes: null, maxBytes: 10 }, 11, '素材超过服务器代理上传上限，直传当前不可用'],
    [{ directMaxBytes: 0, maxBytes: 10 }, 11, { asset_id: 'a1' }],
    [{ directMaxBytes: 99, maxBytes: 10, preferredMode: 'server_proxy' }, 11, { asset_id: 'a1' }],
  ])('%j, %d bytes', async (config, size, outcome) => {
    const result = await upload({}, { config, respectDirectSizeLimits: true }, picture(size));
    // Texts must match exactly; an asset may have more fields than the table names, such as
    // assetId.
    if (typeof outcome === 'string') expect(result.outcome).toBe(outcome);
    else expect(result.outcome).toMatchObject(outcome as object);
  });

  it('end the upload when only the direct road would take the file and fails', async () => {
    const config = { directMaxBytes: 99, maxBytes: 10 };
    const { outcome, bodies } = await upload({ put: [lost] }, { config, respectDirectSizeLimits: true }, picture(11));
    expect(outcome).toBe('素材超过服务器代理上传上限，直传当前不可用，请稍后重试');
    // Two passes of one prepare and three puts make 8 calls. A ninth would mean that the 11 bytes
    // were offered to the service after all, which takes only 10.
    expect(bodies).toHaveLength(8);
  });
});
