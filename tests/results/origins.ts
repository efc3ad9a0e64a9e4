import { existsSync } from 'node:fs';
import sharp, { type Sharp } from 'sharp';
import type { GenerationTask } from '../../service/records.ts';
import { materialsOf, resultName } from '../../service/routes/media.ts';
import type { Service } from '../../service/service.ts';

/** Whose picture a file shows. */
export interface Origin {
  task: GenerationTask;
  /** Its place in a picture of several, from 1. */
  tile: number;
  /** The products on the photos of the order, in their order. */
  photos: string[];
  prompt: string;
}

type Look = Uint8Array;
interface Known<Value> {
  look: Look;
  value: Value;
}

/** By its colours a picture is known also when it was cut out or written anew. */
const lookOf = (picture: Sharp): Promise<Look> =>
  picture.flatten({ background: '#ffffff' }).toColourspace('srgb').resize(24, 24, { fit: 'fill' }).raw().toBuffer();

const distance = (one: Look, other: Look): number =>
  one.reduce((sum, value, place) => sum + Math.abs(value - (other[place] ?? 0)), 0) / one.length;

/** Undefined, too, where two are nearly the same: the answer would be a guess. */
function recognise<Value>(look: Look, known: readonly Known<Value>[]): Value | undefined {
  const alike = known.filter((one) => distance(look, one.look) < 1);
  return alike.length === 1 ? alike[0]?.value : undefined;
}

/**
 * Tells which order a picture was made for by nothing but what it shows: no two results of the service are alike. Each of
 * the `products` has a photo, as a file.
 */
export async function findOrigins(service: Service, products: Readonly<Record<string, string>>) {
  const { records } = service.state;
  const photos = await Promise.all(
    Object.entries(products).map(async ([value, file]) => ({ value, look: await lookOf(sharp(file)) })),
  );
  const results = await Promise.all(records.tasks.flatMap((task) => tilesOf(service, task)));

  return async (file: string): Promise<Origin> => {
    const result = recognise(await lookOf(sharp(file)), results);
    if (!result) throw new Error(`The service has made nothing that looks like ${file}.`);
    const { body } = result.task;
    const shown = await Promise.all(
      materialsOf(records.uploads, body).map(async (upload) =>
        recognise(await lookOf(sharp(service.state.mediaFile(upload.path))), photos),
      ),
    );
    return { ...result, photos: shown.filter((name) => name !== undefined), prompt: String(body.prompt) };
  };
}

/** What the service has drawn for a task, picture by picture, or tile by tile where one holds several. */
function tilesOf({ state }: Service, task: GenerationTask): Promise<Known<Pick<Origin, 'task' | 'tile'>>>[] {
  return task.outputs.flatMap(({ width, height, rows, cols }, output) => {
    const file = state.mediaFile(resultName(task, output));
    if (!existsSync(file)) return [];
    const size = { width: Math.floor(width / cols), height: Math.floor(height / rows) };
    return Array.from({ length: rows * cols }, async (_, index) => {
      const left = Math.round(((index % cols) * width) / cols);
      const top = Math.round((Math.floor(index / cols) * height) / rows);
      const look = await lookOf(sharp(file).extract({ ...size, left, top }));
      return { look, value: { task, tile: index + 1 } };
    });
  });
}
