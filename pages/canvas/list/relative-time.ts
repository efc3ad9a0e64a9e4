const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

/** How long ago it was, and the date of what is a month old. */
export function relativeTimeText(time: string | undefined, now = Date.now()): string {
  const date = new Date(time ?? '');
  const passed = now - date.getTime();
  if (Number.isNaN(passed)) return '';
  if (passed < minute) return '刚刚';
  if (passed < hour) return `${Math.floor(passed / minute)} 分钟前`;
  if (passed < day) return `${Math.floor(passed / hour)} 小时前`;
  if (passed < 30 * day) return `${Math.floor(passed / day)} 天前`;
  const [month, dayOfMonth] = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'));
  return `${date.getFullYear()}-${month}-${dayOfMonth}`;
}
