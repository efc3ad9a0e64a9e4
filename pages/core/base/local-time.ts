/** Made once: a new one for each row of a long list would cost more than the row. */
const dateAndTime = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
  hourCycle: 'h23',
});

/** Date and time on this computer. A text that is no time stays as it is. */
export function localTimeText(time = ''): string {
  if (!time) return '-';
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : dateAndTime.format(date);
}
