/*
 * Wraps the callback of canvas.toBlob in a promise; a null blob rejects with a Refusal instead of
 * resolving.
 */
import { Refusal } from '../base/refusal.ts';

export function canvasToImageBlob(canvas: HTMLCanvasElement, type: string, quality?: number): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const finish = (blob: Blob | null) => (blob ? resolve(blob) : reject(new Refusal('素材处理失败，请稍后重试')));
    canvas.toBlob(finish, type, quality);
  });
}
