import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import { emptyDocument, withNodes } from '../document/document-state.ts';
import { OpenCanvasProvider } from '../workspace/open-canvas.tsx';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { VideoConcatPanel } from './video-concat-panel.tsx';

test('typing goes on while the canvas is read again, and nothing can be ordered while a run is on its way', async () => {
  const film = canvasNode({ type: 'video', current_payload: { download_url: 'https://cdn.example/film.mp4' } });
  const models = { derivatives: { actions: { video_concat: { available: true } } } };
  const document = createStore(() => ({ ...emptyDocument, ...withNodes([film]), models, loading: false }));
  const concat = { targetId: film.id, initialParams: null, phase: 'idle', isBusy: false, error: '', notice: '' };
  const canvas = {
    document,
    concat: createStore(() => concat),
    screen: createStore(() => ({ arrangedFrom: null })),
  } as unknown as CanvasWorkspace;
  render(
    <OpenCanvasProvider canvas={canvas}>
      <VideoConcatPanel onClose={() => {}} />
    </OpenCanvasProvider>,
  );
  const end = page.getByLabelText('片段 1 结束秒数');
  const order = page.getByRole('button', { name: '提交拼接' });
  await end.click();
  await userEvent.keyboard('12');
  document.setState({ loading: true });
  await expect.element(order).toBeDisabled();
  await userEvent.keyboard('{Backspace}.5');
  document.setState({ loading: false });
  await expect.element(end).toHaveValue('1.5');
  await expect.element(order).toBeEnabled();

  document.setState({ submittingNodeIds: new Set([film.id]) });
  await expect.element(page.getByRole('button', { name: '处理中…' })).toBeDisabled();
});
