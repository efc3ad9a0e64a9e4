/*
 * Checks how replies about packages are read, ordered, split by wallet and offered. The packages
 * come from the real parser, so the tests of choice and refusal also rest on its defaults, such as
 * that a package with an id can be bought unless a field says otherwise.
 */
import { expect, test } from 'vitest';
import { groupsForWallet, paymentRefusal, rechargePackageGroups, selectedPackage } from './packages.ts';

/**
 * The group has no id and stands first, so keys begin with `group_0/`.
 */
const read = (...packages: object[]) => rechargePackageGroups({ data: { groups: [{ packages }] } })[0]?.packages ?? [];

test('groups and packages stand in the order of the service, empty ones are dropped', () => {
  // The groups at the top win over those in `data`. Empty records go before positions are counted.
  // 'b' takes 0 from its position and 'c' has 0 from its text, so they keep their order, and 'a'
  // with -1 moves ahead. A group without packages stays.
  const groups = rechargePackageGroups({
    groups: [
      { name: '常规', packages: [{ id: 'b' }, {}, { id: 'c', sort_order: '0' }, null, { id: 'a', sortOrder: -1 }] },
      {},
      { group_id: 7, groupName: '活动', sort_order: -2 },
    ],
    data: { groups: [] },
  });
  expect(groups.map(({ groupId, groupName }) => [groupId, groupName])).toEqual([
    ['7', '活动'],
    ['group_0', '常规'],
  ]);
  expect(groups[1]?.packages.map(({ packageId }) => packageId)).toEqual(['a', 'b', 'c']);
});

// Just the fields named in a row are compared. The rows pin which name wins: a label over a number
// of days, a QR image from the payment record over the package's own. File and network-share
// addresses are read as no QR image, and a `payment` that is no record is passed over.
test.each([
  [
    { id: 1, valid_days: 30 },
    { validityText: '30 天', canPurchaseFlag: true, unavailableText: '' },
  ],
  [{ id: 1, validDays: '30天' }, { validityText: '30天' }],
  [{ id: 1, validity_label: '长期', valid_days: 30 }, { validityText: '长期' }],
  [
    { id: 1, enabled: 'no' },
    { canPurchaseFlag: false, unavailableText: '该套餐暂不可购买' },
  ],
  [
    { id: 1, canPurchase: 0, reason: '已售罄' },
    { canPurchaseFlag: false, unavailableText: '已售罄' },
  ],
  [
    { name: ' 体验 ', recommended: 1 },
    { displayName: '体验', recommendFlag: true, canPurchaseFlag: false },
  ],
  [
    { id: 1, price: 99, pay: { price: '¥99', qrcode: { url: 'https://q' } } },
    { amountText: '99', paymentAmount: '¥99' },
  ],
  [{ id: 1, qr_url: 'https://own', payment: { qr: { image: 'https://q' } } }, { paymentQrUrl: 'https://q' }],
  [{ id: 1, qr_url: 'data:image/png;base64,AA==' }, { paymentQrUrl: 'data:image/png;base64,AA==' }],
  [{ id: 1, qr_url: 'file://server/share/q.png' }, { paymentQrUrl: '' }],
  [{ id: 1, pay: { qr: { url: '//server/share/q.png' } } }, { paymentQrUrl: '' }],
  [
    { id: 1, payment: 'x', payUrl: 'https://p', wechat: 'pelorin' },
    { paymentUrl: 'https://p', paymentAccount: 'pelorin' },
  ],
])('%j is read as %j', (fields, view) => {
  expect(read(fields)[0]).toMatchObject(view);
});

test('a package belongs to its wallet, or to none', () => {
  const packages = [{ id: 1 }, { id: 2, wallet_type: 'video' }, { id: 3, wallet_type: 'gold' }];
  // A package without a wallet goes to 'image'; the unknown 'gold' shows in neither. The second
  // group holds just a video package, so it vanishes for 'image'.
  const groups = rechargePackageGroups({ groups: [{ packages }, { packages: packages.slice(1, 2) }] });
  const shown = (wallet: 'image' | 'video') =>
    groupsForWallet(groups, wallet).map((group) => group.packages.map(({ packageId }) => packageId));
  expect([shown('image'), shown('video')]).toEqual([[['1']], [['2'], ['2']]]);
});

test('the first choice is a recommended package that can be bought', () => {
  // Primary, yet not offered first, because it can't be bought.
  const soldOut = { id: 'sold-out', enabled: false, primary: true };
  const plain = { id: 'plain' };
  const recommended = { id: 'recommended', recommend: 'yes' };
  const choice = (packages: object[], key = '') => selectedPackage(read(...packages), key)?.packageId;
  expect(choice([soldOut, plain, recommended])).toBe('recommended');
  expect(choice([soldOut, plain])).toBe('plain');
  expect(choice([soldOut])).toBe('sold-out');
  // A choice already made stands, even for a package that can't be bought.
  expect(choice([soldOut, plain, recommended], 'group_0/sold-out')).toBe('sold-out');
  expect(choice([])).toBeUndefined();
});

test('says why a package can not be paid for', () => {
  // Without an id the refusal is about the incomplete reading, although such a package has an
  // `unavailableText` of its own.
  expect(read({ id: 1 }, { name: 'x' }, { id: 2, enabled: false }).map(paymentRefusal)).toEqual([
    '',
    '套餐配置未读取完成，请刷新套餐后重试。',
    '该套餐暂不可购买',
  ]);
});
