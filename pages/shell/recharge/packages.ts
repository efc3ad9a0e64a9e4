/*
 * Turns the service's reply about recharging into sorted groups of packages with ready texts and
 * flags. `rechargePackageGroups` reads the groups and hands their records to `packageView`, which
 * tries several names for most fields. The results then pass through `groupsForWallet` and
 * `selectedPackage` to find what is shown and chosen, and `paymentRefusal` tells whether it can be
 * paid for. None of these functions changes its input.
 */
import { looseBoolean } from '../../core/base/flags.ts';
import type { Fields } from '../../core/base/read-first.ts';
import {
  finiteNumberOr,
  firstNonBlankValue,
  firstPresentField,
  recordOrEmpty,
  recordText,
} from '../../core/base/reply-readers.ts';
import { type PaymentInfo, rechargePaymentInfo } from './payment-info.ts';
import { appendHint, rechargePackageId, type WalletType, walletTypeOf } from './recharge-fields.ts';

export interface RechargePackageView extends PaymentInfo {
  /** Also for packages without an id. */
  key: string;
  /**
   * Empty when the service sent none; such a package can't be bought.
   */
  packageId: string;
  /** Undefined: the service names a wallet that this program doesn't know. */
  walletType: WalletType | undefined;
  displayName: string;
  subtitleText: string;
  /** The price, as the service words it. */
  amountText: string;
  pointsText: string;
  /**
   * A label from the service, else a number of days with its unit; '' when neither is there.
   */
  validityText: string;
  badgeText: string;
  bonusText: string;
  recommendFlag: boolean;
  primaryFlag: boolean;
  canPurchaseFlag: boolean;
  /** Why it can't be bought; '' when it can. */
  unavailableText: string;
  /**
   * True just for the exact type 'temporary'.
   */
  isTemporary: boolean;
  endAtText: string;
  limitPerUserText: string;
  /**
   * The service's number, else the place in its list.
   */
  sortOrder: number;
}

export interface RechargePackageGroup {
  groupId: string;
  groupName: string;
  sortOrder: number;
  packages: readonly RechargePackageView[];
}

/**
 * What is no list gives an empty one. Entries that are no records become empty ones and go too, so
 * positions are counted over filled records alone.
 */
const filledRecords = (list: unknown): Fields[] =>
  Array.isArray(list) ? list.map(recordOrEmpty).filter((record) => Object.keys(record).length > 0) : [];

/**
 * A record without a usable number takes its position, which is then compared with the explicit
 * numbers of others: the third record gets 2 and stands after one with '1'.
 */
const orderOf = (record: Fields, position: number) =>
  finiteNumberOr(firstNonBlankValue(record, ['sort_order', 'sortOrder']), position);

/**
 * Sorting is stable, so equal numbers keep the service's order.
 */
const byOrder = (a: { sortOrder: number }, b: { sortOrder: number }) => a.sortOrder - b.sortOrder;

export function rechargePackageGroups(reply: unknown): RechargePackageGroup[] {
  const { groups, data } = recordOrEmpty(reply);
  // A list at the top wins even when empty; `data` is read just when there is none.
  return filledRecords(Array.isArray(groups) ? groups : recordOrEmpty(data).groups)
    .map((group, position) => {
      // Needed before the packages are read, since it begins their keys. Without an id, the first
      // group becomes `group_0`.
      const groupId = firstPresentField(group, ['group_id', 'groupId', 'id'], `group_${position}`);
      return {
        groupId,
        groupName: firstPresentField(group, ['group_name', 'groupName', 'name', 'title'], '未分组套餐'),
        sortOrder: orderOf(group, position),
        packages: filledRecords(group.packages)
          .map((fields, place) => packageView(fields, groupId, place))
          .sort(byOrder),
      };
    })
    .sort(byOrder);
}

