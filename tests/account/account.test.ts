/*
 * Drives the program's window through sub-accounts, payment proofs and failure tickets, and
 * compares what the page says with the records of the service, which it reads directly. One
 * service and one window serve all three tests, so their order matters: the first two end with
 * demo signed in, which is where the next one begins. Records also carry over; the second test
 * expects that no ticket exists yet.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ask } from '../../service/ask.ts';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

let service: Service;
let shell: ShellPage;
/**
 * Holds the payment screenshot that the second test uploads; it is made while the module loads and
 * removed after the last test.
 */
const folder = mkdtempSync(path.join(os.tmpdir(), 'plrn-proof-'));

beforeAll(async () => {
  service = await startService();
  const program = await launchProgram({ service });
  shell = new ShellPage(program.page);
  await shell.signIn('demo');
  // Answers the question about the storage path after the first sign-in; the later sign-ins go on
  // without this step.
  await shell.page.getByRole('button', { name: '使用当前路径' }).click();
});
afterAll(async () => {
  await service.stop();
  rmSync(folder, { recursive: true });
});

/**
 * Without exact a name also matches as part of a longer one, so 工单 could hit another entry that
 * contains it.
 */
const openPage = (entry: string) => shell.navigation().getByRole('button', { name: entry, exact: true }).click();

async function changeAccount(username: string, password?: string) {
  await shell.signOut();
  await shell.signIn(username, password);
}

/**
 * Returns right after the click. Callers wait for the outcome themselves, because some expect a
 * failure and others a charge.
 */
async function generateFourImages(prompt: string) {
  await openPage('图片生成');
  await shell.page.getByRole('textbox', { name: '提示词' }).fill(prompt);
  await shell.page.getByRole('button', { name: '立即生成图片' }).click();
}

// The request costs 200 hundredths, which is 2 points. A limit of 1.5 points is too small for it,
// and one of 2.55 lets it through and leaves 0.55.
test('a sub-account is created with a limit, works within it and is removed', async () => {
  const { page } = shell;
  // A locator searches anew at each use, so this one still finds the row after accounts were
  // changed and the page was drawn again.
  const row = page.getByRole('row', { name: /运营小周/ });
  await openPage('子账号管理');
  await page.getByLabel('子账号名称').fill('运营小周');
  await page.getByLabel('登录账号 / 手机号').fill('xiaozhou');
  await page.getByLabel('初始密码').fill('first-password');
  await page.getByLabel('总额度，留空表示不限制').fill('1.5');
  await page.getByRole('button', { name: '创建子账号' }).click();
  await page.getByText('子账号已创建').waitFor();
  await expect
    .poll(() => row.getByRole('cell').allTextContents())
    .toEqual(expect.arrayContaining(['1.5 点', '0 点', '正常']));
  await shell.picture('account');

  await changeAccount('xiaozhou', 'first-password');
  await openPage('子账号管理');
  await page.getByText('请求被拒绝').waitFor();
  // A sub-account may open the page but not manage others: its list is refused and the button
  // stays disabled.
  expect(await page.getByRole('button', { name: '创建子账号' }).isDisabled()).toBe(true);
  await generateFourImages('白色马克杯');
  await page.getByText('生成失败').filter({ visible: true }).first().waitFor();
  // Checked after the failure is on the screen, so the request is over and has cost nothing.
  expect(service.state.records.charges).toEqual([]);

  await changeAccount('demo');
  await openPage('子账号管理');
  await row.getByRole('button', { name: '编辑' }).click();
  // The form for new sub-accounts has a field with the same label; looking inside a row finds the
  // one being edited.
  const limit = page.getByRole('row').getByLabel('总额度，留空表示不限制');
  // Three decimals are one too many, so the page objects and the field stays open for the next
  // value.
  await limit.fill('2.555');
  await page.getByRole('button', { name: '保存' }).click();
  await page.getByText('总额度必须是大于等于 0 的数字，最多保留 2 位小数').waitFor();
  await limit.fill('2.55');
  await page.getByRole('button', { name: '保存' }).click();
  await page.getByText('子账号总额度已更新').waitFor();

  await changeAccount('xiaozhou', 'first-password');
  await generateFourImages('白色马克杯');
  // Polls the records, because nothing on the page was waited for after the click.
  await expect.poll(() => service.state.records.charges.map(({ points }) => points)).toEqual([200]);

  await changeAccount('demo');
  await openPage('子账号管理');
  // allTextContents doesn't wait for anything, so the row has to be there first.
  await row.waitFor();
  expect(await row.getByRole('cell').allTextContents()).toEqual(expect.arrayContaining(['2.55 点', '2 点', '0.55 点']));
  await row.getByRole('button', { name: '删除' }).click();
  await page.getByRole('button', { name: '确认删除' }).click();
  await page.getByText('子账号已删除或停用').waitFor();
  await row.waitFor({ state: 'detached' });
  await shell.signOut();
  await shell.signIn('xiaozhou', 'first-password');
  await page.getByText('账号或密码错误').waitFor();
  // The refused sign-in left nobody signed in, so no sign-out comes before this one.
  await shell.signIn('demo');
  await shell.account('演示店铺').waitFor();
});

