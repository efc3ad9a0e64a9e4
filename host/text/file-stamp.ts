import { randomBytes } from 'node:crypto';

/** Local time and six random digits for file names and ids. Not unique by itself: create the file exclusively. */
export function uniqueStamp(now = new Date()): string {
  const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()];
  const time = [
    String(now.getFullYear()).padStart(4, '0'),
    ...parts.map((part) => String(part).padStart(2, '0')),
    String(now.getMilliseconds()).padStart(3, '0'),
  ].join('');
  return `${time}_${randomBytes(3).toString('hex')}`;
}
