import { type Fields, isRecord } from '../../core/base/read-first.ts';

/** How the service describes a pose to a model: as the mannequin that it makes of a picture. */
export const mannequinCondition = {
  conditionKind: 'mannequin',
  conditionVersion: 'pose-mannequin-condition-v1',
} as const;

type MannequinCondition = typeof mannequinCondition;

export const isMannequinCondition = ({ conditionKind, conditionVersion }: Fields): boolean =>
  conditionKind === mannequinCondition.conditionKind && conditionVersion === mannequinCondition.conditionVersion;

/** A pose of the service's library. */
export interface PoseTemplate extends MannequinCondition {
  templateId: string;
  name?: string;
  view?: string;
  subject?: string;
  family?: string;
  thumbUrl?: string;
  effectPreviewUrl?: string;
}

/** A pose of the seller's own that can be used. */
export interface ReadyPose extends MannequinCondition {
  receiptId: string;
  referenceAssetId: string;
  referencePreviewUrl: string;
  status: 'ready';
}

/** A picture of the seller's own, whether or not it has become a pose. */
export interface UploadedReference {
  referenceAssetId: string;
  referencePreviewUrl?: string;
  status: string;
}

export const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export const readyMannequinTemplates = (items: readonly unknown[]): PoseTemplate[] =>
  items.filter(
    (item): item is Fields & PoseTemplate =>
      isRecord(item) && item.enabled === true && item.mannequinStatus === 'ready' && isMannequinCondition(item),
  );

export const readyMannequinAssets = (items: readonly unknown[]): ReadyPose[] =>
  items.filter(isRecord).flatMap((item) => {
    const { conditionReceiptId: receiptId, referenceAssetId, referencePreviewUrl } = item;
    if (item.status !== 'ready' || !isMannequinCondition(item)) return [];
    if (!isFilled(receiptId) || !isFilled(referenceAssetId)) return [];
    const preview = typeof referencePreviewUrl === 'string' ? referencePreviewUrl : '';
    return [
      { receiptId, referenceAssetId, referencePreviewUrl: preview, status: 'ready' as const, ...mannequinCondition },
    ];
  });
