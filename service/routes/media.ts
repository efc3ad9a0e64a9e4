/*
 * Serves uploads, samples and generated results as files. A result's name holds its task id and
 * output index, so a request for a picture not yet on disk can be traced back to its task, drawn
 * from the materials the task's body mentions, and kept for later requests. Requests that arrive
 * during a drawing share it through a map of running drawings. Films are not drawn but answered
 * with a sample. Stored files and films go out through `fileReply`, which also handles ranges.
 */
import { createReadStream, existsSync, statSync } from 'node:fs';
import { readFile, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { isRecord } from '../../pages/core/base/read-first.ts';
import type { Env, Routes, ServiceContext } from '../app.ts';
import { composePicture } from '../pictures/compose.ts';
import type { GenerationTask, Upload } from '../records.ts';

/**
 * `fileReply` looks extensions up in lower case, so keys must be lower case too. An extension
 * missing here is sent as `application/octet-stream`.
 */
const types: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.mp4': 'video/mp4',
  '.mp3': 'audio/mpeg',
  '.srt': 'application/x-subrip',
};

/** Where a request says which of its pictures show the product, the others are only followed. */
function productsOf({ reference_roles: ownRoles, params }: Record<string, unknown>): unknown {
  // Roles at the top of the body win over those inside `params`. Undefined means that no product
  // was named, and the caller then takes the whole body.
  const roles = ownRoles ?? (isRecord(params) ? params.reference_roles : undefined);
  return isRecord(roles) ? (roles.own_product ?? roles.product) : undefined;
}

/** The uploaded files that a request names, in its order. */
export function materialsOf(uploads: readonly Upload[], request: unknown): Upload[] {
  // The order comes from where each path or id first stands in the JSON text. If a request names
  // upload B at position 10 and upload A at 40, the result is B, A, and uploads that do not occur
  // are dropped.
  const text = JSON.stringify(request);
  const placeOf = ({ path, id }: Upload) => text.search(new RegExp(`${path}|${id}`));
  return uploads.filter((upload) => placeOf(upload) >= 0).sort((one, other) => placeOf(one) - placeOf(other));
}

/**
 * The file route takes this name apart again with a regular expression, so both must change
 * together. Output 0 of picture task `x7` is `x7-0.png`.
 */
export const resultName = (task: GenerationTask, index: number) => `${task.id}-${index}.${task.film ? 'mp4' : 'png'}`;

