/*
 * Renders the update dialog with different hosts placed on `window.pelorin` and checks what it
 * says and calls. The first test runs the ways a download can end. The others make sure that stray
 * double clicks trigger nothing and that quitting waits for unfinished work. Each test takes its
 * host away at the end, so the next one doesn't find it.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { UpdatePackageRequest } from '../../../bridge/cloud.ts';
import { apiBaseUrl } from '../../core/base/client-constants.ts';
import { finishBeforeClosing } from '../../core/base/window-closing.ts';
import { render } from '../../ui/render.fixture.ts';
import { doubleClickOnto } from '../../ui/second-click.fixture.ts';
import { AppUpdateDialog } from './update-dialog.tsx';

const reply = { status: 200, expectedSha256: '', actualSha256: '', size: 1 };
/**
 * The address is relative, so the dialog has to complete it. The checksum has the 64 characters of
 * a SHA-256 in hex.
 */
const version = { latest_version: '2.3.0', download_url: '/setup.exe', sha256: 'a'.repeat(64) };

/**
 * The tone is the ARIA role under which the message must appear: "status" for information, "alert"
 * for a failure.
 */
const outcomes: [what: string, host: object, said: string, tone: 'status' | 'alert'][] = [
  [
    'verified and started',
    {
      // Succeeds only for the full address, so this case also proves that the relative one was
      // joined to the service's base address.
      downloadUpdatePackage: async ({ url }: UpdatePackageRequest) => ({
        ...reply,
        ok: url === `${apiBaseUrl}/setup.exe`,
        path: 'C:\\setup.exe',
      }),
      openPath: async () => {},
    },
    '安装包 SHA-256 校验通过，正在启动安装程序……',
    'status',
  ],
  [
    'refused by the host',
    { downloadUpdatePackage: async () => ({ ok: false, message: '安装包校验失败' }) },
    '安装包校验失败',
    'alert',
  ],
  [
    'verified, but not to be opened',
    {
      downloadUpdatePackage: async () => ({ ...reply, ok: true, path: 'C:\\setup.exe' }),
      // The package passes its check, but starting it fails. The message must then replace the one
      // about the installer starting.
      openPath: () => Promise.reject(new Error('access denied')),
    },
    '下载页面暂时无法打开，请联系管理员获取安装包。',
    'alert',
  ],
  [
    'offered in the browser, where the host can not download',
    { openExternal: async () => {} },
    '已打开下载页面。请等待下载完成，保存工作后再退出软件并安装。',
    'status',
  ],
];
test.each(outcomes)('the installer is %s', async (_what, host, said, tone) => {
  // The host has to stand before the click, because the dialog looks it up while it works.
  Object.assign(window, { pelorin: host });
  render(<AppUpdateDialog info={version} onClose={() => {}} onSkip={() => {}} />);
  const download = page.getByRole('button', { name: '下载安装包' });
  await download.click();
  await expect.element(page.getByRole(tone)).toHaveTextContent(said);
  // The message can appear before the work is over. Waiting for the busy mark to go keeps the host
  // in place until the download has run to its end.
  await expect.element(download).not.toHaveAttribute('aria-busy');
  Object.assign(window, { pelorin: undefined });
});

test('a double click that was meant for the page neither quits nor skips the version unread', async () => {
  const answered = vi.fn();
  Object.assign(window, { pelorin: { quitAppForUpdate: answered, openExternal: answered } });
  render(<AppUpdateDialog info={version} onClose={answered} onSkip={answered} />);
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // The clicks come as soon as the dialog is visible, on each button it has at that moment.
  for (const button of page.getByRole('button').elements()) doubleClickOnto(button);
  // Quitting marks its button busy before it calls the host, so a click that got through could
  // show here even if the host wasn't reached yet.
  await expect.element(page.getByRole('button', { name: '退出软件' })).not.toHaveAttribute('aria-busy');
  expect(answered).not.toHaveBeenCalled();
  Object.assign(window, { pelorin: undefined });
});

test('退出软件 waits for what the seller has typed last', async () => {
  const quitAppForUpdate = vi.fn(async () => {});
  Object.assign(window, { pelorin: { quitAppForUpdate } });
  let saved = () => {};
  // The promise runs its callback at once, so `saved` is the real release from here on. Until it
  // is called, the window counts as not ready to close.
  finishBeforeClosing(new Promise<void>((done) => (saved = done)));
  render(<AppUpdateDialog info={version} onClose={() => {}} onSkip={() => {}} />);
  await page.getByRole('button', { name: '退出软件' }).click();
  // Once this label shows, the click has been handled, so the check that the host wasn't called
  // yet means something.
  await expect.element(page.getByRole('button', { name: '正在退出…' })).toBeVisible();
  expect(quitAppForUpdate).not.toHaveBeenCalled();
  saved();
  await expect.poll(() => quitAppForUpdate).toHaveBeenCalledOnce();
  Object.assign(window, { pelorin: undefined });
});
