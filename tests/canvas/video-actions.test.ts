/*
 * Checks what is made out of a video card: grids of keyframes, single frames, split clips and
 * script breakdowns. Each test gets a fresh canvas with one video, `film`, orders work with
 * `runDerivative` and moves the service's clock on. The results are read from the cards in `made`,
 * the charges, the notice and the journal of pending runs in the computer's storage. Since the
 * journal is emptied when the pictures are on their cards, `settle` waits for that before a test
 * looks at them.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { toScreen } from '../../pages/canvas/board/viewport.ts';
import { replacesOthers } from '../../pages/canvas/video-actions/keyframe-images.ts';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { type Service, startService } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { type CanvasComputer, canvasComputer, cardOf, generate, noticeOf } from './canvas-computer.ts';

let service: Service;
let computer: CanvasComputer;
let canvas: CanvasWorkspace;
let film: string;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

beforeEach(async () => {
  // The service outlives each test, so its faults, task time and charges are put back here, while
  // the computer and the canvas are new.
  service.faults.clear();
  service.state.taskMs = 20_000;
  service.state.records.charges.length = 0;
  computer = await canvasComputer(service);
  canvas = await computer.open();
  film = (await canvas.addNode('video', { x: 100, y: 40 }))?.id ?? '';
  await canvas.writeNodePayload(film, { download_url: 'https://cdn.example/film.mp4' });
});

/**
 * Everything but the video, so cards that a test adds itself are counted, too.
 */
const made = (open = canvas) => open.document.getState().nodes.filter(({ id }) => id !== film);
/**
 * Without an entry in the storage the journal counts as empty.
 */
const journal = () => [...computer.storage.texts].find(([key]) => key.includes('canvas.pending'))?.[1] ?? '[]';
/** A run is over: its journal is empty, and the canvas has been read once more. */
async function settle(): Promise<void> {
  // Longer than the 20 seconds that a task takes by default.
  service.clock.advance(30_000);
  await until(() => journal() === '[]' && made().every(({ status }) => status !== 'running'));
}
const grid = { split_strategy: 'core_keyframes', max_grid_images: 4 };
/**
 * The place in the grid, read from the picture's name: an address that ends in `-2.png` gives 2,
 * and a card without a picture gives NaN.
 */
const numberOf = ({ current_payload: payload }: ReturnType<typeof made>[number]) =>
  Number(/-(\d)\.png$/.exec(String(payload?.preview_url))?.[1]);

test('a grid of four costs once, and each card gets its own picture', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  // The video stands at 100, 40. Its cards share one column 440 to the right, at heights 40, 288,
  // 536 and 784.
  expect(made().map(({ title, position }) => [title, position])).toEqual(
    [0, 1, 2, 3].map((row) => ['分镜-关键帧', { x: 540, y: 40 + row * 248 }]),
  );
  // A reading of the canvas in between must not show three of them as empty.
  await canvas.reload();
  expect(made().map(({ status }) => status)).toEqual(['running', 'running', 'running', 'running']);
  expect(made().some((card) => replacesOthers(card, made()))).toBe(false);
  await settle();
  expect(made().map(numberOf)).toEqual([0, 1, 2, 3]);
  expect(made().every((card) => replacesOthers(card, made()))).toBe(true);
  expect([computer.charges().length, journal(), noticeOf(canvas)]).toEqual([1, '[]', '']);

  const [, second, third] = made();
  for (const card of [second, third]) await canvas.removeNode(card?.id ?? '');
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  await settle();
  // The second order makes a whole new grid instead of filling the two gaps: 0 and 3 are left of
  // the first one, and 0 to 3 follow. Six different addresses show that no picture was used twice.
  expect(made().map(numberOf)).toEqual([0, 3, 0, 1, 2, 3]);
  expect(new Set(made().map(({ current_payload: payload }) => payload?.preview_url)).size).toBe(6);
  expect(computer.charges()).toHaveLength(2);
});

