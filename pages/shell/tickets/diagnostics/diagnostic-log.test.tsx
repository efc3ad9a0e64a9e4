/*
 * Checks the whole text of the diagnostic log, with a fake desktop host on the window and tasks in
 * local storage. Each test starts from empty storage, a known device ID and a fresh account scope,
 * and the host is taken away afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../../core/base/account-scope.ts';
import { writeGenerationTasks } from '../../../core/tasks/store/task-store.ts';
import { buildTicketDiagnosticLog } from './diagnostic-log.ts';

/**
 * Undefined stands for a page without a desktop host.
 */
const withHost = (host: object | undefined) => Object.assign(window, { pelorin: host });
const logOf = async (log: string, taskId = '') => {
  withHost({ diagnosticLog: async () => log });
  return (await buildTicketDiagnosticLog(null, taskId)).split('\n');
};

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('plrn.device.id.v1', 'plrn-1');
  beginAccountScope({ actor_user_id: 1 });
});
afterEach(() => withHost(undefined));

test('tells of the last tasks, masked before they are cut', async () => {
  const updatedAt = new Date().toISOString();
  // The secret starts at character 158: 140 times "x" and 17 characters up to the opening quote.
  // Masked first and then cut at 160, only "<re" of the mark is left. Cut first, three letters of
  // the secret would remain.
  const message = `${'x'.repeat(140)}{"access_token":"secret-that-would-be-cut"}`;
  const task = { businessMode: 'domestic', workspace: '白底图', status: '生成失败', updatedAt } as const;
  writeGenerationTasks([{ ...task, id: 'white-1234567890', taskId: 'img_abcdef', progress: 40, message }]);
  const cut = `${'x'.repeat(140)}{"access_token":"<re`;
  const shown = { id: '34567890', task: '任务尾号 abcdef', workspace: '白底图', status: '生成失败' };
  expect(await logOf('', ' a-task-1234567890 ')).toEqual([
    '本地诊断日志（已脱敏）',
    '客户端版本：2.2.015',
    '设备ID：plrn-1',
    '账号角色：unknown',
    '关联任务：k-1234567890',
    `最近任务：${JSON.stringify([{ ...shown, progress: 40, message: cut, updatedAt }])}`,
    '最近接口日志：未读取到本地接口日志',
  ]);
});

test('the newest requests stay when the log is long', async () => {
  // The old part alone has 3,600 characters, so the front is dropped and the last line survives.
  const lines = await logOf(`${'old '.repeat(900)}\n{"status_code":502,"password":"p"}`);
  expect(lines.slice(-2)).toEqual(['{"status_code":502,"password":"<redacted>"}', '[接口日志已截断]']);
  // The limit of 1,800 includes the note about the cut.
  expect(lines.slice(lines.indexOf('最近接口日志：') + 1).join('\n')).toHaveLength(1800);
});

// No host, a host without the method, and a method that rejects all lead to the same line.
test.each([undefined, {}, { diagnosticLog: () => Promise.reject(new Error('no log')) }])(
  'a host without a log (%#) is no obstacle',
  async (host) => {
    withHost(host);
    expect(await buildTicketDiagnosticLog(null, '')).toMatch(/最近任务：\[\]\n最近接口日志：未读取到本地接口日志$/);
  },
);
