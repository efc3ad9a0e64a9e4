import type { DesktopBridge } from '../../../bridge/desktop-bridge.ts';

declare global {
  interface Window {
    /** Absent when the pages run outside the program, in a plain browser. */
    readonly pelorin?: Partial<DesktopBridge>;
  }
}

/** What the host offers to this page. Take it when it is needed: tests and other windows have none. */
export function desktopBridge(): Partial<DesktopBridge> | undefined {
  return typeof window === 'undefined' ? undefined : window.pelorin;
}
