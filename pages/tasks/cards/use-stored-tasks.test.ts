/*
 * Pins down the two orderings behind the wall: by creation time, and the choice of settled tasks
 * under a limit.
 */
import { expect, test } from 'vitest';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { inOrderOfCreation, shownTasks } from './use-stored-tasks.ts';

test('the newest task comes first, in whichever zone its time was written down, and a set keeps its order', () => {
  // In UTC noon is 04:00 and morning 01:00, so both zones mix. The set shares one instant, and its
  // numbers decide: 9 before 10, where plain text would put 10 first.
  const tasks = [
    storedTask({ id: 'morning', createdAt: '2025-03-10T09:00:00+08:00' }),
    storedTask({ id: 'set-10', createdAt: '2025-03-10T02:00:00.000Z' }),
    storedTask({ id: 'set-9', createdAt: '2025-03-10T02:00:00.000Z' }),
    storedTask({ id: 'noon', createdAt: '2025-03-10T12:00:00+08:00' }),
    storedTask({ id: 'evening', createdAt: '2025-03-10T10:00:00.000Z' }),
  ];
  expect(inOrderOfCreation(tasks).map(({ id }) => id)).toEqual(['evening', 'noon', 'set-9', 'set-10', 'morning']);
});

test('while the photos of one press are made, however many, those on top of the wall keep their places', () => {
  // Later places were updated later, so the last settled lie at the far end.
  const photos = Array.from({ length: 80 }, (_, place) => {
    const updatedAt = new Date(place * 60_000).toISOString();
    return storedTask({ id: `photo-${place}`, status: '已完成', updatedAt });
  });
  const ids = (tasks: typeof photos) => tasks.slice(0, 30).map(({ id }) => id);
  expect(ids(shownTasks(photos, 30))).toEqual(ids(photos));
});
