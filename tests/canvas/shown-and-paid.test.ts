/*
 * Runs a canvas client against one test service and compares what gets charged with what the cards
 * show at the press. Every test starts from a photo and a text that feed a picture, then lets
 * uploads, saves, undo or a second canvas collide with a run. Faults ordered at the service hold,
 * drop or refuse a request, and the upload stub settles files on demand, so each test fixes the
 * order of events itself. The outcome is read through paid(), which joins charges to the tasks
 * sent, and often through the notice on the canvas.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { gestureFor } from '../../pages/canvas/board/gestures/idle.ts';
import { createMediaFitRecord } from '../../pages/canvas/board/media-fit-record.ts';
import { withParam } from '../../pages/canvas/composer/composer-form.ts';
import type { CanvasDraftImage, CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { sellerWords } from '../../pages/shell/navigation/word-service.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { type CanvasComputer, canvasComputer, cardOf, generate, noticeOf } from './canvas-computer.ts';
import { fileNamed, uploadsOnCall } from './uploads-on-call.ts';

/**
 * One service lives for the whole run of tests, while the client, its canvas and its uploads are
 * made anew before each one.
 */
let service: Service;
let computer: CanvasComputer;
let canvas: CanvasWorkspace;
let uploads: ReturnType<typeof uploadsOnCall>;
/** A photo and a text feed the picture. */
let photo: string;
let text: string;
let picture: string;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

// Because the service outlives a test, leftover faults and charges must go first: an old order
// would hit the wrong request, and an old charge would shift the indexes of paid().
beforeEach(async () => {
  service.faults.clear();
  service.state.taskMs = 20_000;
  service.state.records.charges.length = 0;
  computer = await canvasComputer(service);
  uploads = uploadsOnCall();
  canvas = await computer.open(computer.client, uploads);
  const add = async (type: 'markdown' | 'image', x: number) => (await canvas.addNode(type, { x, y: 0 }))?.id ?? '';
  // The awaits run one after another, so the cards join the canvas as photo, text, picture. A
  // later test relies on this when it finds a fifth card at index 4.
  [photo, text, picture] = [await add('image', 0), await add('markdown', 400), await add('image', 800)];
  await canvas.writeNodePayload(photo, { download_url: addressOf('old.png') });
  await canvas.saveCardText(text, '米白鞋底');
  await canvas.addEdge(photo, picture);
  await canvas.addEdge(text, picture);
});

/**
 * Declared below the setup that uses it, which works because the hook's body runs after the whole
 * module has been evaluated.
 */
const addressOf = (name: string) => `https://cdn.example/${name}`;
/**
 * Hands back the pending upload. Tests keep the promise, settle the file by its name through
 * uploads, and await the promise afterwards.
 */
const put = (name: string, card = photo) => canvas.uploadIntoNode(card, [fileNamed(name)]);
/**
 * Gives the first line that starts at the card, or an empty string if there is none. It reads the
 * current state, so it must be called before that line is removed.
 */
const lineFrom = (source: string) =>
  canvas.document.getState().edges.find(({ source_node_id: id }) => id === source)?.id ?? '';

/** What the service was paid for, as it was sent. */
const paid = () =>
  computer.charges().map(({ taskId }) => {
    // Empty reference slots are dropped, so pictures holds plain addresses. A charge without a
    // matching task leaves references undefined and makes filter throw, so it cannot pass for a
    // run without pictures.
    const { prompt, references } = service.state.records.tasks.find(({ id }) => id === taskId)?.body ?? {};
    return { prompt, pictures: (references as (string | null)[]).filter((address) => address !== null) };
  });
/**
 * The charge for the untouched setup: the run's own prompt, a line break, the text card's words,
 * and the photo's address. Tests spread it and replace the one field they change.
 */
const asShown = { prompt: '放在晨光里\n米白鞋底', pictures: [addressOf('old.png')] };

