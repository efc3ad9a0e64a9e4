import type { BridgeApiReply, BridgeApiRequest } from '../../../../bridge/cloud.ts';
import { desktopBridge } from '../../base/desktop.ts';

/** The two roads to the service: the host's proxy, where there is a host, and the page's own client. */
export interface Network {
  apiRequest?: ((request: BridgeApiRequest) => Promise<BridgeApiReply>) | undefined;
  fetch: typeof fetch;
}

export function pageNetwork(): Network {
  return { apiRequest: desktopBridge()?.apiRequest, fetch: (...request) => fetch(...request) };
}

/** The host's reply; nothing when the host could not be reached. */
export async function askHost(
  apiRequest: NonNullable<Network['apiRequest']>,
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
