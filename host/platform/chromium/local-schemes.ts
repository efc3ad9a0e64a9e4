import { localSchemes } from '../platform.ts';
import type { Session } from './devtools.ts';
import { servedAddress } from './served-address.ts';

/** Sends the page's requests for our own schemes on to its server, which alone can answer them in full. */
export function redirectLocalSchemes(page: Session, server: string): Promise<unknown> {
  page.on('Fetch.requestPaused', ({ requestId, request }) => {
    const responseHeaders = [{ name: 'location', value: servedAddress(server, request.url) }];
    // It fails when the page no longer waits.
    page.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders }).catch(() => {});
  });
  return page.send('Fetch.enable', { patterns: localSchemes.map(({ scheme }) => ({ urlPattern: `${scheme}://*` })) });
}
