/*
 * Renders the edit panel over a stand-alone canvas made of small stores, then fills in its forms
 * as a user would. Orders aren't carried out: runDerivative notes them in an array that the tests
 * compare. The cases cover the defaults of empty fields, the limits of cuts and frames, the
 * loading of films in sight, and locked fields.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { box, render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { emptyDocument, withNodes } from '../document/document-state.ts';
import { OpenCanvasProvider } from '../workspace/open-canvas.tsx';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { CanvasEditPanel } from './canvas-edit-panel.tsx';

const actions = {
  video_trim: { available: true },
  video_crop: { available: true },
  video_frame_capture: { available: true },
};

/** The panel beside a board with one video or several, and what is ordered there. */
function showPanel(...videos: Partial<CanvasNode>[]) {
  // The default payload comes before the spread of each video, so a test can replace it, for
  // example with an empty one.
  const current_payload = { download_url: 'https://cdn.example/film.mp4' };
  const films = videos.map((video) => canvasNode({ type: 'video', current_payload, ...video }));
  // Handed to the test while still empty and filled by later presses, so it has to be read after
  // the clicks.
  const orders: unknown[] = [];
  // Holds just what these tests reach; the casts stand for the rest of the workspace.
  const canvas: Partial<CanvasWorkspace> = {
    document: createStore(() => ({ ...emptyDocument, ...withNodes(films), models: { derivatives: { actions } } })),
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

/**
 * Exact, because '裁剪' is also the beginning of '裁剪画面' and would match both buttons.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('a cut without times and a frame without width mean the whole video', async () => {
  const orders = showPanel({});
  // Labels match in part: the real one also carries the video's title in front and the unit
  // behind.
  await page.getByLabelText('裁剪起点').fill('');
  await press('裁剪');
  // 150 percent is held to a share of 1.
  await page.getByLabelText('画面裁剪 左').fill('150');
  // A width of 0 counts as not given and is ordered as the full width, 1.
  await page.getByLabelText('画面裁剪 宽').fill('0');
  await press('裁剪画面');
  expect(orders).toEqual([
    ['video_trim', { start_seconds: 0, end_seconds: 0 }],
    ['video_crop', { x: 1, y: 0, width: 1, height: 1 }],
  ]);
});

test('a cut that ends before it begins can’t be ordered, and its button says so', async () => {
  const orders = showPanel({});
  const [start, end] = [page.getByLabelText('裁剪起点'), page.getByLabelText('裁剪终点')];
  const cut = page.getByRole('button', { name: '裁剪', exact: true });
  await start.fill('3');
  // Ending at 1 runs backwards from 3, and ending at 3 leaves a cut of no length; both are
  // refused.
  for (const time of ['1', '3']) {
    await end.fill(time);
    await expect.element(cut).toBeDisabled();
    await expect.element(cut).toHaveAttribute('title', '结束时间必须大于开始时间');
  }
  // Zero and an empty end both mean the end of the film, so they pass although the start is 3.
  for (const time of ['0', '', '3.5']) {
    await end.fill(time);
    pressElsewhere();
    await cut.click();
  }
  // The empty end is ordered as 0, just like the typed zero.
  const cuts = [0, 0, 3.5].map((end_seconds) => ['video_trim', { start_seconds: 3, end_seconds }]);
  expect(orders).toEqual(cuts);
});

test('what lies behind the end of a film can’t be ordered; a cut that ends there goes to its end', async () => {
  // A length that isn't a multiple of the half-second step, so that a round end of 4 lies just
  // behind it.
  const film = { download_url: 'https://cdn.example/film.mp4', attributes: { duration_seconds: 3.96 } };
  const orders = showPanel({ current_payload: film });
  // The field for the time is shown in this mode alone, so it has to be chosen before the loop
  // looks for it.
  await page.getByLabelText('取帧位置').selectOptions('指定秒');
  for (const [field, button] of [
    ['裁剪起点', '裁剪'],
    ['取帧时间点', '取一帧'],
  ] as const) {
    const order = page.getByRole('button', { name: button, exact: true });
    // The film's exact length is already too late: nothing is left from 3.96 on.
    for (const time of ['3.96', '99']) {
      await page.getByLabelText(field).fill(time);
      await expect.element(order).toBeDisabled();
      await expect.element(order).toHaveAttribute('title', '超出视频时长');
    }
    await page.getByLabelText(field).fill('3.5');
    // The end may lie past 3.96; it is ordered as 4, unchanged.
    if (button === '裁剪') await page.getByLabelText('裁剪终点').fill('4');
    pressElsewhere();
    await order.click();
  }
  expect(orders).toEqual([
    ['video_trim', { start_seconds: 3.5, end_seconds: 4 }],
    ['video_frame_capture', { mode: 'current', position_seconds: 3.5 }],
  ]);
});

test('of many films only those in sight are loaded', async () => {
  // Twenty rows are far more than fit in sight at once.
  const names = Array.from({ length: 20 }, (_, index) => `film-${index}`);
  // One that can't be loaded leaves its frame.
  const current_payload = { download_url: `${location.origin}/service/samples/film.mp4` };
  showPanel(...names.map((id) => ({ id, title: id, current_payload })));
  const frames = () => box.querySelectorAll('video').length;
  // Wait for a first video, or a count of zero would satisfy the upper limit below.
  await expect.poll(frames).toBeGreaterThan(0);
  // A loose limit, since how many rows are in sight depends on the size of the window.
  expect(frames()).toBeLessThan(10);
  // A row is a section named after its video's title, which makes it a region. This one starts out
  // of sight.
  const last = page.getByRole('region', { name: 'film-19' });
  last.element().scrollIntoView();
  await expect.poll(() => last.element().querySelector('video')).not.toBeNull();
  // Scrolling to the last row must not have brought in all the others.
  expect(frames()).toBeLessThan(20);
});

test.each([
  ['it is being worked on', { status: 'running' } as const],
  ['it is empty', { current_payload: {} }],
])('nothing can be filled in for a video while %s', async (_, video) => {
  showPanel(video);
  const fields = page.getByRole('textbox');
  // Waits for the panel to be drawn; the check of the remaining fields doesn't retry.
  await expect.element(fields.first()).toBeDisabled();
  // The :disabled selector also matches fields locked by a fieldset around them, which their own
  // disabled attribute wouldn't show. The list holds the fields still open, so it must be empty.
  expect(fields.elements().filter((field) => !field.matches(':disabled'))).toEqual([]);
});
