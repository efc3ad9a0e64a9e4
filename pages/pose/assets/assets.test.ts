/*
 * Checks how pose pictures and lists are admitted: files before upload, receipts after it,
 * downloaded bytes, and the service's replies narrowed to usable poses. The clients are small
 * inline fakes, so each case controls exactly what the service answers.
 */
import { describe, expect, it, vi } from 'vitest';
import { downloadFinalPoseSource, poseReferenceFileProblem, uploadPoseReference } from './own-picture.ts';
import { mannequinCondition, type ReadyPose } from './pose-condition.ts';
import { listMannequinAssets, listMannequinTemplates, mergeListByKey, mergeUploadedReferences } from './pose-lists.ts';
import { poseTemplateDisplayName } from './pose-names.ts';

const limit = 20 * 1024 ** 2;

// The limit itself passes and one byte more fails. The type is judged before the size, so the
// oversized WebP gets the message about formats.
it.each([
  ['image/jpeg', limit, ''],
  ['image/jpeg', limit + 1, '参考图不能超过 20 MiB'],
  ['image/png', 0, '参考图文件为空或大小无效'],
  ['image/webp', limit + 1, '参考图仅支持 JPEG、PNG、AVIF'],
])('judges a %s of %i bytes: %s', (type, size, problem) => {
  expect(poseReferenceFileProblem({ type, size })).toBe(problem);
});

it('takes an upload only with a receipt for this picture', async () => {
  // The file holds only the text 'pose', which no decoder would accept as a picture, so decoding
  // is stubbed to succeed.
  vi.stubGlobal('createImageBitmap', async () => ({ close: () => undefined }));
  const file = new File(['pose'], 'pose.png', { type: 'image/png' });
  const upload = (kind: 'reference' | 'customer', size: number) =>
    uploadPoseReference(file, { uploadAsset: async () => ({ assetId: 'a1', kind, size }) });
  // The receipt must repeat the file's size: 'pose' is 4 bytes, so 4 passes and 5 is refused, as
  // is the kind 'customer'.
  expect(await upload('reference', 4)).toEqual({ referenceAssetId: 'a1' });
  await expect(upload('customer', 4)).rejects.toThrow('姿势原图上传回执无效');
  await expect(upload('reference', 5)).rejects.toThrow('姿势原图上传回执无效');
});

// With `maxBytes` at 2, three bytes are too many. In the last case the client's own error text is
// replaced by the fixed sentence.
it.each([
  [async () => new Uint8Array(3), '最终原图过大，无法进行端侧深度转换'],
  [async () => new Uint8Array(), '最终原图为空或读取回执无效'],
  [() => Promise.reject(new Error('SESSION_STALE')), '最终原图读取失败，请检查私有存储连接'],
])('refuses a private picture that it can not use', async (downloadAsset, message) => {
  await expect(downloadFinalPoseSource('a1', { downloadAsset, maxBytes: 2 })).rejects.toThrow(message);
});

describe('lists', () => {
  const ready = (receiptId: string, referenceAssetId: string): ReadyPose => ({
    receiptId,
    referenceAssetId,
    referencePreviewUrl: `of ${receiptId}`,
    status: 'ready',
    ...mannequinCondition,
  });

  it('hold only poses that can be used', async () => {
    const template = { templateId: 't1', enabled: true, mannequinStatus: 'ready', ...mannequinCondition };
    // Of these four only the first survives: the others are disabled, of another condition
    // version, or no record at all. The cursor must come through untouched.
    const templates = [template, { ...template, enabled: false }, { ...template, conditionVersion: 'v0' }, null];
    const page = { items: templates, nextCursor: '7' };
    const found = await listMannequinTemplates({ listPoseTemplates: async () => page }, { limit: 50 });
    expect(found).toEqual({ items: [template], nextCursor: '7' });

    const asset = { conditionReceiptId: 'pm_1', referenceAssetId: 'a1', status: 'ready', ...mannequinCondition };
    const assets = { items: [asset, { ...asset, conditionReceiptId: ' ' }, { ...asset, status: 'uploaded' }] };
    const own = await listMannequinAssets({ listPoseAssets: async () => assets });
    expect(own.items).toMatchObject([{ receiptId: 'pm_1', referenceAssetId: 'a1' }]);
  });

  it('name a picture once, ready as soon as it has become a pose', () => {
    // a1 is listed twice but kept once and has no pose yet; a2 takes its receipt from the ready
    // list; a3 was never listed as uploaded, so it comes last.
    const uploaded = ['a1', 'a2', 'a1'].map((referenceAssetId) => ({ referenceAssetId, status: 'uploaded' }));
    const merged = mergeUploadedReferences(uploaded, [ready('pm_3', 'a3'), ready('pm_2', 'a2')]);
    expect(
      merged.map(({ referenceAssetId, receiptId, selectable }) => [referenceAssetId, receiptId, selectable]),
    ).toEqual([
      ['a1', undefined, false],
      ['a2', 'pm_2', true],
      ['a3', 'pm_3', true],
    ]);
  });

  it('replace what they know in its place', () => {
    // The first letter is the key: b2 takes the place of b1, c1 is appended, and c2 then replaces
    // c1 because places are updated during the merge.
    const merged = mergeListByKey(['a1', 'b1'], ['b2', 'c1', 'c2'], (item) => item.charAt(0));
    expect(merged).toEqual(['a1', 'b2', 'c2']);
  });
});

it.each([
  ['侧身回眸', '侧身回眸'],
  ['', '姿势 05'],
  ['待标注 12', '姿势 05'],
])('names the fifth template %j as %s', (name, shown) => {
  expect(poseTemplateDisplayName({ name }, 4)).toBe(shown);
});