function packageView(fields: Fields, groupId: string, position: number): RechargePackageView {
  const text = (...names: string[]) => firstPresentField(fields, names);
  // The fallback holds when the fields are absent or unclear: a missing `enabled` counts as true,
  // a missing `recommend` as false.
  const flag = (fallback: boolean, ...names: string[]) => looseBoolean(firstNonBlankValue(fields, names), fallback);
  const packageId = rechargePackageId(fields);
  // All three must hold: an id, and neither of the two flags switched off. With 'no' for
  // `enabled`, a true `can_purchase` doesn't help.
  const canPurchaseFlag = packageId !== '' && flag(true, 'enabled') && flag(true, 'can_purchase', 'canPurchase');
  // The key uses the position before sorting, so the second package without an id in `group_0` is
  // `group_0/1` wherever it ends up. The payment fields are spread last and would replace any of
  // the same name above.
  return {
    key: `${groupId}/${packageId || position}`,
    packageId,
    walletType: walletTypeOf(fields.wallet_type),
    displayName: text('name', 'title', 'label') || '未命名套餐',
    subtitleText: text('subtitle', 'description', 'summary'),
    amountText: text('amount', 'price', 'amount_label', 'amountLabel', 'price_label', 'priceLabel'),
    pointsText: text('points', 'point', 'request_count', 'requestCount', 'points_label', 'pointsLabel'),
    validityText:
      text('validity_label', 'validityLabel', 'valid_period_label', 'validPeriodLabel') ||
      appendHint(text('valid_days', 'validDays', 'validity_days', 'validityDays'), '天'),
    badgeText: text('badge', 'tag', 'label_badge', 'labelBadge'),
    bonusText: text('bonus_label', 'bonusLabel'),
    recommendFlag: flag(false, 'recommend', 'recommended'),
    primaryFlag: flag(false, 'primary', 'is_primary', 'isPrimary'),
    canPurchaseFlag,
    unavailableText: canPurchaseFlag
      ? ''
      : text('unavailable_reason', 'unavailableReason', 'disabled_reason', 'disabledReason', 'reason') ||
        '该套餐暂不可购买',
    isTemporary: text('package_type', 'packageType', 'type') === 'temporary',
    endAtText: text('end_at', 'endAt', 'expire_at', 'expireAt'),
    limitPerUserText: text('limit_per_user', 'limitPerUser'),
    sortOrder: orderOf(fields, position),
    ...rechargePaymentInfo(fields),
  };
}

/** Settings of the page beside its packages. */
export function rechargePageConfig(reply: unknown) {
  const top = recordOrEmpty(reply);
  // Fields at the top of the reply win over those of the same name in `data`.
  const settings = { ...recordOrEmpty(top.data), ...top };
  return {
    notice: recordText(settings, ['recharge_notice', 'rechargeNotice']),
    supportWechat: recordText(settings, ['support_wechat', 'supportWechat']),
    supportQq: recordText(settings, ['support_qq', 'supportQq']),
  };
}

export type RechargePageConfig = ReturnType<typeof rechargePageConfig>;

/** What one wallet can be filled with. */
export function groupsForWallet(groups: readonly RechargePackageGroup[], wallet: WalletType): RechargePackageGroup[] {
  // Makes new group objects but keeps the package objects and their order. A package whose wallet
  // is undefined matches no wallet, and groups left empty are dropped.
  return groups
    .map((group) => ({ ...group, packages: group.packages.filter(({ walletType }) => walletType === wallet) }))
    .filter(({ packages }) => packages.length > 0);
}

/** The chosen package, else the one that is offered first. */
export function selectedPackage(
  packages: readonly RechargePackageView[],
  key: string,
): RechargePackageView | undefined {
  // Limits the automatic choice to what can be bought; the lookup by key searches all packages, so
  // that a user can stay on one that is unavailable.
  const purchasable = packages.filter(({ canPurchaseFlag }) => canPurchaseFlag);
  // Primary and recommended weigh the same here, so the earlier of the two wins. If nothing can be
  // bought, the first package is taken, and an empty list gives undefined.
  return (
    packages.find((offered) => offered.key === key) ??
    purchasable.find(({ primaryFlag, recommendFlag }) => primaryFlag || recommendFlag) ??
    purchasable[0] ??
    packages[0]
  );
}

/** Why the package can't be paid for now; '' when it can. */
export function paymentRefusal({ packageId, unavailableText }: RechargePackageView): string {
  // The missing id is tested first, because `unavailableText` is filled in that case too and would
  // give a less fitting reason.
  return packageId ? unavailableText : '套餐配置未读取完成，请刷新套餐后重试。';
}
