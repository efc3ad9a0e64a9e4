/*
 * Runs the upload and both downloads against a stubbed `fetch`, without a network. `contextWith`
 * builds the context that they work with, and each group adds a helper that plays the service and
 * the storage for one case. The helpers turn a failure into its message, so a table can state a
 * result or an error in the same column.
 */
import { Response } from 'undici';
import { describe, expect, it } from 'vitest';
import { downloadPoseAsset } from './asset-download.ts';
import { uploadPoseAsset } from './asset-upload.ts';
import { downloadPoseTemplate } from './template-download.ts';

const storage = 'https://pictures.storage.example';
const name = '0123456789abcdef0123456789abcdef';
/**
 * Counts from the moment of the call, so a time in a table is fixed while the tests are collected.
 */
const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

type Answer = (address: string) => Response | undefined;

/** A service and its storage; `asked` notes who was asked with which token. */
function contextWith(answer: Answer) {
  const asked: string[] = [];
  const context = {
    baseUrl: 'https://api.example',
    accessToken: 'token',
    storageDomain: 'storage.example',
    actorId: 7,
    // Never throws: in these tests the account stays signed in.
    assertCurrent: () => {},
    signal: AbortSignal.timeout(10_000),
    fetch: async (address: string, { headers, redirect }: { headers?: unknown; redirect?: string } = {}) => {
      // The query is cut off, so the notes show neither version nor signature. The redirect mode
      // is noted to prove that each request refuses to be led elsewhere.
      asked.push(`${address.split('?')[0]} ${JSON.stringify(headers ?? {})} ${redirect}`);
      // Whatever the stub leaves unanswered is a 404.
      return answer(address) ?? new Response(null, { status: 404 });
    },
  };
  return { context, asked };
}

