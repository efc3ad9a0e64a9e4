import { digest } from '../../core/base/digest.ts';
import { parkedTaskAction } from '../../core/base/task-status.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { draftSignature } from '../../core/tasks/draft-keys.ts';
import type { DesignerState } from './designer-state.ts';
import { productsOf } from './materials.ts';
import { firstChoices, type SetChoices, takesFormat } from './set-choices.ts';

/** What makes two requests the same: one that may be with the service bars the other. */
type SetRequestShape = Pick<
  EcommerceSetPendingTask,
  | 'kind'
  | 'mode'
  | 'imageCount'
  | 'outputRatio'
  | 'selectedModel'
  | 'resolution'
  | 'format'
  | 'references'
  | 'photos'
  | 'items'
>;

export function requestShape(state: DesignerState, kind: SetRequestShape['kind']): SetRequestShape {
  const { mode, count, ratio, model, resolution, format, materials, rows } = state;
  const products = productsOf(materials);
  const named = products.length > 0 ? products : materials.slice(0, 1);
  return {
    kind,
    mode,
    imageCount: count,
    outputRatio: ratio,
    selectedModel: model,
    resolution,
    format,
    references: named.map(({ token }) => token),
    photos: named.map(({ signature }) => signature),
    items: kind === 'generation' ? [...rows] : [],
  };
}

const sameText = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

function sameSetRequest(one: SetRequestShape, other: SetRequestShape): boolean {
  const choices = ['kind', 'mode', 'imageCount', 'outputRatio', 'selectedModel', 'resolution', 'format'] as const;
  return (
    choices.every((name) => one[name] === other[name]) &&
    // A photo that is brought again may have another token, and the next product the same.
    (one.photos && other.photos ? sameText(one.photos, other.photos) : sameText(one.references, other.references)) &&
    (one.kind !== 'generation' || sameText(one.items, other.items))
  );
}

/** The page's request of that kind, while it is with the service, or may be. */
export function openRequest(state: DesignerState, kind: SetRequestShape['kind']): EcommerceSetPendingTask | undefined {
  const shape = requestShape(state, kind);
  const waiting = state.parked.filter(({ status }) => status !== 'completed_analysis');
  return [state.pending ?? [], waiting].flat().find((record) => sameSetRequest(record, shape));
}

/** Nobody can ask the service for it. */
export const isLost = (record: EcommerceSetPendingTask): boolean => parkedTaskAction(record) === 'release';

/**
 * Ties the requests of a set to all that the seller has put together for it. Every image carries it. A format that the model
 * doesn't take makes no other set.
 */
export function setDraftKey(shown: DesignerState, ownerKey: string): string {
  const state = takesFormat(shown.model) ? shown : { ...shown, format: firstChoices.format };
  const { photos: _photos, ...shape } = requestShape(state, 'generation');
  const { mode, count, model, ratio, resolution, format, ...others }: SetChoices = state;
  const materials = state.materials.map(({ token, asset_id, url, role }) => [token, asset_id, url, role]);
  return digest(draftSignature(['ecommerce_set', ownerKey, shape, materials], others));
}
