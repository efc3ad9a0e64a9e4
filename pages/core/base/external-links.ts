import { apiBaseUrl } from './client-constants.ts';
import { desktopBridge } from './desktop.ts';
import { Refusal } from './refusal.ts';

/** An absolute address; a relative one belongs to the service. '' when it is none. */
export function normalizeExternalUrl(text: string, base = apiBaseUrl): string {
  const address = text.trim();
  if (!address) return '';
  if (URL.canParse(address)) return new URL(address).href;
  return URL.canParse(address, base) ? new URL(address, base).href : '';
}

/** Opens the system's browser. The host refuses everything but http and https. */
export async function openExternalLink(text: string, base = apiBaseUrl): Promise<void> {
  const address = normalizeExternalUrl(text, base);
  if (!address) throw new Refusal('链接地址无效');
  const bridge = desktopBridge();
  if (bridge?.openExternal) await bridge.openExternal(address);
  else window.open(address, '_blank', 'noopener,noreferrer');
}

/** A page of the service's own site, such as registration. */
export function buildAccountPageUrl(path: string, query: Record<string, string | undefined> = {}): string {
  const address = new URL(path, apiBaseUrl);
  for (const [name, value = ''] of Object.entries(query)) {
    if (value.trim()) address.searchParams.set(name, value.trim());
  }
  return address.href;
}

export function openAccountPage(path: string, query?: Record<string, string | undefined>): Promise<void> {
  return openExternalLink(buildAccountPageUrl(path, query));
}

/** What was typed as an account name goes along as a phone number only when it is one. */
export function phoneParam(text: string): string {
  const phone = text.trim();
  return /^\d{6,}$/.test(phone) ? phone : '';
}
