/*
 * Walks through the bell with two notices, one that only unfolds and one that also leads to a
 * page, to show that the unfolded ones are remembered while the panel is closed.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { recordedClient } from '../../core/api/client/recorded-client.fixture.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { render } from '../../ui/render.fixture.ts';
import { createWorkSession } from '../session/work-session.ts';
import { NoticeBell } from './notice-bell.tsx';

test('a notice shows its whole text where it is pressed, and is still unfolded after it has led to a page', async () => {
  // Only the second has an action_page; the nine lines of the first give it a text long enough to
  // be cut when folded.
  const items = [
    { id: 1, type: 'announcement', title: '新价格', content: '图片生成：1 点\n'.repeat(9) },
    { id: 2, title: '素材包已开放', action_page: 'product_package' },
  ];
  const record = { access_token: 'own', actor_user_id: 7 };
  const { client } = recordedClient([200, { items }]);
  const { notices } = createWorkSession(record, beginAccountScope(record), () => {}, client);
  const navigate = vi.fn();
  render(<NoticeBell notices={notices} onNavigate={navigate} />);
  // Locators search anew at each use, so these still work after the panel was closed and opened
  // again.
  const bell = page.getByRole('button', { name: '通知' });
  const prices = page.getByRole('button', { name: '新价格' });
  const opened = page.getByRole('button', { name: '素材包已开放' });

  await bell.click();
  await prices.click();
  await expect.element(prices.getByText('图片生成')).toHaveStyle({ overflow: 'visible' });
  await opened.click();
  expect(navigate).toHaveBeenCalledWith('product_package');
  // Following the notice closes the panel, which takes its buttons out of the document.
  await expect.element(opened).not.toBeInTheDocument();
  await bell.click();
  await expect.element(opened).toHaveAttribute('aria-expanded', 'true');
  // It was unfolded before and leads nowhere, so this second press folds it.
  await prices.click();
  await expect.element(prices).toHaveAttribute('aria-expanded', 'false');
});
