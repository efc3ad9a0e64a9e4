/*
 * Checks how a script with its photos and settings comes onto the board beside a film, and what a
 * film ordered from it is made of. Before each test the service drops its faults and charges, and
 * a fresh canvas gets one selected video card; tests replace `canvas` and `film` as they go. Most
 * order faults by path and number of requests, place a script, run the film, and compare the paid
 * tasks and the notice with what the seller should get. The last test goes the same way through
 * the window of the running program.
 */
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { toScreen } from '../../pages/canvas/board/viewport.ts';
import { isLocalNode } from '../../pages/canvas/document/canvas-records.ts';
import type { CanvasDraftImage, CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import type { ScriptSettings } from '../../pages/forms/workspace-page.ts';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { samples } from '../video/video-page.ts';
import { type CanvasComputer, canvasComputer, cardOf, noticeOf } from './canvas-computer.ts';
import { CanvasPage } from './canvas-page.ts';
import { fileNamed, uploadsOnCall } from './uploads-on-call.ts';

let service: Service;
let computer: CanvasComputer;
let canvas: CanvasWorkspace;
let film: string;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

beforeEach(async () => {
  // Faults that an earlier test hasn't used up would otherwise hit the opening of this canvas.
  service.faults.clear();
  service.state.taskMs = 20_000;
  service.state.records.charges.length = 0;
  computer = await canvasComputer(service);
  canvas = await computer.open();
  film = (await canvas.addNode('video', { x: 100, y: 40 }))?.id ?? '';
  // runSelectedNode is given no card; it goes by this selection.
  canvas.select(film);
});

/**
 * An uploaded front.png is expected at the same address as the script's photo `front`, so orders
 * with either compare equal.
 */
const addressOf = (name: string) => `https://cdn.example/${name}.png`;
/**
 * The resolution is written 1080P here, while `settings` below expects 1080p on the card, so
 * placing has to convert it. Photos are numbered from 1: front and back become 商品图1 and 商品图2.
 */
const scriptOf = (names: string[], changes: Partial<ScriptSettings> = {}) => ({
  scriptText: '镜头慢慢推近',
  imageRefs: names.map((name, place) => ({
    placeholder: `商品图${place + 1}`,
    url: addressOf(name),
    asset_id: `asset-${name}`,
  })),
  settings: { durationSeconds: 15, aspectRatio: '16:9', resolution: '1080P', generateAudio: false, ...changes },
});
const otherTexts = '这个视频还连着其他文字，会和脚本一起用于生成；不需要的请断开连线';
/**
 * The cards beside the film in board order. After a first script that is its text and then its
 * photos, which tests rely on when they take cards by index.
 */
const made = () => canvas.document.getState().nodes.filter(({ id }) => id !== film);
const selected = () => cardOf(canvas, canvas.document.getState().selectedId ?? '');

/** What the service was paid for: what fed the film, and the card as it was then. */
const ordered = () =>
  computer.charges().map(({ taskId }) => {
    // Starting from the charges leaves out tasks that weren't paid for. The references can hold
    // null besides addresses, which is dropped below.
    const { prompt, references } = service.state.records.tasks.find(({ id }) => id === taskId)?.body ?? {};
    return { prompt, pictures: (references as (string | null)[]).filter((address) => address !== null) };
  });
const withBoth = { prompt: '镜头慢慢推近', pictures: ['front', 'back'].map(addressOf) };
const settings = { duration_seconds: 15, aspect_ratio: '16:9', resolution: '1080p', generate_audio: false };

function pickModel(key: string): Promise<void> {
  // pickNodeModel is told the model alone and finds its card through the open picker, so the
  // current `film` is put there first.
  canvas.screen.setState({ modelPicker: { nodeId: film, x: 0, y: 0 } });
  return canvas.pickNodeModel(key);
}

/**
 * A card that fails is tried a second time, so two refusals are needed to make one card fail for
 * good.
 */
const refuseCards = (times: number) =>
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'refuse', status: 500, body: {}, times });
const textsOnBoard = (open = canvas) =>
  open.document.getState().nodes.flatMap(({ current_payload: payload }) => payload?.text ?? []);

test('a film that is ordered while the script is still coming onto the board has all that it brings', async () => {
  // The late answers leave the script unfinished when the run is pressed. The board still has to
  // show its three cards at once, and the run has to wait for them before it orders.
  service.faults.order({ path: `canvas/${computer.canvasId}`, kind: 'late', ms: 50, times: 30 });
  const placing = canvas.placeScript(film, scriptOf(['front', 'back']));
  expect(canvas.upstreamReferenceNodes(film).map(({ title }) => title)).toEqual(['文本节点', '商品图1', '商品图2']);
  await canvas.runSelectedNode();
  expect([ordered(), noticeOf(canvas)]).toEqual([[withBoth], '']);
  await placing;
  // Asks the service itself, past what the open canvas holds in memory.
  const read = (await computer.client.getCanvas(computer.canvasId)) as {
    nodes: { id: string; editor_state: object }[];
  };
  expect(read.nodes.find(({ id }) => id === film)?.editor_state).toMatchObject(settings);
  expect(canvas.document.getState().edges.map(({ edge_type }) => edge_type)).toEqual([
    'instruction',
    'reference',
    'reference',
  ]);
});