/** Saves where a card stands, for as long as the test wants: whatever is asked for meanwhile waits behind it. */
async function holdTheLine(): Promise<void> {
  // The order leaves the list once a request has met it, so an empty list means the save is under
  // way. The flush is not awaited, since its reply stays held until the test calls release().
  // Further faults have to be ordered after this helper, or its wait would include them.
  service.faults.order({ path: 'snapshot', kind: 'hold-reply' });
  canvas.moveNodes(new Map([[picture, {}]]));
  void canvas.flushLayout();
  await until(() => service.faults.list().length === 0);
}

/**
 * Without a second argument the press happens at the call itself; tests that pressed earlier pass
 * their own promise. It expects no charge at all, so it fits only before a test's first paid run.
 */
async function expectRefusal(reason: string, run: Promise<unknown> = generate(canvas, picture)): Promise<void> {
  await run;
  expect([paid(), noticeOf(canvas)]).toEqual([[], reason]);
}

test('the service gets what the seller has written, on text cards too', async () => {
  await canvas.saveCardText(text, sellerWords);
  await generate(canvas, picture, `夜景：${sellerWords}`);
  expect(paid()).toEqual([{ ...asShown, prompt: `夜景：${sellerWords}\n${sellerWords}` }]);
});

test('a run that is pressed while undo draws lines anew is fed by all of them', async () => {
  canvas.takeUndoSnapshot();
  await Promise.all([photo, text].map((source) => canvas.removeEdge(lineFrom(source))));
  // Holding the reply to a redrawn line keeps undo half done at the moment of the press. The run
  // must still carry both the photo and the text.
  service.faults.order({ path: 'edges', method: 'POST', kind: 'hold-reply' });
  void canvas.undoCanvas();
  await until(() => service.faults.list().length === 0);
  const run = generate(canvas, picture);
  service.faults.release();
  await run;
  expect(paid()).toEqual([asShown]);
});

test('the run waits for a photo that is exchanged, and is drawn from the new one', async () => {
  const exchanging = put('new.png');
  // The press during the upload ends in a notice and is not kept for later: after the file
  // arrives, a second press makes the single charge.
  await expectRefusal('使用的素材还在上传，请稍候再生成');
  await uploads.arrive('new.png');
  await exchanging;
  await generate(canvas, picture);
  expect(paid()).toEqual([{ ...asShown, pictures: [addressOf('new.png')] }]);
});

test('nothing is made of a film that is exchanged, and no card is added for it', async () => {
  const film = (await canvas.addNode('video', { x: 0, y: 400 }))?.id ?? '';
  await canvas.writeNodePayload(film, { download_url: addressOf('old.mp4') });
  const exchanging = put('new.mp4', film);
  await expectRefusal('使用的素材还在上传，请稍候再生成', canvas.runDerivative(film, 'video_keyframe_grid'));
  // Three cards from the setup and the film make four, so the refused derivative has left no
  // fifth.
  expect(canvas.document.getState().nodes).toHaveLength(4);
  await uploads.arrive('new.mp4');
  await exchanging;
  await canvas.runDerivative(film, 'video_keyframe_grid');
  expect(paid().map(({ pictures }) => pictures)).toEqual([[addressOf('new.mp4')]]);

  // The film is exchanged once more while its derived card, at index 4, finishes. Running that
  // card again is refused too, and the count stays at the one earlier charge.
  const again = put('newer.mp4', film);
  await computer.passUntil(() => canvas.document.getState().nodes[4]?.status === 'ready');
  await canvas.runNode(canvas.document.getState().nodes[4]?.id ?? '');
  expect([paid().length, noticeOf(canvas)]).toEqual([1, '使用的素材还在上传，请稍候再生成']);
  await uploads.arrive('newer.mp4');
  await again;
});

test('the run waits for the result of a card that feeds it', async () => {
  await generate(canvas, photo);
  await generate(canvas, picture);
  expect([paid().length, noticeOf(canvas)]).toEqual([1, '使用的素材还在生成中，请稍候再生成']);
  await computer.passUntil(() => cardOf(canvas, photo).status === 'ready');
  await generate(canvas, picture);
  // Index 0 is the photo's own run. The picture's charge comes second and must carry the photo's
  // new result instead of old.png.
  expect(paid()[1]?.pictures).toEqual([cardOf(canvas, photo).current_payload?.download_url]);
});

