import { accountScopedKey } from '../../core/base/account-scope.ts';
import { accountRunKeys } from '../../core/base/storage-keys.ts';

export const templateLockChangeEvent = 'plrn-template-lock-change';

/** For the current account and this run of the program. The library itself has no lock yet. */
export function setTemplateLibraryUnlocked(isUnlocked: boolean): void {
  const key = accountScopedKey(accountRunKeys.templateUnlocked);
  if (isUnlocked) sessionStorage.setItem(key, 'true');
  else sessionStorage.removeItem(key);
  window.dispatchEvent(new Event(templateLockChangeEvent));
}
