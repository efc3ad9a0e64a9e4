/*
 * Drives one running program from start to exit and looks at it from within its page: the bridge,
 * the listeners, injected markup, a link from a second launch and a foreign document. The tests
 * share `program` and depend on the order in which they stand. The one that opens another document
 * leaves the app's page for good, and the last one closes the window, so new tests belong before
 * those two.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeAll, expect, it } from 'vitest';
import type {} from '../../pages/core/base/desktop.ts';
import { launchProgram, type RunningProgram } from './launch.ts';

// One run of the program, from its first page to its end.
let program: RunningProgram;
beforeAll(async () => {
  program = await launchProgram();
});

it('shows its first page, which may use the bridge', async () => {
  await program.page.getByText('AI 图片 / 视频生成工作台').waitFor();
  await program.page.screenshot({ path: 'test-results/screens/first-page.png' });
  expect(await program.page.title()).toMatch(/^Pelorin开发版 \d/);
  const folder = await program.page.evaluate(() => window.pelorin?.getDefaultOutputRoot?.());
  expect(folder).toBe(path.join(program.home, 'Pictures/Pelorin'));
});

it('is not woken at each turn of a spinner', async () => {
  const session = await program.page.context().newCDPSession(program.page);
  // `getEventListeners` is a helper of the DevTools console, not of the page, so it takes a
  // DevTools session with `includeCommandLineAPI` to reach it.
  const { result } = await session.send('Runtime.evaluate', {
    expression: 'Object.keys(getEventListeners(document.getElementById("root")))',
    includeCommandLineAPI: true,
    returnByValue: true,
  });
  // Guards the next check, which would also pass if the list were empty.
  expect(result.value).toContain('animationend');
  expect(result.value).not.toContain('animationiteration');
});

it('runs no handler that came in with a text', async () => {
  const ran = await program.page.evaluate(async () => {
    document.body.insertAdjacentHTML('beforeend', '<img src="data:," onerror="window.name = `ran`">');
    const picture = document.body.lastElementChild;
    // Once this event has come, an inline handler would have had its turn too, so `window.name` is
    // not read too early.
    await new Promise((failed) => picture?.addEventListener('error', failed));
    picture?.remove();
    return window.name;
  });
  expect(ran).toBe('');
});

it('hands the link of a later launch to the page', async () => {
  // Not awaited here: the page must be listening before the second launch sends its link.
  const opened = program.page.evaluate(
    () => new Promise((resolve) => window.pelorin?.onNavigatePage?.(({ page }) => resolve(page))),
  );
  await program.launchAgain('plrn://navigate?page=history');
  expect(await opened).toBe('history');
});

it('refuses another document in its window', async () => {
  const elsewhere = path.join(program.home, 'elsewhere.html');
  writeFileSync(elsewhere, '<title>elsewhere</title>');
  await program.page.goto(pathToFileURL(elsewhere).href);
  // The last call rejects instead of answering, and `catch(String)` turns that into text, or the
  // whole `evaluate` would fail.
  const answers = await program.page.evaluate(async () => [
    await window.pelorin?.platformAccountSession?.clear(),
    await window.pelorin?.agentStreamCancel?.({ streamId: '1' }),
    await window.pelorin?.getDefaultOutputRoot?.().catch(String),
  ]);
  const rejection = expect.stringContaining('UNTRUSTED_SENDER');
  expect(answers).toEqual([{ ok: false, code: 'UNTRUSTED_SENDER' }, { ok: false }, rejection]);
});

it('ends with its window', async () => {
  expect(await program.closeWindow()).toBe(0);
});