test('the first card of a video at the edge of the window is in sight, so that nobody orders it again', async () => {
  canvas.moveNodes(new Map([[film, { position: { x: 1_000, y: 40 } }]]));
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  // The first card stands 440 to the right of its video: 1,000 + 440 = 1,440. The rest leads to
  // its middle.
  const middle = { x: 1_440 + 160, y: 40 + 110 };
  expect(toScreen(canvas.view.getState(), middle)).toEqual({ x: 600, y: 400 });
});

test('a grid that is made anew leaves the cards of a later one alone', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  await settle();
  const [first, ...others] = made();
  for (const card of others) await canvas.removeNode(card.id);
  const hour = 3_600_000;
  service.state.taskMs = hour;
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  // The later grid takes an hour and the renewed one a second, so 30 seconds end the renewed one
  // alone and leave one entry in the journal.
  service.state.taskMs = 1_000;
  canvas.select(first?.id ?? '');
  await canvas.runSelectedNode();
  service.clock.advance(30_000);
  await until(() => JSON.parse(journal()).length === 1);
  service.clock.advance(hour);
  await settle();
  // The first 0 is the renewed card. The pictures 1 to 3 of that run had lost their cards and must
  // not land on those of the later grid.
  expect(made().map(numberOf)).toEqual([0, 0, 1, 2, 3]);
});

test('a grid that is made anew puts each paid picture on its card, and none of them feeds a run until then', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  await settle();
  const [first = '', , third = ''] = made().map(({ id }) => id);
  // An uploaded picture of its own makes this card look ready, yet the renewed grid will replace
  // it, so the poster must not be made from it meanwhile.
  await canvas.writeNodePayload(third, { preview_url: 'https://cdn.example/own.png' }, 'upload');
  const poster = (await canvas.addNode('image', { x: 900, y: 0 }))?.id ?? '';
  await canvas.addEdge(third, poster);
  canvas.select(first);
  await canvas.runSelectedNode();
  await generate(canvas, poster);
  // Two charges are the grid and its renewal; the poster added none.
  expect([noticeOf(canvas), computer.charges().length]).toEqual(['使用的素材还在生成中，请稍候再生成', 2]);
  await settle();
  // The poster is the fifth card and has no number, so it is left out.
  expect(made().slice(0, 4).map(numberOf)).toEqual([0, 1, 2, 3]);
});

test.each([
  ['video_shot_clips', '这个视频正在按镜头拆分，可以继续操作其他视频'],
  ['video_script_breakdown', '这个视频正在拆解脚本，可以继续操作其他视频'],
] as const)(
  '%s is ordered once, also when the length of the video is saved before the second press',
  async (action, reason) => {
    // Not awaited, so that the second press falls into the time when the first order is still
    // being placed.
    const ordering = canvas.runDerivative(film, action);
    await canvas.runDerivative(film, action);
    expect(canvas.screen.getState().notice).toBe(reason);
    await ordering;
    // Saving the length changes the video's card, but it is still the same video, so the next
    // press must be turned away as well.
    expect(await canvas.persistVideoMetadata(cardOf(canvas, film), 12)).toBe(true);
    await canvas.runDerivative(film, action);
    expect([computer.charges().length, made().length, noticeOf(canvas)]).toEqual([1, 1, reason]);
    expect(canvas.document.getState().selectedId).toBe(made()[0]?.id);
    // Another video in its card may be worked on meanwhile.
    await canvas.writeNodePayload(film, { download_url: 'https://cdn.example/other.mp4' });
    await canvas.runDerivative(film, action);
    expect(computer.charges()).toHaveLength(2);
  },
);

test('nothing is made of a deleted video that undo shows again', async () => {
  canvas.takeUndoSnapshot();
  await canvas.removeNode(film);
  await canvas.undoCanvas();
  // Clears what the undo may have said, so that the notice below comes from the order.
  canvas.clearNotice('screen');
  await canvas.runDerivative(film, 'video_shot_clips');
  expect([noticeOf(canvas), made()]).toEqual(['已删除的节点无法恢复，需要的内容请先下载或复制', []]);
});

