/*
 * Runs the whole older road on a simulated computer and checks that each ordered picture is sent
 * once and saved once, whatever goes wrong between. A test replaces some of the computer's
 * answers, opens a road, submits pictures and lets time pass; then it compares what was sent, what
 * was saved, the cards in the task list and the journal. An empty journal means that nothing is
 * open any more, and a record left in it means that the road still has work or waits for the
 * seller.
 */
import { expect, test, vi } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { createNotice } from '../../core/tasks/notice.ts';
import { restoreCompletedStoredTask } from '../../core/tasks/older-requests/restore-task.ts';
import { pressedSave } from '../../core/tasks/saving/save-press.ts';
import { noFolder, sellerWhoChooses } from '../../core/tasks/saving/saving-host.fixture.ts';
import { outfitComputer, taskIdOf, unknownRequest } from '../outfit-page.fixture.ts';
import { buildOutfitTaskRecord } from '../outfit-task.ts';
import { outfitPair } from '../pairs.ts';
import { createOutfitLegacyWorkflow } from './workflow.ts';

type Computer = ReturnType<typeof outfitComputer>;

/**
 * Counts on across the tests, so that two calls of `pictures` never give the same ids. The pairs
 * do repeat: place 0 is the same garment and model in every batch, which is how a second submit
 * runs into a request that is still open.
 */
let batches = 0;

/** New pictures of the 3.0 model, each of another piece. */
function pictures(computer: Computer, count: number, requirements = '') {
  batches += 1;
  const batchId = `batch-${batches}`;
  return Array.from({ length: count }, (_, place) =>
    buildOutfitTaskRecord({
      id: `${batchId}-${place}`,
      batchId,
      pair: outfitPair(`衣服${place}`, '模特'),
      garment: { id: `衣服${place}`, name: '衣服' },
      model: { id: '模特', name: '模特' },
      garmentUrl: 'https://up.example/g.png',
      modelUrl: 'https://up.example/m.png',
      businessMode: 'domestic',
      session: computer.page.session,
      settings: { model: 'image_gpt', resolution: '1K', ratio: 'auto', requirements },
      outputDir: 'D:\\out',
    }),
  );
}

/**
 * The road is started before anything is submitted. `submit` makes its pictures inside the
 * callback, so each call orders a new batch, and `message` reads the notice as it stands at that
 * moment.
 */
function openRoad(computer: Computer) {
  const { account, apiClient, businessMode, parts } = computer.setup();
  const draftRevisionRef = { current: 0 };
  const notice = createNotice(parts.tasks);
  const options = () => ({ session: computer.page.session, draftRevisionRef, notice });
  const road = createOutfitLegacyWorkflow({ account, apiClient, businessMode, page: 'outfit_batch', options, parts });
  road.start();
  const submit = (count: number, requirements?: string) =>
    computer.passWhile(road.operations.submitTasks(async () => pictures(computer, count, requirements)));
  return { ...road, submit, message: () => notice.said.getState().message };
}

async function passMinutes(computer: Computer, minutes: number) {
  // Time moves in steps of three seconds, so one minute is 20 steps and fifteen minutes are 300.
  for (let second = 0; second < minutes * 60; second += 3) await computer.pass(3_000);
}

const counts = ({ sent, saved }: Computer) => [sent.length, saved.length];
const statuses = (computer: Computer) => computer.tasks.loadGenerationTasks().map(({ status }) => status);
/**
 * Gives a function that throws, which can stand directly as an answer. Where the payload needs the
 * id of the request, the caller builds it inside its own answer and calls the result at once.
 */
const refusal = (status: number, payload: object) => () => {
  throw new ApiRequestError(status, payload, '内容不合规');
};

