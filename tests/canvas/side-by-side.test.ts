/*
 * Plays one user's canvas against a running service while replies come late, get lost, are held
 * back or say no, and while other programs change the same canvas. A test acts through a
 * workspace, then compares three views: what the service has stored, what the page shows as cards
 * and notices, and what was charged. The service is shared by the whole run, while the computer
 * and its open canvas are made anew before a test. A fault has to be ordered before the request it
 * is meant for. With a held reply the order is: wait until the fault list is empty, act while the
 * answer is out, then release.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connect } from '../../pages/canvas/board/gestures/connecting.ts';
import { toScreen } from '../../pages/canvas/board/viewport.ts';
import type { CanvasNode } from '../../pages/canvas/document/canvas-records.ts';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { type CanvasComputer, canvasComputer, cardOf, generate, noticeOf } from './canvas-computer.ts';
import { fileNamed, uploadsOnCall } from './uploads-on-call.ts';

/**
 * One service serves the whole file. Between tests its faults and charges are emptied here, but
 * not its canvases, which is why kept has to look its canvas up by id.
 */
let service: Service;
let computer: CanvasComputer;
/**
 * Tests that restart the program assign the new workspace here, so that helpers which read this
 * variable at the time of the call follow along.
 */
let canvas: CanvasWorkspace;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

beforeEach(async () => {
  service.faults.clear();
  // Emptied in place, so whoever holds this array sees it empty too. Without this, counts such as
  // "one charge" would include runs of earlier tests.
  service.state.records.charges.length = 0;
  computer = await canvasComputer(service);
  canvas = await computer.open();
});

/**
 * Looks the canvas up afresh at the call, so it shows what the service holds at that moment,
 * whatever a page believes.
 */
const kept = () => service.state.records.canvases?.find(({ id }) => id === computer.canvasId);
/**
 * Waits for the card, so the id it returns can go straight into a fault's path. If no card comes
 * back the id is an empty string. With no x given, cards land on the same spot at 0, 0.
 */
const add = async (type: 'markdown' | 'image', x = 0) => (await canvas.addNode(type, { x, y: 0 }))?.id ?? '';

test('while every reply is late, nothing is lost and nothing claims a change from elsewhere', async () => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  // A thousand is far more than the requests sent here, so the lateness lasts to the end of the
  // test.
  service.faults.order({ path: 'client/canvas', kind: 'late', ms: 50, times: 1_000 });
  // The title, the text, the run, the move and the line are started without waiting for one
  // another, so they overlap while replies are 50 ms late. Their results are gathered further
  // down.
  const named = canvas.patchNode(picture, { title: '主图' });
  const written = canvas.writeNodePayload(text, { markdown: '米白鞋底', text: '米白鞋底' }, 'edit');
  const run = generate(canvas, picture);
  canvas.moveNodes(new Map([[text, { position: { x: 50, y: 60 } }]]));
  canvas.select(picture);
  const joined = canvas.addEdge(text, picture);
  await run;
  canvas.moveNodes(new Map([[picture, { position: { x: 500, y: 70 } }]]));
  // A run's length is measured on the service's own clock, so 20 seconds are skipped rather than
  // waited for. The page still has to notice the end, hence the until.
  service.clock.advance(20_000);
  await until(() => cardOf(canvas, picture).status === 'ready');
  // It was moved while its run ended.
  expect(cardOf(canvas, picture).position).toEqual({ x: 500, y: 70 });

  // The awaits in the array go from left to right, so the layout is flushed last and both moves
  // have reached the service before kept is read.
  expect([await named, await written, await joined, await canvas.flushLayout()]).toEqual([true, true, true, true]);
  expect(noticeOf(canvas)).toBe('');
  expect(kept()).toMatchObject({
    selectedId: picture,
    nodes: [
      { position: { x: 50, y: 60 }, current_payload: { markdown: '米白鞋底' } },
      { title: '主图', position: { x: 500, y: 70 }, status: 'ready' },
    ],
    edges: [{ source_node_id: text, target_node_id: picture }],
  });
  expect(computer.charges()).toHaveLength(1);
});

test('of two programs on one canvas the second to change it reads it again, and goes on from there', async () => {
  const text = await add('markdown');
  // Opened before the title changes, so this program holds the older state of the canvas, and its
  // own change is turned down.
  const other = await computer.open();
  await canvas.patchNode(text, { title: '卖点' });
  expect(await other.patchNode(text, { title: '文案' })).toBe(false);
  expect(noticeOf(other)).toBe('画布已在别处更新，已为你刷新');
  // The refused change returns before the new reading has to be there. The second try waits for 卖点
  // to show, so it starts from the state that the service has now.
  await until(() => cardOf(other, text).title === '卖点');
  expect(await other.patchNode(text, { title: '文案' })).toBe(true);
});

test('nothing is paid for when the text that feeds it could not be saved before', async () => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  await canvas.addEdge(text, picture);
  // A change by another program leaves this canvas behind the service, so the first attempt to
  // save the text fails.
  await (await computer.open()).patchNode(text, { title: '卖点' });
  // Not awaited, so that the run meets the save halfway. The save still comes out true in the end:
  // the failed first attempt costs the run, not the text.
  const saved = canvas.saveCardText(text, '米白鞋底');
  await generate(canvas, picture);
  expect([computer.charges().length, noticeOf(canvas)]).toEqual([0, '文字节点保存失败，尚未生成']);
  expect([await saved, cardOf(canvas, text).current_payload]).toEqual([
    true,
    { markdown: '米白鞋底', text: '米白鞋底' },
  ]);
  await generate(canvas, picture);
  expect(computer.charges()).toHaveLength(1);
});

