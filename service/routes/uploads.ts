/*
 * Takes files in two ways and records each as an upload of the account. In the direct way a client
 * calls prepare, puts the bytes to the signed address and then calls complete; a map in memory
 * ties the three steps together and is lost on a restart. In the other way the file comes within a
 * single form. Either way the bytes are written to disk before the row is registered, so a row
 * does not point to a file that has yet to come.
 */
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { bodyOf, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import type { Upload } from '../records.ts';

const maxBytes = 100 * 1024 * 1024;

interface Prepared {
  accountId: number;
  name: string;
  contentType: string;
  kind: string;
  size: number;
  signature: string;
  expiresAt: number;
  /** Where the file lies once storage has it. */
  path?: string;
}

export function uploadRoutes(app: Routes, { state, apiAddress, mediaAddress }: ServiceContext): void {
  const prepared = new Map<string, Prepared>();

  const keep = async (name: string, bytes: Uint8Array) => {
    // Only the extension comes from the client, in lower case and without unusual characters.
    // Photo.PNG is stored as a fresh id with .png, and a name without an extension as the id
    // alone.
    const file = `${state.id('up-')}${path
      .extname(name)
      .toLowerCase()
      .replace(/[^.a-z0-9]/g, '')}`;
    await writeFile(state.mediaFile(file), bytes);
    return file;
  };
  const register = (upload: Omit<Upload, 'id'>) => {
    const row = { id: state.id('asset_'), ...upload };
    state.records.uploads.push(row);
    state.save();
    return {
      asset_id: row.id,
      url: `${mediaAddress}/${row.path}`,
      file_name: row.name,
      content_type: row.contentType,
      size: row.size,
    };
  };

  app.get('/client/upload/config', (c) =>
    data(c, {
      preferred_mode: 'oss_direct',
      direct_upload_enabled: true,
      server_upload_enabled: true,
      server_upload_url: '/client/upload/file',
      max_bytes: 20 * 1024 * 1024,
      video_max_bytes: maxBytes,
      direct_max_bytes: maxBytes,
      direct_video_max_bytes: 500 * 1024 * 1024,
    }),
  );

  // Both prefixes use the same map, so a key that was prepared under one can be completed under
  // the other.
  for (const base of ['/client/upload', '/client/video/tools/upload']) {
    app.post(`${base}/prepare`, async (c) => {
      const body = await bodyOf(c);
      const name = text(body.filename) || text(body.fileName);
      const size = Number(body.size);
      // The comparison is negated so that it also catches NaN, which a missing size or one that is
      // no number turns into.
      if (!name || !(size > 0)) refuse(422, '缺少文件名或文件大小');
      const contentType = text(body.contentType) || text(body.content_type) || 'application/octet-stream';
      const objectKey = `materials/${c.get('account').id}/${state.id()}`;
      const signature = state.id();
      prepared.set(objectKey, {
        accountId: c.get('account').id,
        name,
        contentType,
        kind: text(body.kind),
        size,
        signature,
        expiresAt: state.clock.now() + 600_000,
      });
      return data(c, {
        uploadUrl: `${apiAddress}/storage/${objectKey}?signature=${signature}`,
        objectKey,
        headers: { 'Content-Type': contentType },
        contentType,
      });
    });
    app.post(`${base}/complete`, async (c) => {
      const body = await bodyOf(c);
      const key = text(body.objectKey) || text(body.object_key);
      const upload = prepared.get(key);
      // Without a path the bytes have not arrived. The entry then stays, so the client can still
      // put them and complete afterwards.
      if (!upload?.path || upload.accountId !== c.get('account').id) refuse(404, '上传记录不存在');
      // A key registers one upload only: a second complete finds nothing and gets 404.
      prepared.delete(key);
      const { accountId, name, contentType, kind, size, path: file } = upload;
      return data(c, register({ accountId, name, contentType, kind, size, path: file }));
    });
  }

  /** The object storage: whoever holds the signed address may write, nobody else. */
  app.put('/storage/*', async (c) => {
    const upload = prepared.get(c.req.path.slice('/storage/'.length));
    // With an unknown key and no signature in the address, both sides are undefined and count as
    // equal. The test for the upload itself below is what refuses that case.
    const isSigned = c.req.query('signature') === upload?.signature;
    // The content type is part of what was signed.
    if (!upload || !isSigned || c.req.header('content-type') !== upload.contentType) {
      refuse(403, 'SignatureDoesNotMatch');
    }
    // The address lasts 600 000 ms from prepare, which is ten minutes by the service's clock.
    if (state.clock.now() > upload.expiresAt) refuse(403, 'Request has expired');
    // The signature in the address is the proof here, so a client must leave out the authorization
    // header that it sends elsewhere.
    if (c.req.header('authorization')) refuse(400, 'Only one auth mechanism allowed');
    const bytes = new Uint8Array(await c.req.arrayBuffer());
    // The length must be exactly the one told to prepare. Otherwise no file is written and the
    // path stays as it was.
    if (bytes.length !== upload.size) refuse(400, 'IncompleteBody');
    upload.path = await keep(upload.name, bytes);
    return c.body(null, 200);
  });

  for (const route of ['/client/upload/file', '/client/recharge/proof']) {
    app.post(route, async (c) => {
      const form = await c.req.parseBody();
      const file = form.file;
      if (!(file instanceof File) || !file.size || !text(form.kind)) refuse(422, '缺少上传文件或素材类型');
      // The limit is 104 857 600 bytes, and a file of exactly that size still passes.
      if (file.size > maxBytes) refuse(413, '文件过大');
      const bytes = new Uint8Array(await file.arrayBuffer());
      return data(
        c,
        register({
          accountId: c.get('account').id,
          name: file.name,
          contentType: file.type || 'application/octet-stream',
          kind: text(form.kind),
          size: bytes.length,
          path: await keep(file.name, bytes),
        }),
      );
    });
  }
}