test('a film that has a photo of its own besides waits for those of the script, too', async () => {
  service.faults.order({ path: `canvas/${computer.canvasId}`, kind: 'late', ms: 20, times: 30 });
  const own = { id: 'own', file: fileNamed('own.png'), role: 'reference' } as CanvasDraftImage;
  // This photo lies in the composer and has no card yet. In the order it comes after those of the
  // script.
  canvas.setDraft(film, { payload: canvas.draftOf(cardOf(canvas, film)).payload, images: [own] });
  void canvas.placeScript(film, scriptOf(['front', 'back']));
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ ...withBoth, pictures: [...withBoth.pictures, addressOf('own')] }]);
});

test('the film of a script stays where it is seen, ready to be made', async () => {
  const before = canvas.view.getState();
  await canvas.placeScript(film, scriptOf([]));
  expect(canvas.view.getState()).toEqual(before);
  expect(canvas.screen.getState().directGenerationNodeId).toBe(film);
});

test('the card keeps the settings of the script, and its composer shows them', async () => {
  await canvas.placeScript(film, scriptOf(['front'], { generateAudio: true }));
  const withSound = { ...settings, generate_audio: true };
  expect(cardOf(canvas, film).editor_state).toMatchObject(withSound);
  // Opening again shows that the settings were saved and not just held by the open composer.
  const later = await computer.restart();
  expect(later.draftOf(cardOf(later, film)).payload).toMatchObject({
    ratio: '16:9',
    resolution: '1080p',
    params: { duration_seconds: 15, generate_audio: true },
  });
});

test('whoever looks through the models finds the length and the sound of his film again', async () => {
  await canvas.placeScript(film, scriptOf([], { generateAudio: true }));
  const whole = { ...settings, generate_audio: true };
  // MiniMax H3 brings the 15 seconds down to 10 and drops the sound. As long as the seller is just
  // looking through the models, the wishes of the script are kept, so the first model has 15
  // seconds and sound again at the end.
  for (const [model, expected] of [
    ['video_google_omni', whole],
    ['video_minimax_h3', { ...settings, duration_seconds: 10 }],
    ['video_motion_transfer', {}],
    ['video_google_omni', whole],
  ] as const) {
    await pickModel(model);
    expect(cardOf(canvas, film).editor_state).toMatchObject({ ...expected, logical_model_key: model });
  }
  await canvas.runSelectedNode();
  expect(cardOf(canvas, film).editor_state).toMatchObject(whole);
});

test('a card that undo hides before it has its new model keeps its instruction', async () => {
  const other = film;
  canvas.takeUndoSnapshot();
  film = (await canvas.addNode('video', { x: 100, y: 900 }))?.id ?? '';
  canvas.setNodePrompt(film, '晨光');
  await canvas.savePrompts();
  service.faults.order({ path: `/nodes/${other}`, method: 'PATCH', kind: 'late', ms: 50 });
  // The answer for the other card is late, and model and undo are begun without waiting for it.
  // The snapshot is older than the second film, so undo hides that film; its card must still end
  // up with the new model and the instruction typed before.
  await Promise.all([canvas.patchNode(other, { title: '短片' }), pickModel('video_minimax_h3'), canvas.undoCanvas()]);
  canvas = await computer.restart();
  expect(cardOf(canvas, film).editor_state).toMatchObject({ logical_model_key: 'video_minimax_h3', message: '晨光' });
});

test.each([
  ['', []],
  [', also when the answer to his order gets lost', ['drop-reply']],
] as const)(
  'whoever has ordered a shorter film from one model gets none that is longer and dearer from the next%s',
  async (_case, faults) => {
    await canvas.placeScript(film, scriptOf([]));
    for (const kind of faults) service.faults.order({ path: '/run', kind });
    // Here a film is ordered, which differs from merely looking through models. MiniMax H3 has
    // brought the length down to 10, and after the order the next model must stay at 10 instead of
    // going back to the 15 of the script. A lost reply to the order makes no difference.
    for (const model of ['video_minimax_h3', 'video_google_omni']) {
      await pickModel(model);
      expect(canvas.draftOf(cardOf(canvas, film)).payload.params.duration_seconds).toBe(10);
      await canvas.runSelectedNode();
    }
  },
);

test.each<[string, string, string, Partial<ScriptSettings>, object]>([
  ['length and sound', 'video_minimax_h3', 'video_google_omni', { generateAudio: true }, { generate_audio: true }],
  [
    'ratio',
    'video_google_omni',
    'video_minimax_h3',
    { aspectRatio: '1:1' },
    { duration_seconds: 10, aspect_ratio: '1:1' },
  ],
  ['resolution', 'video_minimax_h3', 'video_google_omni', { resolution: '720P' }, { resolution: '720p' }],
  [
    'a ratio that no model has',
    'video_google_omni',
    'video_minimax_h3',
    { aspectRatio: '21:9' },
    { duration_seconds: 10 },
  ],
])('the next model begins from the script: %s', async (_case, first, next, wishes, expected) => {
  // The first script brings the usual settings; the second, with the wishes under test, comes when
  // a model has already been picked. The next model must start from the second: after MiniMax H3
  // the length is 15 again, not 10. The ratio 21:9 isn't taken over, and the card ends with 16:9.
  await canvas.placeScript(film, scriptOf([]));
  await pickModel(first);
  await canvas.placeScript(film, scriptOf([], wishes));
  await pickModel(next);
  await canvas.runSelectedNode();
  expect(cardOf(canvas, film).editor_state).toMatchObject({ ...settings, ...expected });
});

