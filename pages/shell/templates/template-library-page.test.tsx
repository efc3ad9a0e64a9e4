/*
 * Checks what the template library tells the seller when it has no templates to show: why reading
 * failed, or that the list really is empty. A stub takes the place of the service, and each visit
 * begins an account scope before rendering. The page's storage is the real one, so what one visit
 * leaves there is found by the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { render } from '../../ui/render.fixture.ts';
import { TemplateLibraryPage } from './template-library-page.tsx';

// The spy sits on Storage.prototype; left in place, it would make later writes to storage fail
// too.
afterEach(() => vi.restoreAllMocks());

// The first text both names the case and selects the failure inside listTemplates.
test.each([
  ['the service does not answer', '请检查网络'],
  ['the page store is full', '请检查本地存储空间'],
])('without templates because %s, the seller reads "%s"', async (reason, advice) => {
  const session = { access_token: 't', actor_user_id: 7 };
  beginAccountScope(session);
  const listTemplates = async () => {
    if (reason.startsWith('the service')) throw new Error('network_error');
    // Set only once the list is requested, so writes before that still succeed and it is the
    // storing of the reply that fails.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    return { data: { templates: [] }, server_time: '2030' };
  };
  const apiClient = { listTemplates } as unknown as ApiClient;
  render(<TemplateLibraryPage title="模板库" active businessMode="domestic" apiClient={apiClient} session={session} />);
  await expect.element(page.getByText(advice)).toBeVisible();
});

test('a list counts as read once and for all, also when it names no time', async () => {
  let isAway = false;
  const listTemplates = vi.fn(async () => {
    if (isAway) throw new Error('network_error');
    return { templates: [] };
  });
  const visit = async (account: number, title: string) => {
    const session = { access_token: 't', actor_user_id: account };
    beginAccountScope(session);
    const apiClient = { listTemplates } as unknown as ApiClient;
    const library = { active: true, businessMode: 'domestic', apiClient, session } as const;
    // The key makes each change of account a fresh mount, with no state from the last one.
    render(<TemplateLibraryPage key={account} title="模板库" {...library} />);
    await expect.element(page.getByText(title)).toBeVisible();
  };
  await visit(7, '暂无已保存模板');
  isAway = true;
  // The reading done for account 7 doesn't count for account 8, whose failed request has to show.
  await visit(8, '未能读取云端模板');
  await visit(7, '暂无已保存模板');
  // What an earlier version has left.
  localStorage.setItem('plrn.saved.templates.last_sync_at.v1:account:actor-9', '2030');
  await visit(9, '暂无已保存模板');
  // One call for the first visit of 7 and one for 8. The return to 7 and the visit of 9 rely on
  // what storage holds.
  expect(listTemplates).toHaveBeenCalledTimes(2);
});
