import type { TextStore } from '../core/base/page-storage.ts';
import { type Fields, isRecord } from '../core/base/read-first.ts';
import { presenterJournalKey } from '../core/base/storage-keys.ts';
import type { PresenterTaskKind } from './tasks/task-record.ts';

/** A paid request whose outcome isn't known yet. While it is here, the same request isn't sent again. */
export interface DigitalHumanPendingRecord {
  kind: PresenterTaskKind;
  clientRequestId: string;
  signature: string;
  /** Exactly as it was sent. */
  body: Fields;
  createdAt: number;
}

/** The request hasn't left, because its record could not be kept. */
export class LocalRequestNotSent extends Error {
  override readonly name = 'LocalRequestNotSent';
}

export const damagedJournalText = '本地任务记录损坏，已保留原记录；为避免重复扣点，本次未提交。';

function keyOf(actorId: number | undefined): string {
  if (!Number.isSafeInteger(actorId) || Number(actorId) < 1) throw new Error('请先登录后再提交任务');
  return presenterJournalKey + actorId;
}

function isPendingRecord(value: unknown): value is DigitalHumanPendingRecord {
  if (!isRecord(value)) return false;
  const { kind, clientRequestId, signature, body, createdAt } = value;
  const isText = (text: unknown) => typeof text === 'string' && text !== '';
  return (
    (kind === 'tts' || kind === 'video') &&
    isText(clientRequestId) &&
    isText(signature) &&
    isRecord(body) &&
    Number.isFinite(createdAt)
  );
}

/** A damaged journal is left as it is: what it holds may have been paid for. */
export function readDigitalHumanPending(store: TextStore, actorId: number | undefined): DigitalHumanPendingRecord[] {
  const text = store.getItem(keyOf(actorId));
  if (text === null) return [];
  try {
    const entries: unknown = JSON.parse(text);
    if (Array.isArray(entries) && entries.every(isPendingRecord)) return entries;
  } catch {}
  throw new LocalRequestNotSent(damagedJournalText);
}

/** Once this returns, the request may leave. */
export function writeDigitalHumanPending(
  store: TextStore,
  actorId: number | undefined,
  entry: DigitalHumanPendingRecord,
): void {
  const isEntry = ({ clientRequestId }: DigitalHumanPendingRecord) => clientRequestId === entry.clientRequestId;
  const others = readDigitalHumanPending(store, actorId).filter((known) => !isEntry(known));
  try {
    store.setItem(keyOf(actorId), JSON.stringify([...others, entry]));
  } catch {
    // What matters is what can be read back.
  }
  const written = readDigitalHumanPending(store, actorId).find(isEntry);
  if (JSON.stringify(written) !== JSON.stringify(entry)) {
    throw new LocalRequestNotSent('本地任务记录未保存，本次未提交。');
  }
}

export function removeDigitalHumanPending(
  store: TextStore,
  actorId: number | undefined,
  clientRequestId: string,
): void {
  const left = readDigitalHumanPending(store, actorId).filter((entry) => entry.clientRequestId !== clientRequestId);
  store.setItem(keyOf(actorId), JSON.stringify(left));
}

export const hasPendingSignature = (
  entries: readonly DigitalHumanPendingRecord[],
  kind: PresenterTaskKind,
  signature: string,
): boolean => entries.some((entry) => entry.kind === kind && entry.signature === signature);

/**
 * Tells whether two requests ask for the same. Entries of earlier runs are compared with it, so the order of the fields,
 * here and in the bodies, must never change.
 */
export function digitalHumanRequestSignature(kind: PresenterTaskKind, body: Fields, audioTaskId = ''): string {
  const { client_request_id: _, ...asked } = body;
  return JSON.stringify({ kind, audioTaskId, body: asked });
}

type RequestPrefix = 'dh-tts' | 'dh-video' | 'dh-script' | 'dh-rewrite' | 'dh-script-draft';

let lastTime = 0;

/** The cards of the page are sorted by the time in it, so no two ids have the same one. */
export function makeDigitalHumanRequestId(prefix: RequestPrefix): string {
  lastTime = Math.max(Date.now(), lastTime + 1);
  const letters = Array.from(crypto.getRandomValues(new Uint32Array(8)), (random) => (random % 36).toString(36));
  return `${prefix}-${lastTime}-${letters.join('')}`;
}
