/*
 * Checks one image workflow against the schema that this program would use for it. The service's
 * variant is read from a few of the workflow's choices, and the schema built for that variant must
 * then match in full, so a wrong reading ends in a refusal. The same variant flags decide which
 * resolution tiers and pixel sizes are expected. Two of the helpers also tell views.ts and
 * options.ts what the set workflow offers.
 */
import type { Fields } from '../../../base/read-first.ts';
import { gpt25Ratios, isResolutionTier } from '../../image-models/pixel-sizes.ts';
import { isPresent, record } from '../../record.ts';
import { buyerShowRatios, imageWorkflowRatioSizes, isPackageWorkflow } from '../schemas/resolution-tiers.ts';
import { ecommerceFlexibleCounts } from '../schemas/role-workflows.ts';
import { imageWorkflowSchema, type SchemaVariants, type WorkflowSchema } from '../schemas/workflow-schema.ts';
import {
  capabilityError,
  hasExactKeys,
  pixelMapMatches,
  schemaMatches,
  validDisabledReason,
  workflowSchemaMatches,
} from './compare.ts';

export type WorkflowCapability = Fields & {
  id: string;
  workspace: string;
  available: boolean;
  disabled_reason: string | null;
};

/**
 * Relies on `listedWorkflows` having checked id, workspace and availability. Returns nothing; any
 * mismatch throws.
 */
export function assertImageWorkflowCapability(workflow: WorkflowCapability, highResolution: boolean): void {
  const namesManualMode = isPresent(workflow, 'input_modes') || isPresent(workflow, 'manual_input_schema');
  // Naming either key is a claim to manual mode, which must then hold completely. This stands
  // before the early return, so a workflow without an expected schema can't make the claim either.
  if (namesManualMode && !offersManualMode(workflow)) capabilityError();

  const variants = offeredVariants(workflow, highResolution);
  const expected = imageWorkflowSchema(workflow.id, workflow.workspace, variants);
  // Such a workflow may stay in the list unchecked, because `findWorkflow` refuses it as soon as
  // it is asked for.
  if (!expected) return;
  if (!workflowSchemaMatches(workflow.input_schema, expected) || !fieldListsMatch(workflow, expected)) {
    capabilityError();
  }
  if (namesManualMode) {
    const manual = imageWorkflowSchema(workflow.id, workflow.workspace, { ...variants, manualEcommerce: true });
    if (!workflowSchemaMatches(workflow.manual_input_schema, manual)) capabilityError();
  }
  // Tiers must be listed in the high-resolution variant and must be absent otherwise; a mixture of
  // the two is refused.
  if (highResolution ? !tiersMatch(workflow, variants) : isPresent(workflow, 'resolution_options')) capabilityError();
}

/** Whether sets can be made from prompts written by hand, beside those that follow an analysis. */
export function offersManualMode(workflow: WorkflowCapability): boolean {
  return workflow.id === 'ecommerce_set' && schemaMatches(workflow.input_modes, ['analysis', 'manual']);
}

export function offersAnyCount(workflow: WorkflowCapability): boolean {
  return workflow.id === 'ecommerce_set' && offers(workflow, 'output_count', ecommerceFlexibleCounts);
}

/** The service doesn't name the variant of its contract: the workflow's own choices show it. */
function offeredVariants(workflow: WorkflowCapability, highResolution: boolean): SchemaVariants {
  // Choices that match no special list leave a flag false, and the plain schema is expected. A
  // package workflow offering 1K and 2K but not 4K is thus not read as expanded, and the full
  // comparison decides.
  return {
    highResolution,
    flexibleEcommerce: offersAnyCount(workflow),
    expandedPackageTiers:
      highResolution && isPackageWorkflow(workflow.id) && offers(workflow, 'resolution', ['1K', '2K', '4K']),
    buyerShowRestricted: workflow.id === 'buyer_show' && offers(workflow, 'aspect_ratio', buyerShowRatios),
  };
}

/**
 * The choices must be the same set, not merely contain the wanted ones. A property without an
 * `enum` offers nothing.
 */
function offers(workflow: WorkflowCapability, property: string, choices: readonly unknown[]): boolean {
  const properties = record(record(workflow.input_schema)?.properties);
  return schemaMatches(record(properties?.[property])?.enum, choices);
}

function fieldListsMatch(workflow: WorkflowCapability, { required, properties }: WorkflowSchema): boolean {
  const names = Object.keys(properties);
  // Two forms are accepted: the required fields with `client_request_id`, or these with
  // `quote_fingerprint` as well.
  const submitted = [...required, 'client_request_id'];
  return (
    schemaMatches(workflow.required_fields, required) &&
    schemaMatches(workflow.public_fields, names) &&
    schemaMatches(
      workflow.optional_fields,
      names.filter((name) => !required.includes(name)),
    ) &&
    (schemaMatches(workflow.submit_required_fields, submitted) ||
      schemaMatches(workflow.submit_required_fields, [...submitted, 'quote_fingerprint']))
  );
}

function tiersMatch(workflow: WorkflowCapability, variants: SchemaVariants): boolean {
  const options = workflow.resolution_options;
  if (!Array.isArray(options) || options.length !== 3) return false;
  // Counting distinct resolutions catches repeats: 1K, 1K, 2K has length 3 but a set of 2.
  const tiers = new Set(options.map((option: unknown) => record(option)?.resolution));
  return tiers.size === 3 && options.every((option: unknown) => tierMatches(option, workflow.id, variants));
}

const tierKeys = ['resolution', 'available', 'disabled_reason', 'aspect_ratio_sizes', 'unavailable_aspect_ratios'];

function tierMatches(option: unknown, workflowId: string, variants: SchemaVariants): boolean {
  if (!hasExactKeys(option, tierKeys) || !isResolutionTier(option.resolution)) return false;
  if (typeof option.available !== 'boolean' || !validDisabledReason(option)) return false;
  const tier = option.resolution;
  // For a package workflow without expanded tiers, 2K must be listed as closed: no sizes, all of
  // `gpt25Ratios` as unavailable, and `available` false. Its 1K tier is compared with the normal
  // sizes.
  const withoutPrice = isPackageWorkflow(workflowId) && !variants.expandedPackageTiers && tier !== '1K';
  const sizes = withoutPrice ? {} : imageWorkflowRatioSizes(workflowId, tier, variants.buyerShowRestricted);
  // The two lists complement each other: a ratio either has its exact pixel size or stands among
  // the unavailable ones.
  return (
    pixelMapMatches(option.aspect_ratio_sizes, sizes) &&
    schemaMatches(
      option.unavailable_aspect_ratios,
      gpt25Ratios.filter((ratio) => !(ratio in sizes)),
    ) &&
    !(withoutPrice && option.available)
  );
}
