/*
 * Renders the selection toolbar in a browser for a film card while a download is marked as under
 * way, then checks which buttons can still be used. The stores never change during the test, so it
 * covers this one state and presses nothing.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import { emptyDocument, withNodes } from '../document/document-state.ts';
import { OpenCanvasProvider } from '../workspace/open-canvas.tsx';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { CanvasSelectionToolbar } from './canvas-selection-toolbar.tsx';

test('while a film is saved over a slow line, which takes minutes, all else can be done with it', async () => {
  const film = canvasNode({ type: 'video', current_payload: { download_url: 'https://cdn.example/film.mp4' } });
  const models = { derivatives: { actions: { video_script_breakdown: { available: true } } } };
  const document = { ...emptyDocument, ...withNodes([film]), models, selectedId: film.id };
  // Only part of a canvas, passed on with a cast. The type check therefore stays silent when the
  // toolbar starts to read something that is lacking here.
  const canvas = {
    document: createStore(() => document),
    flights: createStore(() => ({ uploadingNodeId: '', savingMedia: 'download' })),
    screen: createStore(() => ({ textWork: null })),
    drafts: createStore(() => ({})),
    view: createStore(() => ({ x: 0, y: 0, zoom: 1 })),
    stage: createStore(() => ({ width: 1000, height: 600 })),
    keyOf: (id: string) => id,
    upstreamReferenceNodes: () => [],
    runRefusal: () => '',
    scriptAssistRefusal: () => '',
  };
  render(
    <OpenCanvasProvider canvas={canvas as unknown as CanvasWorkspace}>
      <CanvasSelectionToolbar />
    </OpenCanvasProvider>,
  );
  // Exact names keep a short label from matching a longer one that contains it.
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  for (const name of ['预览', '设为画布封面', '脚本拆解', '视频处理']) await expect.element(button(name)).toBeEnabled();
  await expect.element(button('保存到资产库')).toBeDisabled();
  // The download button is looked up by its busy text, which stands in for its usual label.
  await expect.element(button('正在下载')).toBeVisible();
});
