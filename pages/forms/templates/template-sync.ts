import type { ApiClient } from '../../core/api/client/create-client.ts';

/** NOT BUILT YET: templates stay on this computer. It is to give the stored list. */
export async function syncTemplatesFromCloud(_client: ApiClient): Promise<readonly unknown[]> {
  return [];
}