test('nobody pays for an old picture while it is unknown whether the service draws the next one', async () => {
  service.faults.order({ path: '/run', kind: 'drop-request' });
  await generate(canvas, photo);
  await expectRefusal('使用的素材还在生成中，请稍候再生成');
  // Once no card is left in recovery, the photo's lost run is settled. The picture may then use
  // the old photo, and its charge is the only one.
  await computer.passUntil(() => canvas.document.getState().recoveryNodeIds.size === 0);
  await generate(canvas, picture);
  expect(paid()).toEqual([asShown]);
});

test.each([
  ['its settings could not be saved', 'nodes/'],
  ['the service refused it', '/run'],
])('nobody pays for an old picture when the next one was ordered before and %s', async (_case, path) => {
  await holdTheLine();
  service.faults.order({ path, kind: 'refuse', status: 422, body: {} });
  // Both presses queue behind the held save, so the picture is pressed before the photo's failure
  // is known. The failure has to stop both runs, and a fresh press then goes through with the old
  // photo.
  const runs = [generate(canvas, photo), generate(canvas, picture)];
  service.faults.release();
  await expectRefusal('提交参数不完整，请检查后重试', Promise.all(runs));
  await generate(canvas, picture);
  expect(paid()).toEqual([asShown]);
});

test('another model keeps the size and ratio that were chosen since the last run, also when the canvas is opened anew', async () => {
  const chosen = (open = canvas) => open.draftOf(cardOf(open, picture)).payload;
  canvas.setDraft(picture, { payload: { ...chosen(), resolution: '2K' }, images: [] });
  await generate(canvas, picture);
  await computer.passUntil(() => cardOf(canvas, picture).status === 'ready');
  // These values are set after the 2K run and never run themselves, so going back to the last
  // run's settings would show up as 2K.
  canvas.setDraft(picture, { payload: { ...chosen(), ratio: '3:4', resolution: '1K' }, images: [] });
  canvas.screen.setState({ modelPicker: { nodeId: picture, x: 0, y: 0 } });
  for (const model of ['image_gpt_2_5', 'image_ombrix2_5']) {
    await canvas.pickNodeModel(model);
    const expected = { model, ratio: '3:4', resolution: '1K' };
    // The second reading comes from a newly opened canvas, so the choice must have been saved by
    // the time the model pick resolves.
    expect([chosen(), chosen(await computer.open())]).toMatchObject([expected, expected]);
  }
});

test('whoever looks up the prices under 模型 keeps the quality of his model', async () => {
  const pick = (model: string) => {
    canvas.screen.setState({ modelPicker: { nodeId: picture, x: 0, y: 0 } });
    return canvas.pickNodeModel(model);
  };
  const chosen = () => canvas.draftOf(cardOf(canvas, picture)).payload;
  await pick('image_gpt_2_5');
  canvas.setDraft(picture, { payload: withParam(chosen(), 'quality', 'high'), images: [] });
  // High, then undefined, then high again: the second model shows no quality, yet returning to the
  // first restores it. The draft and the card's saved editor state must agree at each step.
  for (const [model, quality] of [
    ['image_gpt_2_5', 'high'],
    ['image_ombrix2_5', undefined],
    ['image_gpt_2_5', 'high'],
  ] as const) {
    await pick(model);
    expect([chosen().params.quality, cardOf(canvas, picture).editor_state?.quality]).toEqual([quality, quality]);
  }
});

test('a card that is pressed later, and in vain, keeps no run from leaving', async () => {
  await holdTheLine();
  const run = generate(canvas, picture);
  const { payload } = canvas.draftOf(cardOf(canvas, photo));
  const film = { id: 'film', file: fileNamed('film.mp4') } as CanvasDraftImage;
  // Awaited while the save is still held, so this submission has to end without waiting for the
  // line; otherwise release() would never be reached. It adds no charge and does not disturb the
  // earlier run.
  await canvas.submitGeneration(photo, { ...payload, prompt: '放在晨光里' }, [film]);
  service.faults.release();
  await run;
  expect(paid()).toEqual([asShown]);
});

