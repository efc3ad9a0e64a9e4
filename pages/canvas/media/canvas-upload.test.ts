/*
 * Checks `uploadCanvasMedia` against a small service that gives fixed replies and records what it
 * was sent. The cases cover both spellings of the reply fields, incomplete replies, files that are
 * refused for themselves, and a stop halfway. The record of storage uploads and completion calls
 * shows how far an upload got.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { movedFile } from '../../core/api/uploads/moved-file.fixture.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import { uploadCanvasMedia } from './canvas-upload.ts';

const photo = new File(['x'], 'shoe.png', { type: 'image/png' });
const signed = 'https://storage.example/signed';

/** A service that answers in these words, and what it was asked. */
function serviceWith(prepared: object, completed: object) {
  const asked: unknown[] = [];
  const client = {
    prepareUpload: async () => prepared,
    // Address and file are cut off, so the record holds a list with the headers alone.
    uploadToOss: async (...upload: unknown[]) => void asked.push(upload.slice(2)),
    completeUpload: async (body: object) => {
      asked.push(body);
      return completed;
    },
  };
  return { client: client as never, asked };
}

beforeEach(() => {
  // Stands in for the browser's decoder: an empty file fails like a broken picture, and the photo
  // with its one byte passes.
  vi.stubGlobal('createImageBitmap', async ({ size }: File) => {
    if (size === 0) throw new Error('The source image could not be decoded.');
    return { close() {} };
  });
});

test('reads either form of the replies, and keeps the content type that was signed', async () => {
  // The type here differs from the photo's own image/png, so the expected headers show which of
  // the two was used.
  const prepared = { upload_url: signed, object_key: 'k', headers: { 'content-type': 'image/x' }, upload_id: 'u' };
  const { client, asked } = serviceWith(prepared, {
    data: { public_url: ' https://cdn.example/a.png ', asset_id: 'a' },
  });
  const uploaded = await uploadCanvasMedia(client, photo, () => true);
  expect(uploaded).toEqual({ url: 'https://cdn.example/a.png', assetId: 'a' });
  expect(asked).toEqual([
    [{ 'content-type': 'image/x' }],
    { objectKey: 'k', object_key: 'k', uploadId: 'u', upload_id: 'u' },
  ]);
});

test.each([
  ['no key', { uploadUrl: signed }, {}, '服务端未返回完整的直传凭据，请重新上传'],
  ['a local address', { uploadUrl: 'file:///c', objectKey: 'k' }, {}, '服务端未返回完整的直传凭据，请重新上传'],
  ['no result', { uploadUrl: signed, objectKey: 'k' }, { asset_id: 'a' }, '参考图上传未返回可用云端地址'],
])('refuses %s', async (_case, prepared, completed, message) => {
  const { client } = serviceWith(prepared, completed);
  await expect(uploadCanvasMedia(client, photo, () => true)).rejects.toThrow(message);
});

test.each([
  ['图片无法读取：坏图.jpg', new File([], '坏图.jpg'), 'image'],
  ['文件已被移动或修改，请重新选择：dance.mp4', movedFile('dance.mp4'), 'video'],
] as const)('%s: it never leaves', async (said, file, kind) => {
  const { client, asked } = serviceWith({ uploadUrl: signed, objectKey: 'k' }, {});
  // The refusal becomes the text that a user would read. If the upload succeeded, its result would
  // stand here and the comparison would fail.
  const failure = await uploadCanvasMedia(client, file, () => true, kind).catch(canvasErrorText);
  expect([failure, asked]).toEqual([said, []]);
});

test('stops with the next step once the canvas is closed', async () => {
  const { client, asked } = serviceWith({ uploadUrl: signed, objectKey: 'k' }, {});
  // The storage upload makes the first entry, so the answer turns to no right after that step. The
  // completion call would have added a second one.
  await expect(uploadCanvasMedia(client, photo, () => asked.length === 0)).rejects.toThrow('本次上传已停止');
  expect(asked).toHaveLength(1);
});
