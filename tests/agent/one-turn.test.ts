/*
 * Runs the agent's runtime against a service in the same process and checks that a message starts
 * one turn and is paid for once, whatever happens to the line or the program. A test orders faults
 * at the service, sends through say and compares the view, the text box and the service's records.
 * A second start on the same computer is a restart with the same storage. Where a reply is held
 * back, the test waits for the list of faults to run empty, acts in between and then releases it.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { agentDefaultImageSettings } from '../../pages/agent/conversation.ts';
import type { AgentRuntime } from '../../pages/agent/runtime/runtime.ts';
import type { Fault } from '../../service/faults.ts';
import { type Service, startService } from '../../service/service.ts';
import { withoutConnection } from '../service-client/service-fetch.ts';
import { agentComputer } from './agent-computer.ts';

let folder: string;
let service: Service;
let computer: ReturnType<typeof agentComputer>;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'agent-'));
  service = await startService({ folder });
  // Far below the 4000 ms that the state begins with, to keep the tests short. Tests that need a
  // turn to stay open raise it again.
  service.state.taskMs = 200;
  computer = agentComputer(service);
});
afterEach(async () => {
  // Takes away the window that onDisk puts in place, so it doesn't reach the next test.
  vi.unstubAllGlobals();
  computer.end();
  await service.stop();
  // Comes last, because stopping the service may still write its records into this folder.
  await rm(folder, { recursive: true });
});

/** Conversations of the service. */
const conversations = () => service.state.records.agent?.conversations ?? [];

/**
 * Tries again every 20 ms until the check no longer throws, for up to 200 seconds.
 */
const until = (check: () => void | Promise<void>) => vi.waitFor(check, { timeout: 200_000, interval: 20 });
/**
 * Ready alone isn't enough: the pattern also asks for an active id that isn't empty.
 */
const isReady = ({ view }: AgentRuntime) =>
  until(() => expect(view.getState()).toMatchObject({ ready: true, activeId: expect.stringMatching(/./) }));
const current = ({ view }: AgentRuntime) =>
  view.getState().conversations.find(({ id }) => id === view.getState().activeId);
const turnsOfService = () => service.state.records.agent?.turns ?? [];
/**
 * Holds for a conversation with exactly one turn. The s flag lets the dot cross line breaks, so
 * there may be several lines between the opening and the closing words of the answer.
 */
const answered = (agent: AgentRuntime) =>
  until(() => {
    expect(agent.view.getState().turns.map(({ status }) => status)).toEqual(['done']);
    expect(current(agent)?.messages.at(-1)?.content).toMatch(/^好的，我按这个方向来做.*\n做好了/s);
  });

/** Types the text and presses Enter. */
async function say(agent: AgentRuntime, text: string): Promise<boolean> {
  agent.box.write(text);
  // Takes the text as pressing Enter does and keeps what giveBack needs if the message isn't sent.
  const typed = agent.box.take();
  const isSent = await agent.send(typed.text);
  if (!isSent) agent.box.giveBack(typed);
  return isSent;
}

/** What the host answers when it is asked whether the disk has room for records. */
const onDisk = (hasRoomForRecords: () => Promise<boolean>) =>
  vi.stubGlobal('window', { pelorin: { hasRoomForRecords } });

// In each row the service receives the message, and only what comes back is lost, cut, incomplete
// or doubled. Sending again would therefore show as a second turn or a second charge.
test.each<[string, Fault?]>([
  ['all is well'],
  ['the reply is lost', { path: '/messages', kind: 'drop-reply' }],
  ['the line breaks after three events', { path: '/messages', kind: 'events', cutAfter: 3 }],
  ['an event is missing', { path: '/messages', kind: 'events', leaveOut: 4 }],
  ['every event comes twice', { path: '/messages', kind: 'events', repeat: true }],
])('a message starts one turn and is paid for once when %s', async (_what, fault) => {
  const agent = await computer.start();
  await isReady(agent);
  if (fault) service.faults.order(fault);
  expect(await say(agent, '做一张图')).toBe(true);
  await agent.lookAfter();
  await answered(agent);
  expect(turnsOfService()).toHaveLength(1);
  expect(service.state.records.charges).toHaveLength(1);
  expect(agent.box.store.getState().text).toBe('');
  expect(agent.view.getState().error).toBe('');
  // Its material comes with the record, which is read once the step is over.
  await until(() => expect(current(agent)?.assets).toMatchObject([{ role: 'result', kind: 'image' }]));
});

// The rows differ in when the program can learn of the refund: during the turn, after a broken
// stream, or after the turn is over. Fifty dropped requests outlast the attempts made meanwhile,
// and clear ends them.
test.each<[string, ...Fault[]]>([
  ['at once'],
  ['once the line is back', { path: '/messages', kind: 'events', cutAfter: 3 }],
  [
    'when the line was cut for as long as it was being made',
    { path: '/messages', kind: 'drop-reply' },
    { path: '/conversations/', method: 'GET', kind: 'drop-request', times: 50 },
  ],
])('points that come back for a failed picture show %s, and are no news after a restart', async (_when, ...faults) => {
  const agent = await computer.start();
  await isReady(agent);
  const before = service.state.account(1001).image;
  service.faults.order({ path: '/messages', kind: 'outcome', outcome: 'failed' });
  for (const fault of faults) service.faults.order(fault);
  await say(agent, '做一张图');
  await until(() => expect(turnsOfService()[0]?.status).toBe('done'));
  service.faults.clear();
  await agent.lookAfter();
  await until(() => expect(agent.view.getState().turns).toMatchObject([{ status: 'done' }]));
  // The last reading that was asked for must come after the refund, so it shows the balance from
  // before the message.
  expect(computer.balances.at(-1)).toBe(before);

  const told = computer.balances.length;
  const next = await computer.start();
  await isReady(next);
  await until(() => expect(next.view.getState().turns).toMatchObject([{ status: 'done' }]));
  // The restarted program reads the same failed turn again. A grown list would mean that it took
  // the old refund for a new one.
  expect(computer.balances).toHaveLength(told);
});

