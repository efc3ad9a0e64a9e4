import type { OutfitDiagnosticEvent } from '../../bridge/cloud.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { linesFromEnd } from '../files/lines-from-end.ts';
import type { Platform } from '../platform/platform.ts';
import { maskText } from '../text/mask-text.ts';
import { apiDebugLogPath } from './debug-log.ts';

type DataFolder = Pick<Platform, 'folder'>;

const linesInTail = 120;
const longestTail = 8000;

/** These requests carry whole tickets, each with a tail of this log: soon it would show nothing else. */
const ticketRequest = '"path":"/client/tickets';
/** What is older may be about another account, which is none of the support's business here. */
const signIn = '"path":"/account/login"';

/** The masked end of the log, for support tickets. */
export async function readApiDiagnosticLog(platform: DataFolder): Promise<string> {
  const lines: string[] = [];
  try {
    for await (const line of linesFromEnd(apiDebugLogPath(platform))) {
      if (line.includes(ticketRequest)) continue;
      lines.unshift(maskText(line));
      if (lines.length === linesInTail || line.includes(signIn)) break;
    }
  } catch {
    return '';
  }
  return lines.join('\n').slice(-longestTail);
}

const taskPath = /\/client\/generation\/tasks\/([^"\\]+)/;

/** The id of the newest generation task that the log shows as completed. */
export async function latestCompletedTaskId(platform: DataFolder): Promise<string> {
  try {
    for await (const line of linesFromEnd(apiDebugLogPath(platform))) {
      const idInPath = taskPath.exec(line)?.[1];
      const id = idInPath && completedTaskId(line, idInPath);
      if (id) return id;
    }
  } catch {}
  return '';
}

function completedTaskId(line: string, idInPath: string): string {
  try {
    const { data } = fieldsOf(JSON.parse(String(fieldsOf(JSON.parse(line)).response ?? '{}')));
    const task = fieldsOf(data);
    const lists = [task.result_urls, task.image_urls, task.video_urls];
    const completed = String(task.status) === '2' || lists.some((list) => Array.isArray(list) && list.length > 0);
    return completed ? String(task.task_id || decodeURIComponent(idInPath)) : '';
  } catch {
    return '';
  }
}

/** The event as it may be logged; undefined when any of its fields is out of its rules. */
export function readOutfitEvent(event: unknown): OutfitDiagnosticEvent | undefined {
  const fields = fieldsOf(event);
  const [requestId, model, phase, code] = [fields.requestId, fields.model, fields.phase, fields.code].map(scalarText);
  const status = Number(scalarText(fields.status) || Number.NaN);
  if (!requestId || !model || !phase || !code) return undefined;
  const valid =
    /^[\w.-]{1,120}$/.test(requestId) &&
    /^image_\w{1,64}$/i.test(model) &&
    ['submit', 'query', 'save', 'lookup'].includes(phase) &&
    Number.isInteger(status) &&
    status >= 0 &&
    status <= 599 &&
    /^[\w-]{1,48}$/.test(code);
  return valid ? { requestId, model, phase, status, code } : undefined;
}

const scalarText = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');
