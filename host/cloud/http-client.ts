import type { Agent, RequestInit, Response } from 'undici';

export type HttpFetch = (address: string, init?: RequestInit) => Promise<Response>;

/**
 * A generation may take 20 minutes before its first header comes, and giving up on it would leave a charge uncertain.
 * So the client itself never does; each caller sets the limit of its own request.
 */
const limits = { headersTimeout: 0, bodyTimeout: 0 };
let patientAgent: Agent | undefined;

/** The host's HTTP client. It is larger than the rest of the host together, so the start doesn't wait for it. */
export const httpFetch: HttpFetch = async (address, init) => {
  // Both must come from the same package.
  const { Agent, fetch } = await import('undici');
  patientAgent ??= new Agent(limits);
  return fetch(address, { ...init, dispatcher: patientAgent });
};
