/*
 * Puts the ticket list, the details with their reply form, the failed tasks and the form for a new
 * ticket on one page. They share one desk, whose state holds the tickets, the outcome of the last
 * action and the count of running ones. Sending goes through desk.submit, which gets the place
 * where its outcome is to appear, the work to do and the text for success.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { LoginRequiredNotice } from '../../forms/login-required-notice.tsx';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import { Button, WorkPage } from '../../ui/index.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';
import { OutcomeMessage } from '../outcome.tsx';
import { FailedTasks } from './failed-tasks.tsx';
import { RechargeBanner } from './recharge-banner.tsx';
import { ReplyForm } from './reply-form.tsx';
import { sendTaskTicket, sendTicket, type TicketSender } from './send-ticket.ts';
import { createTicketDesk } from './ticket-desk.ts';
import { TicketDetail } from './ticket-detail.tsx';
import { TicketForm } from './ticket-form.tsx';
import { TicketTable } from './ticket-table.tsx';
import s from './tickets.module.css';

type TicketCenterPageProps = Pick<PageInputs, 'apiClient' | 'session' | 'active'>;

export function TicketCenterPage({ session, ...props }: TicketCenterPageProps) {
  // The desk and the account snapshot are made inside TicketCenter, so neither exists before
  // somebody has signed in.
  if (!session?.access_token) return <LoginRequiredNotice title="工单中心" />;
  return <TicketCenter {...props} session={session} />;
}

function TicketCenter({ apiClient, session, active }: TicketCenterPageProps & { session: LoginSession }) {
  // The function form makes one desk per mount. Created on each render, it would lose the drafts
  // and the selected ticket.
  const [desk] = useState(() => createTicketDesk(apiClient));
  // Stays as it was at mounting, while the session below follows the props. That lets the sending
  // code notice that the account has changed since.
  const [account] = useState(currentAccountScope);
  const { tickets, isUnread, selected, messages, request, outcome, running } = useStore(desk.state);
  // A count, not a flag: with two actions running, the end of one leaves the page busy.
  const busy = running > 0;
  const sender: TicketSender = { api: apiClient, account, session };
  // There is one outcome at a time, shown only beside the part that caused it: list, tasks or form
  // here, and "detail" in the reply form.
  const outcomeAt = (place: string) => (outcome?.place === place ? outcome : undefined);

  useWhenShown(active, desk.load);

  return (
    <WorkPage
      title="工单中心"
      actions={
        <Button className={s.refresh} icon={RefreshCw} onClick={desk.load}>
          {busy ? '处理中' : '刷新'}
        </Button>
      }
      fields={<TicketDetail ticket={selected} messages={messages} />}
      dock={selected && <ReplyForm desk={desk} ticket={selected} />}
    >
      <div className={s.sections}>
        {request && <RechargeBanner request={request} onClose={desk.putRequestAside} />}
        <OutcomeMessage outcome={outcomeAt('list')} />
        <TicketTable tickets={tickets} isUnread={isUnread} selected={selected} onOpen={desk.open} />
        <FailedTasks
          active={active}
          disabled={busy}
          onChoose={(task) => void desk.submit('tasks', () => sendTaskTicket(sender, task), '失败工单已提交。')}
        />
        <OutcomeMessage outcome={outcomeAt('tasks')} />
        <TicketForm
          busy={busy}
          outcome={outcomeAt('form')}
          onRefuse={desk.refuse}
          onSubmit={(ticket) => desk.submit('form', () => sendTicket(sender, ticket), '工单已提交。')}
        />
      </div>
    </WorkPage>
  );
}
