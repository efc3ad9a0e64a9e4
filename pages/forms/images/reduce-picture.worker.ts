export interface ReduceRequest {
  picture: Blob;
  longestSide: number;
  /** Gets the smaller picture, or nothing when this one can't be read. */
  reply: MessagePort;
}

async function reduce(picture: Blob, longestSide: number): Promise<Blob> {
  const whole = await createImageBitmap(picture);
  const scale = Math.min(1, longestSide / Math.max(whole.width, whole.height));
  const canvas = new OffscreenCanvas(Math.ceil(whole.width * scale), Math.ceil(whole.height * scale));
  const context = canvas.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high';
  context?.drawImage(whole, 0, 0, canvas.width, canvas.height);
  whole.close();
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.85 });
}

// One after the other: a large photo takes 150 MB while it is open.
let last: Promise<unknown> = Promise.resolve();

addEventListener('message', ({ data }: MessageEvent<ReduceRequest>) => {
  last = last.then(async () => {
    const smaller = await reduce(data.picture, data.longestSide).catch(() => undefined);
    data.reply.postMessage(smaller);
  });
});
