import { type AccountScopeSnapshot, currentAccountScope } from '../../core/base/account-scope.ts';
import { readStoredJson, writeStoredJson } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import type { WalletType } from './recharge-fields.ts';

/** A request for points: first what is to be paid, then also the ticket that asks for them. */
export interface PendingRechargeTicket {
  /** '' until the service has taken the request. */
  ticketId: string;
  requestId: string;
  packageId: string;
  walletType?: WalletType | undefined;
  packageName: string;
  message: string;
  createdAt: string;
  paymentQrUrl: string;
  paymentUrl: string;
  paymentAccount: string;
  paymentAmount: string;
}

/** One for the whole program, so that the record names its account. */
const pendingRechargeTicketKey = 'plrn:pendingRechargeTicket';

/** Leaves the request for the ticket page, until its user has seen it or the program ends. */
export function storePendingRechargeTicket(
  ticket: PendingRechargeTicket,
  { accountScope }: AccountScopeSnapshot = currentAccountScope(),
): void {
  writeStoredJson(sessionStorage, pendingRechargeTicketKey, { ...ticket, accountScope });
}

/** The request that the signed-in account has made last. */
export function readPendingRechargeTicket(): PendingRechargeTicket | undefined {
  const stored = readStoredJson(sessionStorage, pendingRechargeTicketKey);
  if (!isRecord(stored) || stored.accountScope !== currentAccountScope().accountScope) return undefined;
  const text = (name: keyof PendingRechargeTicket) => recordText(stored, [name]);
  return {
    ticketId: text('ticketId'),
    requestId: text('requestId'),
    packageId: text('packageId'),
    packageName: text('packageName'),
    message: text('message') || '充值工单已创建，请按工单说明扫码付款，并上传付款截图。',
    createdAt: text('createdAt'),
    paymentQrUrl: text('paymentQrUrl'),
    paymentUrl: text('paymentUrl'),
    paymentAccount: text('paymentAccount'),
    paymentAmount: text('paymentAmount'),
  };
}

export function clearPendingRechargeTicket(): void {
  sessionStorage.removeItem(pendingRechargeTicketKey);
}
