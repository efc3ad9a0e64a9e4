import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { designerPage, fill } from './designer.fixture.ts';
import { SetDock } from './set-dock.tsx';

test('the price shows beside every hint that bars nothing', async () => {
  const work = designerPage().open();
  fill(work, { model: 'image_nanoBanana2_1' });
  work.changeRatio('16:9');
  render(<SetDock work={work} folder="D:\out" onFolder={() => {}} />);
  await expect.element(page.getByText(/^当前比例暂不支持自动分析/)).toBeVisible();
  await expect.element(page.getByText(/^4 张，预计/)).toBeVisible();
  work.updateSetItem(1, '');
  await expect.element(page.getByText(/^第 1 张提示词未填写/)).toBeVisible();
  expect(page.getByText(/预计/).elements()).toEqual([]);
});
