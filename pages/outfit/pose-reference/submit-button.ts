import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { OwnThings } from '../../core/tasks/store/own-things.ts';
import type { PendingOfBoth } from '../workspace/view-values.ts';
import { ownOfRest, piecesOfPress } from './pieces-of-press.ts';
import type { PoseForm } from './pose-form.ts';
import { unsentOf } from './unsent-pictures.ts';

export const poseTotalOf = ({ garments, quantities }: Pick<PoseForm, 'garments' | 'quantities'>): number =>
  garments.reduce((sum, { id }) => sum + (quantities[id] ?? 0), 0);

/** What the main button says, how many pictures a press pays for, and what the seller has of them already. */
export function submitButton(form: PoseForm, pending: PendingOfBoth, market: BusinessMode, own: OwnThings) {
  const left = unsentOf(form, pending);
  if (left.length > 0) {
    return { count: left.length, label: `继续生成 · ${left.length} 张`, had: ownOfRest(left, own) };
  }
  const count = poseTotalOf(form);
  const isArranged = form.model && form.garments.length > 0;
  const label = isArranged ? `开始生成 · ${count} 张` : '添加模特和服装后开始生成';
  return { count, label, had: new Map(piecesOfPress(form, market, own).map(({ thing, had }) => [thing, had])) };
}
