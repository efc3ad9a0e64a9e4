import { apiBaseUrl } from '../../base/client-constants.ts';
import { pageNetwork } from '../transport/network.ts';
import { accountMethods } from './account.ts';
import { applicationMethods } from './application.ts';
import { createSend } from './send.ts';

const send = createSend({ baseUrl: apiBaseUrl, accessToken: '', network: pageNetwork });

/** The calls outside a sign-in. Made by itself, so that the sign-in view waits for no other operation of the service. */
export const publicApi = { ...accountMethods(send), ...applicationMethods(send) };
