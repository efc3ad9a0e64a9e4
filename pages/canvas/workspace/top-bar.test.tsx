/*
 * Runs the top bar on a real canvas document and its real changes, with only the service calls
 * mocked, to follow a rename from the field to the service and back into the record. The order
 * matters: one failed send, one repeat that succeeds, one visit without a change, and then a new
 * name.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { transportError } from '../../core/base/request-errors.ts';
import { render } from '../../ui/render.fixture.ts';
import { createCanvasDocument } from '../document/document.ts';
import { createDocumentChanges } from '../document/document-changes.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import type { LocalNodes } from '../document/local-nodes.ts';
import { OpenCanvasProvider } from './open-canvas.tsx';
import { TopBar } from './top-bar.tsx';
import type { CanvasWorkspace } from './workspace.ts';

test('a name that could not be saved stays in its field, and leaving that sends it again, but never one that is saved', async () => {
  const renameCanvas = vi.fn(async (_id: string, title: string) => ({ title }));
  const getCanvas = async () => ({ workspace: { id: '1', title: '春季上新' }, nodes: [], edges: [] });
  const apiClient = { getCanvas, renameCanvas } as unknown as ApiClient;
  const account = beginAccountScope({ actor_user_id: 1001 });
  const document = createCanvasDocument({ account, apiClient, canvasId: '1' });
  await document.reload();
  const changes = createDocumentChanges(document, {} as LayoutSaving, {} as LocalNodes);
  const canvas = { document: document.state, ...changes } as unknown as CanvasWorkspace;
  render(
    <OpenCanvasProvider canvas={canvas}>
      <TopBar title="" remainingPoints={0} onBack={() => {}} canOpenAgent={false} />
    </OpenCanvasProvider>,
  );
  const field = page.getByLabelText('画布名称');
  // Rejected calls are recorded as well, so the failed first try counts among the names sent.
  const sent = () => renameCanvas.mock.calls.map(([, title]) => title);

  // Only the next call fails; later ones fall back to the implementation above, which gives the
  // title back.
  renameCanvas.mockRejectedValueOnce(transportError('network_error'));
  await field.fill('夏季上新');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.state.getState().notice).toBe('服务器连接失败，请稍后重试');
  await expect.element(field).toHaveValue('夏季上新');
  // The first visit sends the name that failed. In the second the record has that title already,
  // so the poll passes at once and can't show by itself that nothing was sent.
  for (const _visit of ['sends it again', 'sends nothing']) {
    await field.click();
    await userEvent.keyboard('{Enter}');
    await expect.poll(() => document.state.getState().record?.title).toBe('夏季上新');
  }
  await field.fill('秋季上新');
  await userEvent.keyboard('{Enter}');
  // This settles the second visit: one failed send, one repeat and the new name make three, and a
  // needless send would put a third 夏季上新 in the list.
  await expect.poll(sent).toEqual(['夏季上新', '夏季上新', '秋季上新']);
});
