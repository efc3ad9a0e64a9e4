/** What the page's end of the bridge sends to the host. */
export type PageRequest =
  | { kind: 'call'; channel: string; args: unknown[] }
  /** Held until the host has events for the page. */
  | { kind: 'events' }
  /** A key that belongs to an item of the application menu. */
  | { kind: 'accelerator'; key: string };

export type CallReply = { value: unknown } | { error: string };
export type HostEvents = [channel: string, value: unknown][];

/** The function by which a new document says its name, so that the host knows whose requests follow. */
export const introduction = 'plrnIntroduce';

export interface BridgeSettings {
  platform: string;
  /** Accelerators of the application menu. */
  accelerators: string[];
}
