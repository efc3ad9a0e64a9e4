import { appendFile } from 'node:fs/promises';
import path from 'node:path';
import type { OutfitDiagnosticEvent } from '../../bridge/cloud.ts';
import type { Platform } from '../platform/platform.ts';

/** One line of the log. `time` is now unless the caller noted an earlier moment. */
export interface ApiDebugLogLine {
  time?: string;
  /** The HTTP method; "LOCAL" for a step of the host, "DOWNLOAD" for a media download. */
  method?: string;
  host?: string;
  /** Path without query, or the step's name. */
  path?: string;
  body?: unknown;
  ok?: boolean;
  status?: number;
  statusText?: string;
  /** Masked by the caller. */
  response?: string;
  /** Ranged video downloads. */
  startByte?: number;
  endByte?: number;
  totalBytes?: number;
  receivedBytes?: number;
  attempt?: number;
}

/** An event that the outfit pages record. */
interface OutfitLogLine extends OutfitDiagnosticEvent {
  event: 'outfit';
}

type DataFolder = Pick<Platform, 'folder'>;

export const apiDebugLogPath = (platform: DataFolder): string =>
  path.join(platform.folder('userData'), 'api_debug_2_0_1.log');

/** Appends one line. A log that can't be written never disturbs the work that it tells of. */
export async function appendApiDebug(platform: DataFolder, line: ApiDebugLogLine | OutfitLogLine): Promise<void> {
  try {
    await appendFile(apiDebugLogPath(platform), `${JSON.stringify({ time: new Date().toISOString(), ...line })}\n`);
  } catch {}
}
