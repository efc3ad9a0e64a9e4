import type { Agent, Dispatcher, RequestInit, Response } from 'undici';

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
  const { Agent, fetch, Response } = await import('undici');
  patientAgent ??= new Agent(limits);
  let isAnswered = false;
  const dispatcher = withoutRepeats(patientAgent, () => {
    isAnswered = true;
  });
  const reply = await fetch(address, { ...init, dispatcher }).catch((cause: unknown) => {
    // That no other server could be reached doesn't mean that the first one did nothing.
    throw isAnswered ? new TypeError('the redirect could not be followed', { cause }) : cause;
  });
  if (reply.status !== hiddenStatus) return reply;
  const { statusText, headers } = reply;
  return new Response(reply.body, { status: misdirected, statusText, headers });
};

const misdirected = 421;
/** No server answers with it. */
const hiddenStatus = 999;

/** `fetch` sends a request again by itself when it sees a 421. Paid ones must leave once, so it sees another number. */
function withoutRepeats(agent: Agent, onAnswer: () => void): Dispatcher {
  return agent.compose(
    (dispatch) => (options, handler) =>
      dispatch(options, {
        onRequestStart: (...args) => handler.onRequestStart?.(...args),
        onRequestUpgrade: (...args) => handler.onRequestUpgrade?.(...args),
        onResponseStart: (controller, status, ...rest) => {
          onAnswer();
          handler.onResponseStart?.(controller, status === misdirected ? hiddenStatus : status, ...rest);
        },
        onResponseData: (...args) => handler.onResponseData?.(...args),
        onResponseEnd: (...args) => handler.onResponseEnd?.(...args),
        onResponseError: (...args) => handler.onResponseError?.(...args),
      }),
  );
}