test('whoever picks another model reads what that one can’t make of the script', async () => {
  const text = (await canvas.addNode('markdown', { x: 0, y: 0 }))?.id ?? '';
  await canvas.saveCardText(text, '米白鞋底');
  await canvas.addEdge(text, film);
  await canvas.placeScript(film, scriptOf(['front', 'back'], { generateAudio: true }));
  // Two parts can stand in one notice, joined by ；: what the model can't do, then the text that
  // isn't from the script. With the other model nothing is cut, so the second part stands alone.
  const shorter = 'MiniMax H3 不支持脚本中的：15 秒时长、声音，已改用该模型的设置';
  for (const [model, notice] of [
    ['video_minimax_h3', `${shorter}；${otherTexts}`],
    ['video_google_omni', otherTexts],
  ] as const) {
    await pickModel(model);
    expect(noticeOf(canvas)).toBe(notice);
  }
});

test('whoever picks another model reads which photos of the script are missing until they feed the film, and nothing once its text doesn’t', async () => {
  const own = (await canvas.addNode('markdown', { x: 0, y: 0 }))?.id ?? '';
  await canvas.saveCardText(own, '米白鞋底');
  const reads = async (model: string) => {
    await pickModel(model);
    return noticeOf(canvas);
  };
  // MiniMax H3 takes one photo, so `back` stays out when the script is placed. The seller reads
  // that it is missing once he picks a model that could take it.
  await pickModel('video_minimax_h3');
  await canvas.placeScript(film, scriptOf(['front', 'back'], { durationSeconds: 10 }));
  const leftOut = 'MiniMax H3 不支持脚本中的：第 1 张之后的参考图，已改用该模型的设置';
  // `missing` is declared further down. That works because test callbacks run after the whole
  // module has been evaluated; at the top level up here it couldn't be read yet.
  expect(await reads('video_google_omni')).toBe(missing);
  expect(await reads('video_minimax_h3')).toBe(leftOut);
  await canvas.runSelectedNode();
  // Past the 20 seconds that a task takes. A finished film doesn't settle the matter: the photo is
  // still reported as missing afterwards.
  service.clock.advance(30_000);
  await until(() => cardOf(canvas, film).status === 'ready');
  expect(await reads('video_google_omni')).toBe(missing);

  // A photo in the composer fills the gap without having a card, and taking it out opens the gap
  // again.
  canvas.addReferenceImages([fileNamed('back.png')]);
  expect(await reads('video_google_omni')).toBe('');
  canvas.removeDraftImage(film, canvas.draftOf(cardOf(canvas, film)).images[0]?.id ?? '');
  expect(await reads('video_google_omni')).toBe(missing);

  await canvas.addEdge(own, film);
  expect(await reads('video_google_omni')).toBe(`${missing}；${otherTexts}`);
  // Without the text card the script no longer counts for the film, and the notices about it go,
  // the one on other texts included. The same text as a line of the prompt brings them back.
  await canvas.removeNode(made().find(({ current_payload: payload }) => payload?.text === '镜头慢慢推近')?.id ?? '');
  expect(await reads('video_minimax_h3')).toBe('');
  canvas.setNodePrompt(film, '晨光\n镜头慢慢推近');
  expect(await reads('video_minimax_h3')).toBe(`${leftOut}；${otherTexts}`);
});

/** The ways in which a photo comes to the film. */
const additions: Record<string, (name: string) => Promise<unknown>> = {
  'with + 参考图': async (name) => canvas.addReferenceImages([fileNamed(`${name}.png`)]),
  'by a line from its card': async (name) => {
    const card = (await canvas.addNode('image', { x: -800, y: 0 }))?.id ?? '';
    await canvas.addEdge(card, film, 'reference');
    // Without a photo it gives nothing.
    expect(noticeOf(canvas)).toContain(missing);
    await canvas.writeNodePayload(card, { download_url: addressOf(name) });
  },
};

test.each(Object.entries(additions))(
  'that photos of the script are missing stands there until the seller has added the last one %s',
  async (_way, add) => {
    const text = (await canvas.addNode('markdown', { x: 0, y: 0 }))?.id ?? '';
    await canvas.saveCardText(text, '米白鞋底');
    await canvas.addEdge(text, film);
    await pickModel('video_minimax_h3');
    await canvas.placeScript(film, scriptOf(['front', 'back', 'side'], { durationSeconds: 10 }));
    await pickModel('video_google_omni');
    // MiniMax H3 has taken `front` alone, so two photos are left to add. After `back` the film is
    // ordered with two pictures and the notice stays; after `side` just the part on other texts is
    // left.
    await add('back');
    // What waits in the composer comes onto the board, and still counts once.
    await canvas.runSelectedNode();
    expect(ordered()[0]?.pictures).toHaveLength(2);
    expect(noticeOf(canvas)).toBe(`${missing}；${otherTexts}`);
    await add('side');
    expect(noticeOf(canvas)).toBe(otherTexts);
  },
);

test('the next model begins from a script that came while an earlier film was being ordered', async () => {
  await pickModel('video_minimax_h3');
  await canvas.placeScript(film, scriptOf([]));
  // The order is held at its reply, and the list of faults is empty once the request has come in.
  // The second script is thus placed while the run is still open, and its sound and 15 seconds
  // must outlast the end of that run.
  service.faults.order({ path: '/run', kind: 'hold-reply' });
  const run = canvas.runSelectedNode();
  await until(() => service.faults.list().length === 0);
  const placing = canvas.placeScript(film, scriptOf([], { generateAudio: true }));
  service.faults.release();
  await Promise.all([run, placing]);
  await pickModel('video_google_omni');
  expect(cardOf(canvas, film).editor_state).toMatchObject({ ...settings, generate_audio: true });
});

