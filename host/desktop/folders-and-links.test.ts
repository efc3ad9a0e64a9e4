/*
 * Checks the folder and link operations through a started host, so that arguments reach the
 * handlers the way a page's call would. Each test gets a fresh desktop, and its list of requests
 * then shows what the operation passed on to the system. The choice of the default folder is
 * tested directly with a small folder lookup.
 */
import path from 'node:path';
import { beforeEach, describe, expect, it } from 'vitest';
import { folderOperations } from '../../bridge/desktop.ts';
import { TestDesktop } from '../desktop.fixture.ts';
import { startHost } from '../main.ts';
import type { Platform } from '../platform/platform.ts';
import { defaultOutputRoot } from './folders-and-links.ts';

let desktop: TestDesktop;
beforeEach(async () => {
  desktop = new TestDesktop();
  await startHost(desktop);
  // Starting the host already leaves entries; emptying the array makes the later comparisons cover
  // the test's own calls only.
  desktop.asked.length = 0;
});

it.each([
  [{ pictures: '/p', documents: '/d' }, path.join('/p', 'Pelorin')],
  [{ pictures: '', documents: '/d' }, path.join('/d', 'Pelorin')],
  [{ downloads: '/l' }, path.join('/l', 'Pelorin')],
])('the default output folder of a system with %j', (folders: Partial<Record<string, string>>, root) => {
  // Plays both ways a folder can be unknown: an empty answer and a throw. In the third case
  // pictures and documents throw, so downloads is used.
  const folder: Platform['folder'] = (name) => {
    const known = folders[name];
    if (known === undefined) throw new Error(`no ${name}`);
    return known;
  };
  expect(defaultOutputRoot({ folder })).toBe(root);
});

describe('the folder dialog', () => {
  it.each([
    ['/chosen before ', '/chosen before '],
    ['  ', 'the default'],
    [undefined, 'the default'],
  ])('starts at %j: %s', async (current, start) => {
    // The real default depends on the desktop made before each test, so the table can only hold a
    // marker for it. The chosen path keeps its trailing space.
    const from = start === 'the default' ? path.join(desktop.folder('pictures'), 'Pelorin') : start;
    expect(await desktop.call(folderOperations.selectDirectory, [current])).toBe('');
    expect(desktop.asked).toEqual([`open from ${from}`]);
  });

  it('gives the chosen folder', async () => {
    desktop.picked = ['/one'];
    expect(await desktop.call(folderOperations.selectDirectory, [''])).toBe('/one');
  });
});

it('opens web links only', async () => {
  await desktop.call(folderOperations.openExternal, [' HTTPS://pelorin.example/a ']);
  for (const address of ['file:///etc/passwd', 'pelorin.example', 'javascript:1', 5]) {
    await expect(desktop.call(folderOperations.openExternal, [address])).rejects.toThrow('invalid external link');
  }
  // The single entry shows that the refused addresses never reached the system, and that the
  // accepted one was trimmed but kept its capitals.
  expect(desktop.asked).toEqual(['browse HTTPS://pelorin.example/a']);
});

it("rejects a path that can't be opened with the system's text", async () => {
  await expect(desktop.call(folderOperations.openPath, ['   '])).rejects.toThrow('invalid local path');
  desktop.openProblem = 'no such file';
  await expect(desktop.call(folderOperations.openPath, ['/missing'])).rejects.toThrow('no such file');
});