test('a text takes the place only of the one that it began from, and nothing is paid for while it waits in its field', async () => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  await canvas.addEdge(text, picture);
  const other = await computer.open();
  // The service stores the text but its answer is lost. The save must find that out and report
  // true.
  service.faults.order({ path: `nodes/${text}`, kind: 'drop-reply' });
  // The last argument lists the texts that this one may replace. The card is empty, so an empty
  // string fits.
  expect(await canvas.saveCardText(text, '米白鞋底', [''])).toBe(true);
  // This also claims to start from an empty card, but 米白鞋底 stands there by now, so it is turned
  // down. Reading the canvas again changes nothing, because the claim stays the same.
  expect(await other.saveCardText(text, '黑色鞋底', [''])).toBe(false);
  expect(other.screen.getState().notice).toContain('已在别处更新');
  // By now it has read the newer one.
  expect(await other.saveCardText(text, '黑色鞋底', [''])).toBe(false);
  // 黑色鞋底 is still unsaved in this program, so a run now would be fed by a text that its user does
  // not see. Hence no charge, and the stored text is untouched.
  await generate(other, picture);
  expect([kept()?.nodes[0]?.current_payload?.text, computer.charges().length]).toEqual(['米白鞋底', 0]);

  // Now the list names the text that is really stored, so the replacement is accepted and the next
  // run is charged.
  expect(await other.saveCardText(text, '米白鞋底，防滑', ['米白鞋底'])).toBe(true);
  await generate(other, picture);
  expect([kept()?.nodes[0]?.current_payload?.text, computer.charges().length]).toEqual(['米白鞋底，防滑', 1]);
});

test.each([
  ['', []],
  [' before it uploads a photo', [new File(['x'], 'photo.png', { type: 'image/png' })]],
])('生成 saves the text that could not be saved earlier%s', async (_case, photos) => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  await canvas.addEdge(text, picture);
  // Two lost requests are enough for saveCardText to give up. Nothing here saves the text again,
  // so it can reach the service only by way of generate.
  service.faults.order({ path: `nodes/${text}`, kind: 'drop-request', times: 2 });
  expect(await canvas.saveCardText(text, '米白鞋底')).toBe(false);
  // addReferenceImages is given files but no card, so the card has to be selected first.
  canvas.select(picture);
  if (photos.length > 0) canvas.addReferenceImages(photos);
  await generate(canvas, picture);
  expect([kept()?.nodes[0]?.current_payload?.text, computer.charges().length]).toEqual(['米白鞋底', 1]);
});

test('生成 leaves out a text that could not be saved when a later one is on its way', async () => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  await canvas.addEdge(text, picture);
  service.faults.order({ path: `nodes/${text}`, kind: 'drop-request', times: 2 });
  await canvas.saveCardText(text, '米白鞋底');
  // Started but not awaited: when the run begins, the first text has failed and this one is under
  // way. The run must wait for the newer text rather than stop over the older one or send it
  // again.
  const typing = canvas.saveCardText(text, '黑色鞋底');
  await generate(canvas, picture);
  await typing;
  expect([kept()?.nodes[0]?.current_payload?.text, computer.charges().length]).toEqual(['黑色鞋底', 1]);
});

test.each<[first: string, fault?: Parameters<Service['faults']['order']>[0]]>([
  ['is still waiting'],
  ['is refused', { kind: 'refuse', status: 500, body: {} }],
  ['never arrives', { kind: 'drop-request' }],
  ['has its answer lost', { kind: 'drop-reply' }],
])('a text typed in two goes is saved as it was typed last when the first half %s', async (_first, fault) => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  await canvas.addEdge(text, picture);
  if (fault) service.faults.order({ path: `nodes/${text}`, ...fault });
  // The second call names both the empty text and 米白 as texts it may replace. Whether the first
  // half arrived or not, one of the two is what the service holds, so the whole text fits in
  // either case.
  const halves = [canvas.saveCardText(text, '米白', ['']), canvas.saveCardText(text, '米白鞋底', ['', '米白'])];
  await generate(canvas, picture);
  expect([await halves[1], kept()?.nodes[0]?.current_payload?.text]).toEqual([true, '米白鞋底']);
  expect([canvas.screen.getState().notice, canvas.unsavedText(text)]).toEqual(['', undefined]);
  expect(computer.charges()).toHaveLength(1);
  // The first half is awaited last on purpose. When it settles after the longer text, it must
  // neither put 米白 back into the card nor leave it behind as unsaved.
  await halves[0];
  expect([canvas.unsavedText(text), cardOf(canvas, text).current_payload?.text]).toEqual([undefined, '米白鞋底']);
});

// In both cases the service has made the change although the caller is told false, which the title
// at the end shows. The second one carries its refusal under status 200, so the status alone can't
// tell.
test.each([
  ['was lost', { kind: 'drop-reply' }],
  ['said no', { kind: 'error-after', status: 200 }],
] as const)('a change whose answer %s is found again without talk of other places', async (_answer, fault) => {
  const text = await add('markdown');
  service.faults.order({ path: `nodes/${text}`, ...fault });
  expect(await canvas.patchNode(text, { title: '卖点' })).toBe(false);
  // The lost change has moved the canvas on at the service. The next write has to catch up with
  // that by itself and succeed, without taking the user's own change for somebody else's.
  expect(await canvas.writeNodePayload(text, { markdown: '米白鞋底' })).toBe(true);
  expect(canvas.document.getState().conflict).toBeNull();
  expect(cardOf(canvas, text).title).toBe('卖点');
});

test('undo puts cards and lines back, and leaves content to the service', async () => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  // The snapshot holds the picture at x 400 and no line. Undo goes back to that, but the text was
  // written later and must stay, since content isn't part of what undo restores.
  canvas.takeUndoSnapshot();
  canvas.moveNodes(new Map([[picture, { position: { x: 900, y: 0 } }]]));
  await canvas.addEdge(text, picture);
  await canvas.writeNodePayload(text, { markdown: '后来写的' });
  await canvas.undoCanvas();
  expect(cardOf(canvas, picture).position).toEqual({ x: 400, y: 0 });
  expect(kept()).toMatchObject({ edges: [], nodes: [{ current_payload: { markdown: '后来写的' } }, {}] });
  await canvas.redoCanvas();
  expect(kept()).toMatchObject({ edges: [{ source_node_id: text }], nodes: [{}, { position: { x: 900 } }] });

  canvas.takeUndoSnapshot();
  const later = await add('image', 800);
  await canvas.undoCanvas();
  const photo = { download_url: 'https://cdn.example/photo.png' };
  // At this point undo has taken the card off the board, yet its photo is still written. Redo has
  // to show the card with this photo, not as empty as it was when it was hidden.
  await canvas.writeNodePayload(later, photo);
  await canvas.redoCanvas();
  expect([cardOf(canvas, later), noticeOf(canvas)]).toMatchObject([{ status: 'idle', current_payload: photo }, '']);
});

