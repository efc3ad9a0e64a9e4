/*
 * Shows a fixed notice of a ticket reply whose button calls onOpen; when it appears is the
 * parent's choice.
 */
import { Button } from '../../ui/index.ts';
import s from './ticket-reply-card.module.css';

export function TicketReplyCard({ onOpen }: { onOpen: () => void }) {
  return (
    <section className={s.card} role="status">
      <b>工单有新回复</b>
      <p>管理员已回复你的工单，请到工单中心查看。</p>
      <Button size="s" onClick={onOpen}>
        查看回复
      </Button>
    </section>
  );
}
