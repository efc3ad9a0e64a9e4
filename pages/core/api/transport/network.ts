import type { BridgeApiReply, BridgeApiRequest } from '../../../../bridge/cloud.ts';
import type { DesktopBridge } from '../../../../bridge/desktop-bridge.ts';
import { desktopBridge } from '../../base/desktop.ts';

/** The two roads to the service: the host, where there is one, and the page's own client. */
export interface Network {
  bridge?: Partial<DesktopBridge> | undefined;
  fetch: typeof fetch;
}

export function pageNetwork(): Network {
  return { bridge: desktopBridge(), fetch: (...request) => fetch(...request) };
}

/** The host's reply; nothing when the host could not be reached. */
export async function askHost(
  apiRequest: DesktopBridge['apiRequest'],
  request: BridgeApiRequest,
): Promise<BridgeApiReply | undefined> {
  try {
    return await apiRequest(request);
  } catch (error) {
    const saysWhy = error instanceof Error && !/failed to fetch|fetch failed|network/i.test(error.message);
    if (saysWhy || hasName(error, 'AbortError') || hasName(error, 'TimeoutError')) throw error;
    return undefined;
  }
}

export const hasName = (error: unknown, name: string): boolean => error instanceof Error && error.name === name;
