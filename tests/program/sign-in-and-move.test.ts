/*
 * Follows sellers through signing in and out, a change of account, links from outside and a forced
 * update. Each test launches a program of its own, but they share one service, so faults and
 * announcements ordered there outlast the step that ordered them. `service.faults` decides when
 * replies arrive, `ShellPage` does what the seller does, and `launchAgain` delivers links to the
 * program that is already running.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ask } from '../../service/ask.ts';
import { type Service, startService } from '../../service/service.ts';
import { ImagePage } from '../images/image-page.ts';
import { launchProgram } from './launch.ts';
import { ShellPage } from './shell-page.ts';

let service: Service;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

/**
 * No `home` is given, so each program starts with a new one and asks for the default folder after
 * the first sign-in.
 */
async function start(...args: string[]) {
  const program = await launchProgram({ service, args });
  return { program, shell: new ShellPage(program.page) };
}

/** Says how many requests for the path have come since. */
function countRequests(requestPath: string): () => number {
  const times = 1000;
  // A delay of 0 ms holds nothing up: the order is there to be used up, once for each matching
  // request.
  service.faults.order({ path: requestPath, kind: 'late', ms: 0, times });
  // With 997 left of 1000, three requests have come. An order that is no longer listed counts as
  // used up, which gives 1000.
  return () => times - (service.faults.list().find(({ fault }) => fault.path === requestPath)?.left ?? 0);
}

test('a seller signs in, opens every page, reads a notice and leaves for another account', async () => {
  const { program, shell } = await start();
  const { page } = shell;
  await shell.picture('sign-in');
  await shell.signIn('demo', 'wrong');
  await page.getByText('账号或密码错误').waitFor();
  await shell.picture('sign-in-refused');

  await shell.signIn('demo');
  await page.getByRole('dialog', { name: '设置默认保存路径' }).waitFor();
  await shell.picture('default-folder');
  await page.getByRole('button', { name: '使用当前路径' }).click();
  await shell.account('演示店铺').waitFor();

  for (const [market, name] of [
    ['国内电商', 'domestic'],
    ['跨境电商', 'cross-border'],
  ] as const) {
    await page.getByRole('tab', { name: market }).click();
    // The entries are read from the navigation itself, so a page added there is opened here too.
    for (const entry of await shell.navigation().getByRole('button').allTextContents()) {
      await shell.navigation().getByRole('button', { name: entry, exact: true }).click();
      await shell.navigation().locator('[aria-current]', { hasText: entry }).waitFor();
    }
    // Opened pages stay, so that a fault of any of them shows by now.
    await expect.poll(() => page.getByText(/^正在加载/).count()).toBe(0);
    await shell.picture(`workspace-${name}`);
  }

  await page.getByRole('button', { name: '通知' }).click();
  await page.getByText('2 条未读').waitFor();
  await shell.picture('notices');
  await page.getByRole('button', { name: /一键商品包已开放/ }).click();
  await page.getByRole('heading', { name: '一键商品素材包' }).waitFor();
  // Of the two notices only the opened one has gained a reader.
  await expect.poll(() => service.state.records.notices.map(({ readBy }) => readBy.length)).toEqual([0, 1]);

  await shell.signOut();
  // Installed before the second sign-in, so that the timers which that starts obey the fake clock.
  await page.clock.install();
  await shell.signIn('second');
  await shell.account('海外分店').waitFor();
  // Hidden pages have headings too: those of the first account are gone.
  expect(await page.getByRole('heading', { level: 1, includeHidden: true }).count()).toBe(1);
  const checks = countRequests('/account/session/check');
  // Jumps five minutes ahead. Such a jump fires a due timer at most once, however often its
  // interval would fit.
  await page.clock.fastForward('05:00');
  await expect.poll(checks).toBe(1);

  expect(shell.errors).toEqual([]);
  expect(await program.closeWindow()).toBe(0);
});

test('a sign-in on another device ends this one and says so', async () => {
  const { shell } = await start();
  await shell.signIn('demo');
  await shell.page.getByRole('button', { name: '使用当前路径' }).click();
  // Signs in directly at the service under another `device_id`. The refresh that follows makes the
  // program talk to the service again and learn of it.
  await ask(service, '/account/login', { body: { username: 'demo', password: 'pelorin', device_id: 'another' } });
  await shell.page.getByRole('button', { name: '刷新' }).click();
  await shell.page.getByText('账号已在其他设备登录，本设备已下线').waitFor();
  await shell.picture('signed-out-by-another-device');
});

