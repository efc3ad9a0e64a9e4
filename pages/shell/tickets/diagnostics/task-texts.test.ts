/*
 * Checks the two texts built from a failed task: the block with the service's reply and the whole
 * ticket. Nearly all comparisons are exact, so order, labels and left-out lines count too.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../../core/base/stored-generation-task.ts';
import { failedTaskTicketContent, taskFailureDiagnosticBlock } from './task-texts.ts';

/**
 * Progress 112.4 is rounded and held to 100. The two passwords look alike once masked and become
 * one line, the text of 601 characters is one too long, and "note" and "prompt" are not among the
 * fields collected.
 */
const reply = {
  data: {
    task_id: 'img_1',
    status: 'failed',
    progress: 112.4,
    message: '内容安全审核未通过，请调整图片后重试',
    error: { detail: '{"prompt":"red \\"mug\\"","step":3}', request_id: 7, note: 'inner' },
    reason: ['password=1', 'password=2', 'x'.repeat(601), 'https://a.b/c'],
    prompt: 'a mug',
  },
};

test('tells what the service says, each error once and masked', () => {
  expect(taskFailureDiagnosticBlock(reply)).toBe(
    [
      '服务端任务诊断：',
      '- 任务ID：img_1',
      '- 状态：生成失败',
      '- 进度：100%',
      '- 错误信息：内容安全审核未通过，请调整图片后重试',
      '- 错误信息：{"prompt":"<redacted>","step":3}',
      '- 错误信息：7',
      '- 错误信息：password=<redacted>',
      '- 错误信息：<url>',
    ].join('\n'),
  );
});

test('leaves out what the service does not say, and what lies too deep', () => {
  // The reply itself is level 0, so "fifth" lies at level 5, the deepest one read, and "sixth" at
  // level 6.
  const deep = { status: 'running', a: { a: { a: { a: { msg: 'fifth', a: { msg: 'sixth' } } } } } };
  expect(taskFailureDiagnosticBlock(deep, '诊断')).toBe(
    '诊断：\n- 状态：生成中\n- 错误信息：生成失败\n- 错误信息：fifth',
  );
});

const task: StoredGenerationTask = { id: 'local-1', businessMode: 'domestic', workspace: '图片生成' };

// Without a status or time the label stays with nothing behind it, while an empty service ID or
// output folder drops its line.
test('a task of which little is known still makes a ticket', () => {
  expect(failedTaskTicketContent(task)).toBe(
    [
      '生成失败，请协助排查。',
      '失败信息：',
      '- 错误原因：未获取到具体错误信息',
      '- 客户端状态：',
      '- 工作区：图片生成',
      '- 任务名称：生成任务',
      '- 本地任务ID：local-1',
      '- 输出张数：1',
      '- 更新时间：',
    ].join('\n'),
  );
});

test('a secret that was cut off hides nothing of the lines after it', () => {
  // The message ends inside a secret. As each line is masked by itself, the IDs and points after
  // it stay readable. Zero charged points still get their line.
  const content = failedTaskTicketContent(
    { ...task, message: '{"access_token":"abc', taskId: 'img_1', estimatedPoints: '1.50', chargedPoints: 0 },
    undefined,
  );
  expect(content).toContain('- 错误原因：{"access_token":"<redacted>\n');
  expect(content).toContain('- 服务端任务ID：img_1\n');
  expect(content).toContain('- 预计点数：1.5 点\n- 已扣点数：0 点\n');
});