test('what the model can’t take is named and left out, also photos beside those that the card has', async () => {
  await pickModel('video_minimax_h3');
  await canvas.placeScript(film, scriptOf(['front', 'back'], { generateAudio: true }));
  // Three limits at once: one photo, 10 seconds, no sound. The order below then has `front` alone
  // and the shorter length.
  expect(noticeOf(canvas)).toBe('MiniMax H3 不支持脚本中的：第 1 张之后的参考图、15 秒时长、声音，已改用该模型的设置');
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ ...withBoth, pictures: [addressOf('front')] }]);
  expect(cardOf(canvas, film).editor_state).toMatchObject({ ...settings, duration_seconds: 10 });
  for (const [type, payload] of [
    ['markdown', { markdown: '晨光' }],
    ['image', { download_url: addressOf('own') }],
  ] as const) {
    const id = (await canvas.addNode(type, { x: -800, y: 0 }))?.id ?? '';
    await canvas.writeNodePayload(id, payload);
    await canvas.addEdge(id, film);
  }
  // The seller's own image card now takes the one place, so the notice names the photos as a whole
  // and not those after the first. Sound isn't mentioned, because this script doesn't ask for it.
  await canvas.placeScript(film, scriptOf(['front']));
  const leftOut = 'MiniMax H3 不支持脚本中的：参考图、15 秒时长，已改用该模型的设置';
  expect(noticeOf(canvas)).toBe(`${leftOut}；${otherTexts}`);
});

test('a second script takes the place of the first, whose photos stay until one brings others', async () => {
  await canvas.placeScript(film, scriptOf(['front', 'back']));
  // Not awaited, so the run has to wait for the new text by itself. This script has no photos and
  // leaves front and back with the film; the third brings `side`, which takes their place.
  void canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' });
  await canvas.runSelectedNode();
  canvas = await computer.restart();
  await canvas.placeScript(film, scriptOf(['side']));
  service.clock.advance(30_000);
  await until(() => cardOf(canvas, film).status === 'ready');
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([
    { ...withBoth, prompt: '转到侧面' },
    { ...withBoth, pictures: [addressOf('side')] },
  ]);
  // Three texts and three photos: the cards of earlier scripts stop feeding the film but stay on
  // the board.
  expect([made().length, noticeOf(canvas)]).toEqual([6, '']);
});

test('a photo that the seller has put into a card of a script, or into a copy of one, stays with the film', async () => {
  await canvas.placeScript(film, scriptOf(['front', 'back']));
  const [, front, back] = made();
  const copy = await canvas.duplicateNode(back?.id ?? '');
  await canvas.addEdge(copy?.id ?? '', film, 'reference');
  await canvas.uploadIntoNode(copy?.id ?? '', [fileNamed('own.png')]);
  const uploads = uploadsOnCall();
  canvas = await computer.restart(computer.client, { upload: uploads.upload });
  // This upload is still open when the next script comes. The card counts as the seller's all the
  // same, like the copy with own.png, while the untouched card of `back` gives way to `side`.
  const choosing = canvas.uploadIntoNode(front?.id ?? '', [fileNamed('late.png')]);
  await canvas.placeScript(film, scriptOf(['side']));
  await uploads.arrive('late.png');
  await choosing;
  canvas.select(film);
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ ...withBoth, pictures: ['late', 'own', 'side'].map(addressOf) }]);
});

test('a script for a cut film gets its new film also when the canvas has just been changed elsewhere', async () => {
  await cutFilm('video_trim');
  // A second opening of the same canvas adds a card of which the first one hasn't heard. Placing
  // must get over that and leave the new film selected, because the run goes by the selection.
  const other = await computer.open();
  await other.addNode('image', { x: 2000, y: 0 });
  await canvas.placeScript(film, scriptOf(['front']));
  await canvas.runSelectedNode();
  expect([ordered(), noticeOf(canvas)]).toEqual([[{ ...withBoth, pictures: [addressOf('front')] }], '']);
});

test('no film is made from two scripts when the program dies while the second is still coming', async () => {
  await canvas.placeScript(film, scriptOf([]));
  // One request passes, for the text card of the second script; the reply for its photo card is
  // held when the program ends. After the restart the film must follow the second text alone,
  // without the photo and without the first text.
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'hold-reply', skip: 1 });
  void canvas.placeScript(film, { ...scriptOf(['front']), scriptText: '转到侧面' });
  await until(() => service.faults.list().length === 0);
  const restarting = computer.restart();
  service.faults.release();
  const later = await restarting;
  later.select(film);
  await later.runSelectedNode();
  expect(ordered()).toEqual([{ prompt: '转到侧面', pictures: [] }]);
});

/** The first photo comes after the text, and each change gets a second try. */
const missing = '脚本的参考图未能全部加入，请补上后再运行';
/**
 * With skips of 1 and 2 the first request passes, which is for the text; the second, for the
 * photo, fails, and so does the third, which repeats it. Contents see two changes before the first
 * photo, hence 2 and 3. `reads` is the notice after a run where it differs from the usual one.
 */
