/*
 * Checks that `conversationFromServer` pairs user messages with turns from the newest backwards,
 * so that a list cut at its old end gives no message a wrong turn.
 */
import { expect, test } from 'vitest';
import { conversationFromServer } from './records.ts';

test.each([
  ['turns', 'abc', 'bc', [undefined, 'b', 'c']],
  ['messages', 'bc', 'abc', ['b', 'c']],
])('a message that waits keeps its own turn where the record leaves out older %s', (_what, sent, begun, turnIds) => {
  const record = {
    messages: [...sent].map((id) => ({ id, role: 'user' })),
    turns: [...begun].map((id) => ({ turn_id: id })),
  };
  expect(conversationFromServer(record).messages.map(({ turnId }) => turnId)).toEqual(turnIds);
});
