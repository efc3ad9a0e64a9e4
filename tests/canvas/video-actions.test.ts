import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { type Service, startService } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { type CanvasComputer, canvasComputer, cardOf, noticeOf } from './canvas-computer.ts';

let service: Service;
let computer: CanvasComputer;
let canvas: CanvasWorkspace;
let film: string;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

beforeEach(async () => {
  service.faults.clear();
  service.state.taskMs = 20_000;
  service.state.records.charges.length = 0;
  computer = await canvasComputer(service);
  canvas = await computer.open();
  film = (await canvas.addNode('video', { x: 100, y: 40 }))?.id ?? '';
  await canvas.writeNodePayload(film, { download_url: 'https://cdn.example/film.mp4' });
});

const made = (open = canvas) => open.document.getState().nodes.filter(({ id }) => id !== film);
const journal = () => [...computer.storage.texts].find(([key]) => key.includes('canvas.pending'))?.[1] ?? '[]';
/** A run is over: its journal is empty, and the canvas has been read once more. */
async function settle(): Promise<void> {
  service.clock.advance(30_000);
  await until(() => journal() === '[]' && made().every(({ status }) => status !== 'running'));
}
const grid = { split_strategy: 'core_keyframes', max_grid_images: 4 };
const numberOf = ({ current_payload: payload }: ReturnType<typeof made>[number]) =>
  Number(/-(\d)\.png$/.exec(String(payload?.preview_url))?.[1]);

test('a grid of four costs once, and each card gets its own picture', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  expect(made().map(({ title, position }) => [title, position])).toEqual(
    [0, 1, 2, 3].map((row) => ['分镜-关键帧', { x: 540, y: 40 + row * 248 }]),
  );
  // A reading of the canvas in between must not show three of them as empty.
  await canvas.reload();
  expect(made().map(({ status }) => status)).toEqual(['running', 'running', 'running', 'running']);
  await settle();
  expect(made().map(numberOf)).toEqual([0, 1, 2, 3]);
  expect([computer.charges().length, journal(), noticeOf(canvas)]).toEqual([1, '[]', '']);

  const [, second, third] = made();
  for (const card of [second, third]) await canvas.removeNode(card?.id ?? '');
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  await settle();
  expect(made().map(numberOf)).toEqual([0, 3, 0, 1, 2, 3]);
  expect(new Set(made().map(({ current_payload: payload }) => payload?.preview_url)).size).toBe(6);
  expect(computer.charges()).toHaveLength(2);
});

test('a grid that is made anew leaves the cards of a later one alone', async () => {
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  await settle();
  const [first, ...others] = made();
  for (const card of others) await canvas.removeNode(card.id);
  const hour = 3_600_000;
  service.state.taskMs = hour;
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  service.state.taskMs = 1_000;
  canvas.select(first?.id ?? '');
  await canvas.runSelectedNode();
  service.clock.advance(30_000);
  await until(() => JSON.parse(journal()).length === 1);
  service.clock.advance(hour);
  await settle();
  expect(made().map(numberOf)).toEqual([0, 0, 1, 2, 3]);
});

test('a video is split once, also when its length is saved before the second press', async () => {
  await canvas.runDerivative(film, 'video_shot_clips');
  expect(await canvas.persistVideoMetadata(cardOf(canvas, film), 12)).toBe(true);
  await canvas.runDerivative(film, 'video_shot_clips');
  expect([computer.charges().length, made().length]).toEqual([1, 1]);
  // Another video in its card may be split meanwhile.
  await canvas.writeNodePayload(film, { download_url: 'https://cdn.example/other.mp4' });
  await canvas.runDerivative(film, 'video_shot_clips');
  expect(computer.charges()).toHaveLength(2);
});

test('nothing is made of a deleted video that undo shows again', async () => {
  canvas.takeUndoSnapshot();
  await canvas.removeNode(film);
  await canvas.undoCanvas();
  canvas.clearNotice('screen');
  await canvas.runDerivative(film, 'video_shot_clips');
  expect([noticeOf(canvas), made()]).toEqual(['已删除的节点无法恢复，需要的内容请先下载或复制', []]);
});