test('a line joins the card on top, and no card twice', async () => {
  const [source, covered, top] = [await add('markdown'), await add('image', 400), await add('image', 410)];
  // Draws a line from the given cards and lets go at clientX, 50. The result isn't awaited, so
  // drops made one after the other overlap.
  const drop = (clientX: number, ...from: string[]) =>
    connect(canvas, from, [], { x: 0, y: 0 }).finish({ clientX, clientY: 50 });
  // The first one is still on its way when the second is drawn.
  drop(500, source);
  drop(500, source);
  // 405 is past the left edge of covered at 400 but short of top at 410, so covered takes this
  // line. At 500 both cards lie under the pointer and top wins.
  drop(405, source);
  // The drop at 405 has already drawn this very line. Asking for it again gives true and adds
  // none, so the two targets stand once each.
  expect(await canvas.addEdge(source, covered)).toBe(true);
  expect(kept()?.edges.map(({ target_node_id: id }) => id)).toEqual([top, covered]);

  // With covered out of the way there is no other card at 720 for top to join. The drop then makes
  // no line and is kept in the link state with its source.
  canvas.moveNodes(new Map([[covered, { position: { x: 0, y: 0 } }]]));
  drop(720, top);
  expect(canvas.link.getState().drop).toMatchObject({ sourceNodeIds: [top] });
});

test('a line that is gone already is removed without a complaint', async () => {
  await canvas.addEdge(await add('markdown'), await add('image', 400));
  const id = canvas.document.getState().edges[0]?.id ?? '';
  // The removals run one after the other, so the second finds no line. It answers false, but this
  // isn't worth a notice.
  expect([await canvas.removeEdge(id), await canvas.removeEdge(id), noticeOf(canvas)]).toEqual([true, false, '']);
});

// The text can fail on the way or by a refusal. The refusal has status 200, so it can be told only
// from success in the body.
test.each([{ kind: 'drop-request' }, { kind: 'refuse', status: 200, body: { success: false } }] as const)(
  'a text that could not be saved waits until the canvas is opened again, or its deleted card shows again: %j',
  async (fault) => {
    const text = await add('markdown');
    service.faults.order({ path: `nodes/${text}`, times: 2, ...fault });
    // The text is kept together with what it began from. After a restart the save can then still
    // tell whether the stored text is the one it may replace.
    const unsaved = { text: '米白鞋底', began: [''] };
    expect(await canvas.saveCardText(text, unsaved.text, unsaved.began)).toBe(false);
    const later = await computer.restart();
    expect(later.unsavedText(text)).toEqual(unsaved);
    expect(await later.saveCardText(text, unsaved.text, unsaved.began)).toBe(true);
    expect(later.unsavedText(text)).toBeUndefined();

    later.takeUndoSnapshot();
    await later.removeNode(text);
    // The card is off the board, so the save fails quietly. The text is kept all the same and
    // shows again once undo brings the card back, this time with the notice that the card is gone.
    expect(await later.saveCardText(text, '黑色鞋底', [''])).toBe(false);
    expect(noticeOf(later)).toBe('');
    await later.undoCanvas();
    expect([later.unsavedText(text)?.text, noticeOf(later)]).toEqual(['黑色鞋底', goneForGood]);
  },
);

test('a text is kept here while it is on its way, since the program may end first', async () => {
  const text = await add('markdown');
  service.faults.order({ path: `nodes/${text}`, kind: 'hold-reply' });
  const typing = canvas.saveCardText(text, '米白');
  // An order leaves the list when a request takes it. An empty list therefore means that the text
  // has reached the service and its answer is being held.
  await until(() => service.faults.list().length === 0);
  const typingOn = canvas.saveCardText(text, '米白鞋底', ['', '米白']);
  service.faults.release();
  // There is no await between the release and this order, so the page gets no turn to send the
  // second text before its own hold is in place.
  service.faults.order({ path: `nodes/${text}`, kind: 'hold-reply' });
  await typing;
  // The first save is answered while the second is held. That answer must not clear the kept text,
  // which by now is the longer one.
  expect(canvas.unsavedText(text)?.text).toBe('米白鞋底');
  await until(() => service.faults.list().length === 0);
  service.faults.release();
  expect([await typingOn, canvas.unsavedText(text)]).toEqual([true, undefined]);
});

/** Adds a card, and types into it while it is being made. */
function write(text: string, open = canvas) {
  // Not awaited, because the id of the new card can be read from the screen at once, before the
  // service has given it one. The text is saved under this early id. The result pairs what
  // insertNode gives with whether the text was saved.
  const adding = open.insertNode('markdown');
  const id = open.screen.getState().newTextId ?? '';
  return { id, done: Promise.all([adding, open.saveCardText(id, text, [''])]) };
}
const texts = () => kept()?.nodes.map(({ current_payload }) => current_payload?.text);

// The ways to go on are functions because canvas is not set yet when this table is built; they
// read it when the test calls them.
test.each([
  ['', () => canvas],
  [', also after a restart', () => computer.restart()],
])('what was typed into cards that the service did not make goes on in the next one%s', async (_case, reopen) => {
  service.faults.order({ path: 'client/canvas', kind: 'refuse', status: 503, body: {}, times: 1_000 });
  // Three cards are made and typed into at the same time, and none of them comes to exist at the
  // service. Their order of typing is the order in which the texts are joined later.
  const written = ['米白鞋底', '复古红鞋面', '薄荷绿背景'].map((text) => write(text));
  for (const { done } of written) expect(await done).toEqual([undefined, false]);
  expect(canvas.notices.getState()[0]?.text).toContain('你输入的文字已保留');
  // The next one isn't made either.
  await canvas.insertNode('markdown');
  service.faults.clear();

  const open = await reopen();
  // Two cards are added at once, and just one may receive the kept words. The other must stay
  // empty, or the words would stand on the canvas twice.
  await Promise.all([open.insertNode('markdown'), open.insertNode('markdown')]);
  const together = '米白鞋底\n\n复古红鞋面\n\n薄荷绿背景';
  await until(() => texts()?.[0] === together);
  expect(texts()).toEqual([together, undefined]);
  // The words were handed over already, so a further card starts empty.
  await open.insertNode('markdown');
  expect(texts()?.[2]).toBeUndefined();
});

