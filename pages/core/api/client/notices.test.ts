/*
 * Checks, against canned replies, how the notice calls and the deletion of a sub-account move
 * through their alternative routes: which reply leads on to the next route, which one ends the
 * call, and what body is sent.
 */
import { expect, it } from 'vitest';
import { recordedClient } from './recorded-client.fixture.ts';

const callsOf = (requests: { call: string }[]) => requests.map(({ call }) => call);

it('takes the first route that the service offers', async () => {
  const { client, requests } = recordedClient([404, {}], [200, { data: [1] }]);
  expect(await client.fetchNotifications()).toEqual([1]);
  expect(callsOf(requests)).toEqual(['GET /client/notifications', 'GET /client/announcements']);
});

it('passes a failure of an offered route on', async () => {
  const { client, requests } = recordedClient([500, {}]);
  await expect(client.fetchNotifications()).rejects.toMatchObject({ status: 500 });
  expect(requests).toHaveLength(1);
});

it('disables a sub-account that can not be deleted', async () => {
  // Both signs of an unavailable route occur here: a plain 404, and a 400 whose text says so.
  const { client, requests } = recordedClient([404, {}], [400, { detail: '接口暂不可用' }], [200, {}]);
  await client.deleteSubaccount(7);
  expect(callsOf(requests)).toEqual([
    'DELETE /account/subaccounts/7',
    'POST /account/subaccounts/7/delete',
    'POST /account/subaccounts/7/disable',
  ]);
});

// Ids are trimmed and sent as strings: ' ' vanishes and 2 becomes '2'.
it.each([
  [[' ', 'n1 ', 2], { notification_ids: ['n1', '2'], ids: ['n1', '2'] }],
  [undefined, {}],
])('marks the notices %j as read', async (ids, body) => {
  const { client, requests } = recordedClient();
  await client.markNotificationsRead(ids);
  expect(requests[0]?.body).toEqual(body);
});
