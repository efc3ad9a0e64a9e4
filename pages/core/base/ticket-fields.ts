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

export function ticketIdOf(ticket: unknown): string {
  return recordText(ticket, ['ticket_id', 'ticketId', 'id', 'number'], '未知工单');
}

const cutNote = '\n\n[诊断内容过长，客户端已自动截断。]';

/** The service refuses longer texts, so the end goes and a note says so. It counts UTF-16 code units, note included. */
export function limitTicketContent(content: string, limit: number): string {
  const text = content.trim();
  return text.length <= limit ? text : text.slice(0, limit - cutNote.length) + cutNote;
}

export function limitTicketReplyContent(content: string): string {
  return limitTicketContent(content, 5_000);
}