test('what was typed into a card that was still being made when the program died comes back, too', async () => {
  // The service makes the card, but the page never learns of it before it ends. On the canvas this
  // card stays at index 0 without a text.
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'hold-reply' });
  void write('米白鞋底');
  await until(() => service.faults.list().length === 0);
  // The restart begins before the reply is released, so the old program is ending when the answer
  // comes. The words therefore go to the next card, at index 1.
  const restarting = computer.restart();
  service.faults.release();
  await (await restarting).insertNode('markdown');
  await until(() => texts()?.[1] === '米白鞋底');
});

test('what was typed into a card that is still being made when its canvas is left stands in that one alone', async () => {
  const { done } = write('米白鞋底');
  // The second program starts while the first is still making its card. It finds typed words
  // without a finished card, and must not give them to its own card, as the first will still save
  // them.
  const later = computer.beginToOpen();
  await Promise.all([done, later.insertNode('markdown')]);
  await later.reload();
  expect(texts()).toEqual(['米白鞋底', undefined]);
});

test('a text that has come back is kept until it is saved, can be written on at once, and feeds runs then', async () => {
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'refuse', status: 503, body: {} });
  await write('米白鞋底').done;
  const picture = await add('image', 400);
  // Both refusals hit attempts to save the returned text into its new card. Once the list is
  // empty, the text stands in the card but not at the service.
  service.faults.order({ path: 'nodes/', method: 'PATCH', kind: 'refuse', status: 503, body: {}, times: 2 });
  await canvas.insertNode('markdown');
  const text = canvas.document.getState().nodes[1]?.id ?? '';
  await canvas.addEdge(text, picture);
  await until(() => service.faults.list().length === 0);
  // Another program on the same computer finds the text as unsaved, so it is still kept in the
  // page's store and would outlast this program.
  expect((await computer.open()).unsavedText(text)?.text).toBe('米白鞋底');
  // What returned to the card counts as the text to build on, even though the service has not
  // stored it yet.
  const writingOn = canvas.saveCardText(text, '米白鞋底，防滑', ['米白鞋底']);
  await generate(canvas, picture);
  expect([await writingOn, texts()?.[1], computer.charges().length]).toEqual([true, '米白鞋底，防滑', 1]);
  expect(canvas.unsavedText(text)).toBeUndefined();
});

test('a new card that is still being made takes a text, and leaves the selection to the one that is clicked', async () => {
  const picture = await add('image');
  const adding = canvas.insertNode('markdown');
  // The card has just its early id here. The text saved under it must end up in the card that the
  // service makes, which is read by its place in the list because its id may differ.
  const typing = canvas.saveCardText(canvas.screen.getState().newTextId ?? '', '米白鞋底', ['']);
  canvas.pressNode(picture, false);
  await adding;
  const text = canvas.document.getState().nodes[1];
  expect([canvas.document.getState().selectedId, text?.current_payload?.text]).toEqual([picture, '米白鞋底']);
  expect([await typing, kept()?.nodes[1]?.current_payload?.text]).toEqual([true, '米白鞋底']);
});

/**
 * Also used by a test further up. That works because test bodies run after the whole module has
 * been read.
 */
const goneForGood = '已删除的节点无法恢复，需要的内容请先下载或复制';

test('undo shows a deleted card as it was last, says that it is gone for good, and lets nothing be done with it', async () => {
  const picture = await add('image');
  canvas.takeUndoSnapshot();
  const made = { preview_url: 'https://cdn.example/paid.png' };
  // Written after the snapshot, so the card in the snapshot has no picture. Undo must show this
  // content instead, since the user can now get it nowhere else.
  await canvas.writeNodePayload(picture, made);
  // The service has not answered yet.
  const deleting = canvas.removeNode(picture);
  // Undo comes while the deletion is unanswered, so the notice can't depend on the answer having
  // arrived first.
  await canvas.undoCanvas();
  const card = cardOf(canvas, picture);
  expect([await deleting, card.current_payload, noticeOf(canvas)]).toEqual([true, made, goneForGood]);
  // The card is given an instruction, so that the refusal is about the deletion and not about an
  // empty field.
  expect(canvas.runRefusal({ ...card, editor_state: { message: '放在晨光里' } })).toBe(goneForGood);
  await canvas.reload();
  expect(canvas.document.getState().nodes).toEqual([]);
});

test('whoever undoes the adding of a card that runs reads how to find it, until it shows again with its picture', async () => {
  canvas.takeUndoSnapshot();
  const picture = await add('image');
  await generate(canvas, picture);
  // The snapshot is older than the card, so undo hides it while its run goes on. The notice says
  // how to find it and doesn't count as a failure.
  await canvas.undoCanvas();
  const hidden = { text: '新加的卡片暂不显示，按 Ctrl+Shift+Z 或重新打开画布找回', hasFailed: false };
  expect([canvas.nodeOf(picture), canvas.notices.getState()]).toMatchObject([undefined, [hidden]]);
  await canvas.redoCanvas();
  expect([cardOf(canvas, picture).id, noticeOf(canvas)]).toEqual([picture, '']);
  await canvas.undoCanvas();
  // Nobody presses redo this time. When the run has ended the card comes back by itself with its
  // picture, and the notice goes with it.
  await computer.passUntil(() => canvas.nodeOf(picture)?.status === 'ready');
  expect(noticeOf(canvas)).toBe('');
});

