import { bridgeMembers, type DesktopBridge } from './desktop-bridge.ts';

/** How a page reaches its host: each desktop brings its own. */
export interface HostLink {
  /** Resolves to the host's reply, or rejects with an error whose message contains the host's. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Returns the function that removes exactly this subscription. */
  listen(channel: string, listener: (value: unknown) => void): () => void;
}

/** Builds `window.pelorin` over the desktop's link. */
export function createPageObject(link: HostLink, platform: string): DesktopBridge {
  const { platformAccountSession, operations, events } = bridgeMembers;
  const calls = (channels: Record<string, string>) =>
    members(
      channels,
      (channel) =>
        (...args: unknown[]) =>
          link.invoke(channel, ...args),
    );
  const subscriptions = members(events, (channel) => (listener: (value: unknown) => void) => {
    return link.listen(channel, listener);
  });
  return Object.freeze({
    platform,
    platformAccountSession: Object.freeze(calls(platformAccountSession)),
    ...calls(operations),
    ...subscriptions,
  }) as DesktopBridge;
}

function members<Member>(channels: Record<string, string>, member: (channel: string) => Member) {
  return Object.fromEntries(Object.entries(channels).map(([name, channel]) => [name, member(channel)]));
}
