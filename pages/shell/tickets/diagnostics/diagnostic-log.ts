import { clientVersion } from '../../../core/base/client-constants.ts';
import { desktopBridge } from '../../../core/base/desktop.ts';
import { getDeviceId } from '../../../core/base/device-id.ts';
import type { LoginSession } from '../../../core/base/login-session.ts';
import type { StoredGenerationTask } from '../../../core/base/stored-generation-task.ts';
import { publicTaskCode } from '../../../core/tasks/public-texts.ts';
import { loadGenerationTasks } from '../../../core/tasks/store/task-store.ts';
import { sanitizeTicketDiagnosticText } from './mask-diagnostic-text.ts';

/** The first line of the log. What the seller wrote comes before it. */
export const diagnosticLogTitle = '本地诊断日志（已脱敏）';

const ticketTypesWithLog = new Set(['software_bug', 'generation_failed', 'billing_abnormal', 'login_device_limited']);

export function ticketNeedsDiagnosticLog(type: string): boolean {
  return ticketTypesWithLog.has(type);
}

/** What this computer knows, for support: the account's last tasks and the end of the log of requests. */
export async function buildTicketDiagnosticLog(session: LoginSession | null, relatedTaskId: string): Promise<string> {
  const relatedTask = relatedTaskId.trim().slice(-12);
  const tasks = loadGenerationTasks().slice(0, 5).map(taskForSupport);
  return [
    diagnosticLogTitle,
    `客户端版本：${clientVersion}`,
    `设备ID：${getDeviceId()}`,
    `账号角色：${session?.role || 'unknown'}`,
    relatedTask && `关联任务：${relatedTask}`,
    `最近任务：${JSON.stringify(tasks)}`,
    await requestLog(),
  ]
    .filter(Boolean)
    .join('\n');
}

/** Masked before it is cut: half a secret would not be recognised. */
function taskForSupport({ id, taskId, workspace, status, progress, message, updatedAt }: StoredGenerationTask) {
  return {
    id: id.slice(-8),
    task: publicTaskCode(taskId),
    workspace,
    status: status && sanitizeTicketDiagnosticText(status),
    progress,
    message: message && sanitizeTicketDiagnosticText(message).slice(0, 160),
    updatedAt,
  };
}

const longestRequestLog = 1_800;
const cutNote = '\n[接口日志已截断]';

async function requestLog(): Promise<string> {
  const log = await desktopBridge()
    ?.diagnosticLog?.()
    .catch(() => '');
  if (!log) return '最近接口日志：未读取到本地接口日志';
  const text = sanitizeTicketDiagnosticText(log);
  // The newest lines stay: they tell of what has just failed.
  const end = text.length > longestRequestLog ? text.slice(cutNote.length - longestRequestLog) + cutNote : text;
  return `最近接口日志：\n${end}`;
}