// A number counts when it says how many pictures to make. In 第 2 张 it points at an existing
// picture, so one is made, and a plain question makes none.
test.each([
  ['保持人物，把背景换成室内厨房，做 2 张', 2],
  ['延续上一次的风格，再做一版', 1],
  ['第 2 张的背景换成蓝色', 1],
  ['你能做什么', 0],
])('%s makes as many pictures as it names: %i', async (text, count) => {
  const agent = await computer.start();
  await isReady(agent);
  await say(agent, text);
  await until(() => expect(turnsOfService()[0]?.status).toBe('done'));
  // One charge is noted for each picture, so their number is that of the pictures ordered.
  expect(service.state.records.charges).toHaveLength(count);
});

test('turns that were open when the service ended are over after its next start', async () => {
  // Ten minutes are longer than until waits, so the first picture can't be finished during the
  // test.
  service.state.taskMs = 600_000;
  const agent = await computer.start();
  await isReady(agent);
  for (const text of ['做一张图', '再画两张图']) expect(await say(agent, text)).toBe(true);
  // One charge for two messages: the second turn waits for the first and hasn't ordered anything
  // yet.
  await until(() => expect(service.state.records.charges).toHaveLength(1));
  const { port } = service;
  await service.stop();
  // The same folder brings the records back, and the same port lets the running program find the
  // service again. The variable is set anew so that afterEach stops this one.
  service = await startService({ folder, port });
  await agent.lookAfter();
  await until(() => expect(agent.view.getState().turns.map(({ status }) => status)).toEqual(['stopped', 'stopped']));
});

test('messages that wait for their turn can be taken back, each for itself, also after a restart', async () => {
  service.state.taskMs = 600_000;
  // Changed after the restart below; waiting and stop read the variable, so they follow to the new
  // program.
  let agent = await computer.start();
  await isReady(agent);
  for (const text of ['做一张图', '再画三张图', '再画两张图']) expect(await say(agent, text)).toBe(true);
  /** How the turn of each message stands that has no answer. */
  const waiting = () =>
    current(agent)?.messages.flatMap(({ content, turnId }) => {
      // The running turn already has a message for its answer and drops out here, which leaves two
      // of the three.
      const turn = agent.view.getState().turns.find(({ id, messageId }) => id === turnId && !messageId);
      return turn ? [[content, turn.status]] : [];
    });
  const stop = (text: string) =>
    agent.stop(current(agent)?.messages.find(({ content }) => content === text)?.turnId ?? '');

  await until(() => expect(waiting()).toHaveLength(2));
  await stop('再画三张图');
  const left = [
    ['再画三张图', 'stopped'],
    ['再画两张图', 'queued'],
  ];
  // Stopping the middle message leaves the last one in the queue.
  await until(() => expect(waiting()).toEqual(left));
  agent = await computer.start();
  await isReady(agent);
  await until(() => expect(waiting()).toEqual(left));
  // The waiting message is stopped before the running one, which could otherwise make room for it
  // and cause a second charge.
  await stop('再画两张图');
  await stop('做一张图');
  expect(turnsOfService().map(({ status }) => status)).toEqual(['stopped', 'stopped', 'stopped']);
  expect(service.state.records.charges).toHaveLength(1);
});

test('a program that is killed right after sending finds the answer and has nothing left to send', async () => {
  const agent = await computer.start();
  await isReady(agent);
  // The service takes the message while its reply stays back, so the program ends without knowing
  // the outcome.
  service.faults.order({ path: '/messages', kind: 'hold-reply' });
  // Not awaited, because the reply is never released and the program is replaced first.
  void say(agent, '做一张图');
  await until(() => expect(turnsOfService()).toHaveLength(1));

  const next = await computer.start();
  await isReady(next);
  await answered(next);
  expect(turnsOfService()).toHaveLength(1);
  expect(service.state.records.charges).toHaveLength(1);
  expect(next.box.store.getState().text).toBe('');
  // The note about the unanswered message must be cleared once its turn is found, or a later start
  // would look for it again.
  expect(computer.storage.texts.get('plrn-agent-pending-v1:actor-1001')).toBe('[]');
});

test('all conversations are there, also when that of a lost message was read before their list', async () => {
  const agent = await computer.start();
  await isReady(agent);
  await agent.create();
  // The message is lost in the second conversation, which leaves a note that makes the next start
  // look up that conversation by itself.
  service.faults.order({ path: '/messages', kind: 'drop-request' });
  await say(agent, '做一张图');

  service.faults.order({ path: '/conversations?', kind: 'hold-reply' });
  const next = await computer.start();
  await until(() => expect(service.faults.list()).toEqual([]));
  await next.lookAfter();
  // With the list held back, the one conversation in view comes from that look-up.
  await until(() => expect(next.view.getState().conversations).toHaveLength(1));
  service.faults.release();
  await isReady(next);
  // The list must add the missing conversation and neither replace nor double the one already
  // there.
  expect(next.view.getState().conversations).toHaveLength(2);
});

