import type { BusinessMode } from '../../core/base/business-mode.ts';
import { thingKey, thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { sentFirst } from './button-rules.ts';
import type { DesignerState } from './designer-state.ts';
import type { SetPromptItem } from './image-types.ts';
import { referencesForRow } from './materials.ts';

/**
 * The same prompt with the same photos is the same picture in any row. An analysis may send fewer along; it is gone after a
 * restart, and the picture is the same.
 */
export function thingOfRow(businessMode: BusinessMode, state: DesignerState, row: SetPromptItem): string {
  const named = referencesForRow(row, { ...state, analysisId: '' });
  const photos = state.materials.filter(({ token }) => named.includes(token)).map(({ signature }) => signature);
  return thingKey('ecommerce_set_designer', businessMode, photos.sort(), row.prompt, state.ratio);
}

/** What the main button makes. */
export const nextThings = (businessMode: BusinessMode, state: DesignerState, draftKey: string): readonly string[] =>
  thingsOfPress(
    sentFirst(state, draftKey),
    state.rows.map((row) => thingOfRow(businessMode, state, row)),
  );
