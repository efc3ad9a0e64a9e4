/*
 * Orders the joining of film clips on a canvas and checks which card takes the result, how often
 * it is charged and what the concat state shows when requests are refused, held or lost. The tests
 * share one service, but faults, task time and charges are reset before each of them, and a new
 * canvas starts with a single film card. Faults are ordered before the call they should meet, and
 * the service clock is moved on to let a run end.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { concatFormOf } from '../../pages/canvas/concat/concat-form.ts';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { type Service, startService } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { type CanvasComputer, canvasComputer, cardOf } from './canvas-computer.ts';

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
  // Emptied in place, so that the array the service holds stays the same one and each test counts
  // from zero.
  service.state.records.charges.length = 0;
  computer = await canvasComputer(service);
  canvas = await computer.open();
  film = (await canvas.addNode('video', { x: 100, y: 40 }))?.id ?? '';
  await canvas.writeNodePayload(film, { download_url: 'https://cdn.example/film.mp4' });
});

const join = (count = 3) =>
  canvas.submitConcat({
    clips: Array.from({ length: count }, () => ({ source_node_id: film })),
    transition_seconds: 0.5,
  });
const phase = () => canvas.concat.getState().phase;
const cards = () => canvas.document.getState().nodes.length;

test('three clips become one video on a card of their own, which is used again', async () => {
  // The second order is given while the first is under way and must end in the same card and the
  // same charge.
  await Promise.all([join(), join()]);
  const { targetId } = canvas.concat.getState();
  expect([phase(), cards(), computer.charges().length]).toEqual(['pending', 2, 1]);
  expect(cardOf(canvas, targetId ?? '')).toMatchObject({
    title: '拼接视频',
    position: { x: 500, y: 40 },
    editor_state: { canvas_derivative_spec: { action: 'video_concat', params: { transition_seconds: 0.5 } } },
  });
  // Only looked up.
  await join();
  // 30 s is past the 20 s that a task takes here, so the run is over when its state is next read.
  service.clock.advance(30_000);
  await until(() => phase() === 'succeeded');
  expect(canvas.concat.getState().notice).toBe('视频拼接完成');
  await until(() => cardOf(canvas, targetId ?? '').current_payload?.download_url);
  expect(computer.charges()).toHaveLength(1);

  await join(2);
  expect([canvas.concat.getState().targetId, cards(), computer.charges().length]).toEqual([targetId, 2, 2]);
  // Selecting the source film lets go of the target, so the next order makes a card of its own.
  // The first result already stands at y 40, and the new card lies 248 below it, at y 288.
  canvas.select(film);
  expect(canvas.concat.getState().targetId).toBeNull();
  await join(2);
  expect(cardOf(canvas, canvas.concat.getState().targetId ?? '').position).toEqual({ x: 500, y: 288 });
  // This card was ordered with three clips and then with two; its form comes back with the two of
  // the last order.
  canvas.select(targetId);
  expect(canvas.concat.getState().initialParams?.clips).toHaveLength(2);
});

test('a film that is only looked at takes no clips that are not ordered yet, also after a refusal; 运行 on it does', async () => {
  /** As the panel does it. */
  const fillIn = () => {
    const form = concatFormOf({ clips: [{ source_node_id: film }, { source_node_id: film, end_seconds: 1 }] });
    canvas.screen.setState({ concatForm: { ...form, isUnordered: true } });
  };
  const target = () => canvas.concat.getState().targetId;
  service.state.taskMs = 1;
  const isRead = () => until(() => !canvas.document.getState().loading);
  // The default is worked out at the call, so the card that is the target at that moment is the
  // one waited for and returned, even if the target changes meanwhile.
  const ready = async (id = target() ?? '') => {
    await computer.passUntil(() => cardOf(canvas, id).status === 'ready');
    await isRead();
    return id;
  };
  await join();
  const first = await ready();
  const paidFilm = cardOf(canvas, first).current_payload;
  canvas.select(null);
  fillIn();
  canvas.select(first);
  expect(target()).toBeNull();
  service.faults.order({ path: '/run', kind: 'refuse', status: 402, body: { detail: '点数不足' } });
  await join(2);
  canvas.select(null);
  canvas.select(first);
  expect(target()).toBeNull();
  await isRead();
  await join(2);
  const second = await ready();
  // The four cards are the source film, the first result, the card of the refused order and the
  // second result.
  expect([cards(), cardOf(canvas, first).current_payload]).toEqual([4, paidFilm]);
  // Ordered, the clips make room for those of any film.
  canvas.select(first);
  expect(target()).toBe(first);
  fillIn();
  canvas.select(second);
  expect(target()).toBeNull();
  // Selecting alone gave no target while unordered clips lay in the form. Running the selected
  // card makes it the target, so the join after it adds no fifth card.
  await canvas.runSelectedNode();
  expect([target(), canvas.screen.getState().panel]).toEqual([second, 'concat']);
  await join();
  expect(cards()).toBe(4);
});

test('a joined film is lengthened again and again, each time on a card of its own', async () => {
  service.state.taskMs = 1;
  const target = () => canvas.concat.getState().targetId ?? '';
  const films = [film];
  for (const kind of [undefined, 'drop-reply', undefined] as const) {
    // The latest result comes first, then the original film: the second round joins films[1] with
    // films[0].
    const clips = [films.at(-1) ?? '', film].map((source_node_id) => ({ source_node_id }));
    if (kind) service.faults.order({ path: '/nodes', kind });
    await canvas.submitConcat({ clips });
    // Nobody knew whether its card was made.
    if (kind) await canvas.submitConcat({ clips });
    // A target among the earlier films would mean that a result had taken the place of its own
    // source.
    expect([canvas.concat.getState().error, films.includes(target())]).toEqual(['', false]);
    films.push(target());
    await computer.passUntil(() => cardOf(canvas, target()).status === 'ready');
    await until(() => !canvas.document.getState().loading);
  }
  expect([cards(), computer.charges().length]).toEqual([4, 3]);
  expect(canvas.document.getState().selectedId).toBe(target());
});

