/*
 * Holds two lists of tasks to one name for the same work, whether it comes as an id, with hyphen
 * and capitals, or already as the name.
 */
import { expect, test } from 'vitest';
import { taskCenterTypeLabel } from './centre/centre-labels.ts';
import { serverHistoryWorkspaceLabel } from './history/server-items.ts';

test.each([
  ['pose_studio', '模特换姿'],
  ['Digital-Human', '数字人口播'],
  ['canvas', '创作画布'],
  ['image', 'SKU 图片生成'],
  ['批量换装', '批量换装'],
  ['视频处理', '视频处理'],
])('the work %s is called %s in every list of tasks', (workspace, name) => {
  expect(serverHistoryWorkspaceLabel({}, workspace, 'domestic')).toBe(name);
  expect(taskCenterTypeLabel(workspace)).toBe(name);
});
