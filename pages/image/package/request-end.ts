import { Refusal } from '../../core/base/refusal.ts';
import { pointFromResponse } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import type { OlderTaskOutcome } from '../../core/tasks/older-requests/older-task.ts';
import { isTaskRunning, isUnsaved } from '../../core/tasks/store/task-records.ts';
import type { PackageStepRecord } from './package-steps.ts';
import { savedPaths } from './stored-package.ts';

/** What a request of the older models has left. */
export interface RequestEnd {
  id: string;
  taskId: string;
  files: readonly string[];
  points: number;
  /** The service may still work on it. It is looked up, and saved when it comes. */
  isOpen?: boolean;
  /** Why there are no pictures, or not all of them in the folder. */
  error?: unknown;
  /** The pictures are there and can be saved again. */
  isUnsaved?: boolean;
}

export function requestEnd(id: string, outcome: OlderTaskOutcome): RequestEnd {
  if (outcome.state === 'failed') return { id, taskId: '', files: [], points: 0, error: outcome.error };
  const { reply, saved } = outcome;
  const taskId = outcome.submitted?.taskId ?? '';
  const came = { id, taskId, files: (saved?.savedPaths ?? []).filter(Boolean), points: chargedPointsOf(reply) };
  if (!saved) return { ...came, isOpen: true };
  return saved.complete
    ? came
    : { ...came, error: new Refusal(saved.failureMessage || '本地保存失败'), isUnsaved: true };
}

/** The same as its record tells it later: what was lost is found, and what could not be saved is saved again. */
export function endOfRecord(record: StoredGenerationTask): RequestEnd {
  const { id, taskId = '', message, chargedPoints } = record;
  if (isAt(record, 'failed', 'cancelled'))
    return { id, taskId: '', files: [], points: 0, error: new Refusal(message || '生成失败') };
  const came = { id, taskId, files: savedPaths(record), points: Number(chargedPoints) || 0 };
  if (isTaskRunning(record)) return { ...came, isOpen: true };
  return isUnsaved(record) ? { ...came, error: new Refusal(message || '本地保存失败'), isUnsaved: true } : came;
}

/** 0 when the reply names no charge. */
function chargedPointsOf(reply: unknown): number {
  const names = ['charged_points', 'chargedPoints', 'actual_points', 'actualPoints'];
  return Number(pointFromResponse(reply, names)) || 0;
}

/** What stays of a step in its record, however it ends: of several requests some may have come. */
export function whatCame(ends: readonly RequestEnd[]): Pick<PackageStepRecord, 'task_ids' | 'files' | 'points_actual'> {
  const points = ends.reduce((sum, end) => sum + end.points, 0);
  return {
    task_ids: ends.flatMap(({ taskId }) => taskId || []),
    files: ends.flatMap(({ files }) => files),
    points_actual: points > 0 ? points : null,
  };
}
