/*
 * Runs the stored request through the session storage of the browser, changing the signed-in
 * account between writing and reading.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { clearPendingRechargeTicket, readPendingRechargeTicket, storePendingRechargeTicket } from './pending-ticket.ts';

/**
 * The message is blank, so that reading has to fill in its default text.
 */
const ticket = {
  ...{ ticketId: 'T1', requestId: '', packageId: 'p1', packageName: '店铺包', message: '', createdAt: '2026-03-18' },
  ...{ paymentQrUrl: '', paymentUrl: '', paymentAccount: 'Pelorin', paymentAmount: '¥459.00' },
};

beforeEach(() => sessionStorage.clear());

test('a request waits for its own account only', () => {
  // Kept so that the later write can still name this account.
  const first = beginAccountScope({ actor_user_id: 1 });
  storePendingRechargeTicket(ticket);
  expect(readPendingRechargeTicket()).toMatchObject({
    ticketId: 'T1',
    message: '充值工单已创建，请按工单说明扫码付款，并上传付款截图。',
  });
  beginAccountScope({ actor_user_id: 2 });
  expect(readPendingRechargeTicket()).toBeUndefined();
  // The proof of the first account arrives after the second has signed in.
  storePendingRechargeTicket(ticket, first);
  expect(readPendingRechargeTicket()).toBeUndefined();
  // The record was written under `first`, yet a newly begun scope of the same account must match
  // it.
  beginAccountScope({ actor_user_id: 1 });
  expect(readPendingRechargeTicket()?.ticketId).toBe('T1');
  clearPendingRechargeTicket();
  expect(readPendingRechargeTicket()).toBeUndefined();
});

test('a damaged record counts as none', () => {
  // The text breaks off after the name. The key is spelled out here and has to follow the one in
  // pending-ticket.ts.
  sessionStorage.setItem('plrn:pendingRechargeTicket', '{"ticketId":');
  expect(readPendingRechargeTicket()).toBeUndefined();
});
