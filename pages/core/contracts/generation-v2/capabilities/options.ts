import type { Fields } from '../../../base/read-first.ts';
import { Refusal } from '../../../base/refusal.ts';
import type { ChoiceOption } from '../../image-models/catalogue.ts';
import { gpt25RatioSizes, type RatioSizes } from '../../image-models/pixel-sizes.ts';
import { ecommerceFlexibleCounts, ecommerceLegacyCounts } from '../schemas/role-workflows.ts';
import { type FoundWorkflow, findModel, findWorkflow, reasonOf, requireOpenWorkflow } from './views.ts';
import { offersAnyCount } from './workflow-contract.ts';

/** One resolution tier as pages offer it. */
export interface GenerationV2ResolutionOption {
  value: string;
  label: string;
  disabled: boolean;
  /** '' while the tier can be chosen. */
  disabledReason: string;
  aspectRatioSizes: RatioSizes;
  ratioOptions: ChoiceOption[];
}

/** A tier as the document lists it. */
interface ListedTier {
  resolution: string;
  available: boolean;
  disabled_reason: string | null;
  aspect_ratio_sizes: RatioSizes;
}

export function generationV2ImageResolutionOptions(
  reply: unknown,
  workflowId: unknown,
): GenerationV2ResolutionOption[] {
  const capability = findModel(reply, 'image_gpt_2_5');
  return resolutionOptions({ capability, workflow: findWorkflow(capability, workflowId) });
}

/** The tier that a request has chosen, once the service offers it with the request's ratio at exactly its pixel size. */
export function requireGenerationV2ImageSelection(
  reply: unknown,
  workflowId: unknown,
  selection: Fields,
): GenerationV2ResolutionOption {
  const found = requireOpenWorkflow(reply, 'image_gpt_2_5', workflowId);
  const option = resolutionOptions(found).find((tier) => tier.value === selection.resolution);
  if (!option) throw new Refusal('当前工作流不支持所选分辨率，请重新选择');
  if (option.disabled) throw new Refusal(option.disabledReason);
  const offered = Object.entries(option.aspectRatioSizes);
  if (!offered.some(([ratio, size]) => ratio === selection.aspect_ratio && size === selection.aspectRatio)) {
    throw new Refusal('当前工作流的分辨率、比例与像素尺寸不一致，请重新选择');
  }
  return option;
}

/** How many pictures a set may have. */
export function generationV2EcommerceCountOptions(reply: unknown): number[] {
  const { workflow } = requireOpenWorkflow(reply, 'image_gpt_2_5', 'ecommerce_set');
  return [...(offersAnyCount(workflow) ? ecommerceFlexibleCounts : ecommerceLegacyCounts)];
}

const collageWorkflows: readonly unknown[] = ['product_main', 'detail', 'buyer_show'];

/** What a picture costs as far as pages can tell beforehand; the service decides every charge. */
export function generationV2ImagePriceLabel(reply: unknown, workflowId: unknown): string {
  requireOpenWorkflow(reply, 'image_gpt_2_5', workflowId);
  return collageWorkflows.includes(workflowId) ? '1.50 点/张母图，裁切不另计' : '1.50 点/张';
}

function resolutionOptions({ capability, workflow }: FoundWorkflow): GenerationV2ResolutionOption[] {
  const tiers = (workflow.resolution_options as readonly ListedTier[] | undefined) ?? [standardTier(workflow)];
  return tiers.map((tier) => {
    const unavailable = [capability, workflow, tier].find((entry) => !entry.available);
    const ratios = Object.keys(tier.aspect_ratio_sizes);
    return {
      value: tier.resolution,
      label: tier.resolution,
      disabled: unavailable !== undefined,
      disabledReason: unavailable ? reasonOf(unavailable) || '该档位暂不可用' : '',
      aspectRatioSizes: { ...tier.aspect_ratio_sizes },
      ratioOptions: ratios.map((ratio) => ({ value: ratio, label: ratio })),
    };
  });
}

/** The only tier of a document that lists none. */
function standardTier({ id, available, disabled_reason }: FoundWorkflow['workflow']): ListedTier {
  const sizes = id === 'white_bg' ? { '1:1': '1024x1024' } : gpt25RatioSizes;
  return { resolution: '1K', available, disabled_reason, aspect_ratio_sizes: sizes };
}
