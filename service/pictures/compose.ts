import { readdirSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';

export interface PictureOrder {
  width: number;
  height: number;
  rows: number;
  cols: number;
  /** Every picture of the service has another number, so that no two look the same. */
  serial: number;
  /** The seller's own photos, as files. */
  photos: string[];
  format: 'png' | 'jpeg';
}

const grounds = ['#d9e4dd', '#efe3d0', '#d7dfea', '#f0d9d2', '#e6e2ec', '#f3e4b4', '#cfdcd3', '#e9e6e1'];

/** A believable result: product stills and the seller's photos, each tile with its own subject, light and crop. */
export async function composePicture(samples: string, order: PictureOrder): Promise<Buffer> {
  const { width, height, rows, cols, serial, photos, format } = order;
  const stills = readdirSync(samples)
    .filter((name) => name.endsWith('.jpg'))
    .sort()
    .map((name) => path.join(samples, name));
  const tileWidth = Math.ceil(width / cols);
  const tileHeight = Math.ceil(height / rows);
  const tiles = await Promise.all(
    Array.from({ length: rows * cols }, async (_, index) => {
      const turn = serial * 7 + index;
      const input = await tile(stills, photos, turn, tileWidth, tileHeight);
      return { input, left: (index % cols) * tileWidth, top: Math.floor(index / cols) * tileHeight };
    }),
  );
  const sheet = sharp({
    create: { width: tileWidth * cols, height: tileHeight * rows, channels: 3, background: '#ffffff' },
  }).composite(tiles);
  const whole = sharp(await sheet.png({ compressionLevel: 1 }).toBuffer()).extract({ left: 0, top: 0, width, height });
  return format === 'jpeg' ? whole.jpeg({ quality: 90 }).toBuffer() : whole.png({ compressionLevel: 3 }).toBuffer();
}

async function tile(stills: string[], photos: string[], turn: number, width: number, height: number): Promise<Buffer> {
  const tint = { brightness: 0.94 + (turn % 5) * 0.03, hue: (turn * 37) % 24 };
  const photo = photos[turn % Math.max(1, photos.length)];
  if (photo && turn % 3 !== 2) {
    const size = Math.round(Math.min(width, height) * (0.62 + (turn % 4) * 0.08));
    const subject = await sharp(photo).rotate().resize(size, size, { fit: 'inside' }).png().toBuffer();
    return sharp({ create: { width, height, channels: 3, background: grounds[turn % grounds.length] ?? '#eeeeee' } })
      .composite([{ input: subject, gravity: turn % 2 ? 'centre' : 'south' }])
      .png({ compressionLevel: 1 })
      .toBuffer();
  }
  const still = stills[turn % stills.length];
  if (!still) throw new Error('The service has no product stills');
  return sharp(still)
    .resize(width, height, { fit: 'cover', position: turn % 2 ? 'centre' : 'attention' })
    .modulate(tint)
    .flop(turn % 4 === 1)
    .png({ compressionLevel: 1 })
    .toBuffer();
}