test('undo shows no copy that the service never made, and drops the others with the next reading', async () => {
  const picture = await add('image');
  // One refusal for two copies: the first is never made, the second is. Both are still in the
  // making when the snapshot is taken.
  service.faults.order({ path: 'duplicate', kind: 'refuse', status: 500, body: {} });
  const copying = [canvas.duplicateNode(picture), canvas.duplicateNode(picture)];
  canvas.takeUndoSnapshot();
  const [, copy] = await Promise.all(copying);
  await canvas.removeNode(copy?.id ?? '');
  await canvas.undoCanvas();
  // The snapshot held both copies under early ids. Undo leaves out the one that never existed and
  // shows the other, since deleted, under the id that the service gave it.
  expect(canvas.document.getState().nodes.map(({ id }) => id)).toEqual([picture, copy?.id]);
  await canvas.reload();
  expect(canvas.document.getState().nodes.map(({ id }) => id)).toEqual([picture]);
});

test('a card that is deleted twice is gone without a complaint', async () => {
  const text = await add('markdown');
  // The two deletions overlap, so one of them finds the card gone. Both give true, because what
  // was asked for holds either way.
  const deleting = [canvas.removeNode(text), canvas.removeNode(text)];
  expect([await Promise.all(deleting), noticeOf(canvas)]).toEqual([[true, true], '']);
});

test('a deleted card that undo shows again disturbs neither saving nor other cards', async () => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  await canvas.addEdge(text, picture);
  canvas.takeUndoSnapshot();
  await canvas.removeNode(text);
  await canvas.undoCanvas();
  canvas.select(text);
  // One move covers a card that is gone and one that exists. Saving must leave out the first and
  // still store 7, 7 for the second, so the service ends up with exactly one card.
  canvas.moveNodes(new Map([text, picture].map((id) => [id, { position: { x: 7, y: 7 } }])));
  expect([await canvas.flushLayout(), noticeOf(canvas)]).toEqual([true, goneForGood]);
  expect(kept()?.nodes).toMatchObject([{ id: picture, position: { x: 7, y: 7 } }]);
  expect(await canvas.removeNode(text)).toBe(true);
});

test('a deleted card that undo shows again goes when it is to run', async () => {
  const picture = await add('image');
  canvas.takeUndoSnapshot();
  await canvas.removeNode(picture);
  await canvas.undoCanvas();
  await generate(canvas, picture);
  expect([noticeOf(canvas), computer.charges()]).toEqual(['节点已不存在，请重试', []]);
  // The refused run also shows the page that the card is gone, so it leaves the board without a
  // reload.
  await until(() => canvas.document.getState().nodes.length === 0);
});

test('what is done with a copy reaches it as soon as the service has made it', async () => {
  const picture = await add('image');
  // make opens a gate: the wrapped client call waits for it, which keeps the copy unmade as long
  // as the test needs. The executor of a promise runs at once, so make is replaced before anyone
  // calls it.
  let make = () => {};
  const asked = new Promise<void>((resolve) => {
    make = resolve;
  });
  const duplicateCanvasNode: typeof computer.client.duplicateCanvasNode = async (...copy) => {
    await asked;
    return computer.client.duplicateCanvasNode(...copy);
  };
  const open = await computer.open({ ...computer.client, duplicateCanvasNode });
  const ids = () => open.document.getState().nodes.map(({ id }) => id);
  // Its copy waits behind what is being saved.
  open.select(picture);
  void open.flushLayout();
  const copying = open.duplicateNode(picture);
  // The copy is on the board under an early id before the service knows of it. The selection, the
  // settings and the move below are all addressed to that id.
  const [, copy = ''] = ids();
  open.select(copy);
  const changes = { title: '主图', editor_state: { logical_model_key: 'other' } };
  const changing = open.patchNode(copy, changes);
  open.moveNodes(new Map([[copy, { position: { x: 640, y: 0 } }]]));
  // Opened after the edits, so none of them can have known the final id. They must be carried over
  // to the card with the id that duplicateNode returns.
  make();
  const id = (await copying)?.id;
  expect([await changing, await open.flushLayout()]).toEqual([true, true]);
  expect(kept()).toMatchObject({ selectedId: id, nodes: [{}, { id, ...changes, position: { x: 640, y: 0 } }] });

  void open.duplicateNode(picture);
  // Read after the new copy was begun, so its early id is selected as well. The deletion has to
  // wait for that copy to be made and remove it too, or it would appear later.
  open.selectNodes(ids());
  await open.deleteMultiSelection();
  expect([kept()?.nodes, noticeOf(open)]).toEqual([[], '']);
});

test('a copy that is still being made can be grouped, and become the cover', async () => {
  const picture = await add('image');
  await canvas.writeNodePayload(picture, { preview_url: 'https://cdn.example/shoe.png' });
  const copying = canvas.duplicateNode(picture);
  const { nodes } = canvas.document.getState();
  const [, copy] = nodes;
  // The list was read while the copy had its early id. The group and the cover must both be stored
  // with the final one, as the expectation checks.
  const grouping = canvas.createGroup(nodes);
  await canvas.setCanvasCoverNode(copy as CanvasNode);
  const id = (await copying)?.id;
  expect([await grouping, kept()?.groups[0]?.node_ids, kept()?.coverId]).toEqual([true, [picture, id], id]);
});

test.each([
  ['is still being saved', () => {}],
  ['waits while the canvas is read', () => canvas.reload()],
])('a copy of a text that %s has that text, and what is written on from there', async (_case, read) => {
  const text = await add('markdown');
  // In the second case a reading is under way when the text is typed, so the save has to wait
  // behind it. In the first there is nothing to read.
  const reading = read();
  service.faults.order({ path: 'nodes/', kind: 'hold-reply' });
  const writing = canvas.saveCardText(text, '米白鞋底', ['']);
  await reading;
  const copying = canvas.duplicateNode(text);
  const [, copy] = canvas.document.getState().nodes;
  expect(copy?.current_payload).toMatchObject({ text: '米白鞋底' });
  // Typed into the copy before it exists, starting from the text of its source. The source keeps
  // 米白鞋底 and the copy alone gets the longer text.
  const changing = canvas.saveCardText(copy?.id ?? '', '米白鞋底，防滑', ['米白鞋底']);
  await until(() => service.faults.list().length === 0);
  service.faults.release();
  expect([await writing, (await copying) !== undefined, await changing, noticeOf(canvas)]).toEqual([
    true,
    true,
    true,
    '',
  ]);
  expect(kept()?.nodes.map(({ current_payload }) => current_payload?.text)).toEqual(['米白鞋底', '米白鞋底，防滑']);
});

