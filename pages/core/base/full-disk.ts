import type { DesktopBridge } from '../../../bridge/desktop-bridge.ts';
import { desktopBridge } from './desktop.ts';
import { Refusal } from './refusal.ts';

const code = 'disk_full';

/**
 * On a full disk the record of a paid request is gone with the next start, and what was paid for with it. So whoever pays
 * asks this before the record says that the request may have left: refused later, it would be looked up for good.
 */
export async function refuseFullDisk(bridge: Partial<DesktopBridge> | undefined = desktopBridge()): Promise<void> {
  if ((await bridge?.hasRoomForRecords?.()) === false) throw new Refusal('磁盘空间不足，请清理空间后重试', { code });
}

export const isFullDisk = (error: unknown): error is Refusal => error instanceof Refusal && error.code === code;