/** The media host: uploaded materials, and results that are drawn when somebody first asks for them. */
export function mediaRoutes({ state, faults }: ServiceContext, samples: string): Routes {
  const media = new Hono<Env>();
  const drawing = new Map<string, Promise<void>>();
  // This comes before the check of the authorization header, so a browser's preflight is answered
  // by `cors` itself and a refusal still carries the CORS headers.
  media.use('*', cors({ origin: '*' }));
  // Its addresses are signed, and a storage takes only one proof of who asks.
  media.use('*', async (c, next) =>
    c.req.header('authorization') ? c.text('Only one auth mechanism allowed', 400) : next(),
  );

  const draw = async (task: GenerationTask, index: number, file: string) => {
    const output = task.outputs[index];
    // An index beyond the task's outputs draws nothing. The route then finds no file and answers
    // 404.
    if (!output) return;
    const request = productsOf(task.body) ?? task.body;
    const body = JSON.stringify(request);
    // The sort is stable: product photos move to the front, and within both groups the order of
    // the request remains.
    const photos = materialsOf(state.records.uploads, request)
      .filter((upload) => upload.contentType.startsWith('image/'))
      // A picture shows the piece, and not who wears it.
      .sort((one, other) => Number(other.kind === 'product') - Number(one.kind === 'product'))
      .map((upload) => state.mediaFile(upload.path));
    const poses = (state.records.pose?.assets ?? [])
      .filter((asset) => body.includes(asset.id))
      .map((asset) => state.mediaFile(asset.file));
    // Results of earlier tasks can serve as material too, but only those already on disk. One that
    // nobody has asked for yet is left out and not drawn here.
    const earlier = state.records.tasks
      .flatMap((one) => one.outputs.map((_, place) => resultName(one, place)))
      .filter((name) => body.includes(name) && existsSync(state.mediaFile(name)))
      .map((name) => state.mediaFile(name));
    const number = state.records.tasks.indexOf(task);
    const onWhite = task.workspace === 'white_bg' || String(task.body.prompt).includes('纯白背景商品图');
    const picture = await composePicture(samples, {
      ...output,
      task: number,
      output: index,
      photos: [...photos, ...poses, ...earlier],
      onWhite,
    });
    // Whoever asks meanwhile must not find half of it.
    await writeFile(`${file}.new`, picture);
    await rename(`${file}.new`, file);
  };

  media.get('/payment-qr.png', async (c) =>
    c.body(await readFile(path.join(samples, 'payment-qr.png')), 200, { 'content-type': 'image/png' }),
  );

  /** Pictures of collected products, which belong to shops and not to an account. */
  media.get('/products/:name', async (c) =>
    c.body(await readFile(path.join(samples, path.basename(c.req.param('name')))), 200, {
      'content-type': 'image/jpeg',
    }),
  );

  /** A page on which somebody shares a film. */
  media.get('/share/:title', (c) =>
    c.html(
      `<!doctype html><title>${c.req.param('title').replace(/[<&]/g, '')}</title><video src="/film.mp4" autoplay muted>`,
    ),
  );
  media.get('/film.mp4', (c) => fileReply(path.join(samples, 'film.mp4'), c.req.header('range')));

  // This pattern also fits names such as `film.mp4` and `payment-qr.png`. Hono runs handlers in
  // the order they were added, so those routes have to stay above it.
  media.get('/:name', async (c) => {
    // Faults apply in turn: a refusal ends the request, while a delay or a held reply only pauses
    // it before the normal answer.
    for (const fault of faults.strike({ path: `media/${c.req.param('name')}`, method: 'GET', text: '' })) {
      if (fault.kind === 'refuse') return c.json(fault.body, fault.status as 400);
      if (fault.kind === 'late') await new Promise((go) => setTimeout(go, fault.ms));
      if (fault.kind === 'hold-reply') await faults.hold(fault);
    }
    const name = path.basename(c.req.param('name'));
    const file = state.mediaFile(name);
    // The first group is greedy, so an id may contain hyphens itself: `a-b-2.png` gives the id
    // `a-b` and index 2. Names of another form, such as those of uploads, leave both undefined and
    // match no task.
    const [, taskId, index] = /^(.+)-(\d+)\.(?:png|mp4)$/.exec(name) ?? [];
    const task = state.records.tasks.find((one) => one.id === taskId);
    // Asked before looking at the disk, so such a task's results stay expired even if a file
    // exists.
    if (task?.outcome === 'expired-results') return c.text('Request has expired', 403);
    const film = task?.route === 'presenter-video' ? 'presenter.mp4' : 'film.mp4';
    if (task?.film && !existsSync(file)) return fileReply(path.join(samples, film), c.req.header('range'));
    if (!existsSync(file)) {
      if (!task) return c.text('Not Found', 404);
      // A second request for the same name waits for the first one's promise. The entry is removed
      // after failure as well as success, so a failed drawing can be tried again by the next
      // request.
      const drawn = drawing.get(name) ?? draw(task, Number(index), file).finally(() => drawing.delete(name));
      drawing.set(name, drawn);
      await drawn;
    }
    return existsSync(file) ? fileReply(file, c.req.header('range')) : c.text('Not Found', 404);
  });
  return media;
}

/** The file, or the part of it that the request's range names: players ask for videos piece by piece. */
export function fileReply(file: string, wanted = ''): Response {
  const { size } = statSync(file);
  // For a file of 1000 bytes, `bytes=200-` sends bytes 200 to 999 with length 800, and
  // `bytes=0-4999` is cut to end at 999. Other forms, such as `bytes=-500` or several ranges, do
  // not match and get the whole file with status 200.
  const range = /^bytes=(\d+)-(\d*)$/.exec(wanted);
  const start = range ? Number(range[1]) : 0;
  const end = range?.[2] ? Math.min(Number(range[2]), size - 1) : size - 1;
  return new Response(Readable.toWeb(createReadStream(file, { start, end })) as ReadableStream, {
    status: range ? 206 : 200,
    headers: {
      'content-type': types[path.extname(file).toLowerCase()] ?? 'application/octet-stream',
      'content-length': String(end - start + 1),
      'accept-ranges': 'bytes',
      ...(range && { 'content-range': `bytes ${start}-${end}/${size}` }),
    },
  });
}
