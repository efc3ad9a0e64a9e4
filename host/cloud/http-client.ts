import { Agent, fetch, type RequestInit, type Response } from 'undici';

/**
 * A generation may take 20 minutes before its first header comes, and giving up on it would leave a charge uncertain.
 * So the client itself never does; each caller sets the limit of its own request.
 */
const patientAgent = new Agent({ headersTimeout: 0, bodyTimeout: 0 });

export type HttpFetch = (address: string, init?: RequestInit) => Promise<Response>;

/** The host's HTTP client. `fetch` and `Agent` must come from the same package. */
export const httpFetch: HttpFetch = (address, init) => fetch(address, { ...init, dispatcher: patientAgent });