const photoFaults: Record<string, { path: string; method: string; skips: number[]; reads?: string }> = {
  card: { path: '/nodes', method: 'POST', skips: [1, 2] },
  content: { path: '/nodes', method: 'PATCH', skips: [2, 3], reads: '使用的素材未能上传，尚未生成' },
  line: { path: '/edges', method: 'POST', skips: [1, 2] },
};

test.each(Object.entries(photoFaults))(
  'without the %s of a photo nothing is ordered, and the seller reads that it is missing',
  async (_, { skips, reads = missing, ...request }) => {
    for (const skip of skips) {
      service.faults.order({ ...request, kind: 'refuse', status: 500, body: { detail: '服务繁忙' }, skip });
    }
    // Not awaited, so the run is pressed before the failure is known. It has to wait for the
    // outcome and then order nothing, instead of charging for a film without the photo.
    const placing = canvas.placeScript(film, scriptOf(['front', 'back']));
    await canvas.runSelectedNode();
    await placing;
    expect(ordered()).toEqual([]);
    expect(noticeOf(canvas)).toBe(reads);
  },
);

test.each(Object.entries(photoFaults))(
  'without the %s of a photo the seller reads that it is missing until he has added it, also beside one of his own',
  async (_, { skips, reads: _reads, ...request }) => {
    // A photo of the seller's own must not pass for the missing one; front.png, added below, does.
    // `reads` is set aside, because nothing is run here and the usual notice is expected in each
    // case.
    canvas.addReferenceImages([fileNamed('own.png')]);
    for (const skip of skips) service.faults.order({ ...request, kind: 'drop-request', skip });
    await canvas.placeScript(film, scriptOf(['front']));
    expect(noticeOf(canvas)).toBe(missing);
    canvas.addReferenceImages([fileNamed('front.png')]);
    expect(noticeOf(canvas)).toBe('');
  },
);

test('whoever reads that a photo of his script is missing and puts one into its empty card gets his film', async () => {
  // The content of the first photo fails in both tries, which leaves its card on the board without
  // a picture. That card stops the run. Filling it is enough: the uploaded file has the address of
  // the script's photo, so the order equals `withBoth`.
  for (const skip of [2, 3]) service.faults.order({ path: '/nodes', method: 'PATCH', kind: 'drop-request', skip });
  await canvas.placeScript(film, scriptOf(['front', 'back']));
  expect(noticeOf(canvas)).toBe(missing);
  await canvas.runSelectedNode();
  expect([ordered(), noticeOf(canvas)]).toEqual([[], '上游参考图尚无可用云端地址，请先上传素材']);
  await canvas.uploadIntoNode(made()[1]?.id ?? '', [fileNamed('front.png')]);
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([withBoth]);
});

test.each(['drop-reply', 'drop-request'] as const)(
  'a connection that breaks once (%s) costs no photo',
  async (kind) => {
    // The first photo card is hit, after the text card. When just the reply is lost, the second
    // try must not leave a double: the count stays at one text and two photos.
    service.faults.order({ path: '/nodes', method: 'POST', skip: 1, kind });
    void canvas.placeScript(film, scriptOf(['front', 'back']));
    await canvas.runSelectedNode();
    expect([ordered(), made().length]).toEqual([[withBoth], 3]);
  },
);

test('a line that is taken away before the canvas has it is gone', async () => {
  const placing = canvas.placeScript(film, scriptOf(['front', 'back']));
  // The first line belongs to the text, the second to the first photo. It is removed while the
  // script is still being placed, and must not come back with the reload once placing is done.
  const [, line] = canvas.document.getState().edges;
  await canvas.removeEdge(line?.id ?? '');
  await placing;
  await canvas.reload();
  expect(canvas.upstreamReferenceNodes(film).map(({ title }) => title)).toEqual(['文本节点', '商品图2']);
  expect(noticeOf(canvas)).toBe('');
});

test('a script becomes the prompt when there can be no card; a second one hides none', async () => {
  await canvas.placeScript(film, scriptOf([]));
  // The film stands at 100, 40, so the text card goes 420 to its left at the same height.
  expect(made()).toMatchObject([{ position: { x: -320, y: 40 }, current_payload: { text: '镜头慢慢推近' } }]);
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'refuse', status: 500, body: {}, times: 2 });
  await canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' });
  // Both tries for the second card fail: the script goes into the prompt, and the one card from
  // before remains.
  expect([made().length, canvas.nodePrompt(film)]).toEqual([1, '转到侧面']);
  await canvas.placeScript(film, scriptOf([]));
  // Placed 248 below the first card, at 288 instead of 40, so that it doesn't cover it.
  expect(made()[1]?.position).toEqual({ x: -320, y: 288 });
});

test('a script that stands in the prompt gives way to the next one, and what the seller wrote there stays', async () => {
  canvas.setNodePrompt(film, '晨光');
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'refuse', status: 500, body: {}, times: 2 });
  await canvas.placeScript(film, scriptOf([]));
  expect(canvas.nodePrompt(film)).toBe('晨光\n镜头慢慢推近');
  // This one gets a card, so the older script has to leave the prompt, but 晨光 stays. The order
  // joins the prompt and the text of the card with a line break.
  await canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' });
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ prompt: '晨光\n转到侧面', pictures: [] }]);
});