describe('a private picture', () => {
  // The 7 in the path is the `actorId` of the context; the table below shows that a path with 8 is
  // refused.
  const good = `${storage}/dwen/pose/7/reference/${name}.png?versionId=v1`;
  const read = (
    url: string,
    access: object = {},
    picture: () => Response = () => new Response('picture'),
    headers: Record<string, string> = {},
  ) => {
    // Tells the two apart by address: the service answers with the access record, anything else
    // with the picture. `access` is spread last, so a case can override any field of a valid
    // record.
    const { context, asked } = contextWith((address) =>
      address.startsWith('https://api.example')
        ? Response.json({ assetId: 'a-1', expiresAt: inMinutes(10), url, ...access }, { headers })
        : picture(),
    );
    const reading = downloadPoseAsset({ assetId: 'a-1' }, context).then(
      (bytes) => Buffer.from(bytes).toString(),
      ({ message }) => message,
    );
    return { reading, asked };
  };

  it('comes from the storage, which never sees the token', async () => {
    const { reading, asked } = read(good);
    expect(await reading).toBe('picture');
    // The empty `{}` in the second note is the point: no header at all goes to the storage.
    expect(asked).toEqual([
      'https://api.example/client/pose/assets/a-1/access {"Authorization":"Bearer token"} error',
      `${storage}/dwen/pose/7/reference/${name}.png {} error`,
    ]);
  });

  // The first row escapes the slashes inside the path and restores the one that ends the host. It
  // is accepted, while `%2E` for a dot is not. `pictures.evil` fails because what stands before
  // the storage's domain must be a single label.
  it.each([
    [good.replaceAll('/dwen/pose', '%2Fdwen%2fpose').replace('.example%2F', '.example/'), 'picture'],
    [good.replace('/7/', '/8/'), ''],
    [good.replace('reference', 'templates'), ''],
    [good.replace(name, name.toUpperCase()), ''],
    [good.replace('.png', '.webp'), ''],
    [good.replace('.png', '%2Epng'), ''],
    [good.replace('v1', ''), ''],
    [`${good}&versionId=v2`, ''],
    [`${good}#x`, ''],
    [good.replace('https', 'http'), ''],
    [good.replace('.example', '.example:8443'), ''],
    [good.replace('pictures.', ''), ''],
    [good.replace('pictures', 'pictures.evil'), ''],
    [good.replace('storage.example', 'storage.example.evil'), ''],
    [good.replace('https://', 'https://user@'), ''],
  ])('at %s', async (address, text) => {
    expect(await read(address).reading).toBe(text || 'POSE_ASSET_ACCESS_INVALID');
  });

  // 10.1 minutes is six seconds more than the ten that `read` grants by default. The last record
  // is in order but belongs to another asset than the one asked for.
  it.each([[{ expiresAt: inMinutes(10.1) }], [{ expiresAt: inMinutes(-1) }], [{ assetId: 'a-2' }]])(
    'is refused with the access record %j',
    async (access) => {
      expect(await read(good, access).reading).toBe('POSE_ASSET_ACCESS_INVALID');
    },
  );

  // The lifetime is measured from the `date` header, not from the local clock. 600.999 seconds
  // pass, because the header has no fractions and the service may be up to 999 ms further on; 602
  // seconds are too many, and none at all means expired.
  it.each([
    ['2030-01-01T08:10:00.999Z', 'picture'],
    ['2030-01-01T08:10:02Z', 'POSE_ASSET_ACCESS_INVALID'],
    ['2030-01-01T08:00:00Z', 'POSE_ASSET_ACCESS_INVALID'],
  ])('of a service whose clock says 8:00 until %s', async (expiresAt, text) => {
    const date = 'Tue, 01 Jan 2030 08:00:00 GMT';
    expect(await read(good, { expiresAt }, undefined, { date }).reading).toBe(text);
  });

  it('comes also when the service was still writing the second before', async () => {
    // Written without its fraction, this header lies between one and two seconds behind the local
    // clock, so the ten minutes look longer than they are.
    const date = new Date(Date.now() - 1_000).toUTCString();
    expect(await read(good, {}, undefined, { date }).reading).toBe('picture');
  });

  // Each pull gives 1 MiB, so the 21st piece breaks the limit of 20 MiB. The bound of 25 leaves
  // room for pieces that the stream fetches ahead.
  it('of any size costs no more memory than the limit', async () => {
    let sent = 0;
    const endless = new ReadableStream({
      pull(controller) {
        sent += 1;
        controller.enqueue(new Uint8Array(1024 ** 2));
      },
    });
    expect(await read(good, {}, () => new Response(endless)).reading).toBe('POSE_ASSET_TOO_LARGE');
    expect(sent).toBeLessThan(25);
    // Declares one byte too many over a body of one byte, so only the header can be the reason for
    // the refusal.
    const declared = { headers: { 'content-length': String(20 * 1024 ** 2 + 1) } };
    expect(await read(good, {}, () => new Response('x', declared)).reading).toBe('POSE_ASSET_TOO_LARGE');
    expect(await read(good, {}, () => new Response('')).reading).toBe('POSE_ASSET_EMPTY');
  });
});

describe('an upload', () => {
  const picture = { kind: 'customer', mime: 'image/png', filename: '模特.png', bytes: Buffer.from('picture') };
  // The size is the 7 bytes of `picture`.
  const receipt = { assetId: 'a-1', kind: 'customer', size: 7, mime: 'image/png', createdAt: 'today' };
  // Each row changes the request, then gives the service's answer and the outcome. A field that
  // the receipt doesn't know is dropped, but a receipt of another kind than the one sent is an
  // error.
  it.each([
    [{}, { ...receipt, more: 1 }, receipt],
    [{}, { ...receipt, kind: 'reference' }, '姿势资产上传响应无效'],
    [{ kind: 'other' }, receipt, '无效的姿势资产类型'],
    [{ kind: 'depth', mime: 'image/jpeg' }, receipt, '不支持的姿势资产 MIME'],
    [{ filename: '..' }, receipt, '无效的文件名'],
    [{ filename: 'a\\b.png' }, receipt, '无效的文件名'],
    [{ filename: 'a'.repeat(129) }, receipt, '无效的文件名'],
    [{ bytes: new Uint8Array() }, receipt, '姿势资产字节数无效'],
  ])('%j answered with %j', async (change, reply, outcome) => {
    const { context } = contextWith(() => Response.json(reply));
    const answer = await uploadPoseAsset({ ...picture, ...change }, context).catch(({ message }) => message);
    expect(answer).toEqual(outcome);
  });
});

