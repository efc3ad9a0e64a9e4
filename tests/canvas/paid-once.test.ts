/*
 * Checks that a run is charged once at most and that its card is free again afterwards, whether
 * the program dies, a reply gets lost, or the service refuses, fails or stops the run. A test
 * presses generate on a card, orders faults from the service and lets the computer's time pass.
 * Charges are counted at the service, while the journal in the computer's storage shows which runs
 * are still open. Many tests end in expectSound, which waits for the journal to empty and then
 * makes one more picture.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { ApiRequestError } from '../../pages/core/base/request-errors.ts';
import { type Service, startService } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { type CanvasComputer, canvasComputer, cardOf, generate, noticeOf } from './canvas-computer.ts';

let service: Service;
let computer: CanvasComputer;
let canvas: CanvasWorkspace;
let card: string;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

beforeEach(async () => {
  // Service and faults outlive a test, so an order that was not used up would hit the next one.
  service.faults.clear();
  service.state.taskMs = 4_000;
  service.state.records.charges.length = 0;
  computer = await canvasComputer(service);
  canvas = await computer.open();
  card = (await canvas.addNode('image', { x: 0, y: 0 }))?.id ?? '';
});

/**
 * Gives the text kept for pending runs. Nothing stored reads as '[]' too, so that value stands for
 * no open run.
 */
const journal = () => [...computer.storage.texts].find(([key]) => key.includes('canvas.pending'))?.[1] ?? '[]';
/**
 * Asks with a message filled in, so that an empty prompt can't be the reason for a refusal.
 */
const isFree = (open: CanvasWorkspace) =>
  open.runRefusal({ ...cardOf(open, card), editor_state: { message: 'x' } }) === '';

/** One charge at most, its picture on the card, and the card makes another one when it is asked to. */
async function expectSound(open: CanvasWorkspace): Promise<void> {
  // The journal may empty before the card has been read again, so both have to be waited for.
  await computer.passUntil(() => journal() === '[]' && cardOf(open, card).status !== 'running');
  const charged = computer.charges().length;
  expect(charged).toBeLessThanOrEqual(1);
  const { status, current_payload, active_run } = cardOf(open, card);
  // Charge and picture must agree: one charge means a ready card with a picture, no charge an idle
  // card without one.
  expect({ status, active_run, hasPicture: Boolean(current_payload?.preview_url) }).toEqual({
    status: charged ? 'ready' : 'idle',
    active_run: null,
    hasPicture: charged === 1,
  });
  await generate(open, card);
  // Exactly one more charge shows that the card really runs again and that the old run isn't sent
  // a second time.
  await until(() => computer.charges().length === charged + 1);
  await computer.pass(1);
  // The version grows by one with each picture: it is 2 after the new run if nothing was charged
  // before, and 3 after one charge.
  await until(() => isFree(open) && cardOf(open, card).current_version === charged + 2);
}

/** Where the program dies. */
const deaths: Record<string, () => Promise<unknown>> = {
  'after the run was written down': async () => {
    // The request is lost as well, so that the journal alone knows of the run.
    service.faults.order({ path: '/run', kind: 'drop-request' });
    const store = computer.storage.setItem.bind(computer.storage);
    // Writes first and throws afterwards: the entry is in the storage, but the program doesn't get
    // past the writing. The original is put back below, so that the restarted program can write.
    computer.storage.setItem = (key, text) => {
      store(key, text);
      if (key.includes('canvas.pending')) throw new Error('The program has died');
    };
    await generate(canvas, card);
    computer.storage.setItem = store;
  },
  'after sending': async () => {
    service.faults.order({ path: '/run', kind: 'hold-reply' });
    // Not awaited, as its reply is held. The charge tells that the service has taken the run on.
    void generate(canvas, card);
    await until(() => computer.charges().length === 1);
  },
  'after the reply': async () => {
    await generate(canvas, card);
  },
  'while it runs': async () => {
    // Long enough for the run to be going on when the program dies. The setting goes back to four
    // seconds for the run that expectSound starts.
    service.state.taskMs = 600_000;
    await generate(canvas, card);
    await computer.pass(1);
    service.state.taskMs = 4_000;
  },
  'before the card is read again': async () => {
    await generate(canvas, card);
    // Readings of the canvas come a minute late, while the clock passes the end of the four-second
    // task. The journal can so be empty before the card shows its picture.
    service.faults.order({ path: computer.canvasId, method: 'GET', kind: 'late', ms: 60_000, times: 9 });
    service.clock.advance(5_000);
    await until(() => journal() === '[]');
  },
};