describe('whoever has more than fifty conversations', () => {
  const titles = ({ view }: AgentRuntime) => view.getState().conversations.map(({ title }) => title);
  const all = Array.from({ length: 120 }, (_, index) => `conv_${index}`);

  beforeEach(() => {
    const row = { accountId: 1001, createdAt: '', updatedAt: '', messages: [] };
    const context = { settings: agentDefaultImageSettings, references: [] };
    // Pushed from the oldest to the newest, so conv_0 is the last one stored and the first one
    // listed.
    service.state.records.agent?.conversations.push(
      ...all.toReversed().map((title) => ({ ...row, id: title, title, context })),
    );
  });

  test('reaches the older ones, also after a press that failed', async () => {
    const agent = await computer.start();
    await isReady(agent);
    // Fails often enough to outlast any repeated attempts of one press; clear then lets the next
    // press through.
    service.faults.order({ path: '/conversations?', kind: 'drop-request', times: 50 });
    await agent.loadOlder();
    service.faults.clear();
    // The failure belongs to the button for older conversations and doesn't appear as an error of
    // the whole page.
    expect(agent.view.getState()).toMatchObject({ older: { loading: false, hasFailed: true }, error: '' });
    // Pages hold fifty: the list grows from 50 to 100 and then to 120, where older disappears
    // because nothing is left to read.
    for (const count of [50, 100, 120]) {
      expect(titles(agent)).toEqual(all.slice(0, count));
      expect(agent.view.getState().older === undefined).toBe(count === 120);
      await agent.loadOlder();
    }
  });

  test('keeps what was made or looked up before their list comes', async () => {
    const agent = await computer.start();
    await isReady(agent);
    await agent.loadOlder();
    // conv_80 lies on the second page, so it can be opened only after that page was loaded.
    agent.setActiveId('conv_80');
    service.faults.order({ path: '/messages', kind: 'drop-request' });
    expect(await say(agent, '做一张图')).toBe(false);

    const next = await computer.start();
    await isReady(next);
    await next.lookAfter();
    // The lost message brings conv_80 back on its own, ahead of the first fifty, which don't
    // contain it.
    await until(() => expect(titles(next)).toEqual(['conv_80', ...all.slice(0, 50)]));
    service.faults.order({ path: '/conversations?', kind: 'hold-reply' });
    const reading = next.loadOlder();
    await until(() => expect(service.faults.list()).toEqual([]));
    // Made while the second page is on its way; the late reply must not remove it.
    await next.create();
    service.faults.release();
    await reading;
    // The second page contains conv_80 again, and it must keep its place instead of appearing
    // twice.
    const others = all.slice(0, 100).filter((title) => title !== 'conv_80');
    expect(titles(next)).toEqual(['新的创作', 'conv_80', ...others]);
  });
});

test('a message whose turn was found before its reply was lost leaves no failure on the screen', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'hold-reply' });
  service.faults.order({ path: '/messages', kind: 'drop-reply' });
  const sent = say(agent, '做一张图');
  await until(() => expect(turnsOfService()).toHaveLength(1));
  // Finds the turn at the service while the reply to the message is still held back.
  await agent.recover();
  service.faults.release();
  // The turn that was found answers for the message, so sending counts as a success although the
  // reply is lost.
  expect(await sent).toBe(true);
  expect(agent.view.getState().error).toBe('');
});

