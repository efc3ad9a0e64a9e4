import { scanFolderPhotos } from '../../pages/pose/folder/folder-photos.ts';

const photoCount = 200;
const photoBytes = 4 * 1024 ** 2;

/** What reading a folder of photos costs beside the digests alone. The page does it while the seller types. */
export async function prepare() {
  const bytes = crypto.getRandomValues(new Uint8Array(65_536));
  const photo = new Blob(Array.from({ length: photoBytes / bytes.length }, () => bytes));
  const files = Array.from({ length: photoCount }, (_, index) =>
    Object.assign(new File([photo], `${index}.jpg`, { type: 'image/jpeg' }), {
      webkitRelativePath: `models/${index}.jpg`,
    }),
  );
  const whole = await photo.arrayBuffer();
  return {
    measurements: [
      {
        name: 'a folder of 200 photos of 4 MB read',
        own: () => scanFolderPhotos(files),
        async bare() {
          for (const _ of files) await crypto.subtle.digest('SHA-256', whole);
        },
      },
    ],
    async cleanUp() {},
  };
}
