/*
 * Loads addresses into a test window and checks whether its page's request is trusted. A fragment
 * or the case of the drive letter makes no difference; another drive or a folder written in other
 * case is refused.
 */
import { expect, it } from 'vitest';
import { TestWindow } from '../desktop.fixture.ts';
import { createMainClient } from './main-client.ts';

it.each([
  ['file:///C:/Pelorin/index.html#part', true],
  ['file:///D:/Pelorin/index.html', false],
  ['file:///C:/pelorin/index.html', false],
  ['', false],
])('a start page that was opened from a drive "c:" and shows %j is trusted: %s', async (address, isTrusted) => {
  const client = createMainClient('file:///c:/Pelorin/index.html');
  const window = new TestWindow();
  client.registerPlatformMainWindow(window, () => {});
  await window.load(address);
  expect(client.isTrustedPlatformMainEvent(window.page.request())).toBe(isTrusted);
});
