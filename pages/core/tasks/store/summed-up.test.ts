/*
 * Checks when a record that sums up clones counts as made good: its clones must be settled, and
 * together have as many pictures as it shows.
 */
import { expect, test } from 'vitest';
import { cloneDetails } from './clone-summary.ts';
import { storedTask } from './stored-task.fixture.ts';
import { wholeMadeGoodBy } from './summed-up.ts';

const [first, second, savedAgain] = ['D:\\1.png', 'D:\\2.png', 'E:\\1.png'];

// Third row: the whole shows two pictures and its clones have one, 2 > 1, so it stays. Second row:
// one against one is enough, at whatever address.
test.each([
  [[first], [first], 'again'],
  [[first], [savedAgain], 'again'],
  [[first, second], [second], undefined],
  [[first], [], undefined],
])(
  'what sums up clones and shows %j, with %j on cards of their own, was made good by: %s',
  (shown, own, madeGoodBy) => {
    const whole = storedTask({ id: 'whole', status: '部分失败', resultImages: shown });
    const clones = [
      storedTask({ status: '提交失败', madeGoodBy: 'again' }),
      ...own.map((image) => storedTask({ status: '已完成', resultImages: [image] })),
    ];
    const parts = clones.map((clone, place) => ({ ...clone, id: `${place}`, details: cloneDetails('whole', place) }));
    expect(wholeMadeGoodBy(whole, [whole, ...parts])).toBe(madeGoodBy);
  },
);