test('points are asked for with a proof of payment, which becomes a ticket', async () => {
  const { page } = shell;
  const balance = page.getByRole('banner');
  const proof = path.join(folder, '付款截图.png');
  const bytes = await sharp({ create: { width: 30, height: 60, channels: 3, background: '#07c160' } })
    .png()
    .toBuffer();
  // The picture is encoded a second time here. The comparison at the end therefore rests on equal
  // pixels giving equal bytes.
  await sharp(bytes).toFile(proof);

  // Balances are kept in hundredths, so 52,000 is shown as 520 points.
  service.state.account(1001).image = 52_000;
  await openPage('充值');
  await balance.getByText('图片 520 点').waitFor();
  await page.getByRole('tab', { name: '充值视频点数' }).click();
  await page.getByRole('button', { name: /短视频包/ }).click();
  await shell.picture('recharge');
  await page.getByRole('button', { name: '扫码付款' }).click();
  await page.getByLabel('选择截图').setInputFiles(proof);
  await shell.picture('recharge-payment');
  // Choosing the screenshot alone stores no ticket; that takes the button below.
  expect(service.state.records.tickets).toEqual([]);
  await page.getByRole('button', { name: '提交付款截图' }).click();
  // Plays the part of the administrator who books the payment. The banner must show 620 points
  // after the next page is opened, so it has to read the balance again.
  service.state.account(1001).image = 62_000;
  await page.getByRole('button', { name: '进入工单中心' }).click();
  await balance.getByText('图片 620 点').waitFor();

  await page.getByText('充值工单 T000001 已创建').waitFor();
  await page.getByText('付款截图已提交，请等待管理员核对入账。工单已提交').waitFor();
  await page.getByRole('heading', { name: '充值申请：短视频包' }).waitFor();
  await shell.picture('tickets');
  const [ticket] = service.state.records.tickets;
  expect(ticket).toMatchObject({ type: 'recharge', extra: { package_id: 'VID-200' } });
  expect(ticket?.content).toContain('付款金额：¥198.00');
  // Wrapping and flattening accepts a single address as well as a list of them.
  const [address] = [ticket?.extra.proof_urls].flat().map(String);
  expect((await ask(service, address ?? '')).bytes).toEqual(bytes);

  await changeAccount('second');
  await openPage('工单');
  await page.getByText('暂无工单。').waitFor();
  // count reads once and doesn't wait, so the empty list above has to appear first. The notice of
  // the other account's ticket must not be left over.
  expect(await page.getByText('已创建').count()).toBe(0);
  await changeAccount('demo');
});

test('a failed task becomes a ticket without any secret, prompt or address', async () => {
  const { page } = shell;
  service.faults.order({ path: '/submit', kind: 'outcome', outcome: 'failed', delayMs: 0 });
  await generateFourImages('一双秘密联名款红色运动鞋');
  await page.getByText('生成失败').filter({ visible: true }).first().waitFor();

  await openPage('工单');
  await page.getByRole('button', { name: /点击提交工单/ }).click();
  await page.getByText('失败工单已提交。').waitFor();
  const ticket = service.state.records.tickets.at(-1);
  expect(ticket?.type).toBe('generation_failed');
  // Shows that the ticket carries its technical details; without this, an empty content would pass
  // the search for secrets below.
  expect(ticket?.content).toContain('"path":"/client/generation/tasks/');
  // The quote after the password matches it only at the end of a quoted value, so the same word
  // elsewhere in the text doesn't count.
  const secrets = [...service.state.records.sessions.map(({ token }) => token), 'pelorin"', '秘密联名款', 'https://'];
  // Filtering keeps the entries that leaked, so a failure names them.
  expect(secrets.filter((secret) => ticket?.content.includes(secret))).toEqual([]);
  expect(shell.errors).toEqual([]);
});
