/*
 * Stacks the cards that have to be seen on whichever page is open: one for a full task store and
 * one for a reply to a ticket. The first follows window events through useFullTaskStore, the
 * second a flag in the notices state. Their buttons either put the card aside or navigate through
 * the work session.
 */
import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import { Button, ButtonRow } from '../../ui/index.ts';
import type { WorkSession } from '../session/work-session.ts';
import s from './floating-cards.module.css';
import { useFullTaskStore } from './use-full-task-store.ts';

/** What the seller must hear of on whatever page. */
export function FloatingCards({ work }: { work: WorkSession }) {
  const hasTicketReply = useStore(work.notices.state, ({ ticketReply }) => ticketReply);
  const taskStore = useFullTaskStore();

  // Dismissing first marks the warning as read; navigation alone would leave the card floating
  // over the history page.
  const openHistory = () => {
    taskStore.dismiss();
    work.navigateToPage('history');
  };
  return (
    <div className={s.cards}>
      {taskStore.isFull && (
        <Card
          title="任务进度未能保存"
          text="本机存储空间已满。已提交的任务照常进行，结果可在历史记录中查看并重新保存。"
        >
          <Button size="s" onClick={openHistory}>
            查看历史记录
          </Button>
          <Button size="s" kind="quiet" onClick={taskStore.dismiss}>
            知道了
          </Button>
        </Card>
      )}
      {hasTicketReply && <TicketReply onOpen={() => work.navigateToPage('tickets')} />}
    </div>
  );
}

/** Put aside, it frees what lies under it; the settings menu keeps its dot. The next reply is a new card. */
function TicketReply({ onOpen }: { onOpen: () => void }) {
  // This lives only while the parent renders the card, that is while ticketReply is true. Once the
  // flag has been false, the next true mounts a new card with isAside false.
  const [isAside, setAside] = useState(false);
  if (isAside) return null;
  return (
    <Card title="工单有新回复" text="管理员已回复你的工单，请到工单中心查看。">
      <Button size="s" onClick={onOpen}>
        查看回复
      </Button>
      <Button size="s" kind="quiet" onClick={() => setAside(true)}>
        知道了
      </Button>
    </Card>
  );
}

/**
 * The status role lets screen readers announce the card without taking the focus away from the
 * work.
 */
function Card({ title, text, children }: { title: string; text: string; children: ReactNode }) {
  return (
    <section className={s.card} role="status">
      <b>{title}</b>
      <p>{text}</p>
      <ButtonRow>{children}</ButtonRow>
    </section>
  );
}
