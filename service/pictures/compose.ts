import { readdirSync } from 'node:fs';
import path from 'node:path';
import sharp, { type Sharp } from 'sharp';

interface PictureOrder {
  width: number;
  height: number;
  rows: number;
  cols: number;
  /** The number of the task and of the picture in it: each pair looks different. */
  task: number;
  output: number;
  /** The seller's own photos, as files. Without one the service thinks of a product itself. */
  photos: string[];
  onWhite: boolean;
}

interface Size {
  width: number;
  height: number;
}

/** Between 0 and 1, another one at each call. */
type Chance = () => number;

/** A believable result, as PNG: the product in the ordered size and grid, in each tile with another setting. */
export async function composePicture(samples: string, order: PictureOrder): Promise<Buffer> {
  const { width, height, rows, cols, task, output } = order;
  const photos = order.photos.length > 0 ? order.photos : stillsOfOneProduct(samples, task);
  const chance = chanceFrom(task * 1000 + output);
  const tiles = Array.from({ length: rows * cols }, async (_, index) => {
    const [col, row] = [index % cols, Math.floor(index / cols)];
    // Tiles meet without a gap, also where the picture can't be divided evenly.
    const [left = 0, right = 0] = [col, col + 1].map((place) => Math.round((place * width) / cols));
    const [top = 0, bottom = 0] = [row, row + 1].map((place) => Math.round((place * height) / rows));
    const photo = photos[(output + index) % photos.length] ?? '';
    const drawn = await drawTile(photo, { width: right - left, height: bottom - top }, order.onWhite, chance);
    return { ...(await pixelsOf(drawn)), left, top };
  });
  const sheet = sharp({ create: { width, height, channels: 3, background: '#ffffff' } });
  return sheet
    .composite(await Promise.all(tiles))
    .png({ compressionLevel: 3 })
    .toBuffer();
}

/** Their names begin with the product: mug-sand.jpg, mug-white.jpg. */
function stillsOfOneProduct(samples: string, task: number): string[] {
  const stills = readdirSync(samples).filter((name) => name.endsWith('.jpg'));
  const productOf = (name: string) => name.split(/[-.]/)[0];
  const products = [...new Set(stills.map(productOf))].sort();
  const product = products[(task * 7) % products.length];
  return stills.filter((name) => productOf(name) === product).map((name) => path.join(samples, name));
}

/** The same numbers for the same seed, so that a picture can be drawn again. */
function chanceFrom(seed: number): Chance {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

async function pixelsOf(picture: Sharp) {
  const { data: input, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  return { input, raw: info };
}

const opened = (photo: string) => sharp(photo).autoOrient().flatten({ background: '#ffffff' });

async function drawTile(photo: string, size: Size, onWhite: boolean, chance: Chance): Promise<Sharp> {
  const backdrop = await lightBackdrop(photo);
  if (!backdrop) return fromNearer(photo, size, chance);
  const longest = Math.round(Math.min(size.width, size.height) * (0.75 + 0.2 * chance()));
  // Divided by its own backdrop the photo stands on white; multiplied with the new ground it has no edges.
  const product = await pixelsOf(
    opened(photo)
      .resize(longest, longest, { fit: 'inside' })
      .linear(
        backdrop.map((value) => 255 / value),
        [0, 0, 0],
      ),
  );
  const left = Math.round((size.width - product.raw.width) * (0.35 + 0.3 * chance()));
  const top = Math.round((size.height - product.raw.height) * (0.5 + 0.3 * chance()));
  return sharp(ground(size, onWhite, chance)).composite([{ ...product, left, top, blend: 'multiply' }]);
}

/** The darkest colour around the product, where all of it is light and even. */
async function lightBackdrop(photo: string): Promise<number[] | undefined> {
  const side = 24;
  const pixels = await opened(photo).toColourspace('srgb').resize(side, side, { fit: 'fill' }).raw().toBuffer();
  const isEdge = (place: number) =>
    place < side || place >= side * (side - 1) || place % side === 0 || place % side === side - 1;
  const channels = [0, 1, 2].map((channel) =>
    Array.from({ length: side * side }, (_, place) => place)
      .filter(isEdge)
      .map((place) => pixels[place * 3 + channel] ?? 0),
  );
  const darkest = channels.map((values) => Math.min(...values));
  const isEven = channels.every((values, channel) => Math.max(...values) - (darkest[channel] ?? 0) < 30);
  return isEven && Math.min(...darkest) > 180 ? darkest : undefined;
}

/** A photo with surroundings of its own keeps them: it is taken from nearer, in another light. */
function fromNearer(photo: string, { width, height }: Size, chance: Chance): Sharp {
  const zoom = 1.02 + 0.25 * chance();
  const [wide, high] = [Math.ceil(width * zoom), Math.ceil(height * zoom)];
  return opened(photo)
    .resize(wide, high, { fit: 'cover' })
    .extract({
      width,
      height,
      left: Math.floor((wide - width) * chance()),
      top: Math.floor((high - height) * chance()),
    })
    .modulate({ brightness: 0.95 + 0.1 * chance(), saturation: 0.9 + 0.2 * chance() });
}

/** A lit studio wall in a soft colour. */
function ground({ width, height }: Size, onWhite: boolean, chance: Chance): Buffer {
  const hue = Math.round(360 * chance());
  const [light, shade] = onWhite ? ['#fff', '#fff'] : [`hsl(${hue},45%,95%)`, `hsl(${hue},32%,83%)`];
  const [x, y] = [chance(), 0.5 * chance()];
  return Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <radialGradient id="light" cx="${x}" cy="${y}" r="1.1">
      <stop stop-color="${light}"/><stop offset="1" stop-color="${shade}"/>
    </radialGradient>
    <rect width="100%" height="100%" fill="url(#light)"/>
  </svg>`);
}
