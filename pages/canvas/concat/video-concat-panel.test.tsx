/*
 * Runs the joining panel in a browser on a made-up canvas. `showPanel` builds real stores and the
 * real concat target, but replaces the submission with a list of orders. Tests then select cards,
 * fill in fields, and unmount and remount the panel, checking the warnings, the button and the
 * orders. Since the stores live outside the panel, what was typed can outlast it. The validator is
 * called by the tests themselves where a refusal matters.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { box, render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { emptyDocument, withNodes } from '../document/document-state.ts';
import { OpenCanvasProvider } from '../workspace/open-canvas.tsx';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { type ConcatParams, validateConcatParams } from './concat-rules.ts';
import { VideoConcatPanel } from './video-concat-panel.tsx';
import { createVideoConcatTarget } from './video-concat-target.ts';

/**
 * Taken from the function itself, so the cast below follows its signature.
 */
type ConcatParts = Parameters<typeof createVideoConcatTarget>[0];

const film = (id: string, fields: Partial<CanvasNode> = {}) =>
  canvasNode({ id, type: 'video', current_payload: { download_url: 'https://cdn.example/film.mp4' }, ...fields });

const of = (...ids: string[]) => ids.map((source_node_id) => ({ source_node_id }));

/**
 * The derivative spec is what marks a film as joined and tells from which clips. `fields` comes
 * last, so a test can set a status.
 */
const joined = (id: string, clips: ConcatParams['clips'], fields: Partial<CanvasNode> = {}) =>
  film(id, { editor_state: { canvas_derivative_spec: { action: 'video_concat', params: { clips } } }, ...fields });

/** The panel beside a board with these cards, and what is ordered there. */
function showPanel(nodes: CanvasNode[]) {
  const models = { derivatives: { actions: { video_concat: { available: true } } } };
  // Starts with `loading` false, because the order button is disabled while it is true.
  const document = createStore(() => ({ ...emptyDocument, ...withNodes(nodes), models, loading: false }));
  // The key of a card is simply its id here.
  const cards = { nodeOf: (id: string) => document.getState().nodeById.get(id), keyOf: (id: string) => id };
  // No form yet, so the panel begins with clips of its own choosing. Each call of `showPanel` gets
  // a fresh store, and no test sees another's form.
  const screen = createStore(() => ({ arrangedFrom: null, concatForm: null }));
  const parts = { document: { state: document, ...cards }, screen } as unknown as ConcatParts;
  const orders: ConcatParams[] = [];
  const canvas = {
    ...cards,
    document,
    ...createVideoConcatTarget(parts),
    screen,
    submitConcat: async (params: ConcatParams) => void orders.push(params),
  } as unknown as CanvasWorkspace;
  const show = () =>
    render(
      <OpenCanvasProvider canvas={canvas}>
        <VideoConcatPanel onClose={() => {}} />
      </OpenCanvasProvider>,
    );
  return {
    canvas,
    document,
    orders,
    show,
    // Unmounts the panel but leaves the stores, so a later `show` opens it on the same canvas.
    hide: () => render(null),
    select: (selectedId: string | null) => document.setState({ selectedId }),
  };
}

/**
 * Found by its text, so it matches only while the button isn't showing '处理中…'.
 */
const order = page.getByRole('button', { name: '提交拼接' });
const end = page.getByLabelText('片段 1 结束秒数');

// The form belongs to the film it began with. Selecting another film neither resets it nor brings
// the warning back, as an order would then replace nothing.
test('what was filled in is ordered after a press on the board and a look at other films, and gives way to 运行 on one', async () => {
  // Three clips where the others have two, so the appearance of a third row shows that the form
  // was replaced.
  const other = joined('other', of('b', 'b', 'a'));
  const board = [film('a'), film('b'), joined('first', of('a', 'b')), other];
  const { canvas, orders, show, hide, select } = showPanel(board);
  const warning = page.getByText('已有的拼接视频会被替换；要另做一个，请先点击画布空白处');
  // Selected before the panel opens, so the form begins with the clips of this film.
  select('first');
  show();
  await end.fill('12');
  await expect.element(warning).toBeVisible();
  select(null);
  await expect.element(warning).not.toBeInTheDocument();
  hide();
  show();
  select('first');
  select('other');
  await expect.element(end).toHaveValue('12');
  // `elements()` looks once and doesn't wait; the awaited check before it lets the panel settle.
  expect(warning.elements()).toEqual([]);
  await order.click();
  // A partial match: fields that were left empty may be present as undefined.
  expect(orders).toMatchObject([{ clips: [{ source_node_id: 'a', end_seconds: 12 }, { source_node_id: 'b' }] }]);
  // This is what discards the typed 12: the form now comes from the clips of `other`, which have
  // no end.
  canvas.joinAgain(other);
  await expect.element(page.getByText('片段 3', { exact: true })).toBeVisible();
  await expect.element(end).toHaveValue('');
});