test.each(Object.entries(deaths))('the program dies %s', async (_point, reach) => {
  await reach();
  // The restart begins while the fault is still in force and is awaited after the clearing.
  const restarted = computer.restart();
  service.faults.clear();
  const later = await restarted;
  await computer.pass(10);
  await expectSound(later);
});

const lostReplies = {
  'is lost': {},
  'is lost, and the service takes the run on two minutes later': { decideMs: 120_000 },
};
test.each(Object.entries(lostReplies))('the reply %s', async (_case, late) => {
  // Two orders for the same request: one decides how the run goes, the other loses the reply. In
  // the second case the service takes the run on after 120 seconds, so a look-up before that
  // doesn't prove that the request was lost.
  service.faults.order({ path: '/run', kind: 'outcome', outcome: 'complete', delayMs: 130_000, ...late });
  service.faults.order({ path: '/run', kind: 'drop-reply' });
  await generate(canvas, card);
  expect(noticeOf(canvas)).toBe('正在恢复连接');
  // Nothing may be sent again meanwhile.
  await generate(canvas, card);
  await computer.pass(10);
  expect(computer.charges()).toHaveLength(1);
  await expectSound(canvas);
});

test('the time to wait begins anew with every lost request', async () => {
  const drop = () => service.faults.order({ path: `${card}/run`, kind: 'drop-request' });
  drop();
  await generate(canvas, card);
  await computer.passUntil(() => journal() === '[]');
  drop();
  await generate(canvas, card);
  // By now the wait for the first request would be long over. An entry that is still open shows
  // that the second request has a wait of its own.
  await computer.pass(4);
  expect(journal()).not.toBe('[]');
});

test('a card that was started elsewhere is followed, also before its run has a name', async () => {
  const row = service.state.records.canvases?.find(({ id }) => id === computer.canvasId);
  const [node] = row?.nodes ?? [];
  if (!node) throw new Error('The card was not kept');
  // Set directly in the service's records: the card is busy, but no run is named that could be
  // followed.
  node.status = 'pending';
  await canvas.reload();
  await generate(canvas, card);
  expect(computer.charges()).toHaveLength(0);
  node.status = 'idle';
  await computer.pass(1);
  await expectSound(canvas);
});

test('whoever writes on while a lost run is looked for keeps the field', async () => {
  service.faults.order({ path: '/run', kind: 'drop-reply' });
  await generate(canvas, card);
  let isClosed = false;
  // The flag stays set once the card was seen submitting, so even a short closing of the field is
  // noticed.
  canvas.document.subscribe(({ submittingNodeIds }) => {
    isClosed ||= submittingNodeIds.has(card);
  });
  await computer.passUntil(() => journal() === '[]');
  expect(isClosed).toBe(false);
});

test('a request that never arrived frees its card, and the points are read again', async () => {
  service.faults.order({ path: '/run', kind: 'drop-request' });
  await generate(canvas, card);
  await computer.pass(4);
  // Shortly after the loss the run still counts as open, since it could yet turn up. The points
  // are read again when it is given up.
  expect([journal() === '[]', computer.quotaChanges()]).toEqual([false, 0]);
  await computer.passUntil(() => computer.quotaChanges() === 1);
  await expectSound(canvas);
});

test('a card that is deleted before its run was found leaves nothing open', async () => {
  service.faults.order({ path: '/run', kind: 'drop-reply' });
  await generate(canvas, card);
  await canvas.removeNode(card);
  await computer.passUntil(() => journal() === '[]');
  // The points are read again although the card is gone, and the seller sees no notice about a
  // card he has deleted.
  expect([computer.quotaChanges(), noticeOf(canvas)]).toEqual([1, '']);
});

