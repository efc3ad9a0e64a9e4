/*
 * Assembles one flat client object out of the method groups in the neighbouring modules. A single
 * `send`, bound to one address and one sign-in, is shared by the groups, so another account or
 * address takes another client. Two groups also lean on others: the older generation route
 * searches the account history, and the pose group is given both account and generation methods.
 */
import { apiBaseUrl } from '../../base/client-constants.ts';
import { type Network, pageNetwork } from '../transport/network.ts';
import { accountMethods } from './account.ts';
import { agentMethods } from './agent.ts';
import { applicationMethods } from './application.ts';
import { canvasMethods } from './canvas.ts';
import { contentMethods } from './content.ts';
import { digitalHumanMethods } from './digital-human.ts';
import { ecommerceSetMethods } from './ecommerce-set.ts';
import { generationV2Methods } from './generation-v2.ts';
import { helpWriteMethods } from './help-write.ts';
import { legacyGenerationMethods } from './legacy-generation.ts';
import { noticeMethods } from './notices.ts';
import { poseMethods } from './pose.ts';
import { rechargeMethods } from './recharge.ts';
import { createSend } from './send.ts';
import { subAccountMethods } from './sub-accounts.ts';
import { templateMethods } from './templates.ts';
import { ticketMethods } from './tickets.ts';
import { uploadMethods } from './uploads.ts';
import { videoMethods } from './video.ts';
import { videoGenerationMethods } from './video-generation.ts';
import { videoScriptMethods } from './video-script.ts';
import { watermarkMethods } from './watermark.ts';

export interface ClientOptions {
  baseUrl?: string;
  accessToken?: string;
  /** Absent: this page's own. */
  network?: Network;
}

/** Every operation of the cloud service as one method, for one address and one sign-in. */
export function createApiClient({ baseUrl = apiBaseUrl, accessToken = '', network }: ClientOptions = {}) {
  // The network is handed over as a function, so `pageNetwork()` runs when `send` asks for it and
  // not while the client is being built. A network given in the options takes its place.
  const send = createSend({ baseUrl, accessToken, network: () => network ?? pageNetwork() });
  // Account and generation methods are built ahead of the returned object because other groups
  // take them as arguments as well.
  const account = accountMethods(send);
  const generation = generationV2Methods(send);
  // Spread order matters: if two groups name a method alike, the later one silently replaces the
  // earlier.
  return {
    baseUrl: send.baseUrl,
    accessToken,
    ...account,
    ...subAccountMethods(send),
    ...applicationMethods(send),
    ...noticeMethods(send),
    ...ticketMethods(send),
    ...rechargeMethods(send),
    ...uploadMethods(send),
    ...generation,
    ...legacyGenerationMethods(send, account),
    ...poseMethods(send, { ...account, ...generation }),
    ...videoGenerationMethods(send),
    ...videoMethods(send),
    ...watermarkMethods(send),
    ...digitalHumanMethods(send),
    ...videoScriptMethods(send),
    ...helpWriteMethods(send),
    ...ecommerceSetMethods(send),
    ...agentMethods(send),
    ...contentMethods(send),
    ...templateMethods(send),
    ...canvasMethods(send),
  };
}

/**
 * Derived from the returned object, so a method added to a group shows up here without a second
 * declaration.
 */
export type ApiClient = ReturnType<typeof createApiClient>;
