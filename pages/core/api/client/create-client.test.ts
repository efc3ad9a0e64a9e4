import { expect, it } from 'vitest';
import { recordedClient } from './recorded-client.fixture.ts';

it('signs in without a token and out with the given one', async () => {
  const { client, requests } = recordedClient();
  await client.login({ username: 'a', password: 'b' });
  await client.logout('other');
  await client.fetchQuota();
  expect(requests.map(({ call, body, headers }) => [call, body, headers.authorization])).toEqual([
    ['POST /account/login', { username: 'a', password: 'b' }, undefined],
    ['POST /account/logout', undefined, 'Bearer other'],
    ['GET /account/quota', undefined, 'Bearer own'],
  ]);
});

it.each([
  [` ${'AB'.repeat(32)} `, 'ab'.repeat(32)],
  ['a'.repeat(63), ''],
  [undefined, ''],
])('keeps only a whole checksum of an update: %s', async (sha256, kept) => {
  const { client, requests } = recordedClient([200, { data: { latest_version: '3', sha256 } }]);
  expect(await client.checkAppVersion('2.2 015')).toEqual({ latest_version: '3', sha256: kept });
  expect(requests[0]?.call).toBe('GET /client/app/version?appName=dwen&platform=windows&currentVersion=2.2+015');
});

it('fails by rejecting, whatever a method is given', async () => {
  const { client } = recordedClient();
  for (const method of Object.values(client)) {
    if (typeof method === 'function') await (method as () => Promise<unknown>)().catch(() => {});
  }
});