test('a press on the board while an order leaves neither drops it nor lets it be pressed again', async () => {
  const orderAndPressBoard = async (request: { path: string; method?: string }) => {
    service.faults.order({ ...request, kind: 'hold-reply' });
    const joining = join();
    // A fault leaves the list once a request has met it, so from here on the order is held at the
    // service and the board is pressed in the middle of it.
    await until(() => service.faults.list().length === 0);
    canvas.select(null);
    const again = join();
    service.faults.release();
    await Promise.all([joining, again]);
  };
  service.state.taskMs = 1;
  await orderAndPressBoard({ path: '/run' });
  expect(computer.charges()).toHaveLength(1);
  const [, joined] = canvas.document.getState().nodes;
  await computer.passUntil(() => joined !== undefined && cardOf(canvas, joined.id).status === 'ready');
  await until(() => !canvas.document.getState().loading);
  canvas.select(joined?.id ?? '');
  // The card now exists and is selected, so this order is held at the PATCH of that card. It adds
  // a second charge but no third card.
  await orderAndPressBoard({ path: '/nodes/', method: 'PATCH' });
  expect([computer.charges().length, cards()]).toEqual([2, 2]);
});

test.each<[string, 'drop-reply' | 'drop-request']>([
  ['was made', 'drop-reply'],
  ['was not made', 'drop-request'],
])('when nobody knows whether the new card was made, the next order looks first: it %s', async (_case, kind) => {
  service.faults.order({ path: '/nodes', kind });
  await join();
  expect(canvas.concat.getState()).toMatchObject({ phase: 'create-unknown', isBusy: false });
  // The lookup fails too, so the order has to stop with the question open instead of risking a
  // second card. The high count covers repeated reads until the faults are cleared.
  service.faults.order({ path: computer.canvasId, method: 'GET', kind: 'drop-request', times: 1_000 });
  await join();
  service.faults.clear();
  expect([canvas.concat.getState().error, cards()]).toEqual(['目标节点创建结果尚未确认，请重试', 1]);
  await join();
  expect([phase(), cards(), computer.charges().length]).toEqual(['pending', 2, 1]);
});

test('a run whose reply was lost is found, and shows its end in the panel', async () => {
  // Long enough for the run to be found while it is still going, so that it passes through pending
  // before it ends.
  service.state.taskMs = 600_000;
  service.faults.order({ path: '/run', kind: 'drop-reply' });
  await join();
  expect(canvas.concat.getState()).toMatchObject({ phase: 'unknown', notice: '正在恢复连接' });
  await computer.passUntil(() => phase() === 'pending');
  service.clock.advance(600_000);
  await until(() => phase() === 'succeeded');
  expect(computer.charges()).toHaveLength(1);
});

test('a run that ended before anybody could ask for it is over once its video is there', async () => {
  service.state.taskMs = 1;
  service.faults.order({ path: '/run', kind: 'drop-reply' });
  await join();
  await computer.passUntil(() => phase() !== 'unknown');
  expect(canvas.concat.getState()).toMatchObject({ phase: 'succeeded', error: '', notice: '视频拼接完成' });
  await join();
  expect(computer.charges()).toHaveLength(2);
});

test('a refused run leaves the form ready for the next try', async () => {
  service.faults.order({ path: '/run', kind: 'refuse', status: 402, body: { detail: '点数不足' } });
  await join();
  expect(canvas.concat.getState()).toMatchObject({ phase: 'idle', error: '本次运行未提交成功，请检查画布提示后重试' });
  // The canvas is read again after a refusal.
  await until(() => !canvas.document.getState().loading);
  await join();
  expect([phase(), cards(), computer.charges().length]).toEqual(['pending', 2, 1]);
});

test('a canvas that was changed elsewhere, or a deleted card, leaves the form ready too', async () => {
  const other = await computer.open();
  await other.addNode('image', { x: 2000, y: 0 });
  await join();
  expect(canvas.concat.getState()).toMatchObject({ phase: 'idle', error: '拼接操作未完成，请重试' });
  await until(() => !canvas.document.getState().loading);
  service.faults.order({ path: '/nodes/', method: 'PATCH', kind: 'refuse', status: 500, body: {} });
  await join();
  await canvas.removeNode(canvas.concat.getState().targetId ?? '');
  await join();
  // The three are the film, the image from the other workspace and the card of the last order; the
  // deleted card is gone.
  expect([phase(), cards(), computer.charges().length]).toEqual(['pending', 3, 1]);
});

test('a failed run says why in words for the seller', async () => {
  const refreshCanvasRun: typeof computer.client.refreshCanvasRun = async (...run) => {
    const reply = (await computer.client.refreshCanvasRun(...run)) as object;
    return { ...reply, status: 'failed', error_message: 'ffmpeg: exit code 1 (worker-7)' };
  };
  canvas = await computer.open({ ...computer.client, refreshCanvasRun });
  await join();
  // 5 s is short of the 20 s a task takes, so the failure comes from the altered reply and not
  // from the task's own end.
  service.clock.advance(5_000);
  await until(() => phase() === 'failed');
  expect(canvas.concat.getState().error).toBe('视频拼接失败，可修改片段后重试');
});
