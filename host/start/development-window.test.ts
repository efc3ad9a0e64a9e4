/*
 * Checks how a development window recovers from trouble and how it waits for its page server, with
 * a `TestWindow` and a faked clock. `window.done` collects what was done to the window and `log`
 * what was noted, and both start empty for each test. Nothing is reloaded until the clock is moved
 * on.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ApiDebugLogLine } from '../cloud/debug-log.ts';
import { TestWindow } from '../desktop.fixture.ts';
import { installDevWindowRecovery, loadDevServerWindow } from './development-window.ts';

const server = 'http://localhost:5173';
let window: TestWindow;
let log: ApiDebugLogLine[];
const note = (line: ApiDebugLogLine) => log.push(line);
beforeEach(() => {
  vi.useFakeTimers();
  window = new TestWindow();
  log = [];
});
afterEach(() => void vi.useRealTimers());

it('reloads once for several troubles in a row, and again for a later one', () => {
  installDevWindowRecovery(window, { devServerUrl: '' }, note);
  window.page.emit('gone', 'crashed');
  window.page.emit('unresponsive');
  // The reload comes 800 ms after the first trouble. The second one falls into that wait, so it
  // brings neither another reload nor a line in the log.
  vi.advanceTimersByTime(799);
  expect(window.done).toEqual([]);
  vi.advanceTimersByTime(1);
  window.page.emit('unresponsive');
  vi.runAllTimers();
  expect(window.done).toEqual(['reload', 'reload']);
  expect(log.map(({ statusText }) => statusText)).toEqual(['render-process-gone:crashed', 'unresponsive']);
});

it('loads the development page server again when its page could not be loaded', () => {
  installDevWindowRecovery(window, { devServerUrl: server }, note);
  // The failed address isn't the page server's, so this is ignored; the next one is, and is loaded
  // afresh.
  window.page.emit('load-failed', '-6:ERR_FILE_NOT_FOUND', 'file:///other.html');
  window.page.emit('load-failed', '-102:ERR_CONNECTION_REFUSED', `${server}/`);
  vi.runAllTimers();
  expect(window.done).toEqual([`load ${server}`]);
  expect(log).toMatchObject([{ path: 'dev-window-recovery', statusText: 'did-fail-load:-102:ERR_CONNECTION_REFUSED' }]);
});

it('leaves a closed window alone', () => {
  installDevWindowRecovery(window, { devServerUrl: '' }, note);
  window.page.emit('unresponsive');
  // Closed while the reload is still pending, which must then come to nothing.
  window.close();
  vi.runAllTimers();
  expect(window.done).toEqual([]);
});

it('tries a development page server 20 times, ever more slowly, and waits for the first try only', async () => {
  const tries: number[] = [];
  // Refuses every try and notes the time of the faked clock.
  window.load = async () => {
    tries.push(Date.now());
    throw new Error('refused');
  };
  // Returns after the first failure, so a start isn't held up; the other tries hang on timers.
  await loadDevServerWindow(window, server, note);
  expect(tries).toHaveLength(1);
  await vi.runAllTimersAsync();
  const pauses = tries.slice(1).map((time, index) => time - (tries[index] ?? 0));
  expect(pauses).toHaveLength(19);
  // The pause starts at 750 ms and grows by 250: the 17th is 750 + 16 × 250 = 4,750. The 19th
  // would be 5,250 but stays at the limit of 5,000.
  expect([pauses[0], pauses[1], pauses[16], pauses[17], pauses[18]]).toEqual([750, 1000, 4750, 5000, 5000]);
  expect(log.at(-1)).toMatchObject({ path: 'dev-window-load-failed', statusText: 'attempt:20', response: 'refused' });
});
