import { accountSessionOperations, loginOperations } from './account.ts';
import { agentOperations } from './agent.ts';
import { assetOperations } from './assets.ts';
import { cloudOperations } from './cloud.ts';
import { collectorOperations } from './collector.ts';
import { folderOperations, windowOperations } from './desktop.ts';
import { hostEvents } from './events.ts';
import { imageOperations } from './images.ts';
import type { HostEvent, Operation } from './operation.ts';
import { poseOperations } from './pose.ts';
import { projectOperations } from './projects.ts';
import { templateOperations } from './templates.ts';
import { videoToolOperations } from './video-tools.ts';

/** The request operations that stand directly in `pelorin`. */
export const operations = {
  ...windowOperations,
  ...folderOperations,
  ...loginOperations,
  ...cloudOperations,
  ...imageOperations,
  ...assetOperations,
  ...agentOperations,
  ...templateOperations,
  ...videoToolOperations,
  ...collectorOperations,
  ...poseOperations,
  ...projectOperations,
};

type Call<O> = O extends Operation<infer Args, infer Reply> ? (...args: Args) => Promise<Reply> : never;
type Subscription<E> =
  E extends HostEvent<infer Payload> ? (listener: (payload: Payload) => void) => () => void : never;
type Calls<Table> = { readonly [Name in keyof Table]: Call<Table[Name]> };

/** The one object that joins page and host: `window.pelorin`. */
export type DesktopBridge = {
  /** The system's name as Node reports it; "win32" on Windows. */
  readonly platform: string;
  readonly platformAccountSession: Calls<typeof accountSessionOperations>;
} & Calls<typeof operations> & {
    readonly [Name in keyof typeof hostEvents]: Subscription<(typeof hostEvents)[Name]>;
  };

/** The members as plain data: what a transport needs to build the object in the page. */
export const bridgeMembers = {
  platformAccountSession: channelsOf(accountSessionOperations),
  operations: channelsOf(operations),
  events: channelsOf(hostEvents),
};

function channelsOf(table: Record<string, { channel: string }>): Record<string, string> {
  return Object.fromEntries(Object.entries(table).map(([name, { channel }]) => [name, channel]));
}