test('a script that stands in the prompt and then on a card that feeds the film is said once', async () => {
  refuseCards(2);
  await canvas.placeScript(film, scriptOf([]));
  // The new text card takes over the script that found no card, while the prompt of the film still
  // has it. Once joined, both would feed the film, yet the order must contain the text once.
  await canvas.insertNode('markdown');
  await until(() => textsOnBoard().length === 1);
  await canvas.addEdge(made()[0]?.id ?? '', film);
  canvas.select(film);
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ prompt: '镜头慢慢推近', pictures: [] }]);
});

test.each([
  ['restart', () => {}],
  // It had no record of what stood in the prompt.
  ['update', () => computer.storage.setItem(`plrn.canvas.prompts.v2:${computer.canvasId}:account:actor-1001`, '[]')],
])('a script from whose prompt a film was made gives way to the next one after a %s, too', async (_case, update) => {
  refuseCards(2);
  await canvas.placeScript(film, scriptOf([]));
  await canvas.runSelectedNode();
  await computer.passUntil(() => cardOf(canvas, film).status === 'ready');
  // In the second case this empties the stored record, so the script in the prompt has to be
  // recognised without it. If it weren't, the second order would contain both texts.
  update();
  canvas = await computer.restart();
  await canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' });
  await canvas.runSelectedNode();
  expect(ordered().map(({ prompt }) => prompt)).toEqual(['镜头慢慢推近', '转到侧面']);
});

test('保存 keeps what the seller has typed beside a script in the prompt, and the next script finds no other there', async () => {
  canvas.setNodePrompt(film, '晨光');
  refuseCards(2);
  await canvas.placeScript(film, scriptOf([]));
  await canvas.insertNode('markdown');
  await until(() => textsOnBoard().length === 1);
  // By now a text card has the script, and that card isn't joined to the film. After saving and
  // restarting, the order must consist of the seller's own line and the new script, with nothing
  // of the first.
  await canvas.savePrompts();
  canvas = await computer.restart();
  canvas.select(film);
  await canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' });
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ prompt: '晨光\n转到侧面', pictures: [] }]);
});

test('a script that came without a connection stands in the prompt of its film when the canvas is opened again, beside an older one', async () => {
  await canvas.placeScript(film, scriptOf([]));
  canvas.setNodePrompt(film, '晨光');
  refuseCards(2);
  // The new card fails in both tries, and so does removing the line of the older script. After
  // opening again the new script therefore stands in the prompt while the old card still feeds the
  // film, which is why the notice speaks of other texts.
  service.faults.order({ path: '/edges', method: 'DELETE', kind: 'drop-request', times: 2 });
  await canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' });
  computer.leave(canvas);
  canvas = await computer.restart();
  expect([canvas.nodePrompt(film), noticeOf(canvas)]).toEqual(['晨光\n转到侧面', otherTexts]);
  // Whoever has it made all the same has read it.
  canvas.select(film);
  await canvas.runSelectedNode();
  await computer.passUntil(() => cardOf(canvas, film).status === 'ready');
  canvas = await computer.restart();
  expect(noticeOf(canvas)).toBe('');
  // Now that requests get through again, this script clears away both older ones, the one in the
  // prompt and the one on the card, and leaves 晨光.
  await canvas.placeScript(film, { ...scriptOf([]), scriptText: '绕到背后' });
  canvas.select(film);
  await canvas.runSelectedNode();
  expect(ordered().map(({ prompt }) => prompt)).toEqual(['晨光\n转到侧面\n镜头慢慢推近', '晨光\n绕到背后']);
});

test('a script leaves a typed line of its film alone, also while a text card is getting the same one', async () => {
  const text = (await canvas.addNode('markdown', { x: 0, y: 900 }))?.id ?? '';
  canvas.setNodePrompt(film, '左边放：\n红色杯子');
  await canvas.savePrompts();
  // Another card is being saved with the very words of a typed line. Placing a script must not
  // take that line for an older script and remove it, which would leave 左边放： with nothing after
  // it.
  const saving = canvas.saveCardText(text, '红色杯子');
  await canvas.placeScript(film, scriptOf([]));
  await saving;
  expect(canvas.nodePrompt(film)).toBe('左边放：\n红色杯子');
});

test.each([
  [1, ['转到侧面'], false],
  [2, ['镜头慢慢推近', '转到侧面'], true],
])('the line of an earlier script that fails to go %i times still feeds the film: %j', async (times, texts, isSaid) => {
  await canvas.placeScript(film, scriptOf([]));
  // One lost request is made good by the second try. After two the old line stays, both texts feed
  // the film, and the notice has to say so.
  service.faults.order({ path: '/edges', method: 'DELETE', kind: 'drop-request', times });
  await canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' });
  expect(canvas.upstreamReferenceNodes(film).map((node) => node.current_payload?.text)).toEqual(texts);
  expect(noticeOf(canvas).includes(otherTexts)).toBe(isSaid);
});

test('only the newest script of a film may stand in its prompt, also when the first one fails after it', async () => {
  refuseCards(2);
  // Both are begun before either is done, so their requests and failures can overlap. Whatever
  // becomes of the first, its text must not get into the prompt beside or in place of the second.
  const placing = [
    canvas.placeScript(film, scriptOf([])),
    canvas.placeScript(film, { ...scriptOf([]), scriptText: '转到侧面' }),
  ];
  await Promise.all(placing);
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ prompt: '转到侧面', pictures: [] }]);
});

