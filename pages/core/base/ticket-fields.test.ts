/*
 * Covers the length limit of ticket replies and the labels of ticket types.
 */
import { expect, test } from 'vitest';
import { limitTicketReplyContent, ticketTypeLabel } from './ticket-fields.ts';

test('a reply that is too long is cut to the limit and says so', () => {
  expect(limitTicketReplyContent(` ${'a'.repeat(5_000)} `)).toBe('a'.repeat(5_000));
  const cut = limitTicketReplyContent('a'.repeat(5_001));
  expect(cut).toHaveLength(5_000);
  expect(cut).toMatch(/a\n\n\[诊断内容过长，客户端已自动截断。\]$/);
});

// "toString" exists on every plain object, so only own keys may count as labels; an empty type
// gets 工单.
test('a ticket type without a label shows itself', () => {
  expect(['consultation', 'refund', 'toString', ''].map(ticketTypeLabel)).toEqual([
    '功能咨询',
    'refund',
    'toString',
    '工单',
  ]);
});
