import { refuseMovedFile } from '../../api/uploads/moved-file.ts';
import { Refusal } from '../../base/refusal.ts';

/** The service opens others too, such as photos of phones. */
const knownPicture = /\.(?:jpe?g|jfif|png|webp|avif)$/i;

let last: Promise<unknown> = Promise.resolve();

/** A picture that can't be opened would still be paid for. One at a time, whoever asks: a large photo takes 150 MB. */
export function refuseUnreadablePictures(files: readonly File[]): Promise<void> {
  const check = last.then(() => openEach(files));
  last = check.catch(() => undefined);
  return check;
}

async function openEach(files: readonly File[]): Promise<void> {
  for (const file of files) {
    await refuseMovedFile(file);
    if (!knownPicture.test(file.name)) continue;
    const picture = await createImageBitmap(file).catch(() => {
      throw new Refusal(`图片无法读取：${file.name}`);
    });
    picture.close();
  }
}