test('Ctrl+Z while a grid is made hides its cards, and each gets its picture all the same', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  // Undo takes the cards off the board but doesn't stop the paid run; they are back once their
  // pictures arrive.
  await canvas.undoCanvas();
  expect(made()).toEqual([]);
  await settle();
  expect([made().map(numberOf), computer.charges().length]).toEqual([[0, 1, 2, 3], 1]);
});

const busy = '此节点正在处理中，可继续操作其他节点';
const refuse = (card: string, status: number, times: number) =>
  service.faults.order({ path: `nodes/${card}`, method: 'PATCH', kind: 'refuse', status, body: {}, times });

test('a picture that the service refuses for a while comes later, and the others are free at once', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  const [first = '', , third = ''] = made().map(({ id }) => id);
  refuse(third, 500, 5);
  const states = () => made().map(({ status }) => status);
  // Three of five refusals left means that two tries have failed, and the picture is still being
  // retried.
  await computer.passUntil(() => service.faults.list()[0]?.left === 3);
  await until(() => states().filter((status) => status === 'running').length === 1);
  expect([states()[2], noticeOf(canvas)]).toEqual(['running', '']);
  canvas.select(first);
  await canvas.runSelectedNode();
  // Running the first card would renew the whole grid, so it has to wait for the third card's
  // picture, although its own is there.
  expect([noticeOf(canvas), computer.charges().length]).toEqual([busy, 1]);
  canvas.clearNotice('document');
  await computer.passUntil(() => journal() === '[]');
  expect([made().map(numberOf), noticeOf(canvas)]).toEqual([[0, 1, 2, 3], '']);
  // The first card is still selected, and with the journal empty the same press is now accepted.
  await canvas.runSelectedNode();
  expect(computer.charges()).toHaveLength(2);
});

test('a grid no longer waits for a picture whose card was deleted', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  const [first = '', second = ''] = made().map(({ id }) => id);
  // More refusals than the test lasts for, so only deleting the card can end the wait.
  refuse(second, 500, 99);
  await computer.passUntil(() => made().filter(({ status }) => status === 'running').length === 1);
  await canvas.removeNode(second);
  canvas.select(first);
  await canvas.runSelectedNode();
  expect(computer.charges()).toHaveLength(2);
  await settle();
  expect(made().map(numberOf)).toEqual([0, 2, 3]);
});

test('a picture that the service refuses for good is told of once', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  // Unlike the 500 above, a 422 isn't tried again: one refusal is enough to leave the card without
  // its picture.
  refuse(made()[1]?.id ?? '', 422, 1);
  await settle();
  expect([noticeOf(canvas), made().map(({ status }) => status)]).toEqual([
    '分镜图写回失败',
    ['ready', 'idle', 'idle', 'idle'],
  ]);
  expect(made().map(numberOf)).toEqual([0, Number.NaN, 2, 3]);
  // Whichever of its cards is run, the whole grid is made anew, and each picture lands on its own.
  canvas.select(made()[1]?.id ?? '');
  await canvas.runSelectedNode();
  await settle();
  expect([made().map(numberOf), computer.charges().length]).toEqual([[0, 1, 2, 3], 2]);
  expect(new Set(made().map(({ current_payload: payload }) => payload?.preview_url)).size).toBe(4);

  // A copy has no grid of its own, and without its first card none is complete.
  const [first, second] = made();
  const copy = await canvas.duplicateNode(second?.id ?? '');
  expect(copy && canvas.runRefusal(copy)).toBe('这张分镜不能单独重新生成，请从原视频重新抽帧');
  await canvas.removeNode(first?.id ?? '');
  // Neither may run: the copy belongs to no grid, and the second card's grid has lost its first.
  // The charges stay at two.
  for (const card of [copy, second]) await canvas.runNode(card?.id ?? '');
  expect(computer.charges()).toHaveLength(2);
});

