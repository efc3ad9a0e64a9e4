import { expect, test } from 'vitest';
import { createServiceList } from './service-list.ts';

interface Service {
  /**
   * When false, the reply is a bare array, and the list has to judge by whether a page came back
   * full.
   */
  namesTotal?: boolean;
  domestic?: (number: number) => boolean;
}

/** A service with so many tasks, the newest first. */
function listOf(count: number, { namesTotal = true, domestic = () => true }: Service = {}) {
  const task = (number: number) => ({ task_id: `t${number}`, business_mode: domestic(number) ? 'domestic' : 'cross' });
  let tasks = Array.from({ length: count }, (_, place) => task(count - place));
  let isDown = false;
  const service = {
    async fetchAccountHistory(limit = 50, offset = 0) {
      if (isDown) throw new Error('网络连接失败');
      const items = tasks.slice(offset, offset + limit);
      return namesTotal ? { items, total: tasks.length } : items;
    },
  };
  const list = createServiceList(service);
  const isDomestic = (item: object) => 'business_mode' in item && item.business_mode === 'domestic';
  return {
    refresh: (isShown = true) => list.refresh(() => true, isShown),
    readOlder: () => list.readOlder(() => true, isDomestic),
    order: (more: number) => {
      for (let times = 0; times < more; times += 1) tasks = [task(tasks.length + 1), ...tasks];
    },
    breakDown: () => {
      isDown = true;
    },
    /** How many of the tasks are known, once each and in the order of the service, and whether there are older ones. */
    state() {
      const ids = list.items().map(({ task_id: id }) => id);
      const known = tasks.filter(({ task_id: id }) => ids.includes(id)).map(({ task_id: id }) => id);
      // An id listed twice or out of order would differ from this filtered copy of the service's
      // list.
      expect(ids).toEqual(known);
      return [ids.length, list.hasOlder()];
    },
  };
}

test.each([true, false])(
  'what was read stays while new tasks push it on (a total is named: %s)',
  async (namesTotal) => {
    const { refresh, readOlder, order, breakDown, state } = listOf(260, { namesTotal });
    await refresh();
    expect(state()).toEqual([50, true]);
    order(3);
    // Three new tasks shift the list, so offset 50 brings three known ones again: 200 are read,
    // 197 are added.
    expect([await readOlder(), state()]).toEqual([197, [247, true]]);
    await refresh();
    expect(state()).toEqual([250, true]);
    expect([await readOlder(), state()]).toEqual([13, [263, false]]);
    order(1);
    await refresh(false);
    // Not shown, it reads only 50 tasks, one of them new to the 263 known. Without a total that
    // page is full, yet it must not turn the flag back to true.
    expect(state()).toEqual([264, false]);
    order(1);
    await refresh();
    expect(state()).toEqual([265, false]);
    breakDown();
    await expect(refresh()).rejects.toThrow();
    expect(state()).toEqual([265, false]);
  },
);

test('a press looks for tasks of its market behind those of the other, up to a thousand', async () => {
  const { refresh, readOlder, state } = listOf(1300, { domestic: (number) => number < 100 });
  await refresh();
  // Five pages of 200 end at t251, still in the other market. The next page runs from t250 to t51
  // and finds t99 to t51, which makes 49.
  expect([await readOlder(), state()]).toEqual([0, [1050, true]]);
  expect([await readOlder(), state()]).toEqual([49, [1250, true]]);
  expect([await readOlder(), state()]).toEqual([50, [1300, false]]);
});

test('fifty tasks are all there are, unless the service says otherwise', async () => {
  const { refresh, state } = listOf(50);
  await refresh();
  expect(state()).toEqual([50, false]);
});

test('a task that the service lists twice has one row', async () => {
  const items = [{ task_id: 't1' }, { task_id: 't2' }, { task_id: 't1' }];
  const list = createServiceList({ fetchAccountHistory: async () => ({ items, total: 3 }) });
  await list.refresh(() => true, true);
  expect(list.items()).toEqual([{ task_id: 't1' }, { task_id: 't2' }]);
});
