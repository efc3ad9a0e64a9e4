/*
 * Remembers the promise of each address, not the address itself, so lines that ask during an
 * upload join it.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';

/** Brings each file to the service once, however many lines of a batch use it. */
export function createUploads(apiClient: ApiClient, upload: typeof uploadFiles) {
  const addresses = new Map<File, Promise<string>>();

  async function send(file: File, role: string): Promise<string> {
    const [address] = await upload(apiClient, [file], role);
    refuseUnless(Boolean(address), '商品或辅助素材上传失败，尚未提交生成');
    return address ?? '';
  }

  function one(file: File, role: string): Promise<string> {
    const address = addresses.get(file) ?? send(file, role);
    // A failed upload stays here as well, so later lines get the same error without another try.
    // The role of the first call holds for the file.
    addresses.set(file, address);
    return address;
  }

  return { one, all: (files: readonly File[], role: string) => Promise.all(files.map((file) => one(file, role))) };
}
