import { existsSync } from 'node:fs';
import path from 'node:path';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import sharp from 'sharp';
import type { Env, Routes, ServiceContext } from '../app.ts';
import { fileReply } from '../routes/media.ts';
import type { PoseAssetRow } from './pose-records.ts';
import { poseTemplates } from './pose-templates.ts';

export const poseFolder = '/dwen/pose';
const signature = 'x-oss-signature';
const validMs = 5 * 60_000;

/** An address of the private storage: it works for five minutes, for whoever holds it. */
export const signedAddress = ({ state, storageAddress }: ServiceContext, object: string) =>
  `${storageAddress}${poseFolder}/${object}?versionId=v1&expires=${state.clock.now() + validMs}&${signature}=signed`;

export const assetObject = ({ accountId, kind, file }: PoseAssetRow) => `${accountId}/${kind}/${file}`;
export const templateObject = (file: string) => `templates/effect/${file}`;

/** The bucket of private pictures. */
export function poseStorage({ state }: ServiceContext, samples: string): Routes {
  const storage = new Hono<Env>();
  storage.use('*', cors({ origin: '*' }));
  storage.use('*', async (c, next) => {
    if (c.req.header('authorization')) return c.text('Only one auth mechanism allowed', 400);
    const isSigned = c.req.query(signature) === 'signed' && Number(c.req.query('expires')) > state.clock.now();
    return isSigned ? next() : c.text('AccessDenied', 403);
  });

  storage.get(`${poseFolder}/templates/effect/:file`, async (c) => {
    const template = poseTemplates.find(({ file }) => file === c.req.param('file'));
    if (!template) return c.text('NoSuchKey', 404);
    const picture = await sharp(path.join(samples, 'poses', template.sample))
      .webp()
      .toBuffer();
    return c.body(new Uint8Array(picture), 200, { 'content-type': 'image/webp' });
  });
  storage.get(`${poseFolder}/:account/:kind/:file`, (c) => {
    const file = state.mediaFile(path.basename(c.req.param('file')));
    return existsSync(file) ? fileReply(file) : c.text('NoSuchKey', 404);
  });
  return storage;
}
