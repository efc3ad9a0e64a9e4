/*
 * Lists the ready-made pose templates and manages the pictures each account uploads for poses. An
 * upload is written to the media files and recorded with a digest of its bytes. The listings and
 * the access route then hand out signed addresses for it. An asset appears in the main list only
 * once a confirmation names it, while the uploads list shows reference pictures without one too.
 * The routes for an account's own pictures go through `ownAssets`, which hides deleted rows and
 * those of others.
 */
import { createHash } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { type Ctx, data, type Routes, type ServiceContext } from '../app.ts';
import { type PoseAssetRow, poseCondition, poseRecords, refusePose } from '../pose/pose-records.ts';
import { assetObject, signedAddress, templateObject } from '../pose/pose-storage.ts';
import { poseTemplates } from '../pose/pose-templates.ts';

/**
 * Decides both which uploads are accepted and which extension the stored file gets.
 */
const extensions = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/avif', 'avif'],
]);

/** The poses of the library, and the pictures of each seller. */
export function poseLibraryRoutes(app: Routes, context: ServiceContext): void {
  const { state } = context;
  /** As `data` frames them, or without a frame. */
  const page = (c: Ctx, items: readonly unknown[], most: number) => {
    // The cursor is the offset of the next item, written as a string. With 45 items and pages of
    // 20, the cursors are `20`, then `40`, then null. A client may ask for fewer items than `most`
    // but not for more.
    const start = Number(c.req.query('cursor') ?? 0);
    const end = start + Math.min(most, Number(c.req.query('limit') ?? most));
    return { items: items.slice(start, end), nextCursor: end < items.length ? String(end) : null };
  };
  app.get('/client/pose/templates', (c) => {
    // `sample` and `file` are taken out so that they do not reach the client. Only the signed
    // address made from `file` does.
    const items = poseTemplates.map(({ sample: _, file, ...template }) => {
      const address = signedAddress(context, templateObject(file));
      return {
        ...template,
        ...poseCondition,
        enabled: true,
        mannequinStatus: 'ready',
        thumbUrl: address,
        effectPreviewUrl: address,
      };
    });
    return c.json(page(c, items, 50));
  });

  const ownAssets = (c: Ctx) =>
    poseRecords(state).assets.filter(({ accountId, deleted }) => accountId === c.get('account').id && !deleted);
  const findAsset = (c: Ctx, id: unknown): PoseAssetRow =>
    ownAssets(c).find((asset) => asset.id === id) ?? refusePose(404, '图片不存在', 'ASSET_NOT_FOUND');

  app.get('/client/pose/assets', (c) => {
    const { confirmations } = poseRecords(state);
    // `flatMap` lets an asset without a confirmation vanish from the list. If an asset was
    // confirmed several times, the first confirmation supplies the receipt id.
    const items = ownAssets(c).flatMap((asset) => {
      const receipt = confirmations.find(({ assetId }) => assetId === asset.id);
      const preview = signedAddress(context, assetObject(asset));
      return receipt
        ? [
            {
              ...poseCondition,
              status: 'ready',
              conditionReceiptId: receipt.receiptId,
              referenceAssetId: asset.id,
              referencePreviewUrl: preview,
            },
          ]
        : [];
    });
    return data(c, page(c, items, 20));
  });
  app.get('/client/pose/assets/uploads', (c) => {
    const references = ownAssets(c).filter(({ kind }) => kind === 'reference');
    const items = references.map((asset) => ({
      referenceAssetId: asset.id,
      referencePreviewUrl: signedAddress(context, assetObject(asset)),
      status: 'uploaded',
    }));
    return data(c, page(c, items, 20));
  });

  app.post('/client/pose/assets', async (c) => {
    const { kind, file } = await c.req.parseBody();
    const extension = file instanceof File && extensions.get(file.type);
    // `instanceof` is tested again because TypeScript does not learn from `extension` that `file`
    // is a `File`, which the lines below need.
    if (!(file instanceof File) || !extension) return refusePose(422, '图片格式不受支持', 'INVALID_ASSET');
    const bytes = new Uint8Array(await file.arrayBuffer());
    // The digest depends on the bytes alone, so the same picture uploaded twice gives two assets
    // with one digest. The confirmation of a pose relies on this to recognise a known picture.
    const asset: PoseAssetRow = {
      id: state.id('pa_'),
      accountId: c.get('account').id,
      kind: String(kind),
      mime: file.type,
      size: bytes.length,
      digest: createHash('sha256').update(bytes).digest('hex'),
      file: `${state.id().padEnd(32, '0')}.${extension}`,
      createdAt: state.clock.now(),
      deleted: false,
    };
    // The file is written before its row is added. If writing fails, the request ends without an
    // asset that points to nothing.
    await writeFile(state.mediaFile(asset.file), bytes);
    poseRecords(state).assets.push(asset);
    state.save();
    const { id, size, mime } = asset;
    return c.json({ assetId: id, kind: asset.kind, size, mime, createdAt: state.clock.iso() });
  });
  app.get('/client/pose/assets/:id/access', (c) => {
    const asset = findAsset(c, c.req.param('id'));
    const expiresAt = new Date(Date.now() + 5 * 60_000).toISOString();
    return c.json({ assetId: asset.id, url: signedAddress(context, assetObject(asset)), expiresAt });
  });
  app.delete('/client/pose/assets/:id', (c) => {
    const asset = findAsset(c, c.req.param('id'));
    // The row is only flagged, and its file stays on disk. Confirmations that name the asset can
    // therefore still find its digest.
    asset.deleted = true;
    state.save();
    return data(c, { assetId: asset.id, deleted: true });
  });
}
