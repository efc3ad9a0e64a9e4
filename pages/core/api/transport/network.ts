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

/** A small packed reply may unpack to gigabytes. */
const mostBytes = 100 * 1024 ** 2;

/** The text of a reply that came over the page's own client. One that goes on too long fails. */
export function textOfReply({ body }: Response): Promise<string> {
  let size = 0;
  const limit = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(piece, output) {
      size += piece.length;
      if (size > mostBytes) throw new TypeError('the reply is too large');
      output.enqueue(piece);
    },
  });
  return new Response(body?.pipeThrough(limit)).text();
}

export const hasName = (error: unknown, name: string): boolean => error instanceof Error && error.name === name;