test('a refusal shows its reason and leaves the card free', async () => {
  const body = { detail: '点数不足，请充值后再试' };
  service.faults.order({ path: '/run', kind: 'refuse', status: 402, body });
  await generate(canvas, card);
  expect(noticeOf(canvas)).toContain('点数不足，请充值后再试');
  await expectSound(canvas);
});

test('a refusal that comes once the canvas was opened again leaves the card free', async () => {
  let refuse = () => {};
  const answer = new Promise<never>((_resolve, reject) => {
    refuse = () => reject(new ApiRequestError(402, {}, '点数不足'));
  });
  // The answer to this run comes from the promise above, so the request doesn't reach the service
  // and can't be charged.
  void generate(await computer.open({ ...computer.client, runCanvasNode: () => answer }), card);
  await until(() => journal() !== '[]');
  // Opening starts before the refusal and ends after it. The new canvas may have read the journal
  // with the run still in it and has to let go of it by itself.
  const opening = computer.open();
  refuse();
  const later = await opening;
  await until(() => later.document.getState().recoveryNodeIds.size === 0);
  await generate(later, card);
  expect(computer.charges()).toHaveLength(1);
});

test('a failed run says why, gives the points back and leaves the card free', async () => {
  service.faults.order({ path: '/run', kind: 'outcome', outcome: 'failed' });
  await generate(canvas, card);
  await computer.pass(1);
  await until(() => cardOf(canvas, card).status === 'failed');
  expect(cardOf(canvas, card).last_run_error).toContain('内容安全审核未通过');
  // A refunded charge stays in the list with a mark, which is why the second run below makes two.
  expect([computer.charges()[0]?.refunded, computer.quotaChanges()]).toEqual([true, 1]);
  await generate(canvas, card);
  expect(computer.charges()).toHaveLength(2);
});

test('a card that made several pictures elsewhere makes one here', async () => {
  await canvas.patchNode(card, { editor_state: { message: '换成薄荷绿背景', generate_count: 4 } });
  canvas.select(card);
  await canvas.runSelectedNode();
  // The count of 4 is brought down to 1 on the card itself by the run.
  expect(cardOf(canvas, card).editor_state?.generate_count).toBe(1);
});

test('a run that the service has stopped is over at once', async () => {
  await generate(canvas, card);
  const run = canvas.document.getState().runs[card];
  const body = { data: { ...run, status: 'cancelled' } };
  // The kind 'refuse' with status 200 serves to give a prepared answer in place of the service's
  // own.
  service.faults.order({ path: '/cancel', kind: 'refuse', status: 200, body });
  expect(await canvas.cancelRun(card)).toBe(true);
  expect([journal(), computer.quotaChanges()]).toEqual(['[]', 1]);
});

test('a run that the service doesn’t stop goes on, and the seller reads why', async () => {
  await generate(canvas, card);
  // The status is 200 here as well, so it is the success field that tells the canvas that the run
  // goes on.
  const body = { success: false, message: '任务即将完成，无法停止' };
  service.faults.order({ path: '/cancel', kind: 'refuse', status: 200, body });
  expect(await canvas.cancelRun(card)).toBe(false);
  expect(noticeOf(canvas)).toContain('无法停止');
  await expectSound(canvas);
});

