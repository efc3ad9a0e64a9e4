import { firstPresentField } from '../../core/base/reply-readers.ts';

export type WalletType = 'image' | 'video';

/** Packages without a wallet are for pictures; those of an unknown one are for nobody. */
export function walletTypeOf(value: unknown): WalletType | undefined {
  if ((value ?? '') === '') return 'image';
  return value === 'image' || value === 'video' ? value : undefined;
}

export function rechargePackageId(rechargePackage: unknown): string {
  return firstPresentField(rechargePackage, ['package_id', 'packageId', 'id']);
}

/** Adds a unit such as 天 unless the service has written it already. */
export function appendHint(text: string, hint: string): string {
  return text && hint && !text.includes(hint) ? `${text} ${hint}` : text;
}
