/**
 * Turns a notice's kind and time into short Chinese texts; an unknown kind gets a general label,
 * and a time that can't be parsed shows unchanged.
 */
const kindLabels = new Map([
  ['announcement', '公告'],
  ['ticket', '工单'],
  ['system', '系统'],
]);

export function noticeKindLabel(kind: string): string {
  return kindLabels.get(kind) ?? '通知';
}

export function noticeTimeText(time: string): string {
  if (!time) return '刚刚';
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return time;
  return date.toLocaleString('zh-CN', {
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
}
