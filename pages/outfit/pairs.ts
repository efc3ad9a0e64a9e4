import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../core/contracts/whole-number.ts';

/** A piece of clothing or a model. */
export interface OutfitItem {
  id: string;
  name: string;
}

/** One picture to be made: a model in a piece of clothing. */
export interface OutfitPair {
  id: string;
  garmentId: string;
  modelId: string;
  /** From 2 on: the piece has this model once more. */
  variant?: number;
  /** The requests that were making it at a press, which left it out. Earlier drafts name their batches. */
  runningIds?: readonly string[];
}

export const mostPairs = 100;

const isFilled = (text: unknown): text is string => typeof text === 'string' && text.trim() !== '';

/** The same piece, model and variant have the same id in every batch: by it the page knows what it has made already. */
export function outfitPairId(garmentId: string, modelId: string, variant?: number): string {
  refuseUnless(isFilled(garmentId) && isFilled(modelId), '服装和模特素材标识不能为空');
  if (variant === undefined) return JSON.stringify([garmentId, modelId]);
  refuseUnless(isWholeNumber(variant, 2, mostPairs), '换装生成序号无效');
  return JSON.stringify([garmentId, modelId, variant]);
}

export function outfitPair(garmentId: string, modelId: string, variant?: number): OutfitPair {
  const id = outfitPairId(garmentId, modelId, variant);
  return { id, garmentId, modelId, ...(variant !== undefined && { variant }) };
}

export type PairingMode = 'all' | 'ordered';

/** Pairs without counts: each piece with each model, or one after the other. */
export function buildOutfitPairs(
  garments: readonly OutfitItem[],
  models: readonly OutfitItem[],
  mode: PairingMode,
): OutfitPair[] {
  refuseUnless(garments.length > 0 && models.length > 0, '请先添加服装图和模特图');
  refuseUnless(
    [...garments, ...models].every(({ id }) => isFilled(id)),
    '服装和模特素材标识不能为空',
  );
  refuseUnless(mode === 'all' || mode === 'ordered', '请选择有效的配对方式');
  const combined =
    mode === 'all'
      ? garments.flatMap((garment) => models.map((model) => outfitPair(garment.id, model.id)))
      : orderedPairs(garments, models);
  const distinct = [...new Map(combined.map((pair) => [pair.id, pair])).values()];
  refuseUnless(distinct.length <= mostPairs, '单批最多支持 100 个配对，请减少素材或分批生成');
  return distinct;
}

function orderedPairs(garments: readonly OutfitItem[], models: readonly OutfitItem[]): OutfitPair[] {
  const fits = garments.length === models.length || garments.length === 1 || models.length === 1;
  refuseUnless(fits, '按顺序配对需要两边数量相同，或一边只有一张；请逐项指定对应关系');
  const longer = garments.length > models.length ? garments : models;
  return longer.flatMap((_, place) => {
    const garment = garments[garments.length === 1 ? 0 : place];
    const model = models[models.length === 1 ? 0 : place];
    return garment && model ? [outfitPair(garment.id, model.id)] : [];
  });
}
