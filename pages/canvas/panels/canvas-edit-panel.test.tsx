import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { emptyDocument, withNodes } from '../document/document-state.ts';
import { OpenCanvasProvider } from '../workspace/open-canvas.tsx';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { CanvasEditPanel } from './canvas-edit-panel.tsx';

const actions = { video_trim: { available: true }, video_crop: { available: true } };

/** The panel beside a board with one video, and what is ordered there. */
function showPanel(video: Partial<CanvasNode> = {}) {
  const film = canvasNode({
    type: 'video',
    current_payload: { download_url: 'https://cdn.example/film.mp4' },
    ...video,
  });
  const orders: unknown[] = [];
  const canvas: Partial<CanvasWorkspace> = {
    document: createStore(() => ({ ...emptyDocument, ...withNodes([film]), models: { derivatives: { actions } } })),
    flights: createStore(() => ({ uploadingNodeId: '' })) as unknown as CanvasWorkspace['flights'],
    screen: createStore(() => ({ arrangedFrom: null })) as unknown as CanvasWorkspace['screen'],
    runDerivative: async (_, action, params) => void orders.push([action, params]),
  };
  render(
    <OpenCanvasProvider canvas={canvas as CanvasWorkspace}>
      <CanvasEditPanel onClose={() => {}} />
    </OpenCanvasProvider>,
  );
  return orders;
}

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('a cut without times and a frame without width mean the whole video', async () => {
  const orders = showPanel();
  await page.getByLabelText('裁剪起点').fill('');
  await press('裁剪');
  await page.getByLabelText('画面裁剪 左').fill('150');
  await page.getByLabelText('画面裁剪 宽').fill('0');
  await press('裁剪画面');
  expect(orders).toEqual([
    ['video_trim', { start_seconds: 0, end_seconds: 0 }],
    ['video_crop', { x: 1, y: 0, width: 1, height: 1 }],
  ]);
});

test.each([
  ['it is being worked on', { status: 'running' } as const],
  ['it is empty', { current_payload: {} }],
])('nothing can be filled in for a video while %s', async (_, video) => {
  showPanel(video);
  const fields = page.getByRole('textbox');
  await expect.element(fields.first()).toBeDisabled();
  expect(fields.elements().filter((field) => !field.matches(':disabled'))).toEqual([]);
});
