/*
 * Edits and sends the reply to one ticket. The drafts live in the desk, keyed by ticket number, so
 * each ticket has its own, and text and files are each written back with the other half of the
 * draft kept.
 */
import { useStore } from 'zustand';
import { Button, TextArea } from '../../ui/index.ts';
import { OutcomeMessage } from '../outcome.tsx';
import { Attachments } from './attachments.tsx';
import { noReply, type TicketDesk } from './ticket-desk.ts';
import type { TicketView } from './ticket-view.ts';

export function ReplyForm({ desk, ticket: { number } }: { desk: TicketDesk; ticket: TicketView }) {
  const { replies, replying, outcome } = useStore(desk.state);
  // A ticket without a draft starts from the shared empty reply, which is never changed in place:
  // edits make a new object.
  const reply = replies[number] ?? noReply;
  // Without a number there is no key for a draft, so nothing can be entered or sent.
  const disabled = number === '';
  return (
    <>
      <TextArea
        label="回复内容"
        placeholder="追加回复"
        disabled={disabled}
        readOnly={replying}
        onFocus={() => desk.setWriting(true)}
        onBlur={() => desk.setWriting(false)}
        value={reply.text}
        onChange={(text) => desk.writeReply(number, { ...reply, text })}
      />
      <Attachments
        files={reply.files}
        disabled={disabled || replying}
        onChange={(files) => desk.writeReply(number, { ...reply, files })}
      />
      <OutcomeMessage outcome={outcome?.place === 'detail' ? outcome : undefined} />
      <Button kind="primary" disabled={disabled} busy={replying && '正在提交'} onClick={desk.reply}>
        追加回复
      </Button>
    </>
  );
}
