import type { Session } from './devtools.ts';

export interface InterceptedRequest {
  address: string;
  method: string;
  headers: Headers;
  isForMedia: boolean;
}

/** Answers the session's requests to the given addresses before they leave the browser. A rejection fails the request. */
export function interceptRequests(
  session: Session,
  patterns: string[],
  answer: (request: InterceptedRequest) => Promise<Response>,
): Promise<unknown> {
  session.on('Fetch.requestPaused', async ({ requestId, request, resourceType }) => {
    try {
      const response = await answer({
        address: request.url,
        method: request.method,
        headers: new Headers(request.headers),
        isForMedia: resourceType === 'Media',
      });
      await session.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: response.status,
        responseHeaders: [...response.headers].map(([name, value]) => ({ name, value })),
        body: Buffer.from(await response.arrayBuffer()).toString('base64'),
      });
    } catch {
      // This one fails too when the page no longer waits.
      await session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }).catch(() => {});
    }
  });
  return session.send('Fetch.enable', { patterns: patterns.map((urlPattern) => ({ urlPattern })) });
}
