import { localSchemes } from '../platform.ts';
import type { InterceptedRequest } from './intercept-requests.ts';
import { toLocalAddress, toWebAddress } from './reserved-addresses.ts';

export type SchemeHandlers = ReadonlyMap<string, (request: Request) => Promise<Response>>;

export const localPatterns = localSchemes.flatMap(({ scheme }) => [`${scheme}://*`, toWebAddress(`${scheme}://*`)]);

/** Media are played from pieces, so that a seek or a broken-off playback doesn't read a whole video. */
const mediaPiece = 1024 * 1024;

export async function answerLocalRequest(
  { address, method, headers, isForMedia }: InterceptedRequest,
  handlers: SchemeHandlers,
): Promise<Response> {
  const local = toLocalAddress(address);
  // The player asks for ranges only over the web's schemes. Its element keeps the address.
  if (isForMedia && address === local) return redirect(toWebAddress(local));

  const openRange = /^bytes=(\d+)-$/.exec(headers.get('range') ?? '');
  if (openRange) {
    const start = Number(openRange[1]);
    headers.set('range', `bytes=${start}-${start + mediaPiece - 1}`);
  }
  const answer = handlers.get(new URL(local).protocol.slice(0, -1));
  if (!answer) throw new Error(`Nothing serves ${local}`);
  return answer(new Request(local, { method, headers }));
}

const redirect = (location: string) => new Response(null, { status: 307, headers: { location } });
