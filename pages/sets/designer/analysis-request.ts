/*
 * Builds the body that asks the service for one prompt for each image, from the designer's state
 * and an id that the caller brings. The notes and the target items are worked out first, because
 * the instruction text is written from both. The profile is then made from the same state and the
 * same targets. Nothing is sent or stored here.
 */
import { ecommerceSetPromptQuality } from '../../core/contracts/ecommerce-set/prompt-quality.ts';
import { type AnalysisTargetItem, analysisInstructionText, analysisTargetItems } from './analysis-instruction.ts';
import type { DesignerState } from './designer-state.ts';
import { analysisAssetRecord, materialRoleCounts, notesRecord } from './materials.ts';

/** What each role of a photo is good for. */
const referenceBehaviors = {
  product: 'subject_identity',
  reference: 'reverse_visual_effect',
  scene: 'scene_context',
  style: 'visual_style',
  model: 'model_presentation_reference',
};

/** The order of one prompt for each image. The client's own contract puts it into the form that leaves. */
export function analysisRequest(state: DesignerState, clientRequestId: string) {
  const { mode, count, materials } = state;
  const notes = notesRecord(state.notes, materials);
  // One list serves the instruction, the body and the profile, so that the three can't disagree
  // about the images.
  const targets = analysisTargetItems(state, materials);
  return {
    client_request_id: clientRequestId,
    mode,
    image_count: count,
    language: 'zh',
    assets: materials.map(analysisAssetRecord),
    notes,
    analysis_requirement: analysisInstructionText(state, notes.plain_text, materials, targets),
    target_items: targets,
    prompt_quality_requirements: ecommerceSetPromptQuality(),
    analysis_profile: analysisProfile(state, targets),
  };
}

/** What the service's writer goes by. */
function analysisProfile({ mode, count, materials }: DesignerState, targets: AnalysisTargetItem[]) {
  // Mode, count, targets and quality requirements stand here and at the top of the body as well.
  // Both take them from the same source; whoever changes one has to change the other.
  return {
    profile_version: '2026-06-20',
    prompt_strategy_id: 'ecommerce_set_product_reference_reverse_v1',
    mode,
    image_count: count,
    role_counts: materialRoleCounts(materials),
    asset_roles: materials.map(({ token, role }) => ({ token, role })),
    target_items: targets,
    reference_behaviors: referenceBehaviors,
    prompt_quality_requirements: ecommerceSetPromptQuality(),
  };
}
