/*
 * Follows a package from the offer through the draft to the ticket, with the fallbacks of the
 * draft, the shapes of reply that are understood and the words for a refusal. One draft serves all
 * the tests, which works because submitting builds a new ticket and leaves the draft as it was.
 */
import { expect, test } from 'vitest';
import { createApiClient } from '../../core/api/client/create-client.ts';
import { recordedClient } from '../../core/api/client/recorded-client.fixture.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { rechargePackageGroups } from './packages.ts';
import { draftRechargeTicket, submitRecharge, submittedRechargeTicket } from './submit-recharge.ts';

const [group] = rechargePackageGroups({ groups: [{ packages: [{ id: 'p1', name: '100 点', amount: '¥99.90' }] }] });
const offered = group?.packages[0];
// Also narrows the type, so that the draft below gets a package for certain.
if (!offered) throw new Error('no package');
const draft = draftRechargeTicket(offered);

test('a draft names the price of the package when the payment has none', () => {
  expect(draft).toMatchObject({
    packageName: '100 点',
    paymentAmount: '¥99.90',
    message: '请先扫码付款，上传付款截图后才会提交充值工单。',
  });
});

// The numbers may stand at the top, in a work order or under `data`, and 5 becomes '5'. An empty
// reply still gives a ticket, with blank numbers.
test.each([
  [
    { ticket_id: 'T1', request_id: 5 },
    { ticketId: 'T1', requestId: '5' },
  ],
  [
    { work_order: { id: 9, order_id: 'R9' }, detail: '请稍候' },
    { ticketId: '9', requestId: 'R9', message: '请稍候' },
  ],
  [
    { data: { ticketNo: 'T2' }, message: 'ok' },
    { ticketId: 'T2', message: '充值工单已提交，请等待管理员核对入账。' },
  ],
  [{}, { ticketId: '', requestId: '', packageId: 'p1' }],
])('the reply %j gives %j', (reply, ticket) => {
  expect(submittedRechargeTicket(draft, reply)).toMatchObject(ticket);
});

test.each([
  [{ success: false, message: '上传的付款截图与套餐不符' }, '上传的付款截图与套餐不符'],
  [{ data: { success: false, error_message: '金额不符' } }, '金额不符'],
  [{ success: false }, '充值工单提交失败。'],
])('the refusal %j of a ticket or its proof tells the seller: %s', async (refusal, told) => {
  const { client } = recordedClient([200, refusal]);
  const network = { fetch: async () => Response.json(refusal) };
  const proof = new File(['x'], '付款.png');
  // Without proofs the refusal meets the creation of the ticket; with one it meets the upload,
  // before a ticket is asked for.
  for (const [service, proofs] of [
    [client, []],
    [createApiClient({ network }), [proof]],
  ] as const) {
    const error = await submitRecharge(service, draft, proofs).catch((cause: unknown) => cause);
    expect(messageForSeller(error, '充值工单提交失败。')).toBe(told);
  }
});
