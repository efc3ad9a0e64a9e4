/*
 * Checks the copy-writing pages in the program's window, from the required fields to the
 * clipboard, and how failures are told. A service and a window are made for each test, so the
 * counted charges come from that test alone. AgentPage is used to get in, and its shell then does
 * the navigation.
 */
import type { Locator } from 'playwright';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { AgentPage } from './agent-page.ts';

let service: Service;
let program: RunningProgram;
let shell: AgentPage['shell'];

beforeEach(async () => {
  service = await startService();
  program = await launchProgram({ service });
  const agent = new AgentPage(program);
  await agent.open();
  shell = agent.shell;
});
afterEach(async () => {
  // The window goes first, so that it doesn't go on asking a service that has stopped.
  await program.closeWindow();
  await service.stop();
});

/** Pages that were opened before stay behind the visible one. */
const field = (label: string): Locator => program.page.getByLabel(label, { exact: true }).filter({ visible: true });
const press = (name: string): Promise<void> =>
  shell.press(program.page.getByRole('button', { name, exact: true }).filter({ visible: true }));
/**
 * Matches part of a text and takes the first visible hit, since a notice may stand on the page
 * more than once.
 */
const told = (text: string): Promise<void> => program.page.getByText(text).filter({ visible: true }).first().waitFor();

test('copy for both platforms is written, edited and copied', async () => {
  for (const [page, button] of [
    ['小红书笔记生成', '生成小红书文案'],
    ['抖音图文生成', '生成抖音文案'],
  ] as const) {
    await shell.navigation().getByRole('button', { name: page }).click();
    await field('商品名称').fill('云朵台灯');
    await press(button);
    // This press must stop at the empty field. The two charges counted at the end show that it
    // cost nothing on either page.
    await told('请填写核心卖点');
    await field('核心卖点').fill('暖光从下方散开');
    await press(button);
    // Replaces the generated text, so the copy button has to take what the field holds now.
    await field('正文文案').fill(`${page}改过`);
    await press('复制正文');
    await told('正文已复制');
    await field('目标人群').focus();
    // Pasting into another field shows what is really on the clipboard, beyond the notice that
    // says so.
    await program.page.keyboard.press('Control+V');
    expect(await field('目标人群').inputValue()).toBe(`${page}改过`);
    await shell.picture(`copy-${page}`);
  }
  expect(service.state.records.charges).toHaveLength(2);
  expect(shell.errors).toEqual([]);
});

test('too few points and a lost connection are told in one sentence, and a script leads to its page', async () => {
  await shell.navigation().getByRole('button', { name: '文案脚本' }).click();
  await field('商品名称').fill('云朵台灯');
  await field('内容需求').fill('睡前的氛围');
  // Ten hundredths are 0.1 points, too little for a text; the 1000 set further down are 10 points.
  service.state.account(1001).image = 10;
  await press('生成内容');
  await told('主账号余额不足，请充值后再试');
  service.state.account(1001).image = 1000;
  service.faults.order({ path: 'content/generate', kind: 'drop-request' });
  await press('生成内容');
  await told('连接中断，本次可能已扣点');
  await press('生成内容');
  await told('内容已生成');
  await shell.picture('copy-script');
  await press('打开目标页');
  await program.page.getByRole('heading', { name: '小红书笔记生成' }).waitFor();
  // Three presses led to one charge: the first was refused and the second was lost on its way.
  expect(service.state.records.charges).toHaveLength(1);
});
