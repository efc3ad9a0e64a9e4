import { isFilled } from '../assets/pose-condition.ts';

/** Where a pose comes from. Exactly one of the fields is set. */
export interface PoseSource {
  /** A pose of the service's library. */
  templateId?: string;
  /** A pose that was made of the seller's own picture. */
  conditionReceiptId?: string;
  /** The same, made in an earlier version. */
  depthReceiptId?: string;
}

const fields = ['templateId', 'conditionReceiptId', 'depthReceiptId'] as const;

export function isValidPoseSource(source: PoseSource, conditionKind?: string): boolean {
  const present = fields.filter((field) => source[field] !== undefined);
  const [field] = present;
  if (present.length !== 1 || !field || !isFilled(source[field])) return false;
  return field !== (conditionKind === 'mannequin' ? 'depthReceiptId' : 'conditionReceiptId');
}

/** As a request names it: with the one field alone. */
export function wirePoseSource({ templateId, conditionReceiptId, depthReceiptId }: PoseSource): PoseSource {
  if (templateId) return { templateId };
  return conditionReceiptId ? { conditionReceiptId } : { depthReceiptId };
}

// Three kinds of keys stand for a source. Stored records hold the last one.

/** What the seller has chosen in the library. */
export const templateKey = (id: string) => `template:${id}`;
export const receiptKey = (id: string) => `receipt:${id}`;

/** Of a source that can be chosen in the library; '' for others. */
export function selectionKeyOf({ templateId, conditionReceiptId }: PoseSource): string {
  if (templateId) return templateKey(templateId);
  return conditionReceiptId ? receiptKey(conditionReceiptId) : '';
}

export function sourceOfSelection(key: string): PoseSource {
  const id = key.slice(key.indexOf(':') + 1);
  return key.startsWith('template:') ? { templateId: id } : { conditionReceiptId: id };
}

/** Tells the sources of one run apart. */
export function runKeyOf({ templateId, conditionReceiptId, depthReceiptId }: PoseSource): string {
  if (templateId?.trim()) return `template:${templateId.trim()}`;
  if (conditionReceiptId?.trim()) return `condition:${conditionReceiptId.trim()}`;
  return `receipt:${depthReceiptId?.trim() ?? ''}`;
}

/** What a card of the wall calls its source; '' without one. */
export function cardKeyOf(source: PoseSource | null | undefined): string {
  if (source?.templateId) return templateKey(source.templateId);
  return source?.conditionReceiptId || source?.depthReceiptId || '';
}