test.each([
  ['停止', 'cancelCanvasRun', 'cancelRun'],
  ['a look-up', 'refreshCanvasRun', 'recoverGeneration'],
] as const)('a late answer to %s leaves the next run of the card alone', async (_case, request, ask) => {
  let answer = (_run: unknown) => {};
  const answered = new Promise<unknown>((resolve) => {
    answer = resolve;
  });
  let isAsked = false;
  const open = await computer.open({
    ...computer.client,
    // Holds just the first answer; later calls go to the real client, so the card can get free
    // meanwhile.
    [request]: (...ids: [string, string]) => {
      if (isAsked) return computer.client[request](...ids);
      isAsked = true;
      return answered;
    },
  });
  await generate(open, card);
  const run = open.document.getState().runs[card];
  const stopping = open[ask](card);
  // With the look-up held, the run is ended by a cancellation, so that the late answer meets a
  // card that already has another run.
  if (ask === 'recoverGeneration') {
    await computer.pass(1);
    const body = { data: { ...run, status: 'cancelled' } };
    service.faults.order({ path: '/cancel', kind: 'refuse', status: 200, body });
    await open.cancelRun(card);
  }
  await computer.passUntil(() => isFree(open));
  service.faults.order({ path: '/run', kind: 'hold-reply' });
  void generate(open, card);
  // The second run is charged and its reply held, so its entry must still be in the journal when
  // the answer about the first run arrives.
  await until(() => computer.charges().length === 2);
  answer({ ...run, status: 'cancelled' });
  await stopping;
  expect(journal()).toContain(card);
});

test('a run whose end was seen before the canvas was opened again frees its card here too', async () => {
  const other = (await canvas.addNode('image', { x: 400, y: 0 }))?.id ?? '';
  await generate(canvas, card);
  let isDown = true;
  // Look-ups fail with status 0 as long as the connection is down. This holds for the second
  // canvas alone; the first one uses the plain client and sees the run end.
  const refreshCanvasRun: typeof computer.client.refreshCanvasRun = async (...ids) => {
    if (isDown) throw new ApiRequestError(0, {}, '');
    return computer.client.refreshCanvasRun(...ids);
  };
  const later = await computer.open({ ...computer.client, refreshCanvasRun });
  await computer.passUntil(() => journal() === '[]');
  await later.reload();
  await generate(later, other);
  isDown = false;
  // The journal is empty by now, so the second canvas can't learn from it that the run is over and
  // has to free the card through its own look-up.
  await computer.passUntil(() => later.document.getState().recoveryNodeIds.size === 0);
});

test('a file that was on its way during a run never takes the place of the paid picture', async () => {
  let arrive = () => {};
  const arrived = new Promise<{ url: string; assetId: string }>((resolve) => {
    arrive = () => resolve({ url: 'https://cdn.example/shoe.png', assetId: 'asset' });
  });
  const upload = () => arrived;
  const open = await computer.open(computer.client, { upload });
  const files = [new File(['x'], 'shoe.png', { type: 'image/png' })];
  // Begun before the run, when the card was still free. The second attempt, made during the run,
  // is turned away at once.
  const uploading = open.uploadIntoNode(card, files);
  await generate(open, card);
  expect(await open.uploadIntoNode(card, files)).toBe(false);
  expect(noticeOf(open)).toBe('此节点正在处理中，可继续操作其他节点');
  await computer.passUntil(() => isFree(open));
  arrive();
  expect([await uploading, noticeOf(open)]).toEqual([false, '素材上传成功，但节点未保存，请重试']);
  // The card must still show what the run put out. When it is free, the same file is accepted.
  expect(cardOf(open, card).current_payload).toEqual(cardOf(open, card).last_output_payload);
  expect(await open.uploadIntoNode(card, files)).toBe(true);
});

test('nothing is sent that could not be written down', async () => {
  // Too little room for the journal entry, so the run must stop before it is sent.
  computer.storage.room = 10;
  await generate(canvas, card);
  expect([computer.charges().length, noticeOf(canvas)]).toEqual([
    0,
    '画布原请求未能完整保存，本次不创建新任务；请保留本地数据后重试',
  ]);
  computer.storage.room = 5_000_000;
  await expectSound(canvas);
});

test('a journal that cannot be read keeps every card of the canvas from running', async () => {
  await generate(canvas, card);
  const [key = ''] = [...computer.storage.texts.keys()];
  // Valid JSON, but an object and not a list. It can't tell which card has an open run, so another
  // card mustn't start one either.
  computer.storage.texts.set(key, '{"nodeId":1}');
  const other = (await canvas.addNode('image', { x: 400, y: 0 }))?.id ?? '';
  await generate(canvas, other);
  expect([computer.charges().length, noticeOf(canvas)]).toEqual([1, '正在恢复连接']);
});
