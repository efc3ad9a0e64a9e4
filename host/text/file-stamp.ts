import { randomBytes } from 'node:crypto';

const digits = (value: number, length = 2) => String(value).padStart(length, '0');
const localDay = (now: Date) => digits(now.getFullYear(), 4) + digits(now.getMonth() + 1) + digits(now.getDate());
const localTime = (now: Date) => digits(now.getHours()) + digits(now.getMinutes()) + digits(now.getSeconds());

/** Local time and six random digits for file names and ids. Not unique by itself: create the file exclusively. */
export function uniqueStamp(now = new Date()): string {
  return `${localDay(now)}${localTime(now)}${digits(now.getMilliseconds(), 3)}_${randomBytes(3).toString('hex')}`;
}

/** Local time for the names of folders that people read. */
export const compactLocalTimestamp = (now = new Date()): string => `${localDay(now)}_${localTime(now)}`;
