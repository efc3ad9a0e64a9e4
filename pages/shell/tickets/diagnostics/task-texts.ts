import type { StoredGenerationTask } from '../../../core/base/stored-generation-task.ts';
import {
  taskIdFromResponse,
  taskProgressFromResponse,
  taskStatusFromResponse,
} from '../../../core/base/task-replies.ts';
import { formatExactPoints, hasPointValue } from '../../../core/tasks/points.ts';
import { publicTaskFailureMessage, publicTaskStatus } from '../../../core/tasks/public-texts.ts';
import { collectDiagnosticTexts } from './error-texts.ts';
import { sanitizeTicketDiagnosticText } from './mask-diagnostic-text.ts';

const mostErrorTexts = 6;

/** Each value is masked by itself, so that one that was cut off inside a secret hides nothing of the next line. */
const line = (label: string, value: unknown) => `- ${label}：${sanitizeTicketDiagnosticText(String(value ?? ''))}`;

const filledLine = (label: string, value: unknown) => (value ? [line(label, value)] : []);

const pointsLine = (label: string, points: unknown) =>
  hasPointValue(points) ? [line(label, `${formatExactPoints(points)} 点`)] : [];

/** What the service says about a task. */
export function taskFailureDiagnosticBlock(reply: unknown, title = '服务端任务诊断'): string {
  const progress = taskProgressFromResponse(reply);
  const errors = new Set([publicTaskFailureMessage(reply), ...collectDiagnosticTexts(reply)]);
  return [
    `${title}：`,
    ...filledLine('任务ID', taskIdFromResponse(reply)),
    line('状态', publicTaskStatus(taskStatusFromResponse(reply))),
    ...(progress === undefined ? [] : [line('进度', `${Math.min(100, Math.max(0, Math.round(progress)))}%`)]),
    ...[...errors].slice(0, mostErrorTexts).map((text) => line('错误信息', text)),
  ].join('\n');
}

/** The whole text of a ticket about one failed task. `reply` is what the service says about it, when it answered. */
export function failedTaskTicketContent(task: StoredGenerationTask, reply?: unknown): string {
  const failure = (reply && publicTaskFailureMessage(reply)) || task.message || task.status;
  return [
    '生成失败，请协助排查。',
    '失败信息：',
    line('错误原因', failure || '未获取到具体错误信息'),
    ...(reply ? [line('服务端状态', publicTaskStatus(taskStatusFromResponse(reply)))] : []),
    line('客户端状态', task.status),
    line('工作区', task.workspace),
    line('任务名称', task.title || '生成任务'),
    ...filledLine('服务端任务ID', task.taskId),
    line('本地任务ID', task.id),
    line('输出张数', task.outputCount || '1'),
    ...pointsLine('预计点数', task.estimatedPoints),
    ...pointsLine('已扣点数', task.chargedPoints),
    ...filledLine('输出目录', task.outputDir),
    line('更新时间', task.updatedAt),
    ...(reply ? [taskFailureDiagnosticBlock(reply)] : []),
  ].join('\n');
}