/** Where the program dies while a grid is made. */
const deaths: Record<string, () => Promise<unknown>> = {
  'before the reply': async () => {
    service.faults.order({ path: '/run', kind: 'hold-reply' });
    void canvas.runDerivative(film, 'video_keyframe_grid', grid);
    await until(() => computer.charges().length === 1);
  },
  'while it runs': () => canvas.runDerivative(film, 'video_keyframe_grid', grid),
  'before the pictures are on their cards': async () => {
    await canvas.runDerivative(film, 'video_keyframe_grid', grid);
    service.faults.order({ path: `canvas/${computer.canvasId}`, method: 'PATCH', kind: 'hold-reply' });
    service.clock.advance(21_000);
    await until(() => service.faults.list().length === 0);
  },
};

test.each(Object.entries(deaths))('the program dies %s, and the pictures come after the restart', async (_, reach) => {
  await reach();
  // Nobody asks while the program is closed.
  const restarted = computer.restart();
  service.faults.clear();
  const later = await restarted;
  service.clock.advance(60_000);
  await computer.pass(6);
  expect(made(later).map(numberOf)).toEqual([0, 1, 2, 3]);
  expect([computer.charges().length, journal()]).toEqual([1, '[]']);
});

test("when a line can't be drawn, nothing is ordered and no card stays", async () => {
  const body = { detail: '连线失败' };
  service.faults.order({ path: '/edges', kind: 'refuse', status: 500, body, skip: 1 });
  await canvas.runDerivative(film, 'video_keyframe_grid', grid);
  expect(made()).toEqual([]);
  expect(noticeOf(canvas)).not.toBe('');
  expect(computer.charges()).toHaveLength(0);
});

test('a run that could not leave shows no card as running', async () => {
  service.faults.order({ path: '/run', kind: 'refuse', status: 402, body: { detail: '点数不足' } });
  await canvas.runDerivative(film, 'video_trim', { start_seconds: 0, end_seconds: 2 });
  expect(made().map(({ status }) => status)).toEqual(['idle']);
});

test('a script becomes a text card that feeds its video, or its prompt when there can be no card', async () => {
  await canvas.placeScript(film, '镜头慢慢推近');
  const [card] = made();
  expect(card).toMatchObject({ position: { x: -320, y: 40 }, current_payload: { text: '镜头慢慢推近' } });
  expect(canvas.upstreamReferenceNodes(film).map(({ id }) => id)).toEqual([card?.id]);

  service.faults.order({ path: '/nodes', kind: 'refuse', status: 500, body: {} });
  await canvas.placeScript(film, '转到侧面');
  expect([made().length, canvas.nodePrompt(film)]).toEqual([1, '转到侧面']);
});

test('a second script hides none, and one whose video was deleted meanwhile is kept', async () => {
  await canvas.placeScript(film, '镜头慢慢推近');
  await canvas.placeScript(film, '转到侧面');
  expect(made()[1]?.position).toEqual({ x: -320, y: 288 });
  await canvas.removeNode(film);
  await canvas.placeScript(film, '拉远收尾');
  expect(made()[2]?.current_payload?.text).toBe('拉远收尾');
  expect(noticeOf(canvas)).toBe('');
});

test('pressed twice, a video is split once; asked again meanwhile, the working card is shown', async () => {
  await Promise.all([canvas.runDerivative(film, 'video_shot_clips'), canvas.runDerivative(film, 'video_shot_clips')]);
  await canvas.runDerivative(film, 'video_shot_clips');
  const [split] = made();
  expect(canvas.document.getState().selectedId).toBe(split?.id);
  expect([made().length, computer.charges().length]).toEqual([1, 1]);
  await canvas.runDerivative(film, 'video_crop');
  expect(canvas.screen.getState().notice).toBe('画面裁剪维护中，请稍后再试');
  expect(made()).toHaveLength(1);
});
