/*
 * Runs the ticket desk's store against a fake network that answers the ticket list at once and
 * holds back every other request until a test releases it. A test can so fix the order in which
 * replies arrive and then check what the store says. The cases are a reply sent twice, closing
 * while a reply is under way, a late detail, an outcome that must outlive the reading of the list,
 * and the moments when the ticket of a stored request may or may not open by itself.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import { createApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { readyToClose } from '../../core/base/window-closing.ts';
import { render } from '../../ui/render.fixture.ts';
import { storePendingRechargeTicket } from '../recharge/pending-ticket.ts';
import { ReplyForm } from './reply-form.tsx';
import { createTicketDesk, type TicketDesk } from './ticket-desk.ts';
import { ticketView } from './ticket-view.ts';

/** A service with these tickets. It answers each request for a detail when the test lets it. */
function deskWith(tickets: object[]) {
  // Each entry joins the method, the path after the ticket prefix and the body with blanks. Empty
  // parts drop out, so reading the list is recorded as plain "GET".
  const sent: string[] = [];
  // Keyed by method and path, such as "GET /T1". A second request with the same key would replace
  // the release of the first while that one still waits.
  const held = new Map<string, () => void>();
  const network = {
    bridge: undefined,
    async fetch(address: RequestInfo | URL, { method = 'GET', body }: RequestInit = {}) {
      const path = new URL(String(address)).pathname.replace('/client/tickets', '');
      sent.push([method, path, body].filter(Boolean).join(' '));
      // The request is already recorded in `sent` here, so a test can see it before it is
      // answered. The list has an empty path and doesn't wait.
      if (path) await new Promise<void>((go) => held.set(`${method} ${path}`, go));
      return Response.json({ data: path ? { messages: [{ text: `answer to ${path}` }] } : { items: tickets } });
    },
  };
  // Polls first, since the client may reach `fetch` only some turns after the desk was called. The
  // key is deleted afterwards, so a later request of the same name needs an answer of its own.
  const answer = async (request: string) => {
    await expect.poll(() => held.has(request)).toBe(true);
    held.get(request)?.();
    held.delete(request);
  };
  return { desk: createTicketDesk(createApiClient({ network })), sent, answer };
}

// A desk reads the pending request while it is being created, so this has to run before a test
// builds one.
beforeEach(() => {
  sessionStorage.clear();
  beginAccountScope({ actor_user_id: 1 });
});

/**
 * The third ticket has a title but no id, which leaves its number empty. The check below narrows
 * the types, as destructured elements may be undefined.
 */
const [first, second, unnumbered] = [{ id: 'T1' }, { id: 'T2' }, { title: '无编号' }].map(ticketView);
if (!first || !second || !unnumbered) throw new Error('no tickets');

test('pressing twice sends one reply, and the answer shows', async () => {
  const { desk, sent, answer } = deskWith([]);
  void desk.open(first);
  await answer('GET /T1');
  desk.writeReply('T1', { text: ' 已付款 ', files: [] });
  // The first call sets `replying` before it first waits. The second call therefore returns at
  // once, and awaiting it can't hang although the POST is still held back.
  const replied = desk.reply();
  await desk.reply();
  await answer('POST /T1/messages');
  await replied;
  // The blanks typed around the text are gone: the desk trims the content as it sends it.
  expect(sent.filter((request) => request.startsWith('POST'))).toEqual([
    'POST /T1/messages {"content":"已付款","attachments":[]}',
  ]);
  expect(desk.state.getState()).toMatchObject({ replies: { T1: { text: '' } }, outcome: { text: '回复已提交。' } });
});

test('the program ends only once a reply that is on its way has been handed in', async () => {
  const { desk, answer } = deskWith([]);
  void desk.open(first);
  desk.writeReply('T1', { text: '已付款', files: [] });
  void desk.reply();
  // The outcome is read at the very moment `readyToClose` resolves. Had it not waited for the held
  // POST, there would be no outcome yet and the text would be undefined.
  const saidAtTheEnd = readyToClose().then(() => desk.state.getState().outcome?.text);
  await answer('POST /T1/messages');
  expect(await saidAtTheEnd).toBe('回复已提交。');
});