test('a request whose reply is lost is looked up, and never sent again', async () => {
  const computer = outfitComputer();
  computer.answers.submitOlder = () => {
    throw transportError('network_error');
  };
  // The usual answer is kept before it is replaced, so that the second half of the test can let
  // the same requests finish.
  const { queryOlder } = computer.answers;
  computer.answers.queryOlder = (id) => computer.reply(id, 'processing');
  const road = openRoad(computer);
  await road.submit(3);
  expect(road.message()).toBe('网络中断，系统正在查询原任务');
  await passMinutes(computer, 1);
  // The service is known to have them, though they aren't done.
  expect([road.message(), statuses(computer)]).toEqual(['', Array(3).fill('生成中')]);
  computer.answers.queryOlder = queryOlder;
  await passMinutes(computer, 1);
  // Three sent after all the looking up means that none of the lost replies led to a second order.
  expect([counts(computer), statuses(computer), computer.journal()]).toEqual([[3, 3], Array(3).fill('已完成'), []]);
});

// `isOpen` says whether the record is still in the journal after fifteen minutes, and an empty
// message means that the card isn't checked. The first two cases close although the look-up tells
// nothing: the reply says that nothing was charged, or the request never left. A bare 422 needs a
// look-up with source `lookup` that doesn't know the request; the same answer from `history`, or
// after a 500, leaves it open.
test.each<[what: string, submit: () => unknown, lookUp: () => unknown, isOpen: boolean, message: string]>([
  [
    'too few points',
    refusal(402, { allowed: false, charged: false }),
    () => undefined,
    false,
    '提交被拒绝，请检查模型、素材或余额',
  ],
  [
    'no connection',
    () => {
      throw transportError('network_error', { neverLeft: true });
    },
    () => undefined,
    false,
    '服务器连接失败，请稍后重试',
  ],
  ['a refusal alone', refusal(422, {}), () => ({ kind: 'accepting', retryAfterSeconds: 3 }), true, ''],
  [
    'a refusal, and a service that doesn’t know the request',
    refusal(422, {}),
    () => ({ kind: 'unresolved', source: 'lookup', reason: 'not_found', retryAfterSeconds: 3 }),
    false,
    '内容不合规',
  ],
  [
    'a refusal, and a history that doesn’t know it',
    refusal(422, {}),
    () => ({ kind: 'unresolved', source: 'history', reason: 'not_found', retryAfterSeconds: 3 }),
    true,
    '',
  ],
  [
    'a service that doesn’t know it, without a refusal',
    refusal(500, {}),
    () => ({ kind: 'unresolved', source: 'lookup', reason: 'not_found', retryAfterSeconds: 3 }),
    true,
    '',
  ],
  [
    'a look-up that says it was refused',
    refusal(500, {}),
    () => ({ kind: 'rejected' }),
    false,
    '原请求未受理，请检查后重试',
  ],
])('%s', async (_what, submit, lookUp, isOpen, message) => {
  const computer = outfitComputer();
  Object.assign(computer.answers, { submitOlder: submit, lookUpOlder: lookUp });
  const road = openRoad(computer);
  await road.submit(1);
  await passMinutes(computer, 15);
  expect([computer.sent.length, computer.journal().length]).toEqual([1, isOpen ? 1 : 0]);
  if (message) expect(computer.tasks.loadGenerationTasks()[0]).toMatchObject({ status: '提交失败', message });
  // Only what can't arrive any more may be ordered once more.
  await road.submit(1);
  // The second order has a new id but the same pair and model. An open record therefore blocks it
  // and the count stays at 1, while a closed one lets it leave as the second.
  expect(computer.sent.length).toBe(isOpen ? 1 : 2);
});

test('a failed reply that names the task of the request counts as its acceptance', async () => {
  const computer = outfitComputer();
  // The status is an error, yet the payload names both the task and this very request. Sending
  // again would order the picture twice, so the road goes on with the task that was named.
  computer.answers.submitOlder = (id) => refusal(502, { task_id: taskIdOf(id), client_request_id: id })();
  await openRoad(computer).submit(1);
  await passMinutes(computer, 1);
  expect(counts(computer)).toEqual([1, 1]);
});