test('a late reply for the old account changes nothing', async () => {
  const { shell } = await start();
  await shell.signIn('demo');
  await shell.page.getByRole('button', { name: '使用当前路径' }).click();
  // Keeps back the reply to the first account's request until `release`, when the second account
  // is signed in.
  service.faults.order({ path: '/account/quota', kind: 'hold-reply' });
  await shell.page.getByRole('button', { name: '刷新' }).click();
  await shell.signOut();

  await shell.signIn('second');
  await shell.page.getByRole('button', { name: '图片 500 点' }).waitFor();
  service.faults.release();
  // One whole refresh passes between the release and the check, which gives the late reply time to
  // show an effect. The button has no `aria-busy` once it is done.
  const refresh = shell.page.getByRole('button', { name: '刷新' });
  await refresh.click();
  await expect.poll(() => refresh.getAttribute('aria-busy')).toBeNull();
  expect(await shell.page.getByRole('button', { name: '图片 500 点' }).isVisible()).toBe(true);
});

test('links from outside start the program, open a page, and end the sign-in after a new password', async () => {
  const { program, shell } = await start('plrn://account/register-success?phone=13700137000');
  await shell.page.getByText('注册成功，请登录').waitFor();
  expect(await shell.page.getByLabel('账号').inputValue()).toBe('13700137000');
  await shell.signIn('demo');
  await shell.page.getByRole('button', { name: '使用当前路径' }).click();
  const images = new ImagePage(program);
  await images.show();
  await images.fill({ model: 'Ombrix3.5', prompt: '雨后的石阶', photo: 'shoe-white.jpg' });
  // The second process ends after passing its link on; the page changes in the window that was
  // open before.
  await program.launchAgain('plrn://navigate?page=tickets');
  await shell.page.getByRole('heading', { name: '工单中心' }).waitFor();

  await program.launchAgain('plrn://account/register-success?phone=13900139000');
  await shell.page.getByText('注册成功，请登录').waitFor();
  await shell.picture('sign-in-before-work');
  // What was still being typed goes nowhere.
  await shell.page.keyboard.type('，薄雾');
  // Nobody signs in here: Enter leads back to the page that was open, and the prompt and its photo
  // must still be there.
  await shell.page.keyboard.press('Enter');
  await shell.page.getByRole('heading', { name: '工单中心' }).waitFor();
  await images.show();
  expect(await images.prompt.textContent()).toBe('雨后的石阶');
  expect(await shell.page.getByText('商品图1').first().isVisible()).toBe(true);

  // Puts the caret behind the last word. It has to be there again after the way back, or the words
  // typed then would land elsewhere.
  await images.prompt.press('End');
  await program.launchAgain('plrn://account/register-success?phone=13900139000');
  await shell.page.getByRole('button', { name: '返回工作台' }).press('Enter');
  await images.prompt.waitFor();
  await shell.page.keyboard.type('，薄雾');
  expect(await images.prompt.textContent()).toBe('雨后的石阶，薄雾');

  // This time the seller does sign in again instead of returning, with the phone number of the
  // link already filled in.
  await program.launchAgain('plrn://account/register-success?phone=13900139000');
  expect(await shell.page.getByLabel('账号').inputValue()).toBe('13900139000');
  await shell.signIn('demo');
  await shell.account('演示店铺').waitFor();

  await program.launchAgain('plrn://account/password-success?scene=change_password&phone=13800138000');
  await shell.page.getByText('密码已修改，请重新登录').waitFor();
  expect(await shell.page.getByLabel('账号').inputValue()).toBe('13800138000');
});

test('a forced update is all there is until it is made', async () => {
  const version = {
    latest_version: '2.3.0',
    download_url: '/setup.exe',
    title: '',
    changelog: '',
    size: 0,
    sha256: '',
  };
  // Announced before the launch, so that the program meets the update at its start.
  service.announce({ ...version, force_update: true });
  const { program, shell } = await start();
  await shell.page.getByText('请完成更新后继续使用。').waitFor();
  // `includeHidden` also finds buttons behind the notice, so these two being the whole list means
  // that no workspace lies beneath it.
  expect(await shell.page.getByRole('button', { includeHidden: true }).allTextContents()).toEqual([
    '退出软件',
    '下载安装包',
  ]);
  await shell.picture('forced-update');
  await shell.page.getByRole('button', { name: '下载安装包' }).click();
  await shell.page.getByText('已打开下载页面。').waitFor();
  // The announced `download_url` is only a path; the program has to complete it with the service's
  // address before asking to open it.
  expect(program.seller.asked).toEqual([{ kind: 'open', question: 'https://api.pelorin.example/setup.exe' }]);
  service.announce(null);
});