test('a copy of a single frame is made anew on its own', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid');
  await settle();
  canvas.select((await canvas.duplicateNode(made()[0]?.id ?? ''))?.id ?? '');
  // The original's card, kept to show that the renewed picture went to the copy and left this one
  // as it was.
  const [before] = made();
  await canvas.runSelectedNode();
  await settle();
  expect([made()[0]?.current_payload, computer.charges().length]).toEqual([before?.current_payload, 2]);
});

/** Where the program dies while a grid is made. */
const deaths: Record<string, () => Promise<unknown>> = {
  'before the reply': async () => {
    service.faults.order({ path: '/run', kind: 'hold-reply' });
    void canvas.runDerivative(film, 'video_keyframe_grid', grid);
    // The charge proves that the service took the order, while the program still waits to hear of
    // it.
    await until(() => computer.charges().length === 1);
  },
  'while it runs': () => canvas.runDerivative(film, 'video_keyframe_grid', grid),
  'before the pictures are on their cards': async () => {
    await canvas.runDerivative(film, 'video_keyframe_grid', grid);
    // Ordered after the run has started, so that it meets the write of the pictures and not an
    // earlier change.
    service.faults.order({ path: `canvas/${computer.canvasId}`, method: 'PATCH', kind: 'hold-reply' });
    service.clock.advance(21_000);
    await until(() => service.faults.list().length === 0);
  },
};

test.each(Object.entries(deaths))('the program dies %s, and the pictures come after the restart', async (_, reach) => {
  await reach();
  // Nobody asks while the program is closed.
  const restarted = computer.restart();
  // The fault stands until the restart has begun, and is lifted so that the reopened canvas gets
  // its replies.
  service.faults.clear();
  const later = await restarted;
  service.clock.advance(60_000);
  // `canvas` still is the page from before the restart, so the cards are read from the reopened
  // one.
  await computer.passUntil(() => journal() === '[]' && made(later).every(({ status }) => status !== 'running'));
  expect(made(later).map(numberOf)).toEqual([0, 1, 2, 3]);
  // The run is picked up again, not ordered and paid for a second time.
  expect(computer.charges()).toHaveLength(1);
});

test("when a line can't be drawn, nothing is ordered and no card stays", async () => {
  const body = { detail: '连线失败' };
  // The first line is drawn and the second refused, so there are already cards and a line to take
  // back.
  service.faults.order({ path: '/edges', kind: 'refuse', status: 500, body, skip: 1 });
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  expect(made()).toEqual([]);
  expect(noticeOf(canvas)).not.toBe('');
  expect(computer.charges()).toHaveLength(0);
});

test('a run that could not leave shows no card as running', async () => {
  // Here the lines are drawn and only the run is refused: the card stays, but has to go back to
  // idle.
  service.faults.order({ path: '/run', kind: 'refuse', status: 402, body: { detail: '点数不足' } });
  await canvas.runDerivative(film, 'video_trim', { start_seconds: 0, end_seconds: 2 });
  expect(made().map(({ status }) => status)).toEqual(['idle']);
});

test('pressed twice, a video is split once; asked again meanwhile, the working card is shown', async () => {
  // Both presses start before either has an answer, so the second can't rely on a finished order
  // to be turned away.
  await Promise.all([canvas.runDerivative(film, 'video_shot_clips'), canvas.runDerivative(film, 'video_shot_clips')]);
  await canvas.runDerivative(film, 'video_shot_clips');
  const [split] = made();
  expect(canvas.document.getState().selectedId).toBe(split?.id);
  expect([made().length, computer.charges().length]).toEqual([1, 1]);
  // This action is turned down with a notice before a card is made, so the split card remains the
  // only one.
  await canvas.runDerivative(film, 'video_crop');
  expect(canvas.screen.getState().notice).toBe('画面裁剪维护中，请稍后再试');
  expect(made()).toHaveLength(1);
});
