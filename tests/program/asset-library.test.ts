/*
 * Takes one seller through the asset library: empty, a partly refused import, a search, an opening
 * and a deletion. The files are made in the program's home folder and reach it as a scripted
 * answer of `seller`, whose `asked` list later reveals the path of the stored copy. Each step
 * builds on the one before.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type {} from '../../pages/core/base/desktop.ts';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from './launch.ts';
import { ShellPage } from './shell-page.ts';

let service: Service;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

test('a seller imports materials, finds one, opens it and deletes it', async () => {
  const { page, seller, home } = await launchProgram({ service });
  const shell = new ShellPage(page);
  await shell.signIn('demo');
  await page.getByRole('button', { name: '使用当前路径' }).click();
  await shell.navigation().getByRole('button', { name: '资产库' }).click();
  await page.getByText('暂无可展示资产').waitFor();
  await shell.picture('asset-library-empty');

  const folder = path.join(home, '素材');
  const shoe = path.join(folder, '红帆布鞋.PNG');
  const clip = path.join(folder, '上脚展示.mp4');
  mkdirSync(folder);
  // This path is relative to the working directory, so the tests must run from the project's root.
  copyFileSync('service/samples/shoe-white.jpg', shoe);
  writeFileSync(clip, 'a video');
  // One answer with three paths: the folder in the middle must be refused without losing the files
  // around it.
  seller.willAnswer([shoe, folder, clip]);
  await page.getByRole('button', { name: '导入资产' }).click();
  await page.getByText('只能导入文件').waitFor();
  await page.getByText('视频 · 用户导入资产').waitFor();
  await shell.picture('asset-library-import-failed');

  // Typed in lower case, although the file ends in `.PNG`.
  await page.getByPlaceholder('搜索名称、任务 ID、标签').fill('png');
  await page.getByText('上脚展示').waitFor({ state: 'detached' });
  const card = page.getByRole('listitem').filter({ hasText: '红帆布鞋' });
  await card.getByRole('button', { name: '打开' }).click();
  await expect.poll(() => seller.asked.at(-1)?.kind).toBe('open');
  const stored = String(seller.asked.at(-1)?.question);
  expect(readFileSync(stored)).toEqual(readFileSync(shoe));
  await shell.picture('asset-library-found');

  await card.getByRole('button', { name: '删除' }).click();
  await page.getByText('确定从资产库删除「红帆布鞋」吗？').waitFor();
  await page.getByRole('button', { name: '确认删除' }).click();
  await page.getByText('暂无可展示资产').waitFor();
  // Deleting removes the library's copy and leaves the seller's original alone.
  expect([existsSync(stored), existsSync(shoe)]).toEqual([false, true]);
  // The search still hides the clip, so the page's bridge is asked what is left.
  const kept = await page.evaluate(() => window.pelorin?.listLocalAssets?.());
  expect(kept?.items.map(({ name }) => name)).toEqual(['上脚展示']);
  expect(shell.errors).toEqual([]);
});
