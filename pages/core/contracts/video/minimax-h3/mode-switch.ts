/*
 * Switches the material mode in two steps: planning works out whether materials would be lost, and
 * applying the plan either keeps mode and materials or moves to the target with an empty list.
 */
import type { H3Material, H3MaterialMode } from './materials.ts';

export interface VideoModeSwitchPlan {
  currentMode: H3MaterialMode;
  targetMode: H3MaterialMode;
  materials: readonly H3Material[];
  /** The switch drops materials: ask first. */
  needsConfirmation: boolean;
}

export function planVideoModeSwitch(
  currentMode: H3MaterialMode,
  targetMode: H3MaterialMode,
  materials: readonly H3Material[],
): VideoModeSwitchPlan {
  const needsConfirmation = targetMode !== currentMode && materials.length > 0;
  return { currentMode, targetMode, materials, needsConfirmation };
}

export function applyVideoModeSwitch(
  { currentMode, targetMode, materials, needsConfirmation }: VideoModeSwitchPlan,
  confirmed: boolean,
): { mode: H3MaterialMode; materials: readonly H3Material[] } {
  // With no materials `confirmed` is ignored, so an empty draft switches without a question.
  const stays = targetMode === currentMode || (needsConfirmation && !confirmed);
  return stays ? { mode: currentMode, materials } : { mode: targetMode, materials: [] };
}