test('replies about another request, or with two pictures, change nothing', async () => {
  const computer = outfitComputer();
  const { queryOlder } = computer.answers;
  computer.answers.queryOlder = (id) =>
    computer.reply(id, 'completed', { result_urls: ['https://a.example/1', 'https://a.example/2'] });
  const road = openRoad(computer);
  await road.submit(1);
  await passMinutes(computer, 2);
  // Two addresses for one picture leave no single result to save, so the card shows an odd receipt
  // and the record stays open.
  expect(statuses(computer)).toEqual(['回执异常']);
  computer.answers.queryOlder = () => computer.reply('another', 'completed');
  await passMinutes(computer, 2);
  // A reply that names another request is thrown out before its state is used. The record keeps
  // the task number that it had, and nothing is saved.
  expect([computer.journal()[0]?.taskId, counts(computer)]).toEqual([
    taskIdOf(computer.journal()[0]?.id ?? ''),
    [1, 0],
  ]);
  computer.answers.queryOlder = queryOlder;
  await passMinutes(computer, 2);
  expect(counts(computer)).toEqual([1, 1]);
});

test('a picture that can’t be saved is saved later, from the address that the service names then', async () => {
  const computer = outfitComputer();
  // The answer to a save is the text of its failure, and an empty text means that it worked.
  computer.answers.save = () => '磁盘空间不足';
  const road = openRoad(computer);
  await road.submit(1);
  await passMinutes(computer, 3);
  expect(statuses(computer)).toEqual(['保存失败']);
  computer.answers.save = () => '';
  computer.answers.queryOlder = (id) =>
    computer.reply(id, 'completed', { result_urls: ['https://media.example/fresh.png'] });
  await passMinutes(computer, 2);
  // The last save must use the address from the latest reply. Trying again with the one that was
  // known at the first failure would not show up here as `fresh.png`.
  expect(computer.saved.at(-1)?.images).toEqual(['https://media.example/fresh.png']);
  expect([statuses(computer), computer.journal(), road.message()]).toEqual([['已完成'], [], '']);
  const saves = computer.saved.length;
  await passMinutes(computer, 10);
  // Once the record has left the journal, ten more minutes must not bring another save.
  expect(computer.saved.length).toBe(saves);
});

test('a card that was taken away comes back with its picture, which is saved once', async () => {
  const computer = outfitComputer();
  computer.answers.save = () => {
    // The list is emptied in the middle of the save, so the card is missing when the road wants to
    // mark it as done. The road has to put it back rather than take the picture as unsaved.
    computer.tasks.writeGenerationTasks([]);
    return '';
  };
  await openRoad(computer).submit(1);
  await passMinutes(computer, 5);
  expect([counts(computer), statuses(computer), computer.journal()]).toEqual([[1, 1], ['已完成'], []]);
});

test('a picture that the seller has saved on another page isn’t saved again', async () => {
  const computer = outfitComputer();
  computer.answers.save = () => '没有写入权限';
  await openRoad(computer).submit(1);
  await passMinutes(computer, 1);
  const [task] = computer.tasks.loadGenerationTasks();
  // Only the card is changed, while the journal still holds the record. The road must notice the
  // finished card and drop the record without another try, which is why the number of saves is
  // taken right here.
  computer.tasks.patchGenerationTask(task?.id ?? '', { status: '已完成', message: '已保存' });
  const saves = computer.saved.length;
  await passMinutes(computer, 5);
  expect([computer.saved.length, computer.journal(), statuses(computer)]).toEqual([saves, [], ['已完成']]);
});

/** The program is still trying to save the picture there when the seller presses. */
async function orderIntoGoneFolder(computer: ReturnType<typeof outfitComputer>) {
  // Replaced by the real function once the program begins to save. The returned object takes the
  // value as it is at the end, so the save has to begin within the minute that passes here;
  // otherwise the caller would get this empty function and the save would hang for good.
  let endOwnTry = () => {};
  computer.answers.saving = () => new Promise((resolve) => (endOwnTry = resolve));
  computer.answers.save = (folder) => (folder === 'D:\\out' ? noFolder : '');
  const road = openRoad(computer);
  await road.submit(1);
  await passMinutes(computer, 1);
  // Only the program's own try is held up; saves that begin later go through at once.
  computer.answers.saving = async () => undefined;
  return { road, endOwnTry };
}

