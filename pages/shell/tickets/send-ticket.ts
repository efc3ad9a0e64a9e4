/*
 * Builds and sends support tickets, either from the form or straight from a failed task. Both ways
 * gather text parts, ask the service about the task where there is one, and meet in one function
 * that joins the parts and adds client version and device ID. A silent service is tolerated, but a
 * failed upload or a changed account stops the ticket before it is created.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { clientVersion } from '../../core/base/client-constants.ts';
import { getDeviceId } from '../../core/base/device-id.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { limitTicketContent, type TicketType } from '../../core/base/ticket-fields.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { queryStoredTask } from '../../core/tasks/task-route.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { buildTicketDiagnosticLog, ticketNeedsDiagnosticLog } from './diagnostics/diagnostic-log.ts';
import { failedTaskTicketContent, taskFailureDiagnosticBlock } from './diagnostics/task-texts.ts';

export interface NewTicket {
  type: TicketType;
  title: string;
  content: string;
  relatedTaskId: string;
  attachLog: boolean;
  files: readonly File[];
}

/** Who sends. */
export interface TicketSender {
  api: ApiClient;
  /**
   * Taken before sending, and compared with the current scope when the log is built.
   */
  account: AccountScopeSnapshot;
  session: LoginSession | null;
}

export async function sendTicket(sender: TicketSender, ticket: NewTicket): Promise<void> {
  const { type, title, content } = ticket;
  const taskId = ticket.relatedTaskId.trim();
  // Uploads come first: when one fails, this rejects and no ticket is created without its files.
  const attachments = await uploadFiles(sender.api, ticket.files, 'ticket_attachment');
  const reply = type === 'generation_failed' && taskId ? await askAbout(sender, taskId) : undefined;
  // A part that doesn't apply is an empty string, which create drops.
  const parts = [
    content.trim(),
    reply ? taskFailureDiagnosticBlock(reply, '提交前最新服务端诊断') : '',
    ticket.attachLog && ticketNeedsDiagnosticLog(type) ? await logFor(sender, taskId) : '',
  ];
  await create(sender, { type, title: title.trim(), related_task_id: taskId || undefined, attachments }, parts);
}

export async function sendTaskTicket(sender: TicketSender, task: StoredGenerationTask): Promise<void> {
  // A task that never got a service ID is named by its local one, but the service is then not
  // asked about it.
  const taskId = task.taskId || task.id;
  const reply = task.taskId ? await askAbout(sender, task.taskId) : undefined;
  // The log always goes along here, whereas the form needs both the user's choice and a fitting
  // type.
  const parts = [failedTaskTicketContent(task, reply), await logFor(sender, taskId)];
  const title = `${task.title || '生成任务'}失败`;
  await create(sender, { type: 'generation_failed', title, related_task_id: taskId, attachments: [] }, parts);
}

/**
 * Empty parts are removed before joining, so no stray blank lines appear. The limit applies to the
 * joined text, not to each part.
 */
const create = ({ api }: TicketSender, fields: object, parts: readonly string[]) =>
  api.createTicket({
    ...fields,
    content: limitTicketContent(parts.filter(Boolean).join('\n\n')),
    client_version: clientVersion,
    device_id: getDeviceId(),
  });

/** What the service says about a task. The ticket goes without it when the service doesn't answer. */
async function askAbout({ api }: TicketSender, taskId: string): Promise<unknown> {
  // A stored task knows the route it took; an ID typed by hand may belong to no task on this
  // computer.
  const task = loadGenerationTasks().find((stored) => stored.taskId === taskId);
  try {
    // The await must stay inside the try: a promise returned without it would reject past the
    // catch.
    return await (task ? queryStoredTask(api, task) : api.queryTask(taskId));
  } catch {
    return undefined;
  }
}

/** The log tells of the tasks of whoever is signed in now: not for a ticket of the account before. */
async function logFor({ account, session }: TicketSender, taskId: string): Promise<string> {
  // Checked here, after the uploads and the question to the service, because the account may have
  // changed while they ran.
  if (!isAccountScopeCurrent(account)) throw new Refusal('登录状态已失效，请重新登录');
  return buildTicketDiagnosticLog(session, taskId);
}
