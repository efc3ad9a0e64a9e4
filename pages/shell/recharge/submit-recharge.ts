/*
 * Turns an offered package into a draft and, together with the proofs, the draft into a ticket at
 * the service. The files go up first because the ticket carries their addresses, so a failed
 * upload leaves no ticket behind. Both calls share one handler for failures. The reply is laid
 * over a copy of the draft.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { firstNonBlankValue, rechargeReplyData, recordOrEmpty, recordText } from '../../core/base/reply-readers.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { limitTicketReplyContent } from '../../core/base/ticket-fields.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { RechargePackageView } from './packages.ts';
import type { PendingRechargeTicket } from './pending-ticket.ts';

/**
 * Makes no call; the blank numbers mark the request as not yet sent. Without an amount of its own
 * the payment takes the price of the package, such as '¥99.90'.
 */
export function draftRechargeTicket(offered: RechargePackageView): PendingRechargeTicket {
  const { packageId, walletType, displayName, paymentQrUrl, paymentUrl, paymentAccount } = offered;
  return {
    ticketId: '',
    requestId: '',
    packageId,
    walletType,
    packageName: displayName,
    message: offered.paymentMessage || '请先扫码付款，上传付款截图后才会提交充值工单。',
    createdAt: new Date().toISOString(),
    paymentQrUrl,
    paymentUrl,
    paymentAccount,
    paymentAmount: offered.paymentAmount || offered.amountText,
  };
}

/** Asks the administrators to credit a payment. Nothing reaches the service without its proof. */
export async function submitRecharge(
  client: ApiClient,
  draft: PendingRechargeTicket,
  proofs: readonly File[],
): Promise<PendingRechargeTicket> {
  // The dialog turns away an empty list before it comes to this. Here an empty list goes straight
  // on to the ticket.
  const addresses = await uploadFiles(client, proofs, 'recharge_proof').catch(failInItsOwnWords);
  const ticket = {
    type: 'recharge',
    title: `充值申请：${draft.packageName || draft.packageId}`,
    package_id: draft.packageId,
    content: limitTicketReplyContent(requestText(draft)),
    proof_urls: addresses,
    attachments: addresses,
  };
  const reply = await client.createTicket(ticket).catch(failInItsOwnWords);
  return submittedRechargeTicket(draft, reply);
}

/** Why a payment is refused stands in the reply. The words for failed calls would make a failed upload of it. */
function failInItsOwnWords(error: unknown): never {
  // An error with status 200 means that the service did answer and said no in the body. Other
  // failures pass through unchanged.
  if (!(error instanceof ApiRequestError) || error.status !== 200) throw error;
  const reason = recordText(rechargeReplyData(error.payload), ['message', 'detail', 'error_message', 'error']);
  // The reason becomes the text of a new error, with the first one as its cause. A bare { success:
  // false } gives no reason, so the error itself goes on and the caller's general words apply.
  throw reason ? new Error(reason, { cause: error }) : error;
}

/**
 * Blank fields leave no empty line: with only the id and the amount known, the text has three
 * lines.
 */
function requestText({ packageId, packageName, paymentAmount, paymentAccount }: PendingRechargeTicket): string {
  return [
    '用户已扫码付款并上传付款截图，请管理员核对入账。',
    packageId && `套餐编号：${packageId}`,
    packageName && `套餐名称：${packageName}`,
    paymentAmount && `付款金额：${paymentAmount}`,
    paymentAccount && `收款信息：${paymentAccount}`,
  ]
    .filter(Boolean)
    .join('\n');
}

const ticketNames = ['ticket', 'ticket_info', 'ticketInfo', 'work_order', 'workOrder'];
const ticketIdNames = ['ticket_id', 'ticketId', 'ticket_no', 'ticketNo', 'work_order_id', 'workOrderId', 'id'];
const requestIdNames = [
  ...['request_id', 'requestId', 'recharge_request_id', 'rechargeRequestId', 'order_id', 'orderId'],
];

/**
 * A reply without numbers is not an error. The ticket id is then '', and the dialog offers no
 * button to the ticket page.
 */
export function submittedRechargeTicket(draft: PendingRechargeTicket, reply: unknown): PendingRechargeTicket {
  const data: Fields = rechargeReplyData(reply);
  const ticket = recordOrEmpty(firstNonBlankValue(data, ticketNames));
  // All names are tried at the top before the inner record, so an `id` up there wins over a
  // `ticket_id` inside.
  const idUnder = (names: readonly string[]) => recordText(data, names) || recordText(ticket, names);
  return {
    ...draft,
    ticketId: idUnder(ticketIdNames),
    requestId: idUnder(requestIdNames),
    message: recordText(data, ['message', 'detail'], '充值工单已提交，请等待管理员核对入账。'),
    createdAt: new Date().toISOString(),
  };
}
