/*
 * Shows the library page over a fake desktop bridge and checks that products added meanwhile
 * appear after a focus event and after the page becomes active again.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Layer } from '../ui/index.ts';
import { render } from '../ui/render.fixture.ts';
import { HotCollectorLibraryPage } from './collector-library-page.tsx';

test('what the seller collects elsewhere is there when he comes back to the page or the window', async () => {
  const collected: object[] = [];
  const answer = (body: object) => ({ ok: true, status: 200, statusText: '', body: JSON.stringify(body) });
  // Reads `collected` at each call, so a later push shows in the next reply.
  const hotCollectorLocalRequest = async () => answer({ items: collected, total: collected.length });
  Object.assign(window, { pelorin: { hotCollectorLocalRequest } });
  const show = (active: boolean) =>
    render(
      <Layer active={active}>
        <HotCollectorLibraryPage session={{ access_token: 'token', actor_user_id: 1 }} active={active} />
      </Layer>,
    );
  show(true);
  await expect.element(page.getByText('暂无爆款商品数据')).toBeVisible();

  collected.push({ id: 1, title: '帆布鞋' });
  // The page stays active here, so it is the focus listener that has to read again.
  window.dispatchEvent(new Event('focus'));
  await expect.element(page.getByText('共 1 条')).toBeVisible();

  show(false);
  await expect.element(page.getByText('共 1 条')).not.toBeVisible();
  collected.push({ id: 2, title: '马克杯' });
  // No focus event this time: the change of `active` has to bring the second product.
  show(true);
  await expect.element(page.getByText('共 2 条')).toBeVisible();
  Object.assign(window, { pelorin: undefined });
});