test('a step on this computer whose report got no answer is over, and leaves little behind', async () => {
  // A tool that finds nothing will do, since the test is about the report of its result.
  const agent = await computer.start({ localTools: { asset_search: async () => ({ items: [] }) } });
  await isReady(agent);
  // The service gets the report but the program doesn't hear so, and must not treat the step as
  // open or failed.
  service.faults.order({ path: '/complete', kind: 'drop-reply' });
  await say(agent, '在素材库里找一找');
  await until(() => {
    // The run's id is known to the service and forms the last part of the storage key.
    const run = service.state.records.agent?.runs[0]?.id;
    expect(computer.storage.texts.get(`plrn-agent-local-v1:actor-1001:${run}`)).toMatch(/^{"phase":"sent"/);
    expect(agent.view.getState().error).toBe('');
  });
});

test('the failure of a step on this computer goes away with its turn', async () => {
  const agent = await computer.start();
  await isReady(agent);
  // The claim is refused again and again, so the error stays until the turn is stopped.
  service.faults.order({
    path: '/claim',
    kind: 'refuse',
    status: 409,
    body: { detail: '本地任务已被领取' },
    times: 50,
  });
  await say(agent, '在素材库里找一找');
  await until(() => expect(agent.view.getState().error).toMatch('本地任务已被领取'));
  await agent.stop(turnsOfService()[0]?.id ?? '');
  await until(async () => {
    // Looks again at each attempt, because the program may learn only later that the turn has
    // stopped.
    await agent.lookAfter();
    expect(agent.view.getState().error).toBe('');
  });
});

test('what is typed, and even sent, before the first conversation is there stays in the box', async () => {
  const agent = await computer.start();
  // There is no wait for readiness on purpose: start returns before a conversation is there, and
  // the message has nowhere to go.
  expect(await say(agent, '做一张图')).toBe(false);
  agent.box.write('做一张图\n背景要蓝色');
  await isReady(agent);
  expect(agent.box.store.getState().text).toBe('做一张图\n背景要蓝色');
});

test('a file that is chosen before the first conversation is there comes into it', async () => {
  const agent = await computer.start();
  // Here, too, nothing waits for readiness; addFile itself has to wait for the conversation and
  // put the file into it.
  await agent.addFile(new File(['x'], 'a.png'));
  expect(current(agent)).toMatchObject({ assets: [{ name: 'a.png' }], selectedAssetIds: [expect.any(String)] });
});

describe('while a new conversation is being made', () => {
  async function begin() {
    const agent = await computer.start();
    await isReady(agent);
    const { activeId: old } = agent.view.getState();
    // Belongs to the old conversation and must be found there again after the change.
    agent.box.write('旧的');
    service.faults.order({ path: '/conversations', method: 'POST', kind: 'hold-reply' });
    // Two presses at once must lead to one new conversation; the tests below count two in all,
    // with the old one.
    const created = Promise.all([agent.create(), agent.create()]);
    // From here on the service has the request and its reply is held, so what follows happens
    // while the conversation is being made.
    await until(() => expect(service.faults.list()).toEqual([]));
    const text = () => agent.box.store.getState().text;
    return { agent, old, created, text };
  }

  test('no message goes to the old one, and what is typed and added comes into the new one', async () => {
    const { agent, old, created, text } = await begin();
    expect(text()).toBe('');
    expect(await say(agent, '做一张图')).toBe(false);
    // Awaited only after the release, because the file waits for the new conversation.
    const added = agent.addFile(new File(['x'], 'a.png'));
    service.faults.release();
    await Promise.all([created, added]);
    expect(conversations()).toHaveLength(2);
    expect(agent.view.getState().activeId).not.toBe(old);
    expect(current(agent)).toMatchObject({ assets: [{ name: 'a.png' }], selectedAssetIds: [expect.any(String)] });
    // The text that was refused above went back into the box and came along into the new
    // conversation.
    expect(text()).toBe('做一张图');
    agent.setActiveId(old);
    // The old conversation keeps its own text and gets no file.
    expect([text(), current(agent)?.assets]).toEqual(['旧的', []]);
  });

  test('who opens another one stays there, and the text waits in the new one', async () => {
    const { agent, old, created, text } = await begin();
    agent.box.write('做一张图');
    agent.setActiveId(old);
    service.faults.release();
    await created;
    // The finished conversation must not take the screen from the one that was opened meanwhile.
    expect([agent.view.getState().activeId, text()]).toEqual([old, '旧的']);
    agent.setActiveId(agent.view.getState().conversations.find(({ id }) => id !== old)?.id ?? '');
    expect(text()).toBe('做一张图');
  });

  test('a file stays in the one that was opened meanwhile, and another press leads to the new one', async () => {
    const { agent, old, created, text } = await begin();
    agent.setActiveId(old);
    await agent.addFile(new File(['x'], 'a.png'));
    expect(current(agent)?.assets).toHaveLength(1);
    // Joins the creation that is still running: two conversations are counted below, not three.
    const again = agent.create();
    expect(await say(agent, '做一张图')).toBe(false);
    service.faults.release();
    await Promise.all([created, again]);
    expect(conversations()).toHaveLength(2);
    // The new conversation has the text typed after the second press, while the file stayed in the
    // old one.
    expect([text(), current(agent)?.assets]).toEqual(['做一张图', []]);
  });

  test('the old one comes back with the text when the service does not make it', async () => {
    const agent = await computer.start();
    await isReady(agent);
    const { activeId } = agent.view.getState();
    // A definite refusal, so create answers false and the view goes back to the conversation from
    // before.
    service.faults.order({ path: '/conversations', method: 'POST', kind: 'refuse', status: 500, body: {} });
    const created = agent.create();
    agent.box.write('做一张图');
    expect(await created).toBe(false);
    expect(agent.view.getState()).toMatchObject({ activeId, error: expect.stringMatching(/./) });
    // Typed for a conversation that never came to be, the text must follow to the old one.
    expect(agent.box.store.getState().text).toBe('做一张图');
  });
});

test('the model that is chosen while a file is being noted holds for the next message', async () => {
  const agent = await computer.start();
  await isReady(agent);
  const settings = { model: 'image_gpt_2_5', resolution: '2K', ratio: '1:1' };
  service.faults.order({ method: 'PATCH', kind: 'hold-reply' });
  const added = agent.addFile(new File(['x'], 'a.png'));
  await until(() => expect(service.faults.list()).toEqual([]));
  // Chosen after the file's request had left. The late reply knows nothing of these settings and
  // must not undo them.
  agent.patch({ settings });
  await agent.lookAfter();
  service.faults.release();
  await added;
  expect(current(agent)).toMatchObject({
    settings,
    assets: [{ name: 'a.png' }],
    selectedAssetIds: [expect.any(String)],
  });
});

test('a file that was just added stays, also when an older record comes late', async () => {
  const agent = await computer.start();
  await isReady(agent);
  // Finishes a look-up first, so that the fault ordered next meets the reading below.
  await agent.recover();
  service.faults.order({ path: '/conversations/', method: 'GET', kind: 'hold-reply' });
  const reading = agent.recover();
  await until(() => expect(service.faults.list()).toEqual([]));
  // The held reply describes the conversation before this file and must not take it away when it
  // arrives.
  await agent.addFile(new File(['x'], 'a.png'));
  service.faults.release();
  await reading;
  expect(current(agent)).toMatchObject({ assets: [{ name: 'a.png' }], selectedAssetIds: [expect.any(String)] });
});

test('a text that came back is taken out of the box once its turn is found, and what stands beside it stays', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'drop-reply' });
  // With the look-ups cut as well, the program can't tell that the message has arrived and puts
  // its text back.
  service.faults.order({ path: '/conversations/', method: 'GET', kind: 'drop-request', times: 50 });
  expect(await say(agent, '做一张图')).toBe(false);
  agent.box.write(`${agent.box.store.getState().text}\n背景要蓝色`);
  expect(agent.box.store.getState().text).toBe('做一张图\n背景要蓝色');
  service.faults.clear();
  await agent.lookAfter();
  await until(() => {
    // Only the line of the message that was found leaves the box; the line added by hand stays as
    // a text of its own.
    expect(agent.box.store.getState().text).toBe('背景要蓝色');
  });
  await answered(agent);
  expect(turnsOfService()).toHaveLength(1);
});

