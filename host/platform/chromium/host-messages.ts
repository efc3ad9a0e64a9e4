/** What the page sends to the host. */
export type PageMessage =
  | { kind: 'call'; call: number; channel: string; args: unknown[] }
  /** A key that belongs to an item of the application menu. */
  | { kind: 'accelerator'; key: string };

/** What the host sends to the page. */
export type HostMessage =
  | { kind: 'reply'; call: number; value: unknown }
  | { kind: 'failure'; call: number; error: string }
  | { kind: 'event'; channel: string; value: unknown };

/** The functions in the page by which the page speaks and the host answers. */
export const speakName = 'plrnSpeak';
export const hearName = 'plrnHear';

/**
 * A message travels as base64 text over the browser's debugging pipe. That takes seconds for a large picture, so a longer
 * one is left at the page's server, and only its name there, behind this sign, is sent. To the page also the number of the
 * call that it answers, behind a colon.
 */
export const depositSign = '@';
export const longestText = 64 * 1024;

export interface BridgeSettings {
  /** Title of the window. */
  title: string;
  /** Address of the page's server. */
  server: string;
  platform: string;
  /** Accelerators of the application menu. */
  accelerators: string[];
}