test('a copy that gets the new photo after all feeds no run that was pressed while it showed the old one', async () => {
  const poster = (await canvas.addNode('image', { x: 0, y: 400 }))?.id ?? '';
  const exchanging = put('new.png');
  await holdTheLine();
  await uploads.arrive('new.png');
  const copying = canvas.duplicateNode(photo);
  // Takes the last card as the copy right after duplicateNode is called, without waiting for it,
  // because the copying cannot finish before the release.
  void canvas.addEdge(canvas.document.getState().nodes.at(-1)?.id ?? '', poster);
  const run = generate(canvas, poster);
  service.faults.release();
  await Promise.all([exchanging, copying]);
  await expectRefusal('使用的素材还在上传，请稍候再生成', run);
  await generate(canvas, poster);
  expect(paid()).toEqual([{ prompt: '放在晨光里', pictures: [addressOf('new.png')] }]);
});

test('of two files for one card the one that was chosen last stays', async () => {
  const choosing = [put('first.png'), put('last.png')];
  await uploads.arrive('last.png');
  await choosing[1];
  // The earlier choice arrives last. Its late arrival must not replace last.png.
  await uploads.arrive('first.png');
  await choosing[0];
  await generate(canvas, picture);
  expect(paid()).toEqual([{ ...asShown, pictures: [addressOf('last.png')] }]);
});

test('nothing is paid for when the file that was chosen last fails after the press, and the next press is free', async () => {
  const choosing = [put('first.png'), put('last.png')];
  await holdTheLine();
  const run = generate(canvas, picture);
  // The newest choice fails and the older one arrives, yet first.png does not step in: the waiting
  // run is refused, and the next press is charged with old.png.
  await uploads.fail('last.png');
  await uploads.arrive('first.png');
  await Promise.all(choosing);
  service.faults.release();
  await expectRefusal('使用的素材未能上传，尚未生成', run);
  await generate(canvas, picture);
  expect(paid()).toEqual([asShown]);
});

// The changes are functions because the table is built before the setup has run, when canvas and
// the card ids are still unset.
test.each<[string, string, () => unknown]>([
  ['a line that could not be drawn', 'POST', () => canvas.addEdge(picture, photo)],
  ['a line that could not be taken away', 'DELETE', () => canvas.removeEdge(lineFrom(photo))],
  ['a card that could not be deleted', 'DELETE', () => canvas.removeNode(photo)],
])('nothing is paid for behind %s, and the next press is free', async (_case, method, change) => {
  service.faults.order({ path: 'canvas/', method, kind: 'refuse', status: 500, body: {} });
  // The pressed card must be the one the change feeds: the new line runs from picture to photo,
  // while both removals concern what reaches the picture.
  const target = method === 'POST' ? photo : picture;
  void change();
  await expectRefusal('连线或节点的修改未能保存，尚未生成', generate(canvas, target));
  await generate(canvas, target);
  expect(paid()).toHaveLength(1);
});

test('nothing is paid for without a photo whose deletion undo comes too late for', async () => {
  service.faults.order({ path: `nodes/${photo}`, method: 'DELETE', kind: 'hold-reply' });
  canvas.takeUndoSnapshot();
  void canvas.removeNode(photo);
  await until(() => service.faults.list().length === 0);
  // The photo's deletion has already reached the service when undo is asked for. The pending run
  // is refused, and the next one goes out with the text but no picture.
  void canvas.undoCanvas();
  const run = generate(canvas, picture);
  service.faults.release();
  await expectRefusal('连线或节点的修改未能保存，尚未生成', run);
  await generate(canvas, picture);
  expect(paid()).toEqual([{ ...asShown, pictures: [] }]);
});