describe('a message that has arrived, though its reply and the look-ups were lost', () => {
  // The messages of the user in the first conversation, each split into lines, which shows how the
  // texts were divided when they were sent.
  const sent = () =>
    conversations()[0]?.messages.flatMap(({ role, content }) => (role === 'user' ? [content.split('\n')] : []));
  const cutOff: Fault = { path: '/conversations/', method: 'GET', kind: 'drop-request', times: 50 };

  /** Each text came back into the box when the line was cut, and the line is there again. */
  async function comeBack(...texts: string[]) {
    const agent = await computer.start();
    await isReady(agent);
    // Settles what is open before the line is cut, so the texts below are all that is left
    // unknown.
    await agent.recover();
    service.faults.order(cutOff);
    for (const text of texts) {
      // Ordered once for each text, so that each message arrives and its reply is lost.
      service.faults.order({ path: '/messages', kind: 'drop-reply' });
      expect(await say(agent, text)).toBe(false);
    }
    service.faults.clear();
    return { agent, text: () => agent.box.store.getState().text };
  }

  // Rows give the texts that already arrived, what stands in the box, and the messages expected in
  // the end. With 画杯子 arrived, a box of 画杯子 and 画鞋 sends 画鞋 alone. Blanks and line endings don't
  // hide a match, a repeated line is a new order the second time, and the longer of two arrived
  // texts is taken out before the shorter.
  test.each([
    ['what is typed below it', ['画杯子'], '画杯子\n画鞋', [['画杯子'], ['画鞋']]],
    [
      'what is typed above it, and blanks',
      ['画杯子\n白色'],
      '画鞋\n 画杯子 \r\n白色\r\n',
      [['画杯子', '白色'], ['画鞋']],
    ],
    ['the same line again', ['画杯子'], '画杯子\n画杯子', [['画杯子'], ['画杯子']]],
    ['another one', ['画杯子', '画鞋'], '画杯子\n画鞋', [['画杯子'], ['画鞋']]],
    [
      'a longer one that it begins',
      ['画鞋\n白色', '画鞋'],
      '画鞋\n白色\n画帽子',
      [['画鞋', '白色'], ['画鞋'], ['画帽子']],
    ],
  ])('is not paid for again with %s', async (_what, texts, typed, messages) => {
    const { agent, text } = await comeBack(...texts);
    expect(await say(agent, typed)).toBe(true);
    expect([text(), sent()]).toEqual(['', messages]);
  });

  test.each([
    ['at once', async () => {}],
    ['after the next look-up', (agent: AgentRuntime) => agent.recover()],
  ])('is not paid for again %s when it is typed anew after a restart', async (_when, wait) => {
    await comeBack('画杯子');
    // Cut again before the restart, so the new program can't find out about the first message
    // while it loads.
    service.faults.order(cutOff);
    const agent = await computer.start();
    await isReady(agent);
    // As long as the first line is unresolved nothing leaves, not even the new line below it.
    expect(await say(agent, '画杯子\n画鞋')).toBe(false);
    expect(agent.box.store.getState().text).toBe('画杯子\n画鞋');
    service.faults.clear();
    await wait(agent);
    // Sends what the box holds at that time, which may be less than was typed if the look-up has
    // already removed the known line.
    expect(await say(agent, agent.box.store.getState().text)).toBe(true);
    expect(sent()).toEqual([['画杯子'], ['画鞋']]);
  });

  test('stays beside the others while it can not be looked up, and the next look-up takes out it alone', async () => {
    const { agent, text } = await comeBack('画杯子');
    service.faults.order(cutOff);
    expect(await say(agent, '画杯子\n画鞋')).toBe(false);
    // The service still has the first message alone, and the whole text remains in the box.
    expect([text(), sent()]).toEqual(['画杯子\n画鞋', [['画杯子']]]);
    expect(agent.view.getState().error).toBe('服务器连接失败，请稍后重试');
    service.faults.clear();
    await agent.lookAfter();
    await until(() => expect(text()).toBe('画鞋'));
  });

  test('does not leave with others either when it is found while their settings are brought', async () => {
    const { agent } = await comeBack('画杯子');
    const records = service.state.records.agent;
    // Hides the turns from the look-ups while the messages stay stored, so the program can't
    // recognise the first one yet.
    const turns = records?.turns.splice(0) ?? [];
    // Changed settings have to reach the service before the message, which opens the gap that the
    // held reply keeps open.
    agent.patch({ instructions: '只用蓝色' });
    service.faults.order({ method: 'PATCH', kind: 'hold-reply' });
    const again = say(agent, '画杯子\n画鞋');
    await until(() => expect(service.faults.list()).toEqual([]));
    records?.turns.push(...turns);
    // The first line is recognised after the send began, so what is to be sent must be worked out
    // again before it leaves.
    await agent.recover();
    service.faults.release();
    expect(await again).toBe(true);
    expect(sent()).toEqual([['画杯子'], ['画鞋']]);
  });

  test('does not leave with others either when it is found while the disk is asked for room', async () => {
    const { agent } = await comeBack('画杯子');
    const records = service.state.records.agent;
    const turns = records?.turns.splice(0) ?? [];
    onDisk(async () => {
      // The turns come back in the middle of the disk check. Emptying the list keeps a second
      // check from adding them twice.
      records?.turns.push(...turns.splice(0));
      await agent.recover();
      return true;
    });
    expect(await say(agent, '画杯子\n画鞋')).toBe(true);
    expect(sent()).toEqual([['画杯子'], ['画鞋']]);
  });

  test('is looked up before others leave, and what is changed meanwhile follows after them', async () => {
    const { agent } = await comeBack('画杯子');
    agent.patch({ instructions: '只用蓝色' });
    service.faults.order({ path: '/conversations/', method: 'GET', kind: 'hold-reply' });
    const again = say(agent, '画杯子\n画鞋');
    await until(() => expect(service.faults.list()).toEqual([]));
    // Comes while the look-up is still running. The message must go out with the settings of the
    // press, and this change follows later.
    agent.patch({ instructions: '只用红色' });
    service.faults.release();
    expect(await again).toBe(true);
    // The message left with the blue that was set when it was sent; the next look after the
    // conversation brings the red.
    expect(conversations()[0]?.context.instructions).toBe('只用蓝色');
    await agent.lookAfter();
    expect(conversations()[0]?.context.instructions).toBe('只用红色');
  });

  const refused: Fault = { path: '/messages', kind: 'refuse', status: 402, body: {} };
  // The arrived part must be gone from the box even if the rest fails. In the last row one arrived
  // text begins with the other, and both have to stay single at the service.
  test.each<[string, Fault, string[]]>([
    ['is refused', refused, ['画杯子']],
    ['is lost', { path: '/messages', kind: 'drop-request' }, ['画杯子']],
    ['is refused, though it begins with another one', refused, ['画杯子\n白色', '画杯子']],
  ])('does not come back with the others when what is left of them %s', async (_what, fault, texts) => {
    const { agent, text } = await comeBack(...texts);
    service.faults.order(fault);
    service.faults.order({ path: '/conversations/', method: 'GET', kind: 'hold-reply' });
    const again = say(agent, `${texts[0]}\n画鞋`);
    // The look-up is now held, and the one fault still listed waits for the message itself.
    await until(() => expect(service.faults.list()).toHaveLength(1));
    agent.box.write('画帽子');
    // Calls send directly, so the text isn't taken out of the box. It is refused because the
    // earlier message is still on its way.
    expect(await agent.send('画帽子')).toBe(false);
    service.faults.release();
    expect(await again).toBe(false);
    // Only 画鞋 comes back, above what was typed meanwhile, and the service has no message beyond
    // those that had arrived.
    expect([text(), sent()]).toEqual(['画鞋\n画帽子', texts.map((one) => one.split('\n'))]);
  });

  test('does not take away the reason why another one was refused', async () => {
    const { agent } = await comeBack('画杯子');
    service.faults.order(refused);
    expect(await say(agent, '画鞋')).toBe(false);
    // Looking up the older message succeeds here, but that must not clear the refusal of the new
    // one.
    expect(agent.view.getState().error).toBe('主账号余额不足，请充值后再试');
  });
});