test('a late detail never shows under another ticket', async () => {
  const { desk, answer } = deskWith([]);
  void desk.open(first);
  void desk.open(second);
  await answer('GET /T2');
  await expect.poll(() => desk.state.getState().messages?.[0]?.text).toBe('answer to /T2');
  // The older request is answered last. Its `isWanted` has turned false since T2 was opened, so
  // its messages must be dropped.
  await answer('GET /T1');
  // Gives the late answer a full turn to come through. A poll would pass at once, because the
  // right text is already there.
  await new Promise((later) => setTimeout(later));
  expect(desk.state.getState().messages?.[0]?.text).toBe('answer to /T2');
});

test('what is said of a reply while the list is read stays', async () => {
  const { desk } = deskWith([]);
  void desk.open(first);
  // The reading notes the outcome shown at its start, here none. The refusal arrives before the
  // list does, so the desk finds a newer outcome and must keep it.
  const list = desk.load();
  await desk.reply();
  await list;
  expect(desk.state.getState().outcome?.text).toBe('请先选择工单并填写回复内容。');
});

test('nothing is asked or sent about a ticket without a number', async () => {
  const { desk, sent } = deskWith([]);
  // This can be awaited without releasing anything, because an empty number makes the desk skip
  // the request.
  await desk.open(unnumbered);
  // The text is filled in under the empty number, so the refusal below comes from the missing
  // number and not from a missing text.
  desk.writeReply('', { text: '在吗', files: [] });
  await desk.reply();
  expect(sent).toEqual([]);
  expect(desk.state.getState().outcome?.text).toBe('请先选择工单并填写回复内容。');
});

describe('the ticket of a new request for points', () => {
  // T2 belongs to the request because its order id "no-R7" contains "R7". The stored `ticketId` is
  // empty and so can't match by number.
  const tickets = [{ id: 'T1' }, { ticket_id: 'T2', order_id: 'no-R7' }];
  // Runs after the outer `beforeEach`, which would otherwise clear the request again.
  beforeEach(() => {
    const request = { packageId: '', packageName: '', message: '', createdAt: '', paymentQrUrl: '', paymentUrl: '' };
    const payment = { paymentAccount: '', paymentAmount: '' };
    storePendingRechargeTicket({ ...request, ...payment, ticketId: '', requestId: 'R7' });
  });

  test('opens by itself', async () => {
    const { desk } = deskWith(tickets);
    await desk.load();
    // The desk selects the ticket before it asks for the detail, so T2 is selected although its
    // detail is never answered.
    expect(desk.state.getState().selected?.number).toBe('T2');
    desk.putRequestAside();
    expect(desk.state.getState().request).toBeUndefined();
  });

  test.each<[string, (desk: TicketDesk) => Promise<void>]>([
    [
      'who opens another one while the list is read',
      async (desk) => {
        // Nothing is selected when the reading starts and T1 is when it ends. This change alone
        // tells the desk that its user has turned elsewhere.
        const list = desk.load();
        void desk.open(first);
        await list;
      },
    ],
    [
      'who writes in another one',
      async (desk) => {
        // T1 is open before the reading starts, so the selection doesn't change. Only the text
        // begun for it keeps T2 from opening.
        void desk.open(first);
        desk.writeReply('T1', { text: '已付', files: [] });
        await desk.load();
      },
    ],
    [
      'who is composing his first word in another one',
      async (desk) => {
        void desk.open(first);
        render(<ReplyForm desk={desk} ticket={first} />);
        await page.getByLabelText('回复内容').click();
        // Leaves an input method's composition open with "yi" not yet committed. The desk can't
        // count on finding text in its store at this point and has to go by the cursor standing in
        // the field.
        await cdp().send('Input.imeSetComposition', { text: 'yi', selectionStart: 2, selectionEnd: 2 });
        await desk.load();
      },
    ],
  ])('leaves alone %s', async (_who, act) => {
    const { desk } = deskWith(tickets);
    await act(desk);
    expect(desk.state.getState().selected?.number).toBe('T1');
  });
});
