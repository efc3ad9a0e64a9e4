/*
 * Follows one task through a store in memory, from running to saved, and counts how often its end
 * is told.
 */
import { expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { createTaskStore } from '../../core/tasks/store/task-store.ts';
import { followTaskEnds } from './follow-task-ends.ts';

test('the first end of a task is told once, and no step before or after it', () => {
  beginAccountScope({ actor_user_id: 7 });
  const store = createTaskStore({ storage: memoryStorage(), now: Date.now, announce: () => undefined });
  const onEnd = vi.fn();
  const stop = followTaskEnds(onEnd, store);
  store.upsertGenerationTask(storedTask({ id: 'a', taskId: 't', status: '生成中' }));
  // This status still counts as running, so the task stays in the set that is compared.
  store.patchGenerationTask('a', { status: '待保存结果' });
  expect(onEnd).not.toHaveBeenCalled();
  store.patchGenerationTask('a', { status: '保存失败' });
  // The failed save has already taken the task out of the running set, so this change removes
  // nothing and is not told.
  store.patchGenerationTask('a', { status: '已完成' });
  expect(onEnd).toHaveBeenCalledOnce();
  stop();
});