test('whoever presses once a save of places has failed tries again, also while the next one still waits', async () => {
  service.faults.order({ path: 'snapshot', kind: 'drop-request' });
  service.faults.order({ path: `nodes/${text}`, kind: 'hold-reply' });
  canvas.moveNodes(new Map([[picture, { position: { x: 900, y: 0 } }]]));
  void canvas.flushLayout();
  const renaming = canvas.patchNode(text, { title: '卖点' });
  const waiting = canvas.flushLayout();
  // Waits for both orders to be met: the first save of places is lost and the rename is held, with
  // a second save queued behind it.
  await until(() => service.faults.list().length === 0);
  const run = generate(canvas, picture);
  const deleting = canvas.removeNode(photo);
  service.faults.release();
  // The second save also reports false, yet the run is charged. The photo still counts, because
  // its deletion was asked for after the press.
  expect(await Promise.all([renaming, waiting, deleting])).toEqual([true, false, true]);
  await run;
  expect(paid()).toEqual([asShown]);
});

test('what is changed after the press comes after the run, and what was deleted before it comes before', async () => {
  await holdTheLine();
  const run = generate(canvas, picture);
  const writing = canvas.saveCardText(text, '黑色鞋底');
  service.faults.release();
  await Promise.all([run, writing]);
  expect(paid()).toEqual([asShown]);

  await computer.passUntil(() => cardOf(canvas, picture).status === 'ready');
  await holdTheLine();
  canvas.selectNodes([photo, text]);
  // Here the deletion comes before the press, so the second charge has neither the text nor the
  // photo, just the run's own prompt.
  const deleting = canvas.deleteMultiSelection();
  const next = generate(canvas, picture);
  service.faults.release();
  await Promise.all([deleting, next]);
  expect(paid()[1]).toEqual({ prompt: '放在晨光里', pictures: [] });
});

test('what was changed elsewhere is shown before it is paid for', async () => {
  const other = await computer.open();
  await other.saveCardText(text, '黑色鞋底');
  // After a lost answer the next change reads the canvas.
  service.faults.order({ path: `nodes/${photo}`, kind: 'drop-request' });
  await canvas.patchNode(photo, { title: '原图' });
  // The first press brings in the other canvas's text and charges nothing; the next one pays for
  // the words now on show.
  await expectRefusal('画布已在别处更新，已为你刷新');
  expect(cardOf(canvas, text).current_payload?.text).toBe('黑色鞋底');
  await generate(canvas, picture);
  expect(paid()).toEqual([{ ...asShown, prompt: '放在晨光里\n黑色鞋底' }]);
});

test.each([
  ['before', 422],
  ['after', 500],
])(
  'a card that undo has hidden feeds no run when its line could not be taken away %s the press',
  async (when, status) => {
    // Taken before the extra card exists, so undo has to remove both the card and its line.
    canvas.takeUndoSnapshot();
    const hidden = (await canvas.addNode('image', { x: 0, y: 400 }))?.id ?? '';
    await canvas.writeNodePayload(hidden, { download_url: addressOf('hidden.png') });
    await canvas.addEdge(hidden, picture);
    service.faults.order({ path: 'edges/', method: 'DELETE', kind: 'refuse', status, body: {} });
    const undone = canvas.undoCanvas();
    // In the first case the failed undo is over before the press; in the second the press falls
    // while it is still running.
    if (when === 'before') await undone;
    await expectRefusal('连线或节点的修改未能保存，尚未生成');
    await until(() => canvas.nodeOf(hidden));
  },
);

test('a line that is pulled out of several cards at once feeds the run with all of them', async () => {
  const poster = (await canvas.addNode('image', { x: 0, y: 400 }))?.id ?? '';
  canvas.selectNodes([photo, text, poster]);
  // Answers to the link handle's selector and to no other, so the press counts as pulling a line
  // out of the selection.
  const handle = { closest: (selector: string) => (selector === '[data-link-selection]' ? {} : null) };
  const press = { button: 0, target: handle, clientX: 1120, clientY: 300 } as unknown as PointerEvent;
  const parts = { canvas, mediaFit: createMediaFitRecord(canvas), showMarquee: () => {} };
  // The poster is among the selected cards and also receives the lines, yet the charge holds just
  // the photo and the text. If no gesture came back, the poster would have no sources and the
  // comparison would fail.
  gestureFor(parts, press)?.finish({ clientX: 100, clientY: 500 });
  await generate(canvas, poster);
  expect(paid()).toEqual([asShown]);
});