// Either the same road learns that its try has failed, or it is stopped first and a new road finds
// what is left. In both cases the late end of the old try must not overwrite the finished card or
// its new folder.
test.each([
  ['fails', false],
  ['ends with the program', true],
])('what the seller saves on another page stays saved when the program’s own try %s', async (_end, startsAnew) => {
  const computer = outfitComputer();
  const { road, endOwnTry } = await orderIntoGoneFolder(computer);
  const { apiClient, parts } = computer.setup();
  sellerWhoChooses('E:\\new');
  const press = pressedSave(apiClient);
  for (const task of computer.tasks.loadGenerationTasks()) {
    await restoreCompletedStoredTask(task, computer.answers.queryOlder(task.id), { press }, parts);
  }
  vi.unstubAllGlobals();
  // Nobody waits for the drive any more.
  expect(road.view().pending).toEqual([]);
  if (startsAnew) {
    road.stop();
    computer.signInAgain();
  }
  endOwnTry();
  if (startsAnew) openRoad(computer);
  await passMinutes(computer, 5);
  expect(computer.tasks.loadGenerationTasks()).toMatchObject([{ status: '已完成', outputDir: 'E:\\new' }]);
  expect(computer.journal()).toEqual([]);
});

test('on a drive that has gone, a press asks for another folder and doesn’t wait for the program’s own try', async () => {
  const computer = outfitComputer();
  const { road, endOwnTry } = await orderIntoGoneFolder(computer);
  const selectDirectory = sellerWhoChooses('E:\\new');
  const [task] = computer.tasks.loadGenerationTasks();
  if (task) road.operations.selectTask(task);
  await road.operations.saveSelected();
  vi.unstubAllGlobals();
  // The own try ends only after the press has finished, so the press can't have waited for it.
  // Five minutes later there are still three saves, and the folder was asked for once.
  endOwnTry();
  await passMinutes(computer, 5);
  expect(selectDirectory).toHaveBeenCalledTimes(1);
  expect(computer.tasks.loadGenerationTasks()).toMatchObject([{ status: '已完成', outputDir: 'E:\\new' }]);
  expect([computer.journal(), computer.saved.length]).toEqual([[], 3]);
});

test('a picture that lies in the folder isn’t saved again while the list of tasks can’t take it', async () => {
  const computer = outfitComputer();
  const road = openRoad(computer);
  await road.submit(1);
  // Set after the submit, so that the batch starts as usual. While the list refuses the card, the
  // record stays in the journal, but it must remember that the picture is already in the folder.
  const list = vi.spyOn(computer.tasks, 'upsertGenerationTasks').mockReturnValue(false);
  await passMinutes(computer, 3);
  expect([counts(computer), computer.journal().length]).toEqual([[1, 1], 1]);
  list.mockRestore();
  await passMinutes(computer, 3);
  expect([counts(computer), statuses(computer), computer.journal()]).toEqual([[1, 1], ['已完成'], []]);
});

test('what an earlier start has left comes to its end; what it never sent waits until it is given up', async () => {
  const computer = outfitComputer();
  computer.answers.queryOlder = (id) => computer.reply(id, 'processing');
  const first = openRoad(computer);
  await first.submit(2);
  const { beginQuote } = first.operations;
  // Places 2 to 4 of a batch of five, so their pairs differ from the two already sent.
  // `beginQuote` writes them down without sending them.
  await computer.passWhile(beginQuote(async () => pictures(computer, 5).slice(2)));
  first.stop();
  computer.answers.queryOlder = outfitComputer().answers.queryOlder;
  computer.signInAgain();
  const later = openRoad(computer);
  await passMinutes(computer, 1);
  expect([counts(computer), computer.journal().length]).toEqual([[2, 2], 3]);
  const statuses = computer
    .setup()
    .parts.tasks.loadGenerationTasks()
    .map(({ status }) => status);
  expect(statuses.filter((status) => status === '等待继续生成')).toHaveLength(3);
  // Three of these five pairs are still waiting in the journal, and that refuses the whole batch.
  // After they are given up all five leave, which makes 2 + 5 = 7.
  await later.submit(5);
  expect(later.message()).toBe('此模型与配对已有处理中任务，系统会继续查询，不能重复提交');
  await later.operations.cancelPending();
  expect([later.message(), computer.journal()]).toEqual(['已取消未提交的换装请求', []]);
  await later.submit(5);
  await passMinutes(computer, 1);
  expect(counts(computer)).toEqual([7, 7]);
});

