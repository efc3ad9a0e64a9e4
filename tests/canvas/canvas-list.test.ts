/*
 * Lets the deletion of the oldest of 51 canvases fail in the browser, opens and leaves the newest,
 * and then checks that the oldest is still listed and that the text about the failure is gone.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { CanvasPage } from './canvas-page.ts';
import { putCanvas } from './canvas-rows.ts';

let service: Service;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

test('whoever comes back from a canvas still sees the older ones, and reads no longer why one was kept', async () => {
  for (let number = 1; number <= 51; number += 1) {
    putCanvas(service, `第 ${number} 款`, [], []);
    service.clock.advance(60_000);
  }
  const canvas = new CanvasPage(await launchProgram({ service }));
  const { page } = canvas;
  await canvas.enter();
  await page.getByRole('button', { name: '加载更早的画布' }).click();
  const oldest = page.getByRole('listitem').filter({ hasText: '第 1 款' });
  const reason = oldest.getByText('当前服务暂不可用');
  service.faults.order({ path: 'canvas', method: 'DELETE', kind: 'refuse', status: 503, body: {} });
  await oldest.hover();
  await oldest.getByRole('button', { name: '删除' }).click();
  await reason.waitFor();

  await canvas.openFromList('第 51 款');
  await canvas.leave();
  // Waits without asking for older canvases again, so the list must have kept those it had loaded.
  await oldest.waitFor();
  expect(await reason.count()).toBe(0);
});
