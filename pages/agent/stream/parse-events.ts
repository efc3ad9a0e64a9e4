import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';

const agentEventKinds = [
  'message.started',
  'message.delta',
  'tool.started',
  'tool.progress',
  'tool.completed',
  'tool.failed',
  'tool.local.required',
  'credit.charged',
  'done',
] as const;

/** One numbered event of a turn. What else it holds depends on its kind, and is read where it is used. */
export interface AgentRuntimeEvent {
  readonly event: (typeof agentEventKinds)[number];
  readonly turn_id: string;
  /** Counts the turn's events from 1, without gaps. */
  readonly seq: number;
  readonly [field: string]: unknown;
}

/** Characters that wait for the end of their frame. */
const mostWaiting = 1_000_000;

const interrupted = '回复流中断，正在恢复完整记录';

/** Cuts the bytes of one stream into events. */
export class AgentEventStreamParser {
  readonly #decoder = new TextDecoder('utf-8', { fatal: true });
  #buffer = '';

  /** The events that these bytes complete. */
  push(bytes: Uint8Array): AgentRuntimeEvent[] {
    this.#buffer += this.#decode(bytes);
    return this.frames();
  }

  /** What is left when the stream has ended; throws when it was cut off. */
  finish(): AgentRuntimeEvent[] {
    this.#buffer += this.#decode();
    const events = this.frames();
    const rest = this.#buffer.trim();
    this.#buffer = '';
    if (rest && !rest.startsWith(':')) throw new Refusal(interrupted);
    return events;
  }

  /** Takes the whole frames out of the buffer: each ends with a blank line. */
  frames(): AgentRuntimeEvent[] {
    if (this.#buffer.length > mostWaiting) throw new Refusal('回复事件过大');
    const frames = this.#buffer.split(/\r?\n\r?\n/);
    this.#buffer = frames.pop() ?? '';
    return frames.map(readFrame).filter((event) => event !== undefined);
  }

  #decode(bytes?: Uint8Array): string {
    try {
      return this.#decoder.decode(bytes, { stream: bytes !== undefined });
    } catch {
      throw new Refusal('回复内容无法读取，正在恢复完整记录');
    }
  }
}

/** Undefined for comments, which only keep the line open. */
function readFrame(frame: string): AgentRuntimeEvent | undefined {
  const lines = frame.split(/\r?\n/);
  const data = lines.filter((line) => line.startsWith('data:')).map((line) => line.slice(5).replace(/^ /, ''));
  if (data.length === 0) return undefined;
  const name = lines
    .find((line) => line.startsWith('event:'))
    ?.slice(6)
    .trim();
  const event = parseData(data.join('\n'));
  if (!isAgentEvent(event) || (name && name !== event.event)) throw new Refusal('回复事件信息不完整');
  return event;
}

function parseData(text: string): object {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    // Told below, as for every other value that is no record.
  }
  if (typeof value !== 'object' || value === null) throw new Refusal('回复事件格式异常');
  return value;
}

function isAgentEvent(value: object): value is AgentRuntimeEvent {
  if (!isRecord(value)) return false;
  const { event, turn_id: turnId, seq } = value;
  const isKnown = agentEventKinds.some((kind) => kind === event);
  return isKnown && typeof turnId === 'string' && turnId !== '' && Number.isSafeInteger(seq) && Number(seq) >= 1;
}

/** Hands over every event in order, each once the one before it is dealt with. */
export async function readAgentEventStream(
  response: Response,
  handle: (event: AgentRuntimeEvent) => void | Promise<void>,
): Promise<void> {
  const isEventStream = response.headers.get('content-type')?.includes('text/event-stream');
  if (!response.ok || !isEventStream || !response.body) throw new Refusal('Agent 流式服务暂不可用');
  const parser = new AgentEventStreamParser();
  const reader = response.body.getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      for (const event of done ? parser.finish() : parser.push(value)) await handle(event);
      if (done) return;
    }
  } finally {
    // Also tells the host that nobody reads on.
    await reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}