test('a script that the next text card has taken over is not kept for the one after it', async () => {
  // The seller adds the first one while the photo is still on its way.
  refuseCards(2);
  // The two refused tries for the text card are skipped, and the reply for the photo card is held.
  // In this gap placing isn't finished, though the script is already waiting for another card.
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'hold-reply', skip: 2 });
  const placing = canvas.placeScript(film, scriptOf(['front']));
  await until(() => service.faults.list().length === 0);
  const inserting = canvas.insertNode('markdown');
  service.faults.release();
  await Promise.all([placing, inserting]);
  await until(() => textsOnBoard().length === 1);
  // Would receive the script again if it were still kept. The reload then compares with what the
  // service has, where the text must be found once.
  await canvas.insertNode('markdown');
  await canvas.reload();
  expect(textsOnBoard()).toEqual(['镜头慢慢推近']);
});

/** The film is what the service has made of another one: 运行 would do the same again. */
async function cutFilm(action: string): Promise<void> {
  const source = await canvas.addNode('video', { x: -800, y: 40 });
  const spec = { action, params: {}, source_node_id: source?.id };
  await canvas.patchNode(film, { editor_state: { canvas_derivative_spec: spec } });
  for (const id of [source?.id ?? '', film]) {
    await canvas.writeNodePayload(id, { download_url: 'https://cdn.example/film.mp4' });
  }
}

test.each(['video_trim', 'video_concat'])(
  'a script for a film of %s comes onto a new film beside it, which 运行 then makes',
  async (action) => {
    await cutFilm(action);
    const before = cardOf(canvas, film);
    const placing = canvas.placeScript(film, scriptOf(['front', 'back']));
    // The selection moves to the new film while the script is being placed; this waits until the
    // selected card can be run.
    await until(() => canvas.runRefusal(selected()) === '');
    await canvas.runSelectedNode();
    expect([ordered(), noticeOf(canvas)]).toEqual([[withBoth], '']);
    await placing;
    expect(cardOf(canvas, film)).toEqual(before);
    // The new film stands 440 to the right of the cut one, at the same height, and has the
    // settings. The cut one is compared with its earlier state, so nothing of the script may be
    // written into it.
    expect(selected()).toMatchObject({ position: { x: 540, y: 40 }, editor_state: settings });
  },
);

test('a script whose new film can not be made stays in its text card, and no prompt is said to hold it', async () => {
  await cutFilm('video_trim');
  canvas.zoomBy(2);
  // The new film is asked for first and uses up both refusals, so the text card can still be made.
  refuseCards(2);
  await canvas.placeScript(film, scriptOf([]));
  const text = canvas.document.getState().nodes.at(-1);
  // 160 and 110 lead from the corner of the card to its middle, which must lie at 600, 400 on the
  // screen. At this zoom a place worked out without the scale would be off.
  const middle = { x: Number(text?.position.x) + 160, y: Number(text?.position.y) + 110 };
  expect(toScreen(canvas.view.getState(), middle)).toEqual({ x: 600, y: 400 });
  expect([textsOnBoard(), canvas.nodePrompt(film)]).toEqual([['镜头慢慢推近'], '']);
  expect(noticeOf(canvas)).toBe('视频节点未能保存，脚本已放入文本节点；请新建视频节点并连上');
});

test('a script that undo takes back at once feeds no film, and stands in the next text card', async () => {
  canvas.setNodePrompt(film, '晨光');
  const placing = canvas.placeScript(film, scriptOf(['front']));
  // Undo comes before the run, so the seller presses on a board without the script, and the film
  // is made from his own line alone. The script isn't thrown away but waits for the next text
  // card.
  const undoing = canvas.undoCanvas();
  await canvas.runSelectedNode();
  expect(ordered()).toEqual([{ prompt: '晨光', pictures: [] }]);
  await Promise.all([placing, undoing]);
  expect([made(), noticeOf(canvas)]).toEqual([[], '脚本未能保存为文本节点，会出现在下一个新建的文本节点里']);
  await canvas.insertNode('markdown');
  await until(() => textsOnBoard().includes('镜头慢慢推近'));
});

test.each([0, 1, 3])(
  'no film is made without a script that undo takes back after 运行 (cards made: %i)',
  async (count) => {
    service.faults.order({ path: `canvas/${computer.canvasId}`, kind: 'late', ms: 20, times: 30 });
    void canvas.placeScript(film, scriptOf(['front', 'back']));
    const run = canvas.runSelectedNode();
    // A card is local until the service has made it, so this waits for a given number of finished
    // ones. The run was pressed with the script on the board; an undo after that has to stop the
    // order, not let it go out without the script.
    await until(() => made().filter(({ id }) => !isLocalNode(id)).length === count);
    void canvas.undoCanvas();
    await run;
    expect([ordered(), noticeOf(canvas)]).toEqual([[], '使用的素材、文字或连线刚有改动，尚未生成，请确认后再生成']);
  },
);

test('what the seller has written into the card of a script is kept when the service doesn’t make that card', async () => {
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'refuse', status: 500, body: {}, times: 2 });
  const placing = canvas.placeScript(film, scriptOf([]));
  // Typed while the service hasn't made the card and is going to refuse it. The next text card
  // must bring the seller's version, not the script as it came.
  const typing = canvas.saveCardText(made()[0]?.id ?? '', '镜头慢慢推近鞋底', ['镜头慢慢推近']);
  await Promise.all([placing, typing]);
  await canvas.insertNode('markdown');
  await until(() => made()[0]?.current_payload?.text === '镜头慢慢推近鞋底');
});