test('while nobody knows whether a message has arrived, the same words are not sent again', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'drop-request' });
  expect(await say(agent, '做一张图')).toBe(false);
  // The first request may have arrived, so sending the same words could cost points twice.
  expect(await say(agent, '做一张图')).toBe(false);
  const refusal = '相同消息正在查询原请求，不会重复发送';
  expect(agent.view.getState().error).toBe(refusal);
  // Twenty minutes later the outcome is still unknown. The message stays blocked, but the error
  // now says how to submit it anew.
  computer.clock.passed = 20 * 60_000;
  expect(await say(agent, '做一张图')).toBe(false);
  expect(agent.view.getState().error).toBe(`${refusal}。改动任一设置可重新提交，会重新扣点`);
  expect(turnsOfService()).toHaveLength(0);
  await agent.create();
  // The block belongs to the conversation in which the words were lost, so they may be sent in a
  // new one.
  expect(await say(agent, '做一张图')).toBe(true);
});

// In both rows the service has no turn. A 502 comes from a gateway and doesn't settle whether the
// message got through, so it is treated like a lost one.
test.each<[string, Fault]>([
  ['is lost on its way', { path: '/messages', kind: 'drop-request' }],
  ['a gateway can not pass on', { path: '/messages', kind: 'refuse', status: 502, body: {} }],
])('a message that %s is in the box again, and the page says so once the line is there', async (_what, fault) => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order(fault);
  expect(await say(agent, '做一张图')).toBe(false);
  expect(agent.box.store.getState().text).toBe('做一张图');
  expect(agent.view.getState().error).toBe('消息可能未送达，已放回输入框');
});

describe('what is said of a message that came back', () => {
  const cameBack = '消息可能未送达，已放回输入框';
  const shown = ({ box, view }: AgentRuntime) => [box.store.getState().text, view.getState().error];

  /** A message is lost in the first of two conversations. */
  async function lose(...faults: Fault[]) {
    const agent = await computer.start();
    await isReady(agent);
    const { activeId: first } = agent.view.getState();
    await agent.create();
    const { activeId: other } = agent.view.getState();
    agent.setActiveId(first);
    // The loss of the message is ordered before the faults of the caller.
    for (const fault of [{ path: '/messages', kind: 'drop-request' } as const, ...faults]) service.faults.order(fault);
    // The promise is handed over inside an object. Returned bare, it would be awaited, and no test
    // could act while the message is on its way.
    return { agent, first, other, sent: say(agent, '做一张图') };
  }

  // The change of conversation comes once after the message is back and once before; the text and
  // the notice must end up in the first one both times.
  test.each([
    ['after it came back', true],
    ['while it was on its way', false],
  ])('shows in its own conversation only, also to who opens another one %s', async (_when, isBack) => {
    const { agent, first, other, sent } = await lose();
    if (isBack) await sent;
    agent.setActiveId(other);
    expect(await sent).toBe(false);
    expect(shown(agent)).toEqual(['', '']);
    // An unresolved message in one conversation doesn't block another.
    expect(await say(agent, '你好')).toBe(true);
    await agent.create();
    expect(shown(agent)).toEqual(['', '']);
    agent.setActiveId(first);
    expect(shown(agent)).toEqual(['做一张图', cameBack]);
    // Above an empty box it would speak of nothing.
    agent.box.write('');
    agent.setActiveId(other);
    agent.setActiveId(first);
    // Emptying the box ends the notice for good, so it isn't shown when the conversation is opened
    // again.
    expect(shown(agent)).toEqual(['', '']);
  });

  test('shows once the line is there, if that was cut', async () => {
    const { agent, sent } = await lose({ path: '/conversations/', method: 'GET', kind: 'drop-request', times: 50 });
    await sent;
    // While the line is down the page speaks of the connection; that the message may be lost is
    // said after a look-up has worked.
    expect(shown(agent)).toEqual(['做一张图', '服务器连接失败，请稍后重试']);
    service.faults.clear();
    await agent.recover();
    expect(shown(agent)).toEqual(['做一张图', cameBack]);
  });

  test('shows again though something was refused in another conversation meanwhile', async () => {
    const { agent, first, other, sent } = await lose();
    await sent;
    agent.setActiveId(other);
    await agent.addFile(new File(['x'], 'a.gif', { type: 'image/gif' }));
    // This error belongs to the second conversation and must not overwrite the notice kept for the
    // first. wrongFormat is declared further down, which works because tests run after the module
    // has loaded.
    expect(shown(agent)).toEqual(['', wrongFormat]);
    agent.setActiveId(first);
    expect(shown(agent)).toEqual(['做一张图', cameBack]);
  });

  test('leaves the other conversations alone when its own was deleted', async () => {
    const { agent, first, other, sent } = await lose();
    await sent;
    agent.setActiveId(other);
    const all = conversations();
    // Works on the service's own array, so the conversation is really gone there.
    all.splice(
      all.findIndex(({ id }) => id === first),
      1,
    );
    await agent.recover();
    expect(shown(agent)).toEqual(['', '']);
  });
});

test('a message that got no connection starts its turn at the next press', async () => {
  const agent = await computer.start();
  await isReady(agent);
  // Without a connection the message can't have arrived, so the same words may go out at once,
  // unlike after a request that was lost on its way.
  expect(await withoutConnection(service, () => say(agent, '做一张图'))).toBe(false);
  expect(await say(agent, '做一张图')).toBe(true);
  expect(turnsOfService()).toHaveLength(1);
});

