/*
 * Checks the control page against a running service. The first test sends its form over HTTP and
 * looks at the faults that the service then holds; the second writes charges into the records and
 * renders the page directly to see which rows it marks.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { startService } from '../service.ts';
import { startControlPage } from './control-page.ts';
import { renderPage } from './page.ts';

test('a fault ordered by hand waits for its request, and other pages can’t order any', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'control-page-'));
  const service = await startService({ folder });
  const page = await startControlPage(service);
  // A browser sets the origin itself; here it is set by hand, as the csrf check compares it with
  // the page's own address.
  const order = (origin: string) => {
    const body = new URLSearchParams({ fault: 'Reply lost, request accepted', request: 'r1', times: '2' });
    return fetch(`${page.address}faults`, { method: 'POST', body, headers: { origin } });
  };
  expect((await order('https://elsewhere.example')).status).toBe(403);
  // The origin is the address without its final slash. fetch follows the redirect, so the text is
  // the page after the order.
  const shown = await (await order(new URL(page.address).origin)).text();
  expect(shown).toContain('demo-staff');
  // A single entry also proves that the refused order left nothing behind. The '2' of the form has
  // become a number.
  expect(service.faults.list()).toEqual([
    { left: 2, fault: { paid: true, kind: 'drop-reply', clientRequestId: 'r1', times: 2 } },
  ]);
  page.stop();
  await service.stop();
  await rm(folder, { recursive: true });
});

test('requests that were sent more than once are marked, but no canvas card that was run again', async () => {
  const service = await startService();
  const { state } = service;
  const kind = { accountId: 1001, model: '', workspace: '', businessMode: '', body: {}, outputs: [], points: 1 };
  const end = { createdAt: 0, decidedAt: 0, readyAt: 0, outcome: 'complete' } as const;
  // Both pairs repeat a request id; they differ only in their route.
  for (const route of ['legacy', 'legacy', 'canvas', 'canvas'] as const) {
    const task = { ...kind, ...end, route, id: state.id(), clientRequestId: `of-${route}` };
    state.records.tasks.push(task);
    state.charge(task, 'image');
  }
  const shown = String(await renderPage(service));
  // Picks the text right before each warning: both rows of the legacy pair, none of the canvas
  // pair.
  expect(shown.match(/\S+(?= <span class="wrong">)/g)).toEqual(['<td>of-legacy', '<td>of-legacy']);
  await service.stop();
});
