import { Refusal } from '../base/refusal.ts';
import { isLostReply } from './older-requests/older-replies.ts';

/** A text has no record that leads back to it. When its reply is lost, the seller reads that it may have cost points. */
export const paidText = <Reply>(reply: Promise<Reply>): Promise<Reply> =>
  reply.catch((cause: unknown) => {
    throw isLostReply(cause) ? new Refusal('连接中断，本次可能已扣点', { cause }) : cause;
  });