test('a request that is sent long after it was written down holds its pair for as long as any other', async () => {
  const computer = outfitComputer();
  const road = openRoad(computer);
  computer.answers.submitOlder = () => {
    throw transportError('network_error');
  };
  computer.answers.lookUpOlder = () => unknownRequest;
  await road.operations.beginQuote(async () => pictures(computer, 1));
  // 25 minutes is longer than the 20 after which the pair is free again below. If the time ran
  // from the writing down, the next order would already go through; it has to run from the
  // sending.
  await computer.pass(25 * 60_000);
  await computer.passWhile(road.operations.confirmQuote());
  await road.submit(1);
  const refused = '此模型与配对已有处理中任务，系统会继续查询，不能重复提交';
  expect([road.message(), computer.sent.length]).toEqual([refused, 1]);
  await computer.pass(20 * 60_000);
  await road.submit(1);
  expect(computer.sent).toHaveLength(2);
});

test('giving up a batch that is being sent stops it before its next request', async () => {
  const computer = outfitComputer();
  const { submitOlder } = computer.answers;
  const road = openRoad(computer);
  computer.answers.submitOlder = (id) => {
    // Not awaited, because it is called from within the sending that it is meant to stop.
    void road.operations.cancelPending();
    return submitOlder(id);
  };
  await road.submit(30);
  await passMinutes(computer, 1);
  const [sent = 0, saved] = counts(computer);
  expect(sent).toBeLessThan(10);
  // Giving up concerns only what hasn't left. What was sent before is still followed until its
  // picture is saved, so both counts are equal and the journal ends empty.
  expect([saved, computer.journal(), road.message()]).toEqual([sent, [], expect.stringContaining('已')]);
});

test('a picture whose card is closed before it leaves is given up at once, and alone', async () => {
  const computer = outfitComputer();
  const { submitOlder } = computer.answers;
  const { tasks, sent } = computer;
  const ids = () => tasks.loadGenerationTasks().map(({ id }) => id);
  let closed: string[] = [];
  let kept: string[] = [];
  computer.answers.submitOlder = (id) => {
    // While the first four are on their way: one that has left, and one whose turn is still to come.
    if (sent.length === 4) {
      closed = [id, ids().find((other) => !sent.some((body) => body.client_request_id === other)) ?? ''];
      tasks.writeGenerationTasks(tasks.loadGenerationTasks().filter((task) => !closed.includes(task.id)));
      // Read in the same turn as the list is written, so the record that never left must be gone
      // at once. Six of seven remain, among them the one that was closed after it had left.
      kept = computer.journal().map((record) => record.id);
    }
    return submitOlder(id);
  };
  const road = openRoad(computer);
  await road.submit(7);
  await passMinutes(computer, 2);
  expect([kept.length, counts(computer), computer.journal()]).toEqual([6, [6, 6], []]);
  // The picture that had left is finished and its card comes back; the one that was still waiting
  // stays away.
  expect(closed.map((id) => ids().includes(id))).toEqual([true, false]);
});

test('a batch either finds room for all that it will write down, or doesn’t start', async () => {
  const computer = outfitComputer();
  const road = openRoad(computer);
  // The 2,000 characters make 200,000 in 100 requests for a single copy, and room for each body is
  // counted on top. The length check refuses this before the storage is written.
  await road.submit(100, '保'.repeat(2_000));
  expect(road.message()).toBe('未完成换装记录超过本地容量，暂不能提交新任务；请检查本地存储空间');
  expect([computer.sent, computer.journal()]).toEqual([[], []]);

  // Now the length is allowed but the storage itself refuses the text, which gives the other
  // message. Both failures must come before the first request leaves.
  computer.storage.room = 600_000;
  await road.submit(100);
  expect(road.message()).toBe('本地任务记录保存失败，已停止后续提交；请检查磁盘空间');
  expect(computer.sent).toEqual([]);
  computer.storage.room = 5_000_000;
  await road.submit(101);
  expect(road.message()).toBe('每批换装需要1–100个任务，请减少组合或分批提交');
  // The pairs are the same as in the refused batches, so this also shows that those left nothing
  // open behind them.
  await road.submit(100);
  await passMinutes(computer, 2);
  expect(counts(computer)).toEqual([100, 100]);
});