test('a joined film that is one of the clips is lengthened on a card of its own, so nothing is replaced', async () => {
  const { show, select } = showPanel([film('a'), film('b'), joined('first', of('a', 'b'))]);
  select('first');
  show();
  const warning = page.getByText('已有的拼接视频会被替换');
  await expect.element(warning).toBeVisible();
  // Options are chosen by value, which is the card's id. The film is now its own source, so it
  // can't be the card that gets replaced.
  await page.getByLabelText('片段 1 视频').selectOptions('first');
  await expect.element(warning).not.toBeInTheDocument();
});

// With a single film both rows name it, hence 'a' in the second row at first. The first opening
// must not save these defaults as if they were typed, or the second would still show 'a'.
test('where nothing was filled in, the form begins with the videos that are there when it opens', async () => {
  const { document, show, hide } = showPanel([film('a')]);
  const second = page.getByLabelText('片段 2 视频');
  show();
  await expect.element(second).toHaveValue('a');
  hide();
  document.setState(withNodes([film('a'), film('b')]));
  // Waits for the old panel to go, so the next check can only meet the new one.
  await expect.element(second).not.toBeInTheDocument();
  show();
  await expect.element(second).toHaveValue('b');
});

// While the running film is selected, the button is blocked and no warning is needed. Without a
// selection the same clips could be ordered twice, so the warning appears; once an end is typed
// the clips differ and it goes.
test('before clips are ordered again that are still being joined, the seller reads that it costs points', async () => {
  const { show, select } = showPanel([film('a'), film('b'), joined('first', of('a', 'b'), { status: 'running' })]);
  select('first');
  show();
  const warning = page.getByText('再次提交会重新扣点');
  await expect.element(page.getByRole('button', { name: '处理中…' })).toBeDisabled();
  expect(warning.elements()).toEqual([]);
  select(null);
  await expect.element(order).toBeEnabled();
  await expect.element(warning).toBeVisible();
  await end.fill('12');
  await expect.element(warning).not.toBeInTheDocument();
});

// The keys go to whatever has the focus, so this also fails if the reload remounts or disables the
// field. '12' less its last character, then '.5', gives '1.5'.
test('typing goes on while the canvas is read again, and nothing can be ordered while a run is on its way', async () => {
  const { document, show, select } = showPanel([film('a'), joined('first', of('a', 'a'))]);
  select('first');
  show();
  await end.click();
  await userEvent.keyboard('12');
  document.setState({ loading: true });
  await expect.element(order).toBeDisabled();
  await userEvent.keyboard('{Backspace}.5');
  document.setState({ loading: false });
  await expect.element(end).toHaveValue('1.5');
  await expect.element(order).toBeEnabled();

  // The selected film is the one being submitted, which blocks the button even though loading is
  // over.
  document.setState({ submittingNodeIds: new Set(['first']) });
  await expect.element(page.getByRole('button', { name: '处理中…' })).toBeDisabled();
});

// The panel passes on even refused values, and the reason comes from the validator. So the field
// must keep the typed text instead of correcting it.
test.each([
  ['转场秒数', '5', '转场时长必须在 0–2 秒之间'],
  ['片段 1 开始秒数', '-1', '片段 1 开始时间必须是非负有限数字'],
  ['片段 2 结束秒数', '-2', '片段 2 结束时间必须是非负有限数字'],
])('%s: %s stays as it was typed and is refused, and an empty field orders none', async (name, typed, reason) => {
  const board = [film('a'), film('b')];
  const { orders, show } = showPanel(board);
  show();
  const field = page.getByLabelText(name);
  // A valid value goes in first, so the refused one has to replace it in the field.
  await field.fill('1');
  await field.fill(typed);
  await order.click();
  await expect.element(field).toHaveValue(typed);
  expect(() => validateConcatParams(orders[0] as ConcatParams, board)).toThrow(reason);
  await field.fill('');
  pressElsewhere();
  await order.click();
  // The second order holds no trace of the emptied field: the validator returns the bare clips,
  // with no 0 and no earlier number.
  expect(validateConcatParams(orders[1] as ConcatParams, board)).toEqual({ clips: of('a', 'b') });
});

// The frames are told apart by the file name at the end of each video's address. Polling is needed
// because the elements appear after rendering, and after the choice both rows must show the same
// file.
test('films of the same name are told apart by their first frames', async () => {
  const films = ['film.mp4', 'presenter.mp4'];
  const { show } = showPanel(
    films.map((name) =>
      film(name, { current_payload: { download_url: `${location.origin}/service/samples/${name}` } }),
    ),
  );
  show();
  const frames = () => [...box.querySelectorAll('video')].map(({ src }) => src.split('/').at(-1));
  await expect.poll(frames).toEqual(films);
  await page.getByLabelText('片段 1 视频').selectOptions('presenter.mp4');
  await expect.poll(frames).toEqual(['presenter.mp4', 'presenter.mp4']);
});
