import { apiBaseUrl } from '../../base/client-constants.ts';
import type { Network } from '../transport/network.ts';
import { accountMethods } from './account.ts';
import { applicationMethods } from './application.ts';
import { noticeMethods } from './notices.ts';
import { rechargeMethods } from './recharge.ts';
import { createSend } from './send.ts';
import { subAccountMethods } from './sub-accounts.ts';
import { ticketMethods } from './tickets.ts';
import { uploadMethods } from './uploads.ts';

export interface ClientOptions {
  baseUrl?: string;
  accessToken?: string;
  network?: Network;
}

/** Every operation of the cloud service as one method, for one address and one sign-in. */
export function createApiClient({ baseUrl = apiBaseUrl, accessToken = '', network }: ClientOptions = {}) {
  const send = createSend({ baseUrl, accessToken, network });
  return {
    baseUrl: send.baseUrl,
    accessToken,
    ...accountMethods(send),
    ...subAccountMethods(send),
    ...applicationMethods(send),
    ...noticeMethods(send),
    ...ticketMethods(send),
    ...rechargeMethods(send),
    ...uploadMethods(send),
  };
}

export type ApiClient = ReturnType<typeof createApiClient>;

/** For the calls before a sign-in. */
export const publicApi = createApiClient();
