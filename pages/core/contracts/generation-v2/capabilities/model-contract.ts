/*
 * Turns an unknown entry of the capability document into a typed model, or throws at the first
 * difference. The checks go from name and availability to fixed values and fields, then pixel
 * sizes, and last the workflows. One flag, read from the entry itself, picks the image variant and
 * is handed on to the check of each image workflow. The accepted entry is returned as the same
 * object, so additions that the checks tolerate stay on it.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { gpt25RatioSizes, gpt25ResolutionAspectRatioSizes, resolutionTiers } from '../../image-models/pixel-sizes.ts';
import { isPresent, record } from '../../record.ts';
import { type GenerationV2Model, isGenerationV2Model } from '../models.ts';
import {
  capabilityError,
  hasExactKeys,
  pixelMapMatches,
  schemaMatches,
  validDisabledReason,
  workflowSchemaMatches,
} from './compare.ts';
import { imageModelContract, type ModelContract, videoModelContract } from './known-models.ts';
import { assertImageWorkflowCapability, type WorkflowCapability } from './workflow-contract.ts';

export type ModelCapability = Fields & {
  model: GenerationV2Model;
  available: boolean;
  disabled_reason: string | null;
  workflows: readonly WorkflowCapability[];
};

/** Accepts a model's entry only when the service offers exactly what this program knows how to ask for. */
export function assertModelCapability(entry: unknown): ModelCapability {
  // `capabilityError` returns `never`, which is why the lines below may treat `entry` as a record
  // with a known model.
  if (!isRecord(entry) || !isGenerationV2Model(entry.model) || !isNamedAndReasoned(entry)) capabilityError();
  const isImage = entry.model === 'image_gpt_2_5';
  // The entry shows its variant by carrying tier sizes. Once it does, the rest must follow:
  // `resolutions` has to list all tiers, not just 1K.
  const highResolution = isImage && isPresent(entry, 'resolution_aspect_ratio_sizes');
  const contract = isImage ? imageModelContract(highResolution) : videoModelContract;
  if (!schemaMatches(entry, contract.entry) || !fieldsMatch(entry, contract)) capabilityError();
  if (isImage && !pixelMapMatches(entry.aspect_ratio_sizes, gpt25RatioSizes)) capabilityError();
  if (highResolution && !tierSizesMatch(entry.resolution_aspect_ratio_sizes)) capabilityError();
  for (const workflow of listedWorkflows(entry.workflows, contract)) {
    if (isImage) assertImageWorkflowCapability(workflow, highResolution);
  }
  return entry as ModelCapability;
}

/**
 * Both ids must agree, and a display name of nothing but spaces counts as missing.
 */
function isNamedAndReasoned(entry: Fields): boolean {
  return (
    entry.model_id === entry.model &&
    typeof entry.display_name === 'string' &&
    entry.display_name.trim() !== '' &&
    typeof entry.available === 'boolean' &&
    validDisabledReason(entry)
  );
}

/**
 * Key sets are compared separately because the schema comparisons tolerate additions:
 * `schemaMatches` lets an object hold more, and `workflowSchemaMatches` lets it hold explanations.
 * For video, eight field names leave seven expected in `optional_fields`.
 */
function fieldsMatch(entry: Fields, { fieldSchema, enumOptions }: ModelContract): boolean {
  const names = Object.keys(fieldSchema);
  return (
    hasExactKeys(entry.field_schema, names) &&
    workflowSchemaMatches(entry.field_schema, fieldSchema) &&
    // A field named "label" or "description" would pass above as mere presentation.
    names.filter((name) => name.endsWith('_refs')).every((name) => hasPlainReferences(entry.field_schema, name)) &&
    schemaMatches(
      entry.optional_fields,
      names.filter((name) => name !== 'prompt'),
    ) &&
    hasExactKeys(entry.enum_options, Object.keys(enumOptions)) &&
    schemaMatches(entry.enum_options, enumOptions)
  );
}

function hasPlainReferences(fieldSchema: unknown, name: string): boolean {
  const items = record(record(record(fieldSchema)?.[name])?.items);
  return hasExactKeys(items?.properties, ['role', 'asset_id', 'url']);
}

/**
 * The tier names are checked first, so that `sizes` can then be indexed by tier and each map
 * compared ratio by ratio.
 */
function tierSizesMatch(sizes: unknown): boolean {
  return (
    hasExactKeys(sizes, resolutionTiers) &&
    resolutionTiers.every((tier) => pixelMapMatches(sizes[tier], gpt25ResolutionAspectRatioSizes[tier]))
  );
}

/**
 * The list may leave out known workflows but must not be empty, repeat an id or name an unknown
 * one. `product_main_fast`, for example, has to come with the workspace `product_main`; an unknown
 * id finds no workspace string and is refused.
 */
function listedWorkflows(workflows: unknown, { workspaces }: ModelContract): WorkflowCapability[] {
  if (!Array.isArray(workflows) || workflows.length === 0) capabilityError();
  const seen = new Set<string>();
  return workflows.map((workflow: unknown) => {
    if (!isRecord(workflow) || typeof workflow.id !== 'string' || typeof workflow.workspace !== 'string') {
      capabilityError();
    }
    if (workspaces[workflow.id] !== workflow.workspace || seen.has(workflow.id)) capabilityError();
    if (typeof workflow.available !== 'boolean' || !validDisabledReason(workflow)) capabilityError();
    seen.add(workflow.id);
    return workflow as WorkflowCapability;
  });
}
