import { isDrawableAddress } from '../core/base/drawable-address.ts';
import { type Fields, isRecord } from '../core/base/read-first.ts';
import { finiteNumberOr, recordOrEmpty, recordText, scalarText } from '../core/base/reply-readers.ts';
import { serverTimeMs } from './server-time.ts';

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

/** What the service has read of a video; 0 and '' for what it doesn't say. */
export interface VideoToolMetadata {
  fileName: string;
  seconds: number;
  width: number;
  height: number;
  bytes: number;
}

/** Work of the service on a video: reading it first ("preparation"), then a tool. Other fields stay as they came. */
export interface VideoToolJob extends Fields {
  /** Of the job, else of the preparation. */
  id: string;
  /** By which a request is found again whose reply was lost. */
  requestId: string;
  tool: string;
  resolution: string;
  status: string;
  /** As the service writes it; see `serverTimeMs`. */
  createdAt: string;
  metadata: VideoToolMetadata;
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

/** The one reader of such records: the names of the service's fields stand nowhere else. */
export function parseVideoToolJob(record: unknown): VideoToolJob {
  const id = recordText(record, ['job_id', 'preparation_id', 'id']);
  const createdAt = recordText(record, ['created_at', 'submitted_at']);
  const { metadata } = recordOrEmpty(record);
  const isWhole =
    id !== '' && (metadata === undefined || isRecord(metadata)) && (!createdAt || serverTimeMs(createdAt));
  if (!isRecord(record) || !isWhole || !scalarText(record.status)) throw new Error('invalid_tool_job');
  const list = (value: unknown): Fields[] => {
    if (value === undefined || value === null) return [];
    if (!Array.isArray(value) || !value.every(isRecord)) throw new Error('invalid_tool_job');
    return value;
  };
  return {
    ...record,
    id,
    requestId: scalarText(record.client_request_id),
    tool: scalarText(record.tool),
    resolution: scalarText(record.resolution),
    createdAt,
    metadata: metadataOf(recordOrEmpty(metadata)),
    status: scalarText(record.status),
    quotes: list(record.quotes).map((quote) => ({
      ...quote,
      tool: scalarText(quote.tool),
      resolution: scalarText(quote.resolution),
    })),
    outputs: list(record.outputs).flatMap(({ kind, label, url }) =>
      isDrawableAddress(url) ? { kind: scalarText(kind), label: scalarText(label), url } : [],
    ),
    video_url: isDrawableAddress(record.video_url) ? record.video_url : '',
  };
}

const metadataOf = (fields: Fields): VideoToolMetadata => ({
  fileName: recordText(fields, ['file_name', 'name']),
  seconds: finiteNumberOr(fields.duration_seconds, 0),
  width: finiteNumberOr(fields.width, 0),
  height: finiteNumberOr(fields.height, 0),
  bytes: finiteNumberOr(fields.size, 0),
});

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