test('a script that is still coming onto the board when the program dies stands in the next text card', async () => {
  // The request comes in but its reply is held, so the program ends without having heard of the
  // card. The script must have been stored before that, or it would be lost with the program.
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'hold-reply' });
  void canvas.placeScript(film, scriptOf([]));
  await until(() => service.faults.list().length === 0);
  const restarting = computer.restart();
  service.faults.release();
  const later = await restarting;
  await later.insertNode('markdown');
  await until(() => textsOnBoard(later).includes('镜头慢慢推近'));
});

test('a paid script is kept at once, and comes once when the canvas is left and opened again meanwhile', async () => {
  service.faults.order({ path: '/nodes', method: 'PATCH', kind: 'hold-reply' });
  const placing = canvas.placeScript(film, scriptOf([]));
  const [card] = made();
  // The field of its card does so as it shows.
  void canvas.saveCardText(card?.id ?? '', '镜头慢慢推近', ['']);
  expect(canvas.unsavedText(card?.id ?? '')?.text).toBe('镜头慢慢推近');
  // The canvas is opened a second time while the first opening still waits for the reply to its
  // text. The new card there must not leave the script on the board twice: after the reload it is
  // found once.
  const opened = computer.beginToOpen();
  const inserting = opened.insertNode('markdown');
  await until(() => service.faults.list().length === 0);
  service.faults.release();
  await Promise.all([placing, inserting]);
  await opened.reload();
  expect(textsOnBoard(opened)).toEqual(['镜头慢慢推近']);
});

test('a script for which there can be no card stands in the next text card, also after a restart', async () => {
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'refuse', status: 500, body: {}, times: 2 });
  await canvas.placeScript(film, scriptOf([]));
  // Nothing held in memory gets past the restart, so the script has to come from what was stored
  // when its card failed.
  const later = await computer.restart();
  await later.insertNode('markdown');
  await until(() => later.document.getState().nodes.some((node) => node.current_payload?.text === '镜头慢慢推近'));
});

test('a script whose card has not taken it shows there again after a restart', async () => {
  // Nine refusals outlast the repeated tries: the card is made, but its text isn't saved. After
  // the restart the script belongs to this same card as unsaved text and doesn't wait for a new
  // one.
  service.faults.order({ path: '/nodes', method: 'PATCH', kind: 'refuse', status: 500, body: {}, times: 9 });
  await canvas.placeScript(film, scriptOf([]));
  service.faults.clear();
  const later = await computer.restart();
  const [card] = later.document.getState().nodes.filter(({ id }) => id !== film);
  expect(later.unsavedText(card?.id ?? '')?.text).toBe('镜头慢慢推近');
});

test('one whose film was deleted meanwhile is kept, with its pictures', async () => {
  // With the film gone the script has nothing to feed. Its text and photo still come onto the
  // board, and the seller gets no notice.
  await canvas.removeNode(film);
  await canvas.placeScript(film, scriptOf(['front']));
  expect(made().map(({ current_payload: payload }) => payload?.text ?? payload?.preview_url)).toEqual([
    '镜头慢慢推近',
    addressOf('front'),
  ]);
  expect(noticeOf(canvas)).toBe('');
});

test('in the running program: two photos, a script and 运行 make one film that shows the product', async () => {
  // The window runs in real time and the test doesn't move the clock, so a task takes half a
  // second here instead of twenty.
  service.state.taskMs = 500;
  const program = await launchProgram({ service });
  const seller = new CanvasPage(program);
  const { page } = seller;
  await seller.enter();
  await page.getByText('跨境电商', { exact: true }).click();
  await seller.shell.navigation().getByRole('button', { name: '创作画布', exact: true }).click();
  await seller.create('短片');
  await seller.addMedia('视频', '短视频');
  await seller.select('短视频');
  await seller.tool('智能编导').click();
  const desk = page.getByRole('dialog');
  const photos = ['shoe-white.jpg', 'shoes-mint.jpg'].map((name) => path.join(samples, name));
  await desk.getByLabel('上传参考图', { exact: true }).setInputFiles(photos);
  await desk.getByLabel('想拍什么').fill('帆布鞋');
  await desk.getByRole('button', { name: '生成脚本' }).click();
  await desk.getByRole('radio').first().waitFor();
  // Slow answers from here on, so that 运行 is clicked while the script is still coming onto the
  // board. The double click on 应用脚本 must not lead to a second film either.
  service.faults.order({ path: 'client/canvas', kind: 'late', ms: 300, times: 30 });
  await desk.getByRole('button', { name: '应用脚本' }).dblclick();
  await seller.tool('运行').click();
  await seller.card('短视频').locator('video').first().waitFor();

  // `computer` just reads the charges here, which are kept by the service that the launched
  // program shares with it.
  const [script, order] = computer
    .charges()
    .map(({ taskId }) => service.state.records.tasks.find(({ id }) => id === taskId));
  expect(script).toMatchObject({ route: 'video-script', businessMode: 'cross' });
  // Fifteen seconds.
  expect(order).toMatchObject({ businessMode: 'crossBorder', points: 450, outputs: [{ width: 1024, height: 576 }] });
  expect(order?.body.references).toHaveLength(3);
  // One charge for writing the script and one for the film.
  expect(computer.charges()).toHaveLength(2);
  await program.closeWindow();
});