describe('the preview of a template', () => {
  const preview = `${storage}/dwen/pose/templates/effect/${name}.webp?versionId=v1&x-oss-signature=s`;
  // 16 bytes with the marks of a WebP file at their places; the dots stand where the size would
  // be. It is enough for a check that looks at the beginning only.
  const webp = Buffer.from('RIFF....WEBPVP8 ');
  const template = { templateId: 't-1', enabled: true, effectPreviewUrl: preview };
  // The default type carries a parameter, so each found preview also shows that parameters are
  // ignored.
  const find = (lists: (query: URLSearchParams) => Response, type = 'image/webp; charset=x') => {
    const { context } = contextWith((address) =>
      address.startsWith(storage)
        ? new Response(webp, { headers: { 'content-type': type } })
        : lists(new URL(address).searchParams),
    );
    return downloadPoseTemplate({ templateId: 't-1' }, context).then(String, ({ message }) => message);
  };
  // A `Uint8Array` turns into its numbers, `82,73,70,70,...`, whereas a `Buffer` would turn into
  // text. The copy gives both sides the same form.
  const found = String(new Uint8Array(webp));
  const isMannequin = (query: URLSearchParams) => query.get('conditionKind') === 'mannequin';

  // The repeated cursor is caught on the second page, when `1` comes again. The endless list
  // counts 1, 2, 3 and so on, never repeating, so only the limit on pages ends it.
  it.each<[string, Parameters<typeof find>[0], string]>([
    ['in the list of mannequins', () => Response.json({ items: [template] }), found],
    [
      'switched off there and on in the other list',
      (query) => Response.json({ items: [{ ...template, enabled: !isMannequin(query) }] }),
      found,
    ],
    [
      'of a service without mannequins',
      (query) => (isMannequin(query) ? new Response('', { status: 422 }) : Response.json({ items: [template] })),
      found,
    ],
    [
      'on a later page',
      (query) => Response.json(query.get('cursor') ? { items: [template] } : { items: [], nextCursor: '50' }),
      found,
    ],
    ['in no list', () => Response.json({ items: [], nextCursor: null }), 'POSE_TEMPLATE_NOT_FOUND'],
    ['behind an empty cursor', () => Response.json({ items: [], nextCursor: '' }), 'POSE_TEMPLATE_LIST_INVALID'],
    ['behind a repeated cursor', () => Response.json({ items: [], nextCursor: '1' }), 'POSE_TEMPLATE_LIST_INVALID'],
    [
      'behind endless pages',
      (query) => Response.json({ items: [], nextCursor: String(Number(query.get('cursor')) + 1) }),
      'POSE_TEMPLATE_LIST_INVALID',
    ],
    [
      'whose address is not signed',
      () => Response.json({ items: [{ ...template, effectPreviewUrl: preview.replace('x-oss-signature', 's') }] }),
      'POSE_TEMPLATE_URL_INVALID',
    ],
  ])('%s', async (_where, lists, outcome) => {
    expect(await find(lists)).toBe(outcome);
  });

  it('is read only when it is served as what it is', async () => {
    const lists = () => Response.json({ items: [template] });
    // The bytes are still WebP; the declared type alone is enough to refuse them.
    expect(await find(lists, 'application/octet-stream')).toBe('POSE_TEMPLATE_MIME_INVALID');
  });
});
