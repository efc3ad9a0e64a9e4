import { desktopBridge } from './desktop.ts';
import { race } from './race.ts';

const longestWaitMs = 5_000;

const underWay = new Set<Promise<unknown>>();

/** What the seller has changed is on its way to the service, and would be lost if the program ended first. */
export function finishBeforeClosing<Result>(change: Promise<Result>): Promise<Result> {
  underWay.add(change);
  const forget = () => underWay.delete(change);
  change.then(forget, forget);
  return change;
}

async function untilFinished(): Promise<void> {
  while (underWay.size > 0) await Promise.allSettled(underWay);
}

/** To be awaited before the program ends. */
export const readyToClose = (): Promise<void> => race({ timeoutMs: longestWaitMs }, untilFinished).catch(() => {});

/** Closing the window ends the program. */
export async function closeWindow(): Promise<void> {
  await readyToClose();
  await desktopBridge()?.closeWindow?.();
}
