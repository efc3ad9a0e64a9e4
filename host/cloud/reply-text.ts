import type { Response } from 'undici';

/** A packed reply of 3 MB may unpack to gigabytes. */
const mostBytes = 100 * 1024 ** 2;

export class ReplyTooLargeError extends Error {}

/** The body as text. A reply that goes on too long is given up. */
export async function replyText({ body }: Response): Promise<string> {
  const decoder = new TextDecoder();
  let text = '';
  let size = 0;
  for await (const piece of body ?? []) {
    size += piece.length;
    if (size > mostBytes) throw new ReplyTooLargeError('the reply is too large');
    text += decoder.decode(piece, { stream: true });
  }
  return text + decoder.decode();
}
