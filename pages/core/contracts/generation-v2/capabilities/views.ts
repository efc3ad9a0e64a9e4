/*
 * Opens the service's capability document and finds in it the model and workflow that a caller
 * asks for. The lookups start from the raw reply and check the whole document again, since no
 * result is kept between calls. Control runs from the envelope to the model entries, then to the
 * workflow and its availability. A document that breaks the contract ends in `capabilityError`,
 * while something known but closed ends in a `Refusal` with the service's reason.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { Refusal } from '../../../base/refusal.ts';
import { type GenerationV2Model, isGenerationV2Model } from '../models.ts';
import { GENERATION_V2_CONTRACT_VERSION } from '../paths.ts';
import { imageWorkflowSchema } from '../schemas/workflow-schema.ts';
import { capabilityError, schemaMatches } from './compare.ts';
import { assertModelCapability, type ModelCapability } from './model-contract.ts';
import { offersManualMode, type WorkflowCapability } from './workflow-contract.ts';

export type GenerationV2Capabilities = Fields & { models: readonly ModelCapability[] };

/** The whole document, for image work: one departure from the contract refuses all of it. */
export function assertGenerationV2Capabilities(reply: unknown): GenerationV2Capabilities {
  const { envelope, models } = openEnvelope(reply);
  // Entries are checked in order before their names are compared, so a bad entry throws before a
  // duplicate is noticed. A document with just one of the two models passes.
  if (!allDifferent(models.map((entry) => assertModelCapability(entry).model))) capabilityError();
  return envelope as GenerationV2Capabilities;
}

/** The video model alone, so that it stays usable while the image contract changes. */
export function assertMinimaxH3V2Capabilities(reply: unknown): GenerationV2Capabilities {
  const { envelope, models } = openEnvelope(reply);
  // Other entries need only a known name and well-formed, distinct workflow ids here; their
  // schemas and sizes are not looked at.
  if (!models.every(isNamedEntry) || !allDifferent(models.map((entry) => entry.model))) capabilityError();
  const video = models.find((entry) => entry.model === 'video_minimax_h3');
  // Without a video entry `video` is undefined, which `assertModelCapability` refuses. The
  // envelope is kept around the single model, so the result can itself be passed to
  // `requireOpenWorkflow`.
  return { ...envelope, models: [assertModelCapability(video)] };
}

export function requireGenerationV2Capability(reply: unknown, model: unknown, workflowId: unknown): ModelCapability {
  return requireOpenWorkflow(reply, model, workflowId).capability;
}

/** The set workflow, once the service takes prompts written by hand. */
export function requireGenerationV2EcommerceManualCapability(reply: unknown): WorkflowCapability {
  const { workflow } = requireOpenWorkflow(reply, 'image_gpt_2_5', 'ecommerce_set');
  if (!offersManualMode(workflow)) throw new Refusal('服务端尚未开放Ombrix3.5套图手动提示词');
  return workflow;
}

export interface FoundWorkflow {
  capability: ModelCapability;
  workflow: WorkflowCapability;
}

/** A model and a workflow that can both be used now; else the service's own reason is the error. */
export function requireOpenWorkflow(reply: unknown, model: unknown, workflowId: unknown): FoundWorkflow {
  // The model is judged before the workflow, so its reason wins when both are closed.
  const capability = findModel(reply, model);
  if (!capability.available) throw new Refusal(reasonOf(capability) || '该模型尚未开放，请稍后重试');
  const workflow = findWorkflow(capability, workflowId);
  if (!workflow.available) throw new Refusal(reasonOf(workflow) || '该工作流尚未开放，请稍后重试');
  return { capability, workflow };
}

/**
 * Finds closed models too: options.ts needs them to show disabled tiers with a reason. Callers
 * that want to use the model go through `requireOpenWorkflow`.
 */
export function findModel(reply: unknown, model: unknown): ModelCapability {
  return assertGenerationV2Capabilities(reply).models.find((entry) => entry.model === model) ?? capabilityError();
}

/** An image workflow without an input schema may be listed, but nothing can be asked of it. */
export function findWorkflow(capability: ModelCapability, workflowId: unknown): WorkflowCapability {
  const workflow = capability.workflows.find((entry) => entry.id === workflowId) ?? capabilityError();
  const isImage = capability.model === 'image_gpt_2_5';
  if (isImage && !imageWorkflowSchema(workflow.id, workflow.workspace)) capabilityError();
  return workflow;
}

/**
 * Null and blank reasons both become '', so callers can put their own text after `||`. A closed
 * entry with the reason '  ' passes the contract and gets that fallback.
 */
export function reasonOf(entry: { disabled_reason: string | null }): string {
  return entry.disabled_reason?.trim() ?? '';
}

/**
 * Further keys in the envelope are tolerated, but `success` must be true, the contract version
 * equal and `models` a list with at least one entry.
 */
function openEnvelope(reply: unknown): { envelope: Fields; models: readonly unknown[] } {
  const expected = { success: true, contract_version: GENERATION_V2_CONTRACT_VERSION };
  if (!isRecord(reply) || !schemaMatches(reply, expected)) capabilityError();
  if (!Array.isArray(reply.models) || reply.models.length === 0) capabilityError();
  return { envelope: reply, models: reply.models };
}

function isNamedEntry(entry: unknown): entry is { model: GenerationV2Model } {
  if (!isRecord(entry) || !isGenerationV2Model(entry.model) || entry.model_id !== entry.model) return false;
  if (!Array.isArray(entry.workflows)) return false;
  // A workflow that is no record becomes undefined and fails the string test below. An empty list
  // passes here; for the video entry `assertModelCapability` refuses it later.
  const ids = entry.workflows.map((workflow: unknown) => (isRecord(workflow) ? workflow.id : undefined));
  return allDifferent(ids) && ids.every((id) => typeof id === 'string' && id !== '' && id === id.trim());
}

function allDifferent(values: readonly unknown[]): boolean {
  return new Set(values).size === values.length;
}
