/*
 * Checks that orders survive the closing of a page: a tracker made under a name is stopped, and
 * another under the same name has to find its orders again. Both work on one task store, whose
 * records may change in between. Each test stubs `localStorage` with storage of its own, which has
 * to happen before the store is made from it.
 */
import { expect, test, vi } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { createLastingOrders } from './lasting-orders.ts';
import { repeatWarning } from './repeated-order.ts';
import { memoryStorage } from './store/memory-storage.fixture.ts';
import { storedTask } from './store/stored-task.fixture.ts';
import { createTaskStore } from './store/task-store.ts';

const unsent = { status: '等待继续生成', generationSubmissionState: 'unconfirmed', generationRoute: 'v2' } as const;

test('once what was left has failed after a restart, the seller reads that its press would make the others again', () => {
  vi.stubGlobal('localStorage', memoryStorage());
  beginAccountScope({ actor_user_id: 8 });
  const tasks = createTaskStore({ storage: localStorage, now: Date.now, announce: () => undefined });
  const orders = createLastingOrders('white:domestic', tasks);
  const note = (...ids: string[]) =>
    orders.note(
      ids.map((id) => ({ thing: `photo of ${id}`, id })),
      '',
    );
  note('of another press');
  note('made', 'rest');
  const stop = orders.follow();
  tasks.upsertGenerationTasks([
    storedTask({ id: 'of another press', status: '已完成' }),
    storedTask({ id: 'made', status: '已完成' }),
    storedTask({ id: 'rest', ...unsent }),
  ]);
  stop();

  const { follow, known, standing } = createLastingOrders('white:domestic', tasks);
  // Of the three things noted, the two that were ordered together are known again, and the one of
  // the earlier press isn't.
  expect(Object.keys(known.getState())).toEqual(['photo of made', 'photo of rest']);
  follow();
  // `rest` turns from `unsent`, which isn't counted, to `failed`, so the press now stands at 1
  // paid and 1 failed.
  tasks.patchGenerationTask('rest', { status: '生成失败', generationSubmissionState: 'rejected' });
  const shown = { things: ['photo of made', 'photo of rest'], wishes: '' };
  expect(repeatWarning(standing(shown))).toBe('再次生成会重做并重新扣点，请只保留失败的商品和内容');
});

test.each([
  ['under way', '生成中', '上一批仍在生成，再次提交会全部重做并重新扣点'],
  ['unsaved', '保存失败', '图片已生成，只需重新保存；再次生成会重新扣点'],
] as const)(
  'what has ended while its page was closed is paid for, and no longer said to be %s',
  (_, status, warning) => {
    vi.stubGlobal('localStorage', memoryStorage());
    beginAccountScope({ actor_user_id: 7 });
    const tasks = createTaskStore({ storage: localStorage, now: Date.now, announce: () => undefined });
    const open = () => createLastingOrders('white:domestic', tasks);
    const orders = open();
    const stop = orders.follow();
    orders.note([{ thing: '杯子', id: 'left' }], 'newer');
    // Both orders are for one thing. This later one is paid for, which makes `left` paid for
    // elsewhere although the wishes differ.
    orders.note([{ thing: '杯子', id: 'other' }], 'older');
    tasks.upsertGenerationTasks([
      storedTask({ id: 'left', ...unsent }),
      storedTask({ id: 'other', status, taskId: 't' }),
    ]);
    stop();

    // Opens a new tracker at each call, so the answer can't come from what an earlier one held in
    // memory.
    const said = () => {
      const { standing, isPaidElsewhere } = open();
      return [repeatWarning(standing({ things: ['杯子'], wishes: 'older' })), isPaidElsewhere([{ id: 'left' }])];
    };
    expect(said()).toEqual([warning, true]);
    // Nothing follows the list now, so no tracker hears that `other` is gone. The next one to open
    // still has to count it as paid for, but no longer as running or unsaved.
    tasks.writeGenerationTasks([]);
    expect(said()).toEqual(['', true]);
  },
);
