import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { notifyQuotaChanged } from '../../core/api/transport/quota-event.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { ticketListFromReply, ticketMessagesFromReply } from '../../core/base/ticket-fields.ts';
import { finishBeforeClosing } from '../../core/base/window-closing.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { failed, type Outcome, refused, succeeded } from '../outcome.tsx';
import {
  clearPendingRechargeTicket,
  type PendingRechargeTicket,
  readPendingRechargeTicket,
} from '../recharge/pending-ticket.ts';
import { isTicketOfRequest, type TicketView, ticketMessage, ticketView } from './ticket-view.ts';

interface TicketReply {
  text: string;
  files: readonly File[];
}

export const noReply: TicketReply = { text: '', files: [] };

/** The part of the page whose action had this outcome. */
type Place = 'list' | 'tasks' | 'form' | 'detail';

interface TicketDeskState {
  /** Undefined until the service was asked for the first time. */
  tickets: readonly TicketView[] | undefined;
  /** The last reading failed. */
  isUnread: boolean;
  selected: TicketView | undefined;
  /** Undefined while they are read for the first time. */
  messages: readonly ReturnType<typeof ticketMessage>[] | undefined;
  /** The latest only. */
  outcome: (Outcome & { place: Place }) | undefined;
  /** A request for points that its user hasn't put aside yet. */
  request: PendingRechargeTicket | undefined;
  /** What was begun for each ticket, by its number: another ticket may open by itself. */
  replies: Readonly<Record<string, TicketReply>>;
  replying: boolean;
  /** How many things are under way. */
  running: number;
}

export type TicketDesk = ReturnType<typeof createTicketDesk>;

/** The tickets of the signed-in account, as far as the page shows them. The service keeps them. */
export function createTicketDesk(api: ApiClient) {
  const state = createStore<TicketDeskState>(() => ({
    tickets: undefined,
    isUnread: false,
    selected: undefined,
    messages: undefined,
    outcome: undefined,
    request: readPendingRechargeTicket(),
    replies: {},
    replying: false,
    running: 0,
  }));
  const beginList = newestOnly();
  const beginDetail = newestOnly();
  /** The cursor stands in a reply, whose first word an input method may still keep to itself. */
  let isWriting = false;

  const show = (place: Place, outcome: Outcome) => state.setState({ outcome: { ...outcome, place } });

  /** True when it succeeded. A failure shows at its place. */
  async function busily(place: Place, work: () => Promise<void>): Promise<boolean> {
    state.setState(({ running }) => ({ running: running + 1 }));
    try {
      const done = work();
      // What is only read may be broken off.
      await (place === 'list' ? done : finishBeforeClosing(done));
      return true;
    } catch (error) {
      show(place, failed(error));
      return false;
    } finally {
      state.setState(({ running }) => ({ running: running - 1 }));
    }
  }

  /** `outcome` is what the reading follows, and stays. */
  async function load(outcome?: TicketDeskState['outcome']): Promise<void> {
    // A ticket may say that points have been credited.
    notifyQuotaChanged();
    const isRead = await busily('list', async () => {
      const isWanted = beginList();
      const { selected: opened, outcome: shown } = state.getState();
      const reply = await api.listTickets();
      if (!isWanted()) return;
      const tickets = ticketListFromReply(reply).map(ticketView);
      const request = readPendingRechargeTicket();
      const { selected, replies, outcome: latest } = state.getState();
      const { text, files } = replies[selected?.number ?? ''] ?? noReply;
      // Who has turned to another ticket meanwhile, or writes in one, stays with it.
      const isBusyElsewhere = selected?.number !== opened?.number || isWriting || text !== '' || files.length > 0;
      state.setState({ tickets, request, outcome: latest === shown ? outcome : latest });
      const ticket =
        (request && !isBusyElsewhere && tickets.find((one) => isTicketOfRequest(one, request))) ||
        // It may have been answered meanwhile.
        (selected?.number && tickets.find(({ number }) => number === selected.number));
      if (ticket) void open(ticket);
    });
    state.setState(({ tickets = [] }) => ({ tickets, isUnread: !isRead }));
  }

  async function open(ticket: TicketView): Promise<void> {
    const isWanted = beginDetail();
    const { selected, messages } = state.getState();
    const isOpen = selected !== undefined && selected.number === ticket.number;
    state.setState({ selected: ticket, messages: isOpen ? messages : undefined });
    try {
      const reply = ticket.number ? await api.getTicket(ticket.number) : undefined;
      if (isWanted()) state.setState({ messages: ticketMessagesFromReply(reply).map(ticketMessage) });
    } catch (error) {
      if (!isWanted()) return;
      state.setState({ messages: [] });
      show('detail', failed(error));
    }
  }

  const writeReply = (number: string, reply: TicketReply) =>
    state.setState(({ replies }) => ({ replies: { ...replies, [number]: reply } }));

  return {
    state,
    load: () => load(),
    open,
    writeReply,
    setWriting: (writes: boolean) => {
      isWriting = writes;
    },

    refuse: (text: string) => show('form', refused(text)),

    /** Sends a new ticket. True when the service has taken it. */
    async submit(place: Place, send: () => Promise<void>, done: string): Promise<boolean> {
      const isSent = await busily(place, send);
      if (isSent) {
        show(place, succeeded(done));
        void load(state.getState().outcome);
      }
      return isSent;
    },

    /** Presses while a reply is on its way are ignored: each would send it again. */
    async reply(): Promise<void> {
      const { selected, replies, replying } = state.getState();
      const number = selected?.number ?? '';
      const { text, files } = replies[number] ?? noReply;
      if (replying) return;
      if (!number || !text.trim()) return show('detail', refused('请先选择工单并填写回复内容。'));
      state.setState({ replying: true });
      await busily('detail', async () => {
        const attachments = await uploadFiles(api, files, 'ticket_attachment');
        await api.replyTicket(number, { content: text.trim(), attachments });
        writeReply(number, noReply);
        show('detail', succeeded('回复已提交。'));
        const { selected: ticket } = state.getState();
        if (ticket?.number === number) void open(ticket);
      });
      state.setState({ replying: false });
    },

    putRequestAside(): void {
      clearPendingRechargeTicket();
      state.setState({ request: undefined });
    },
  };
}