test.each([{ kind: 'refuse', status: 500, body: {} }, { kind: 'drop-reply' }] as const)(
  'a reference picture is uploaded, joined to its card and drawn from, once, after $kind',
  async (fault) => {
    const picture = await add('image', 800);
    canvas.select(picture);
    URL.createObjectURL = () => 'blob:photo';
    canvas.addReferenceImages([new File(['x'], 'shoe.png', { type: 'image/png' })]);
    // skip lets the first matching POST through, so the fault strikes the joining of the picture
    // to its card, as the notice says.
    service.faults.order({ path: 'client/canvas', method: 'POST', ...fault, skip: 1 });
    await generate(canvas, picture);
    expect(noticeOf(canvas)).toBe('参考图关联失败，尚未生成');
    service.faults.clear();
    await generate(canvas, picture);
    // Two cards and one line mean that the second run used the picture already uploaded. That
    // holds also when the line had been made and just its answer was lost.
    expect(kept()?.nodes).toHaveLength(2);
    expect(kept()?.edges).toMatchObject([{ target_node_id: picture, edge_type: 'reference' }]);
  },
);

test('保存 puts a typed instruction into the settings of its card, never while that runs nor over words from elsewhere', async () => {
  const picture = await add('image');
  const message = () => kept()?.nodes[0]?.editor_state?.message;
  // Typing and saving are two steps: setNodePrompt fills the field, savePrompts sends it to the
  // card's settings.
  const save = async (text: string) => {
    canvas.setNodePrompt(picture, text);
    await canvas.savePrompts();
  };
  // Another computer keeps what is typed there.
  const elsewhere = memoryStorage();
  const other = await computer.open(computer.client, { store: () => elsewhere });
  // This canvas hasn't read the new aspect ratio when it saves its instruction. The message must
  // be added to the settings at the service, not replace them with the older ones held here.
  await other.patchNode(picture, { editor_state: { aspect_ratio: '3:4' } });
  await save('晨光');
  expect(kept()?.nodes[0]?.editor_state).toEqual({ aspect_ratio: '3:4', message: '晨光' });
  expect((await computer.open()).nodePrompt(picture)).toBe('晨光');

  // Typed before the run, while it goes on, and after it.
  canvas.setNodePrompt(picture, '放在晨光里');
  await generate(canvas, picture, '放在晨光里');
  // Saving during the run is put off: the card keeps the instruction it runs with, and the newer
  // one waits in the field until a save after the end.
  await save('放在暮光里');
  const runsNow = '卡片正在生成，新的生成指令请在完成后保存';
  expect([message(), canvas.notices.getState()]).toMatchObject(['放在晨光里', [{ text: runsNow, hasFailed: false }]]);
  service.clock.advance(20_000);
  await until(() => cardOf(canvas, picture).status === 'ready');
  await canvas.savePrompts();
  expect(message()).toBe('放在暮光里');

  canvas.setNodePrompt(picture, '放在窗边');
  // The other program reads first, so its words count as a change to the current instruction. The
  // words typed here began from an older one, so they stay in the field and aren't sent.
  await other.reload();
  other.setNodePrompt(picture, '放在木桌上');
  await other.savePrompts();
  await canvas.savePrompts();
  expect([message(), canvas.nodePrompt(picture)]).toEqual(['放在木桌上', '放在窗边']);
  expect(canvas.screen.getState().notice).toContain('生成指令已在别处更新');
});

test('an instruction typed while its card runs is there again when the canvas is opened anew, unless it was written elsewhere', async () => {
  const [picture, other] = [await add('image'), await add('image', 400)];
  canvas.setNodePrompt(picture, '放在晨光里');
  await generate(canvas, picture);
  // The picture is running and can't take the new words, while the other card can. So 放在暮光里 is
  // saved for one and waits for the other.
  for (const id of [picture, other]) canvas.setNodePrompt(id, '放在暮光里');
  await canvas.savePrompts();
  canvas.setNodePrompt(other, '放在窗边');
  await (await computer.open()).patchNode(other, { editor_state: { message: '放在木桌上' } });
  canvas = await computer.restart();
  // After the restart the waiting words are back, but 放在窗边 has given way to what was written
  // elsewhere. nodePrompt is handed to map on its own, so it has to work without its this.
  expect([picture, other].map(canvas.nodePrompt)).toEqual(['放在暮光里', '放在木桌上']);
  service.clock.advance(20_000);
  await computer.passUntil(() => cardOf(canvas, picture).status === 'ready');
  await canvas.savePrompts();
  expect(kept()?.nodes.map(({ editor_state: state }) => state?.message)).toEqual(['放在暮光里', '放在木桌上']);
});

test('a saved instruction outlives a change of model that was pressed meanwhile, and gives way to a newer one from elsewhere', async () => {
  const picture = await add('image');
  canvas.setNodePrompt(picture, '晨光');
  const saving = canvas.savePrompts();
  const model = canvas.routesOf(cardOf(canvas, picture)).at(-1)?.key ?? '';
  // pickNodeModel is told the model but not the card; that comes from the open picker, so the
  // picker is set first.
  canvas.screen.setState({ modelPicker: { nodeId: picture, x: 0, y: 0 } });
  // Both calls write the settings of one card at the same time. The model and the message must
  // both be there afterwards.
  await Promise.all([saving, canvas.pickNodeModel(model)]);
  expect(kept()?.nodes[0]?.editor_state).toMatchObject({ logical_model_key: model, message: '晨光' });

  const other = await computer.open();
  other.setNodePrompt(picture, '晨光，木桌');
  await other.savePrompts();
  await canvas.reload();
  expect(canvas.nodePrompt(picture)).toBe('晨光，木桌');
  await canvas.savePrompts();
  expect(noticeOf(canvas)).toBe('');

  canvas.takeUndoSnapshot();
  await canvas.removeNode(picture);
  await canvas.undoCanvas();
  canvas.setNodePrompt(picture, '暮光');
  await canvas.savePrompts();
  expect(noticeOf(canvas)).toBe(goneForGood);
});

