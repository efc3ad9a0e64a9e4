import { isRecord } from '../../core/base/read-first.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { PoseRequestBody } from './request-body.ts';

/** What is kept of a request beside what was sent. */
export interface PoseRequestTags {
  /** After a restart the same photo is known by it. */
  photoFile?: string;
  /** The folder that showed at the press: its pictures belong there, whatever the page shows by then. */
  outputDir?: string;
  /** Of one of several. */
  batchId?: string;
  batchIndex?: number;
  folderPhotoKey?: string;
  folderPhotoName?: string;
}

/** One paid request. Its body is kept exactly as it was sent. */
export interface PosePendingRecord extends PoseRequestTags {
  /** "submit_unknown": it may have left, so it is looked up and never sent again. */
  status: 'submit_unknown' | 'accepted' | 'quote_changed';
  body: PoseRequestBody;
  mainTaskId?: string;
  queryRoute?: 'v2';
  /** Why the service refused it. It is open until the service doesn't know it either. */
  refusal?: string;
  /** Its task has ended without a picture. */
  hasEnded?: true;
}

/** Without its time, which a copy of the photo doesn't share. */
export const photoFileOf = (file: Pick<File, 'name' | 'size'> | undefined): string =>
  file ? `${file.size} ${file.name}` : '';

const unreadable = '本地任务记录读取失败，请联系客服';

/** Throws when the document is damaged: then nothing may be sent. */
export function parsePendingRecords(text: string | null): PosePendingRecord[] {
  if (text === null) return [];
  const items = itemsIn(text);
  const isValid = items.every(
    (item) => isRecord(item) && isRecord(item.body) && typeof item.body.clientRequestId === 'string',
  );
  refuseUnless(isValid, unreadable);
  return items as PosePendingRecord[];
}

function itemsIn(text: string): unknown[] {
  try {
    const value: unknown = JSON.parse(text);
    // Earlier versions kept a single record.
    return isRecord(value) && Array.isArray(value.items) ? value.items : [value];
  } catch {
    return [undefined];
  }
}

export const pendingRecordsText = (items: readonly PosePendingRecord[]) => JSON.stringify({ version: 2, items });

/** Whether the request is one of several, which have cards of their own. */
export const hasCard = ({ body, batchId }: PosePendingRecord): boolean => body.mode === 'image' || Boolean(batchId);
