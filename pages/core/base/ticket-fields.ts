import type { Fields } from './read-first.ts';
import { objectRecordsFromPayload } from './reply-lists.ts';
import { recordText } from './reply-readers.ts';

export const ticketTypeLabels = {
  recharge: '充值提交',
  software_bug: '软件故障',
  generation_failed: '生成失败',
  billing_abnormal: '扣点异常',
  login_device_limited: '登录设备受限',
  consultation: '功能咨询',
};

export type TicketType = keyof typeof ticketTypeLabels;

export function ticketTypeLabel(type: string): string {
  return Object.hasOwn(ticketTypeLabels, type) ? ticketTypeLabels[type as TicketType] : type || '工单';
}

export function ticketListFromReply(reply: unknown): Fields[] {
  return objectRecordsFromPayload(reply, ['tickets', 'items', 'records', 'list']);
}

export function ticketMessagesFromReply(reply: unknown): Fields[] {
  return objectRecordsFromPayload(reply, ['messages', 'replies', 'comments', 'logs']);
}

/** '' for a ticket that the service has not numbered: nothing can be asked about it. */
export function ticketNumberOf(ticket: unknown): string {
  return recordText(ticket, ['ticket_id', 'ticketId', 'id', 'number']);
}

export function ticketIdOf(ticket: unknown): string {
  return ticketNumberOf(ticket) || '未知工单';
}

const cutNote = '\n\n[诊断内容过长，客户端已自动截断。]';

/** The longest content that the service takes for a new ticket. */
export const ticketContentMaxLength = 4_500;

/** The end goes and a note says so. Lengths are UTF-16 code units, as the service counts them, note included. */
export function limitTicketText(text: string, maximum: number): string {
  const trimmed = text.trim();
  return trimmed.length <= maximum ? trimmed : trimmed.slice(0, maximum - cutNote.length) + cutNote;
}

export function limitTicketContent(content: string): string {
  return limitTicketText(content, ticketContentMaxLength);
}

export function limitTicketReplyContent(content: string): string {
  return limitTicketText(content, 5_000);
}
