/*
 * Runs uploadMaterials with small clients that count or name what reaches them. The first two
 * tests send a file twice through one client, to see when a finished upload is used again and when
 * it isn't; the last one checks that a failure names its file.
 */
import { expect, test } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { movedFile } from '../../core/api/uploads/moved-file.fixture.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { uploadMaterials } from './upload-material.ts';

test.each([
  ['keeps its place', 'https://media.example/a.mp4', 1],
  ['is uploaded anew when no order can name its place', 'https://10.0.0.7/a.mp4', 2],
])('a file that is ordered twice %s', async (_, url, times) => {
  let uploads = 0;
  const client = {
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy', server_upload_url: '/client/upload/file' }),
    uploadViaServer: async () => {
      uploads++;
      return { url };
    },
  } as unknown as ApiClient;
  // Both calls share this object: uploads are remembered by client and File, so a second File of
  // the same name would be sent again.
  const film = { id: 'a', kind: 'video', name: 'a.mp4', file: new File(['x'], 'a.mp4') } as const;
  await uploadMaterials(client, [film]);
  await uploadMaterials(client, [film]);
  expect(uploads).toBe(times);
});

test.each([
  ['moved, it is ordered as it is there', 'NotFoundError', '', ['走秀.mp4', '转身.mp4']],
  ['changed, nothing else is sent', 'NotReadableError', '文件已被移动或修改，请重新选择：走秀.mp4', ['走秀.mp4']],
])('when a film that the service has was %s', async (_, reason, said, arrived) => {
  const names: string[] = [];
  const client = {
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
    async uploadViaServer(_address: string, { name }: File) {
      names.push(name);
      return { url: `https://media.example/${name}` };
    },
  } as unknown as ApiClient;
  const filmOf = (name: string) => ({ id: name, kind: 'video', name, file: new File(['x'], name) }) as const;
  const [film, other] = [filmOf('走秀.mp4'), filmOf('转身.mp4')];
  await uploadMaterials(client, [film]);
  // Changed in place, as a new File would not be found among the uploads, and only files found
  // there are checked before the rest is sent.
  Object.assign(film.file, movedFile(film.name, '', reason));
  const outcome = await uploadMaterials(client, [other, film]).then(() => '', messageForSeller);
  // After NotFoundError the kept upload serves and only 转身.mp4 is added. After NotReadableError
  // the check rejects before 转身.mp4 is begun.
  expect([outcome, names]).toEqual([said, arrived]);
});

test.each([
  ['素材格式不支持或文件内容不匹配：走秀.mkv', new File(['x'], '走秀.mkv')],
  ['文件已被移动或修改，请重新选择：走秀.mp4', movedFile('走秀.mp4')],
])('of several films the seller reads which one does not arrive: %s', async (said, file) => {
  const client = {
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
    async uploadViaServer(_address: string, { name }: File) {
      // The client answers both cases with the same 415, yet a moved file has to be reported as
      // moved, not as a wrong format.
      if (name === file.name) throw new ApiRequestError(415, {}, '');
      return { url: `https://media.example/${name}` };
    },
  } as unknown as ApiClient;
  const films = [new File(['x'], '转身.mp4'), file].map((film) => ({
    ...{ id: film.name, kind: 'video', name: film.name, file: film },
  })) as Parameters<typeof uploadMaterials>[1];
  expect(messageForSeller(await uploadMaterials(client, films).catch((error: unknown) => error))).toBe(said);
});
