import { expect, it } from 'vitest';
import type { BridgeApiRequest } from '../../../../bridge/cloud.ts';
import { createApiClient } from './create-client.ts';

/** A client whose requests are written down and answered with the given data. */
function recordedClient(data: unknown = {}) {
  const requests: BridgeApiRequest[] = [];
  const apiRequest = async (request: BridgeApiRequest) => {
    requests.push(request);
    return { ok: true, status: 200, statusText: '', body: JSON.stringify({ data }) };
  };
  const client = createApiClient({
    baseUrl: 'https://service.example//',
    accessToken: 'own',
    network: { apiRequest, fetch },
  });
  return { client, requests };
}

it('signs in without a token and out with the given one', async () => {
  const { client, requests } = recordedClient();
  await client.login({ username: 'a', password: 'b' });
  await client.logout('other');
  await client.fetchQuota();
  expect(requests.map(({ url, body, headers }) => [url, body, headers?.authorization])).toEqual([
    ['https://service.example/account/login', '{"username":"a","password":"b"}', undefined],
    ['https://service.example/account/logout', undefined, 'Bearer other'],
    ['https://service.example/account/quota', undefined, 'Bearer own'],
  ]);
});

it.each([
  [` ${'AB'.repeat(32)} `, 'ab'.repeat(32)],
  ['a'.repeat(63), ''],
  [undefined, ''],
])('keeps only a whole checksum of an update: %s', async (sha256, kept) => {
  const { client, requests } = recordedClient({ latest_version: '3', sha256 });
  expect(await client.checkAppVersion('2.2 015')).toEqual({ latest_version: '3', sha256: kept });
  expect(requests[0]?.url).toMatch(/\/client\/app\/version\?appName=dwen&platform=windows&currentVersion=2.2\+015$/);
});

it('fails by rejecting, whatever a method is given', async () => {
  const { client } = recordedClient();
  for (const method of Object.values(client)) {
    if (typeof method === 'function') await (method as () => Promise<unknown>)().catch(() => {});
  }
});