test('words that are sent again while their turn is being found start no second one', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'drop-reply' });
  service.faults.order({ path: '/conversations/', method: 'GET', kind: 'drop-request', times: 50 });
  expect(await say(agent, '做一张图')).toBe(false);
  // Changes the draft, so the settings are sent ahead of the message and their late reply leaves
  // time for the look-up.
  agent.patch({ instructions: '' });
  service.faults.clear();
  service.faults.order({ method: 'PATCH', kind: 'late', ms: 500 });
  const again = say(agent, '做一张图');
  await agent.recover();
  // The turn is found before the words leave. They aren't sent, and the box is empty because they
  // have already arrived.
  expect(await again).toBe(false);
  expect(turnsOfService()).toHaveLength(1);
  expect(agent.box.store.getState().text).toBe('');
});

// These answers settle that the message wasn't taken. Nothing has to be looked up, and the same
// words may follow at once.
test.each([
  [422, '消息或引用素材不可用，请检查后再发送'],
  [401, '登录已过期，请重新登录'],
  [402, '主账号余额不足，请充值后再试'],
  [429, '发送太频繁，请稍后重试'],
])('a message that was refused with %i may be sent again', async (status, reason) => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'refuse', status, body: {} });
  expect(await say(agent, '你好')).toBe(false);
  expect(agent.view.getState().error).toBe(reason);
  expect(agent.box.store.getState().text).toBe('你好');
  expect(await say(agent, '你好')).toBe(true);
});

test('a message that the service has taken is not sent again, though a gateway refused it', async () => {
  const agent = await computer.start();
  await isReady(agent);
  // The service takes the message before the 403 comes back, so this status alone doesn't prove a
  // refusal.
  service.faults.order({ path: '/messages', kind: 'error-after', status: 403 });
  service.faults.order({ path: '/conversations/', method: 'GET', kind: 'drop-request', times: 50 });
  expect(await say(agent, '做一张图')).toBe(false);
  // The look-ups fail too, so the words stay blocked until recover finds their turn.
  expect(await say(agent, '做一张图')).toBe(false);
  service.faults.clear();
  await agent.recover();
  expect(turnsOfService()).toHaveLength(1);
  expect(agent.box.store.getState().text).toBe('');
});

test('on a full disk no message leaves, and what is typed meanwhile stands below it', async () => {
  const agent = await computer.start();
  await isReady(agent);
  onDisk(async () => {
    // Typed while the disk is being asked, when the box is already empty; the returning text must
    // go above it.
    agent.box.write('背景要蓝色');
    return false;
  });
  expect(await say(agent, '做一张图')).toBe(false);
  expect(agent.view.getState().error).toBe('磁盘空间不足，请清理空间后重试');
  expect(turnsOfService()).toHaveLength(0);
  onDisk(async () => true);
  expect(await say(agent, agent.box.store.getState().text)).toBe(true);
  // Both lines left as one message, in the order in which they were typed.
  expect(conversations()[0]?.messages[0]?.content).toBe('做一张图\n背景要蓝色');
});

test('a message that our own host refused has never left, and may be sent again', async () => {
  const agent = await computer.start();
  await isReady(agent);
  // In UTF-8 this character takes 3 bytes, so the instructions alone come to 300,000 bytes and the
  // host doesn't pass the request on.
  agent.patch({ instructions: '长'.repeat(100_000) });
  expect(await say(agent, '你好')).toBe(false);
  // An empty list means that nothing is waiting for an answer, so the same words aren't blocked
  // afterwards.
  expect(computer.storage.texts.get('plrn-agent-pending-v1:actor-1001')).toBe('[]');
  expect(turnsOfService()).toHaveLength(0);
  agent.patch({ instructions: '' });
  expect(await say(agent, '你好')).toBe(true);
});

const wrongFormat = '请选择 JPG、PNG、WebP 图片或 MP4、MOV、WebM 视频，当前格式不支持';
test.each([
  ['a GIF', new File(['x'], 'a.gif', { type: 'image/gif' }), wrongFormat],
  ['a picture of 21 MB', new File([new Uint8Array(21 * 1024 * 1024)], 'a.png'), '请选择 20 MB 以内的图片'],
])('%s is refused', async (_what, file, message) => {
  const agent = await computer.start();
  await isReady(agent);
  await agent.addFile(file);
  // uploading must be false again, or the page would go on showing an upload that never began.
  expect(agent.view.getState()).toMatchObject({ error: message, uploading: false });
  expect(conversations()[0]?.context.references).toEqual([]);
});

const reference = (id: number) =>
  ({
    asset_id: `a${id}`,
    name: `图${id}`,
    url: `https://media.example/${id}.png`,
    kind: 'image',
    role: 'reference',
  }) as const;

test('an empty text and a message with 101 references are refused, and nothing is stored or sent', async () => {
  const agent = await computer.start();
  await isReady(agent);
  // Ids run from a0 to a100, one more than a message may refer to.
  conversations()[0]?.context.references.push(...Array.from({ length: 101 }, (_, id) => reference(id)));
  await agent.recover();
  agent.patch({ selectedAssetIds: current(agent)?.assets.map(({ id }) => id) ?? [] });
  expect(await say(agent, ' \n')).toBe(false);
  expect(await say(agent, '做一张图')).toBe(false);
  expect(agent.view.getState().error).toBe('每条消息最多引用 100 个素材');
  expect(turnsOfService()).toEqual([]);
  // The key is missing altogether, where an empty list would mean that a note had been made and
  // removed.
  expect(computer.storage.texts.has('plrn-agent-pending-v1:actor-1001')).toBe(false);
});

