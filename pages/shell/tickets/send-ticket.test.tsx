/*
 * Sends tickets through a fake client that records only their contents. What matters is how the
 * service is asked about a task, and that a failed question doesn't stop the ticket.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { writeGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { type NewTicket, sendTaskTicket, sendTicket } from './send-ticket.ts';

/** Answers about a task on the v2 route only. */
function support() {
  const contents: string[] = [];
  const client = {
    // The model goes into the message, and any route but v2 throws, so an answer proves that the
    // route was passed on.
    async queryTask(taskId: string, route?: string, model?: string) {
      if (route !== 'v2') throw new Error('任务不存在');
      return { task_id: taskId, status: 'failed', message: `${model} 拒绝了图片` };
    },
    async createTicket({ content }: { content: string }) {
      contents.push(content);
    },
  };
  const api = client as unknown as ApiClient;
  return { sender: { api, account: beginAccountScope({ actor_user_id: 1 }), session: null }, contents };
}

/**
 * The blanks around content and task ID are meant to be trimmed; the ID matches a stored task only
 * without them.
 */
const ticket: NewTicket = {
  type: 'generation_failed',
  title: '生成失败',
  content: ' 三次都失败 ',
  relatedTaskId: ' img_1 ',
  attachLog: false,
  files: [],
};

beforeEach(() => localStorage.clear());

test('the service is asked about a task on the route that the task took', async () => {
  const { sender, contents } = support();
  const updatedAt = new Date().toISOString();
  const task = { id: 'a', taskId: 'img_1', businessMode: 'domestic', workspace: '图片生成', updatedAt } as const;
  const stored = { ...task, generationRoute: 'v2', selectedClientModel: 'image_gpt_2_5' } as const;
  writeGenerationTasks([stored]);
  await sendTaskTicket(sender, stored);
  // This ticket carries only the task's ID. Route and model must come from the task stored above.
  await sendTicket(sender, ticket);
  expect(contents[0]).toContain('服务端任务诊断：\n- 任务ID：img_1');
  expect(contents[1]).toMatch(/^三次都失败\n\n提交前最新服务端诊断：\n- 任务ID：img_1/);
});

test('a service that does not know the task is no obstacle', async () => {
  const { sender, contents } = support();
  // The store is empty, so the client is asked without a route and throws. Only the trimmed
  // content is left.
  await sendTicket(sender, ticket);
  expect(contents).toEqual(['三次都失败']);
});
