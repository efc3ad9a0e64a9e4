/*
 * Collects the payment details of a package from the many spellings a reply may use and gives them
 * under fixed names. A payment record inside the package is searched first and the package itself
 * last, so the inner values win.
 */
import { isDrawableAddress } from '../../core/base/drawable-address.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { firstNonBlankValue, recordOrEmpty, recordText } from '../../core/base/reply-readers.ts';

export interface PaymentInfo {
  /** Address of the picture to scan. The program has none of its own. */
  paymentQrUrl: string;
  paymentUrl: string;
  /** The payee. */
  paymentAccount: string;
  paymentAmount: string;
  /**
   * When this is empty, the draft puts its own text in its place.
   */
  paymentMessage: string;
}

const paymentNames = [
  ...['payment', 'payment_info', 'paymentInfo', 'pay', 'pay_info', 'payInfo'],
  ...['recharge_payment', 'rechargePayment'],
];
const qrNames = ['qr', 'qrcode', 'qr_code', 'qrCode'];

/**
 * On the package itself only these names count for the code. A plain `image` is accepted inside
 * the payment record or its QR record, but not on the package.
 */
const qrAddressNames = [
  ...['qr_url', 'qrUrl', 'qrcode_url', 'qrcodeUrl', 'qr_code_url', 'qrCodeUrl'],
  ...['payment_qr_url', 'paymentQrUrl', 'pay_qr_url', 'payQrUrl'],
];
const pictureNames = ['image', 'image_url', 'imageUrl'];
/**
 * The bare `url` is added to these for the payment record alone.
 */
const pageNames = ['payment_url', 'paymentUrl', 'pay_url', 'payUrl'];
const payeeNames = [
  ...['account', 'account_name', 'accountName', 'payee', 'payee_name', 'payeeName'],
  ...['receiver', 'receiver_name', 'receiverName', 'wechat', 'alipay', 'payment_account', 'paymentAccount'],
];
const amountNames = [
  ...['amount', 'amount_text', 'amountText', 'amount_label', 'amountLabel'],
  ...['price', 'price_text', 'priceText'],
];
const instructionNames = ['next_action', 'nextAction', 'instruction', 'instructions'];

/** How to pay for a package. The service writes it into the package itself or into a record inside it. */
export function rechargePaymentInfo(rechargePackage: Fields): PaymentInfo {
  const payment = recordOrEmpty(firstNonBlankValue(rechargePackage, paymentNames));
  const qr = recordOrEmpty(firstNonBlankValue(payment, qrNames));
  // The package fills only what the payment record lacks: a payment of { account: 'A' } in a
  // package with { account: 'B', price: '¥9' } gives the payee 'A' and the amount '¥9'.
  const fromBoth = (names: readonly string[]) => recordText(payment, names) || recordText(rechargePackage, names);
  // The first address found wins, and only that one is then checked. If it cannot be drawn, the
  // result is '' and the dialog shows its warning instead of a picture.
  const qrAddress =
    recordText(payment, [...qrAddressNames, ...pictureNames]) ||
    recordText(qr, ['url', ...pictureNames, 'qr_url', 'qrUrl']) ||
    recordText(rechargePackage, qrAddressNames);
  return {
    paymentQrUrl: isDrawableAddress(qrAddress) || /^data:image\//i.test(qrAddress) ? qrAddress : '',
    paymentUrl: recordText(payment, [...pageNames, 'url']) || recordText(rechargePackage, pageNames),
    paymentAccount: fromBoth(payeeNames),
    paymentAmount: fromBoth(amountNames),
    paymentMessage:
      recordText(payment, ['message', ...instructionNames]) ||
      recordText(rechargePackage, ['payment_message', 'paymentMessage', ...instructionNames]),
  };
}