/** Makes the card with what stands in its field. */
async function paidPrompt(open: CanvasWorkspace, card: string): Promise<unknown> {
  // runSelectedNode takes no card, so the selection decides what runs. The prompt is read from the
  // task behind the last charge; this fits only if the run was charged, since otherwise an earlier
  // charge would be the last.
  open.select(card);
  await open.runSelectedNode();
  const { taskId } = computer.charges().at(-1) ?? {};
  return service.state.records.tasks.find(({ id }) => id === taskId)?.body.prompt;
}

test('保存 sends what stands in the field when its turn comes, and what is typed after that is kept', async () => {
  const picture = await add('image');
  // The held layout save keeps the line busy, so the instruction saved below has to wait for its
  // turn while more is typed.
  service.faults.order({ path: 'snapshot', kind: 'hold-reply' });
  canvas.moveNodes(new Map([[picture, { position: { x: 9, y: 9 } }]]));
  void canvas.flushLayout();
  await until(() => service.faults.list().length === 0);
  canvas.setNodePrompt(picture, '晨光');
  const saving = canvas.savePrompts();
  canvas.setNodePrompt(picture, '晨光，木桌');
  service.faults.release();
  service.faults.order({ path: `nodes/${picture}`, kind: 'hold-reply' });
  await until(() => service.faults.list().length === 0);
  // Saving was pressed at 晨光, but 晨光，木桌 was in the field when the request went out, and that is
  // what the service got.
  expect(kept()?.nodes[0]?.editor_state?.message).toBe('晨光，木桌');
  // Typed while the answer to the save is held. The answer confirms the shorter text, so this one
  // must survive it, and also the end of the program.
  canvas.setNodePrompt(picture, '晨光，木桌，薄荷绿');
  computer.leave(canvas);
  service.faults.release();
  await saving;
  canvas = await computer.restart();
  expect(await paidPrompt(canvas, picture)).toBe('晨光，木桌，薄荷绿');
});

// The empty string is a case of its own: a field that was cleared is a newer instruction, not a
// missing one.
test.each(['晨光，木桌', ''])(
  'an instruction that a page has saved gives way to %j from the other market for good',
  async (newer) => {
    const picture = await add('image');
    const other = await computer.open(computer.client, {}, 'crossBorder');
    canvas.setNodePrompt(picture, '晨光');
    await canvas.savePrompts();
    await other.reload();
    other.setNodePrompt(picture, newer);
    // Nothing has been saved or read again at this point. The two markets on one computer share
    // what is typed, so the newer words show at once.
    expect(canvas.nodePrompt(picture)).toBe(newer);
    await other.savePrompts();
    canvas.moveNodes(new Map([[picture, { position: { x: 9, y: 9 } }]]));
    // A page that once saved 晨光 has more to save here, and must not send its old words along with
    // it.
    await Promise.all([canvas.flushLayout(), canvas.savePrompts()]);
    expect([canvas.nodePrompt(picture), kept()?.nodes[0]?.editor_state?.message]).toEqual([newer, newer]);
  },
);

test('a copy has the instruction of the field, and what is typed into it while it is being made', async () => {
  const picture = await add('image');
  canvas.setNodePrompt(picture, '晨光');
  await canvas.savePrompts();
  canvas.setNodePrompt(picture, '暮光');
  const copying = [canvas.duplicateNode(picture), canvas.duplicateNode(picture)];
  const [, first = '', second = ''] = canvas.document.getState().nodes.map(({ id }) => id);
  // The copy takes 暮光 from the field, although the card's saved settings still say 晨光.
  expect(canvas.nodePrompt(first)).toBe('暮光');
  canvas.setNodePrompt(second, '窗边');
  await Promise.all(copying);
  expect([await paidPrompt(canvas, first), await paidPrompt(canvas, second)]).toEqual(['暮光', '窗边']);
});

test('a line of the instruction that a joined text card says as well is paid for where it stands', async () => {
  const [text, picture] = [await add('markdown'), await add('image', 400)];
  await canvas.saveCardText(text, '红色杯子');
  await canvas.addEdge(text, picture);
  const typed = '左边放：\n红色杯子\n右边放：\n蓝色杯子';
  canvas.setNodePrompt(picture, typed);
  // 红色杯子 stands as the second line of the instruction and is also the whole text of the joined
  // card. It must not be taken out of the middle, where 左边放 needs it, so the prompt is the four
  // typed lines and then the card's line.
  expect(await paidPrompt(canvas, picture)).toBe(`${typed}\n红色杯子`);
});

test.each(['drop-request', 'drop-reply'] as const)(
  'nobody reads of a broken connection (%s) when the instruction was saved all the same',
  async (kind) => {
    const picture = await add('image');
    // With the request lost nothing is stored, so it must be sent again. With the reply lost the
    // message is stored already, and that has to be found out. Both must end the same, without a
    // notice.
    service.faults.order({ path: `nodes/${picture}`, kind });
    canvas.setNodePrompt(picture, '晨光');
    await canvas.savePrompts();
    expect([kept()?.nodes[0]?.editor_state?.message, noticeOf(canvas)]).toEqual(['晨光', '']);
  },
);

test('an instruction can be typed and saved while the page store is full', async () => {
  const picture = await add('image');
  computer.storage.room = 0;
  canvas.setNodePrompt(picture, '晨光');
  expect(canvas.nodePrompt(picture)).toBe('晨光');
  await canvas.savePrompts();
  expect([kept()?.nodes[0]?.editor_state?.message, canvas.nodePrompt(picture)]).toEqual(['晨光', '晨光']);

  // A card that runs can't take it yet.
  computer.storage.room = 5_000_000;
  await paidPrompt(canvas, picture);
  // The card runs and the store has no room, so 暮光 can go neither to the service nor into the
  // store. It still has to reach other programs of this computer, even after its own page was
  // left.
  computer.storage.room = 0;
  canvas.setNodePrompt(picture, '暮光');
  const other = await computer.open(computer.client, {}, 'crossBorder');
  computer.leave(canvas);
  canvas = await computer.open();
  expect([other, canvas].map((open) => open.nodePrompt(picture))).toEqual(['暮光', '暮光']);
});

