import { isAccepted } from '../assets/accepted-material.ts';

const typeOfExtension = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['jfif', 'image/jpeg'],
  ['png', 'image/png'],
  ['webp', 'image/webp'],
]);

/** What work pages take as a picture, for a file chooser. */
export const pictureAccept = [
  ...new Set(typeOfExtension.values()),
  ...[...typeOfExtension.keys()].map((e) => `.${e}`),
].join();

/** The pictures among picked or dropped files. */
export function acceptedImageFiles(files: readonly File[], accept = pictureAccept): File[] {
  return files.map(withPictureType).filter((file) => isAccepted(accept, file));
}

/** Some computers know no type for a .webp: it gets the one of its name. */
export function withPictureType(file: File): File {
  const { name, lastModified } = file;
  const type = typeOfExtension.get(name.split('.').at(-1)?.toLowerCase() ?? '');
  const isKnown = file.type !== '' && file.type !== 'application/octet-stream';
  return isKnown || !type ? file : new File([file], name, { type, lastModified });
}
