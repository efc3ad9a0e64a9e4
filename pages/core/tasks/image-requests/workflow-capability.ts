/*
 * Reduces the service's capability document to what a page needs to offer one workflow. The
 * resolution options decide first: if none can be chosen, the closed capability is returned with a
 * reason, and neither price nor counts are read. Only the e-commerce set can have count options
 * and prompts written by hand.
 */
import {
  type GenerationV2ResolutionOption,
  generationV2EcommerceCountOptions,
  generationV2ImagePriceLabel,
  generationV2ImageResolutionOptions,
} from '../../contracts/generation-v2/capabilities/options.ts';
import { requireGenerationV2EcommerceManualCapability } from '../../contracts/generation-v2/capabilities/views.ts';

/** What the service offers for a page's workflow at the moment. */
export interface ImageWorkflowCapability {
  available: boolean;
  /** Sets can be made from prompts written by hand. */
  manualAvailable: boolean;
  /** The price, or why nothing is offered. */
  message: string;
  resolutionOptions: GenerationV2ResolutionOption[];
  countOptions: number[];
  priceLabel: string;
}

export const closedCapability = (message: string): ImageWorkflowCapability => ({
  available: false,
  manualAvailable: false,
  message,
  resolutionOptions: [],
  countOptions: [],
  priceLabel: '',
});

export const capabilityBeingRead = closedCapability('正在读取服务端能力');

export function workflowCapability(document: unknown, workflowId: string): ImageWorkflowCapability {
  const resolutionOptions = generationV2ImageResolutionOptions(document, workflowId);
  // An empty list counts as closed, too; the reason is then the general text, as there is no first
  // option to take one from.
  if (!resolutionOptions.some(({ disabled }) => !disabled)) {
    const reason = resolutionOptions[0]?.disabledReason || '当前工作流暂不可用';
    // The options replace the empty list of the closed capability, so a page can still list them
    // as disabled.
    return { ...closedCapability(reason), resolutionOptions };
  }
  const isSet = workflowId === 'ecommerce_set';
  const priceLabel = generationV2ImagePriceLabel(document, workflowId);
  return {
    available: true,
    manualAvailable: isSet && takesManualPrompts(document),
    message: priceLabel,
    resolutionOptions,
    countOptions: isSet ? generationV2EcommerceCountOptions(document) : [],
    priceLabel,
  };
}

function takesManualPrompts(document: unknown): boolean {
  // The required check reports by throwing, which here only means that manual prompts aren't
  // offered; the rest of the workflow stays available.
  try {
    requireGenerationV2EcommerceManualCapability(document);
    return true;
  } catch {
    return false;
  }
}
