/**
 * One request operation of the bridge. The page calls it by its name in `pelorin`; the host answers it on its channel.
 * The two type parameters never exist at run time: they tie the page's call and the host's handler to one shape.
 */
export interface Operation<Args extends readonly unknown[] = readonly unknown[], Reply = unknown> {
  readonly channel: string;
  /** Answer to a request from anyone but the trusted page. Absent: the promise rejects with `untrustedSender`. */
  readonly refused?: Reply;
  readonly types?: { args: Args; reply: Reply };
}

export const untrustedSender = 'UNTRUSTED_SENDER';

export function operation<Args extends readonly unknown[], Reply>(
  channel: string,
  answers: { refused?: Reply } = {},
): Operation<Args, Reply> {
  return { channel, ...answers };
}

/** A kind of event that the host sends to the page. */
export interface HostEvent<Payload = unknown> {
  readonly channel: string;
  readonly types?: Payload;
}

export const hostEvent = <Payload>(channel: string): HostEvent<Payload> => ({ channel });
