import type { HttpFetch } from '../../host/cloud/http-client.ts';
import { performApiRequest } from '../../host/cloud/request-proxy.ts';
import { type ApiClient, createApiClient } from '../../pages/core/api/client/create-client.ts';
import type { LoginSession } from '../../pages/core/base/login-session.ts';
import type { Service } from '../../service/service.ts';
import { serviceFetch } from './service-fetch.ts';

/** A client of the first account. Like a page's, it goes through the host's proxy and has a road of its own. */
export async function signedInClient(service: Service): Promise<ApiClient> {
  const fetch = serviceFetch(service);
  const platform = { folder: () => service.state.folder, flushPageStorage: async () => {} };
  const network = {
    fetch,
    bridge: {
      apiRequest: (request: object) => performApiRequest({ ...request }, platform, fetch as unknown as HttpFetch),
    },
  };
  const account = { username: 'demo', password: 'pelorin', device_id: 'd1' };
  const session = (await createApiClient({ network }).login(account)) as LoginSession;
  return createApiClient({ accessToken: session.access_token, network });
}
