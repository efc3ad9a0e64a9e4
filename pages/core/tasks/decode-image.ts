import { Refusal } from '../base/refusal.ts';

/** Opens a picture at an address that the page may read. */
export function loadBrowserImage(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Refusal('结果图片读取失败，请稍后重试'));
    image.src = address;
  });
}

/** Holds a picture decoded only as long as it is used. */
export async function withDecodedImage<Result>(
  picture: Blob,
  use: (image: HTMLImageElement) => Result | Promise<Result>,
): Promise<Result> {
  const address = URL.createObjectURL(picture);
  try {
    return await use(await loadBrowserImage(address));
  } finally {
    URL.revokeObjectURL(address);
  }
}
