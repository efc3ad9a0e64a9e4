import { type Fields, isRecord } from '../core/base/read-first.ts';
import { recordOrEmpty, scalarText } from '../core/base/reply-readers.ts';

export interface VideoToolQuote extends Fields {
  tool: string;
  resolution: string;
}

export interface VideoToolOutput {
  /** "video", "voice" or "background". */
  kind: string;
  label: string;
  url: string;
}

/** Work of the service on a video: reading it first ("preparation"), then a tool. Other fields stay as they came. */
export interface VideoToolJob extends Fields {
  tool: string;
  status: string;
  quotes: readonly VideoToolQuote[];
  outputs: readonly VideoToolOutput[];
  /** The result in the form of older jobs. */
  video_url: string;
}

/** The reply without its frame. */
export function videoToolEnvelope(reply: unknown): Fields {
  const { code, data } = recordOrEmpty(reply);
  if (code === undefined || code === null) return recordOrEmpty(reply);
  if (code !== 200) throw new Error('invalid_tool_envelope');
  return recordOrEmpty(data);
}

export function parseVideoToolJob(record: unknown): VideoToolJob {
  if (!isRecord(record) || !scalarText(record.status)) throw new Error('invalid_tool_job');
  const list = (value: unknown): Fields[] => {
    if (value === undefined || value === null) return [];
    if (!Array.isArray(value) || !value.every(isRecord)) throw new Error('invalid_tool_job');
    return value;
  };
  return {
    ...record,
    tool: scalarText(record.tool),
    status: scalarText(record.status),
    quotes: list(record.quotes).map((quote) => ({
      ...quote,
      tool: scalarText(quote.tool),
      resolution: scalarText(quote.resolution),
    })),
    outputs: list(record.outputs).map(({ kind, label, url }) => ({
      kind: scalarText(kind),
      label: scalarText(label),
      url: scalarText(url),
    })),
    video_url: scalarText(record.video_url),
  };
}

/** One page of the job list; a cursor that leads nowhere is none. */
export function parseVideoToolHistory(reply: unknown): { items: VideoToolJob[]; next_cursor?: number } {
  const { items, next_cursor: cursor } = videoToolEnvelope(reply);
  if (!Array.isArray(items)) throw new Error('invalid_history');
  const jobs = items.map(parseVideoToolJob);
  if (cursor === undefined || cursor === null) return { items: jobs };
  if (typeof cursor !== 'number' || !Number.isSafeInteger(cursor) || cursor <= 0) {
    throw new Error('invalid_history_cursor');
  }
  return jobs.length > 0 ? { items: jobs, next_cursor: cursor } : { items: jobs };
}
