/*
 * Shows the selected ticket with its messages, or a hint to choose one while none is selected.
 * Undefined messages are still being read for the first time and bring a skeleton, while an empty
 * list brings neither skeleton nor list. A diagnostic log inside the ticket's content is split off
 * and put into a fold.
 */
import { MessagesSquare } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { classes, Empty, Fold, SectionHead, Skeleton } from '../../ui/index.ts';
import { diagnosticLogTitle } from './diagnostics/diagnostic-log.ts';
import type { TicketDesk } from './ticket-desk.ts';
import type { TicketView } from './ticket-view.ts';
import s from './tickets.module.css';

type TicketDetailProps = {
  ticket: TicketView | undefined;
  messages: ReturnType<TicketDesk['state']['getState']>['messages'];
};

export function TicketDetail({ ticket, messages }: TicketDetailProps) {
  return (
    <>
      <SectionHead title="工单详情" />
      {ticket ? (
        <>
          <h3 className={s.title}>{ticket.title}</h3>
          <p className="muted">
            状态：{ticket.status} · 类型：{ticket.type}
          </p>
          <Content text={ticket.content} />
          {!messages && <Skeleton className={s.messageToCome} />}
          {messages && messages.length > 0 && <Messages messages={messages} />}
        </>
      ) : (
        <Empty icon={MessagesSquare} title="未选择工单">
          从工单列表选择一条记录后查看管理员回复和状态流转。
        </Empty>
      )}
    </>
  );
}

/**
 * Splits at the log's title followed by a line break. Content without it has no second part and
 * appears whole, with no fold. The blank lines that stood before the title are trimmed from the
 * question.
 */
function Content({ text }: { text: string }) {
  const [question = '', log] = text.split(`${diagnosticLogTitle}\n`);
  return (
    <>
      <p className={s.text}>{question.trimEnd()}</p>
      {log && (
        <Fold title={diagnosticLogTitle}>
          <p className={classes(s.text, 'code')}>{log}</p>
        </Fold>
      )}
    </>
  );
}

function Messages({ messages }: { messages: NonNullable<TicketDetailProps['messages']> }) {
  const list = useRef<HTMLOListElement>(null);
  // The latest answer would lie below the log that a ticket may carry.
  // biome-ignore lint/correctness/useExhaustiveDependencies: new messages bring a new last one
  useEffect(() => {
    // With "nearest" the page moves only as far as needed, and not at all when the last message is
    // already in view.
    list.current?.lastElementChild?.scrollIntoView({ block: 'nearest' });
  }, [messages]);
  return (
    <ol ref={list} className={s.messages}>
      {messages.map(({ sender, text }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are only ever added at the end
        <li key={place}>
          <b>{sender}</b>
          <p className={s.text}>{text}</p>
        </li>
      ))}
    </ol>
  );
}
