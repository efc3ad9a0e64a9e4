import { beforeEach, expect, test, vi } from 'vitest';
import { messageForSeller } from '../../api/error-texts/message-for-seller.ts';
import { movedFile } from '../../api/uploads/moved-file.fixture.ts';
import { beginAccountScope } from '../../base/account-scope.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { collapseRetryPhrases, uploadErrorDetail } from './upload-error-text.ts';
import { uploadedUrlFromResponse, uploadFiles } from './upload-files.ts';

const minute = 60_000;

let time = Date.now();

beforeEach(() => {
  // The settings of one test must not serve the next.
  time += 10 * minute;
  // Only `Date` is faked. Real timers keep running, so code that waits on them does not hang.
  vi.useFakeTimers({ toFake: ['Date'], now: time });
  // The files here hold zero bytes, not pictures, so decoding is played: a file of size 0 counts
  // as unreadable, any other as a picture.
  vi.stubGlobal('createImageBitmap', async ({ size }: File) => {
    if (size === 0) throw new Error('InvalidStateError');
    return { close() {} };
  });
  // Vitest runs a function returned from `beforeEach` after the test, so the clock and the globals
  // are restored even when a test fails.
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/** A service that stores every file under its name and refuses all kinds but images. */
function serviceWith(config: unknown) {
  const kinds: unknown[] = [];
  return {
    kinds,
    fetchUploadConfig: vi.fn(async () => {
      if (config instanceof Error) throw config;
      return config;
    }),
    prepareUpload: vi.fn(async ({ kind, fileName }: { kind?: unknown; fileName?: unknown }) => {
      kinds.push(kind);
      // Refusing every other kind forces the upload to fall back, and `kinds` then lists each
      // attempt in order.
      if (kind !== 'image') throw new ApiRequestError(400, {}, 'unsupported kind');
      return { uploadUrl: 'https://storage.example/put', objectKey: fileName };
    }),
    uploadToOss: vi.fn(async () => {}),
    completeUpload: async ({ objectKey }: { objectKey?: unknown }) => ({
      url: `https://cdn.example/${objectKey}`,
      asset_id: `id-${objectKey}`,
    }),
    uploadViaServer: async () => ({}),
    uploadRechargeProof: vi.fn(async (file: Blob) => ({
      data: { file_url: 'https://cdn.example/p', assetId: file.size },
    })),
  };
}

const fileOf = (name: string, type = 'image/png', size = 3) => new File([new Uint8Array(size)], name, { type });

test('files become addresses in their order; settings are read once a minute', async () => {
  const service = serviceWith({});
  const files = ['b.png', 'a.JPG'].map((name) => fileOf(name));
  expect(await uploadFiles(service, files)).toEqual(['https://cdn.example/b.png', 'https://cdn.example/a.JPG']);
  expect(await uploadFiles(service, [fileOf('c.png')], 'scene', { includeAssetIds: true })).toEqual([
    { url: 'https://cdn.example/c.png', assetId: 'id-c.png' },
  ]);
  // Two product files each need a second attempt as `image`. The scene file goes through `scene`
  // and `product` before it gets there, which makes seven entries.
  expect(service.kinds).toEqual(['product', 'image', 'product', 'image', 'scene', 'product', 'image']);
  expect(service.fetchUploadConfig).toHaveBeenCalledOnce();
  // Exactly one minute later the kept settings no longer count, so the next upload asks for them
  // again.
  vi.setSystemTime(Date.now() + minute);
  await uploadFiles(service, files);
  expect(service.fetchUploadConfig).toHaveBeenCalledTimes(2);
});

test('after a sign-out none of the photos that follow is sent', async () => {
  const service = serviceWith({});
  // The account changes while the first file is being sent, so the check has to happen after that
  // upload has begun and before the second one.
  service.uploadToOss.mockImplementationOnce(async () => void beginAccountScope());
  await expect(uploadFiles(service, [fileOf('a.png'), fileOf('b.png')])).rejects.toThrow('账号已切换');
  expect(service.uploadToOss).toHaveBeenCalledOnce();
});

/**
 * The upper case and the small limit matter: the rows below need `.PNG` to match whatever its
 * case, and videos of 2000 bytes to pass a limit of 1000.
 */
const onlyPng = { data: { allowed_extensions: ['.PNG'], max_bytes: 1000 } };

// Videos are accepted although the list names only pictures, whether they are known by extension
// or by type. A text file gets no such exception, even in a role for videos. When the settings
// can't be read, the default extensions apply.
test.each<[string, unknown, File, string, string]>([
  ['a type that the service leaves out', onlyPng, fileOf('a.jpg'), 'product', 'refused'],
  ['a video beside listed pictures', onlyPng, fileOf('a.mp4', '', 2000), 'video_reference', 'taken'],
  ['a video of any role', onlyPng, fileOf('a.webm', 'video/webm', 2000), 'product', 'taken'],
  ['a text where only pictures are listed', onlyPng, fileOf('a.txt'), 'video_reference', 'refused'],
  ['a name without extension', {}, fileOf('scan'), 'product', 'refused'],
  ['a document by default', {}, fileOf('a.pdf'), 'ticket_attachment', 'taken'],
  ['any default type without settings', new Error('HTTP 500'), fileOf('a.heic'), 'product', 'taken'],
])('%s', async (_name, config, file, role, outcome) => {
  const uploading = uploadFiles(serviceWith(config), [file], role);
  if (outcome === 'taken') return expect(await uploading).toHaveLength(1);
  await expect(uploading).rejects.toThrow(`文件格式不支持，请更换服务端允许的文件后重试：${file.name}`);
});

test('a JPEG of the web goes under an ending that the service knows', async () => {
  const service = serviceWith({ allowed_extensions: ['.jpg'] });
  // The file has no type, so both the ending `.jpg` and the content type `image/jpeg` must be
  // derived from its name.
  const [photo] = await uploadFiles(service, [fileOf('网图.JFIF', '')]);
  expect(photo).toBe('https://cdn.example/网图.jpg');
  expect(service.prepareUpload).toHaveBeenLastCalledWith(expect.objectContaining({ contentType: 'image/jpeg' }));
});

test.each<[objection: string, status: number, shown: string]>([
  ['content type not allowed', 400, '素材格式不支持或文件内容不匹配：3.jfif'],
  ['Unsupported Media Type', 415, '素材格式不支持或文件内容不匹配：3.jfif'],
  ['Request Entity Too Large', 413, '素材文件过大，请压缩后重试：3.jfif'],
  ['busy', 409, '素材上传失败，请检查网络后重试'],
])('"%s" about one of several files reads %s %s', async (objection, status, shown) => {
  const service = serviceWith({});
  const prepare = service.prepareUpload.getMockImplementation();
  service.prepareUpload.mockImplementation(async (request) => {
    // The service sees the changed name `3.jpg`, while the seller must read the name of the file
    // that was chosen, `3.jfif`.
    if (request.fileName === '3.jpg') throw new ApiRequestError(status, { message: objection }, objection);
    return prepare?.(request) as never;
  });
  const files = ['2.png', '3.jfif', '4.png'].map((name) => fileOf(name));
  expect(messageForSeller(await uploadFiles(service, files).catch((error: unknown) => error))).toBe(shown);
});

// The roles include the payment proof, which takes a path of its own and must still notice a moved
// file.
test.each(['product', 'video_reference', 'ticket_attachment', 'recharge_proof'])(
  'a file for %s that was moved is named, and nothing is uploaded',
  async (role) => {
    const service = serviceWith({});
    const uploading = uploadFiles(service, [movedFile('跳舞.mp4', 'video/mp4')], role);
    await expect(uploading).rejects.toThrow('文件已被移动或修改，请重新选择：跳舞.mp4');
    expect([service.kinds, service.uploadRechargeProof.mock.calls]).toEqual([[], []]);
  },
);

test.each(['签名.webp', '连衣裙.avif', '网图.jfif'])(
  '%s cannot be read: it is named, and nothing is uploaded',
  async (name) => {
    const service = serviceWith({});
    // The readable file comes first, so empty `kinds` proves that all files are opened before any
    // is sent.
    const files = [fileOf('a.png'), fileOf(name, '', 0)];
    const failure = await uploadFiles(service, files).catch((error: unknown) => error);
    // 签名.webp contains a word that stands for a signature failure; the line must still name the
    // picture and not blame the signature.
    expect(uploadErrorDetail(failure)).toBe(`图片无法读取：${name}`);
    expect(service.kinds).toEqual([]);
    // Attachments of a ticket are not opened first, so the same unreadable file goes through.
    expect(await uploadFiles(service, files, 'ticket_attachment')).toHaveLength(2);
  },
);

test('a document above the limit is refused, an expired sign-in passed on', async () => {
  const large = fileOf('a.pdf', 'application/pdf', 6 * 1024 ** 2);
  const tooLarge = '素材文件过大，请压缩到 5MB 以内后重试';
  // The limit of 5.5 MB is rounded down in the message, so a file that follows the advice fits.
  await expect(uploadFiles(serviceWith({ maxBytes: 5.5 * 1024 ** 2 }), [large])).rejects.toThrow(tooLarge);
  // Without this step the settings kept from the first upload would still serve, and the expired
  // sign-in would never come up.
  vi.setSystemTime(Date.now() + minute);
  const expired = new ApiRequestError(401, {}, '登录状态已失效，请重新登录后重试');
  // The very same error object must arrive: unlike an HTTP 500 it does not lead to the default
  // rules.
  await expect(uploadFiles(serviceWith(expired), [large])).rejects.toBe(expired);
});

// A product needs a full address, unless the asset's id is asked for as well. Tickets and payment
// proofs may lie at a relative path. The second row shows that space around an address is cut off.
test.each<[string, { includeAssetIds: true } | undefined, string, string]>([
  ['product', undefined, '/media/a.png', 'refused'],
  ['product', undefined, ' https://cdn.example/a.png\n', 'https://cdn.example/a.png'],
  ['reference', { includeAssetIds: true }, '/media/a.png', '/media/a.png'],
  ['ticket_attachment', undefined, '/media/a.png', '/media/a.png'],
  ['recharge_proof', undefined, '/media/a.png', '/media/a.png'],
])('a file for %s with %j that lies at "%s" is %s', async (role, options, url, outcome) => {
  const service = serviceWith({});
  const reply = { url, asset_id: 'asset_1' };
  const client = { ...service, completeUpload: async () => reply, uploadRechargeProof: async () => reply };
  const uploading = uploadFiles(client, [fileOf('a.png')], role, options as { includeAssetIds: true });
  if (outcome !== 'refused') return expect(await uploading).toEqual([options ? { url, assetId: 'asset_1' } : outcome]);
  await expect(uploading).rejects.toThrow('素材上传完成后未返回素材地址，请稍后重试');
});

test('a payment proof is sent as it is', async () => {
  const service = serviceWith(onlyPng);
  const proof = fileOf('scan', '', 5000);
  // The name has no extension and 5000 bytes exceed the limit of `onlyPng`, yet the proof is
  // taken, since its path never reads the settings. The numeric id comes back as a string.
  expect(await uploadFiles(service, [proof], 'recharge_proof', { includeAssetIds: true })).toEqual([
    { url: 'https://cdn.example/p', assetId: '5000' },
  ]);
  expect(service.uploadRechargeProof).toHaveBeenCalledWith(proof);
  expect(service.fetchUploadConfig).not.toHaveBeenCalled();
  service.uploadRechargeProof.mockResolvedValue({ data: { file_url: '', assetId: 1 } });
  await expect(uploadFiles(service, [proof], 'recharge_proof')).rejects.toThrow(
    '付款凭证上传未返回素材地址，请稍后重试',
  );
});

// A blank address is passed over, and a filled one is returned with its spaces, as in `b `. The
// outer fields come before those in `data`, and the second reply is used only when the first has
// no address.
test.each([
  [{ url: ' ', data: { file_url: 'b ' } }, { url: 'c' }, 'b '],
  [{ assetUrl: 'a', data: { url: 'b' } }, undefined, 'a'],
  [null, { public_url: 'c' }, 'c'],
  [{}, undefined, ''],
])('the address in %j, else in %j, is "%s"', (reply, otherwise, address) => {
  expect(uploadedUrlFromResponse(reply, otherwise)).toBe(address);
});

const network = '素材上传网络异常，已尝试备用上传通道';

// The plain texts reach the patterns, with `Error:` removed first. The last two rows match none:
// one has its repeated request merged, the other is cut from 160 characters to 120.
test.each([
  ['Error: HTTP 413 Payload Too Large', '素材文件过大，请压缩后重新上传'],
  ['素材直传失败（HTTP403）', '素材上传签名校验失败，请重新提交'],
  ['网络连接失败，请检查网络后重试', network],
  ['NetworkError when attempting', network],
  ['文件格式不支持，请稍后重试，请稍后重试。', '文件格式不支持，请稍后重试'],
  ['读取失败'.repeat(40), '读取失败'.repeat(30)],
])('an upload that failed with "%s" shows "%s"', (message, line) => {
  expect(uploadErrorDetail(new Error(message))).toBe(line);
});

test('repeated requests to retry become one', () => {
  // The semicolon isn't among the marks that may join repeats, so it ends the run of three. The
  // single request after it keeps its full stop.
  expect(collapseRetryPhrases('请稍后重试。请稍后重试, 请稍后重试；请稍后重试。')).toBe('请稍后重试；请稍后重试。');
});
