import { expect, test } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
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
  const film = { id: 'a', kind: 'video', name: 'a.mp4', file: new File(['x'], 'a.mp4') } as const;
  await uploadMaterials(client, [film]);
  await uploadMaterials(client, [film]);
  expect(uploads).toBe(times);
});