test('what was chosen before the program ended goes out with the next message', async () => {
  const agent = await computer.start();
  await isReady(agent);
  conversations()[0]?.context.references.push(reference(1), reference(2));
  await agent.recover();
  // Nothing waits for this change to reach the service, so the next program depends on what the
  // computer has stored.
  agent.patch({ selectedAssetIds: ['a2'], instructions: '只用蓝色' });

  const next = await computer.start();
  await isReady(next);
  await until(() => expect(current(next)?.selectedAssetIds).toEqual(['a2']));
  expect(await say(next, '你好')).toBe(true);
  expect(conversations()[0]).toMatchObject({
    context: { instructions: '只用蓝色', selected_asset_ids: ['a2'] },
    messages: [{ content: '你好\n引用素材：图2（a2）' }, {}],
  });
});

test.each([
  ['', 5_000_000],
  [', though the page store was full', 0],
])('a photo that was added goes out with the messages of the next day, too%s', async (_when, room) => {
  const agent = await computer.start();
  await isReady(agent);
  // With no room the page store can't keep the file's note, so in that row it has to reach the
  // service before the program ends.
  computer.storage.room = room;
  await agent.addFile(new File(['x'], '水壶.png'));
  if (room === 0) await agent.lookAfter();
  expect(agent.view.getState().error).toBe('');
  // Room is given back before the restart, which leaves only what was saved until then to be
  // found.
  computer.storage.room = 5_000_000;

  const next = await computer.start();
  await isReady(next);
  await until(() => expect(current(next)?.assets).toHaveLength(1));
  expect(await say(next, '你好')).toBe(true);
  expect(conversations()[0]?.messages[0]?.content).toMatch(/^你好\n引用素材：水壶.png/);
});

test('a result that was just made goes out with the message, also when an older record comes late', async () => {
  const agent = await computer.start();
  await isReady(agent);
  await agent.recover();
  service.faults.order({ path: '/conversations/', method: 'GET', kind: 'hold-reply' });
  const reading = agent.recover();
  await until(() => expect(service.faults.list()).toEqual([]));
  // Added after the held reply was made, so the record that arrives late doesn't contain this
  // picture.
  conversations()[0]?.context.references.push(reference(1));
  // The program hasn't read this id yet. The choice must survive the older record and be resolved
  // when the message goes out.
  agent.patch({ selectedAssetIds: ['a1'] });
  service.faults.release();
  await reading;
  expect(await say(agent, '做一张图')).toBe(true);
  expect(conversations()[0]?.messages[0]?.content).toBe('做一张图\n引用素材：图1（a1）');
});

// Settings reach the service both as drafts and along with messages. Each row delays one of these
// ways, and the change made meanwhile must still win.
test.each<[string, Fault, (agent: AgentRuntime) => Promise<unknown>]>([
  ['a draft', { method: 'PATCH', kind: 'late', ms: 500 }, (agent) => agent.lookAfter()],
  ['a message', { path: '/messages', kind: 'late', ms: 500 }, (agent) => say(agent, '你好')],
  [
    'a message that waits for a draft',
    { method: 'PATCH', kind: 'late', ms: 500 },
    (agent) => Promise.all([agent.lookAfter(), say(agent, '你好')]),
  ],
])('the newest settings are not undone by those of %s that arrives late', async (_what, fault, begin) => {
  const agent = await computer.start();
  await isReady(agent);
  agent.patch({ instructions: '只用蓝色' });
  service.faults.order(fault);
  const older = begin(agent);
  // The older settings are on their way by now, so the next change is certain to come after them.
  await until(() => expect(service.faults.list()).toEqual([]));
  agent.patch({ instructions: '只用红色' });
  await agent.lookAfter();
  await older;
  // A last look sends whatever had to wait for the older request.
  await agent.lookAfter();
  expect(conversations()[0]?.context.instructions).toBe('只用红色');
});

test('a finished answer keeps its text while its steps are read again over a bad line', async () => {
  const agent = await computer.start();
  await isReady(agent);
  await say(agent, '做一张图');
  await answered(agent);

  // The stream breaks after three events, so the restarted program gets only the beginning of the
  // steps.
  service.faults.order({ path: '/events', kind: 'events', cutAfter: 3 });
  const next = await computer.start();
  await isReady(next);
  await until(() => expect(next.view.getState().error).toBe('连接暂时中断，正在自动重连'));
  await answered(next);
  // The position stays at 3 and no step is shown yet, while the full answer comes from the stored
  // record.
  expect(next.view.getState().turns[0]).toMatchObject({ seq: 3, tools: [] });
  await next.lookAfter();
  await until(() => expect(next.view.getState().turns[0]?.tools).toMatchObject([{ status: 'done' }]));
});

test('what the canvas leaves becomes one conversation, and what it leaves meanwhile another', async () => {
  // The canvas calls the field id where the service says asset_id, so it is renamed for the
  // handoff.
  const { asset_id: id, ...asset } = reference(1);
  const leave = (instruction: string) => {
    const handoff = { canvasId: 'canvas-1', assets: [{ id, ...asset }], instruction };
    computer.handoffs.set('plrn-agent-v1:account:actor-1001:handoff', JSON.stringify(handoff));
  };
  leave('保持构图');
  const agent = await computer.start();
  await isReady(agent);
  // Two calls at once find the same handoff, and only one of them may make a conversation of it.
  await Promise.all([agent.shown(), agent.shown()]);
  await until(() => expect(computer.handoffs.size).toBe(0));
  await until(() => expect(current(agent)).toMatchObject({ title: '来自画布的创作', selectedAssetIds: ['a1'] }));
  const carried = () => conversations().filter(({ title }) => title === '来自画布的创作');
  expect(carried()).toHaveLength(1);

  leave('换成室内');
  service.faults.order({ path: '/conversations', method: 'POST', kind: 'hold-reply' });
  const taken = agent.shown();
  await until(() => expect(service.faults.list()).toEqual([]));
  // Left while the conversation for the one before is being made. Removing that one must not
  // remove this one with it.
  leave('换成室外');
  void agent.shown();
  service.faults.release();
  await taken;
  // One from the start and two from here: neither of the later handoffs was lost or taken twice.
  expect(carried()).toHaveLength(3);
  expect(current(agent)?.instructions).toBe('换成室外');
});