test('what is typed after an instruction that ended with a line break is saved, and gives way to newer words', async () => {
  const picture = await add('image');
  canvas.setNodePrompt(picture, '晨光\n');
  // The run gets the instruction without the line break at its end, while the field keeps it as
  // typed.
  expect([await paidPrompt(canvas, picture), canvas.nodePrompt(picture)]).toEqual(['晨光', '晨光\n']);
  canvas.setNodePrompt(picture, '暮光\n');
  service.clock.advance(20_000);
  await until(() => cardOf(canvas, picture).status === 'ready');
  await canvas.savePrompts();
  expect([kept()?.nodes[0]?.editor_state?.message, noticeOf(canvas)]).toEqual(['暮光', '']);
  const { editor_state: settings } = cardOf(canvas, picture);
  await canvas.patchNode(picture, { editor_state: { ...settings, message: '木桌' } });
  // The field holds 暮光 with a line break, the service had it without. The two must count as the
  // same, or the field would pass for unsaved and refuse to give way to 木桌.
  expect(canvas.nodePrompt(picture)).toBe('木桌');
});

test('what was typed into a card that undo hides is there again with the card, and on other computers', async () => {
  canvas.takeUndoSnapshot();
  const picture = await add('image');
  canvas.setNodePrompt(picture, '晨光');
  await canvas.undoCanvas();
  // Another change is saved while the card is hidden, so the typed words must outlast that as well
  // as undo and redo.
  await canvas.rename('夏季上新');
  await canvas.redoCanvas();
  expect(canvas.nodePrompt(picture)).toBe('晨光');
  await canvas.undoCanvas();
  // The instruction is saved although its card is off the board; the other computer, with a store
  // of its own, can have it only from the service.
  await canvas.savePrompts();
  const elsewhere = memoryStorage();
  const other = await computer.open(computer.client, { store: () => elsewhere });
  await canvas.redoCanvas();
  expect([canvas, other].map((open) => open.nodePrompt(picture))).toEqual(['晨光', '晨光']);
});

test('words saved in the other market while a photo is on its way into a run stay in the field, and the run has those of the press', async () => {
  const picture = await add('image');
  // An upload made with this stays open until arrive names its file, which leaves time to change
  // the instruction between the press and the charge.
  const { upload, arrive } = uploadsOnCall();
  canvas = await computer.restart(computer.client, { upload });
  const other = await computer.open(computer.client, {}, 'crossBorder');
  canvas.setNodePrompt(picture, '晨光');
  canvas.select(picture);
  canvas.addReferenceImages([fileNamed('photo.png')]);
  const paying = paidPrompt(canvas, picture);
  await other.reload();
  other.setNodePrompt(picture, '暮光');
  await other.savePrompts();
  await canvas.reload();
  await arrive('photo.png');
  // The run was pressed with 晨光 and keeps it, although the field has since taken over 暮光 from the
  // other market.
  expect([await paying, canvas.nodePrompt(picture)]).toEqual(['晨光', '暮光']);
});

test('an instruction that the last version has kept shows in its field', async () => {
  const picture = await add('image');
  // The stored form is a list of pairs, a card's id and then its text with what it began from. It
  // must be in the store before the restart, which reads it.
  const text = [[picture, { text: '晨光', began: [''] }]];
  const name = `plrn.canvas.prompts.v1:domestic:${computer.canvasId}:account:actor-1001`;
  computer.storage.setItem(name, JSON.stringify(text));
  canvas = await computer.restart();
  expect(canvas.nodePrompt(picture)).toBe('晨光');
  await canvas.savePrompts();
  expect([kept()?.nodes[0]?.editor_state?.message, canvas.nodePrompt(picture)]).toEqual(['晨光', '晨光']);
});

test.each<[string, number, (open: CanvasWorkspace) => Promise<unknown>]>([
  ['others are grouped', 2, (open) => open.createGroup(open.document.getState().nodes)],
  ['the board can’t be tidied', 1, (open) => open.arrangeNodes()],
])('groups show also when %s while they are first being read', async (_case, count, press) => {
  await canvas.createGroup([cardOf(canvas, await add('markdown'))]);
  service.faults.order({ path: 'groups', method: 'GET', kind: 'hold-reply' });
  const open = await computer.open();
  // In the second case the reading that follows the held one fails. The groups then have to come
  // from the held reply, which mustn't be thrown away as outdated.
  if (count === 1) service.faults.order({ path: 'groups', method: 'GET', kind: 'refuse', status: 500, body: {} });
  await press(open);
  service.faults.release();
  await computer.passUntil(() => open.groupList.getState().groups.length === count);
});

test('groups keep their change until the service has made it', async () => {
  const nodes = [cardOf(canvas, await add('markdown')), cardOf(canvas, await add('image', 400))];
  service.faults.order({ path: 'groups', method: 'POST', kind: 'drop-reply' });
  // The service has made the group, but the caller is told false. Trying again gives true and must
  // not leave a second group of the same cards.
  expect(await canvas.createGroup(nodes)).toBe(false);
  expect(await canvas.createGroup(nodes)).toBe(true);
  expect(kept()?.groups).toHaveLength(1);
  canvas.moveNodes(new Map([[nodes[1]?.id ?? '', { position: { x: 0, y: 240 } }]]));
  canvas.fitToView();
  const aboveTitle = { x: 0, y: -80 };
  // The topmost card is at y 0, so this point lies 80 above it. Fitting must leave it 80 pixels
  // below the upper edge of the screen, which keeps the space over the cards in view.
  expect(toScreen(canvas.view.getState(), aboveTitle).y).toBeCloseTo(80);
  const [group] = canvas.groupList.getState().groups;
  expect(await canvas.renameGroup(group?.id ?? '', ' 主图 ')).toBe(true);
  // A card can be changed right after the group was renamed, so the renaming must not leave the
  // page behind the service. The title itself is stored without the spaces around it.
  expect(await canvas.patchNode(nodes[0]?.id ?? '', { title: '文案' })).toBe(true);
  expect(kept()?.groups).toMatchObject([{ title: '主图' }]);
});
