/*
 * Works out the main button from the form and the pending requests. Unsent pictures of an earlier
 * press of the same form come first: while some are left, the button counts and offers only those.
 * Otherwise it counts what the form asks for now.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { OwnThings } from '../../core/tasks/store/own-things.ts';
import type { PendingOfBoth } from '../workspace/view-values.ts';
import { countOwnOfRest, piecesOfPress } from './pieces-of-press.ts';
import type { PoseForm } from './pose-form.ts';
import { unsentOf } from './unsent-pictures.ts';

/**
 * Only listed garments count: with quantities a 2 and b 1 but b removed, the total is 2.
 */
export const poseTotalOf = ({ garments, quantities }: Pick<PoseForm, 'garments' | 'quantities'>): number =>
  garments.reduce((sum, { id }) => sum + (quantities[id] ?? 0), 0);

/** What the main button says, how many pictures a press pays for, and how many of the same the seller has. */
export function submitButton(form: PoseForm, pending: PendingOfBoth, market: BusinessMode, own: OwnThings) {
  const left = unsentOf(form, pending);
  if (left.length > 0) {
    return { count: left.length, label: `继续生成 · ${left.length} 张`, ownCount: countOwnOfRest(left, own) };
  }
  const count = poseTotalOf(form);
  const isArranged = form.model && form.garments.length > 0;
  const label = isArranged ? `开始生成 · ${count} 张` : '添加模特和服装后开始生成';
  const ownCount = piecesOfPress(form, market, own).reduce((sum, piece) => sum + piece.ownCount, 0);
  return { count, label, ownCount };
}
