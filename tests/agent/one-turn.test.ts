import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentRuntime } from '../../pages/agent/runtime/runtime.ts';
import type { Fault } from '../../service/faults.ts';
import { type Service, startService } from '../../service/service.ts';
import { agentComputer } from './agent-computer.ts';

let folder: string;
let service: Service;
let computer: ReturnType<typeof agentComputer>;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'agent-'));
  service = await startService({ folder });
  service.state.taskMs = 200;
  computer = agentComputer(service);
});
afterEach(async () => {
  computer.end();
  await service.stop();
  await rm(folder, { recursive: true });
});

const until = (check: () => void) => vi.waitFor(check, { timeout: 20_000, interval: 20 });
const isReady = ({ view }: AgentRuntime) =>
  until(() => expect(view.getState()).toMatchObject({ ready: true, activeId: expect.stringMatching(/./) }));
const current = ({ view }: AgentRuntime) =>
  view.getState().conversations.find(({ id }) => id === view.getState().activeId);
const turnsOfService = () => service.state.records.agent?.turns ?? [];
const answered = (agent: AgentRuntime) =>
  until(() => {
    expect(agent.view.getState().turns.map(({ status }) => status)).toEqual(['done']);
    expect(current(agent)?.messages.at(-1)?.content).toMatch(/^好的，我按这个方向来做.*\n做好了/s);
  });

/** Types the text and presses Enter. */
async function say(agent: AgentRuntime, text: string): Promise<boolean> {
  agent.box.write(text);
  const typed = agent.box.take();
  const isSent = await agent.send(typed.text);
  if (!isSent) agent.box.giveBack(typed);
  return isSent;
}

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
  expect(current(agent)?.assets).toMatchObject([{ role: 'result', kind: 'image' }]);
});

test('a program that is killed right after sending finds the answer and has nothing left to send', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'hold-reply' });
  void say(agent, '做一张图');
  await until(() => expect(turnsOfService()).toHaveLength(1));

  const next = await computer.start();
  await isReady(next);
  await answered(next);
  expect(turnsOfService()).toHaveLength(1);
  expect(service.state.records.charges).toHaveLength(1);
  expect(next.box.store.getState().text).toBe('');
  expect(computer.storage.texts.get('plrn-agent-pending-v1:actor-1001')).toBe('[]');
});

test('a text that came back is taken out of the box once its turn is found, and what stands beside it stays', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'drop-reply' });
  service.faults.order({ path: '/conversations/', method: 'GET', kind: 'drop-request', times: 50 });
  expect(await say(agent, '做一张图')).toBe(false);
  agent.box.write(`${agent.box.store.getState().text}\n背景要蓝色`);
  expect(agent.box.store.getState().text).toBe('做一张图\n背景要蓝色');
  service.faults.clear();
  await agent.lookAfter();
  await until(() => {
    expect(agent.box.store.getState().text).toBe('背景要蓝色');
  });
  await answered(agent);
  expect(turnsOfService()).toHaveLength(1);
});

test('while nobody knows whether a message has arrived, the same words are not sent again', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'drop-request' });
  expect(await say(agent, '做一张图')).toBe(false);
  expect(await say(agent, '做一张图')).toBe(false);
  expect(agent.view.getState().error).toBe('相同消息正在查询原请求，不会重复发送');
  expect(turnsOfService()).toHaveLength(0);
  await agent.create();
  expect(await say(agent, '做一张图')).toBe(true);
});

test('a refused message may be sent again', async () => {
  const agent = await computer.start();
  await isReady(agent);
  service.faults.order({ path: '/messages', kind: 'refuse', status: 422, body: {} });
  expect(await say(agent, '你好')).toBe(false);
  expect(agent.view.getState().error).toBe('消息或引用素材不可用，请检查后再发送');
  expect(agent.box.store.getState().text).toBe('你好');
  expect(await say(agent, '你好')).toBe(true);
});
