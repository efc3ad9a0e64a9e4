/*
 * Builds the capability documents for pictures and for videos out of the contract modules of the
 * pages. Both take a model contract, add the model's names and availability, and let document wrap
 * the result. For pictures, workflow also asks for the schema of each workflow and derives the
 * field lists from it, so that lists and schema can't disagree.
 */
import {
  imageModelContract,
  videoModelContract,
} from '../pages/core/contracts/generation-v2/capabilities/known-models.ts';
import { GENERATION_V2_CONTRACT_VERSION } from '../pages/core/contracts/generation-v2/paths.ts';
import { imageWorkflowRatioSizes } from '../pages/core/contracts/generation-v2/schemas/resolution-tiers.ts';
import { imageWorkflowSchema } from '../pages/core/contracts/generation-v2/schemas/workflow-schema.ts';
import {
  gpt25RatioSizes,
  gpt25Ratios,
  gpt25ResolutionAspectRatioSizes,
  resolutionTiers,
} from '../pages/core/contracts/image-models/pixel-sizes.ts';

/**
 * Spread into models, workflows and tiers alike. In a model it stands before entry, whose own
 * fields therefore win.
 */
const open = { available: true, disabled_reason: null };

/** What the service offers on its v2 route: every workflow of the 3.5 image model in all three tiers. */
export function imageCapabilities() {
  // On the level of the model prompt alone is left out of the optional fields; each workflow works
  // out its own list.
  const { entry, fieldSchema, enumOptions, workspaces } = imageModelContract(true);
  return document({
    model: 'image_gpt_2_5',
    model_id: 'image_gpt_2_5',
    display_name: 'Ombrix3.5',
    ...open,
    ...entry,
    field_schema: fieldSchema,
    optional_fields: Object.keys(fieldSchema).filter((name) => name !== 'prompt'),
    enum_options: enumOptions,
    aspect_ratio_sizes: gpt25RatioSizes,
    resolution_aspect_ratio_sizes: gpt25ResolutionAspectRatioSizes,
    workflows: Object.entries(workspaces).map(([id, workspace]) => workflow(id, workspace)),
  });
}

/**
 * Unlike those for pictures, these workflows carry no schema, no field lists and no sizes.
 */
export function videoCapabilities() {
  const { entry, fieldSchema, enumOptions, workspaces } = videoModelContract;
  return document({
    model: 'video_minimax_h3',
    model_id: 'video_minimax_h3',
    display_name: 'MiniMax H3',
    ...open,
    ...entry,
    field_schema: fieldSchema,
    optional_fields: Object.keys(fieldSchema).filter((name) => name !== 'prompt'),
    enum_options: enumOptions,
    workflows: Object.entries(workspaces).map(([id, workspace]) => ({ id, workspace, ...open })),
  });
}

const document = (model: object) => ({
  success: true,
  contract_version: GENERATION_V2_CONTRACT_VERSION,
  models: [model],
});

function workflow(id: string, workspace: string) {
  const variants = { highResolution: true, expandedPackageTiers: true, flexibleEcommerce: true };
  const schema = imageWorkflowSchema(id, workspace, variants);
  // A workflow without a schema is still offered, just without a description of its fields.
  if (!schema) return { id, workspace, ...open };
  const fields = Object.keys(schema.properties);
  // With the fields prompt and size, of which prompt is required, optional_fields is [size]. The
  // request id is needed only on submitting, so it is added to that list and not to
  // required_fields.
  return {
    id,
    workspace,
    ...open,
    required_fields: schema.required,
    public_fields: fields,
    optional_fields: fields.filter((name) => !schema.required.includes(name)),
    submit_required_fields: [...schema.required, 'client_request_id'],
    input_schema: schema,
    ...(id === 'ecommerce_set' && {
      input_modes: ['analysis', 'manual'],
      manual_input_schema: imageWorkflowSchema(id, workspace, { ...variants, manualEcommerce: true }),
    }),
    resolution_options: resolutionTiers.map((resolution) => {
      // A ratio that has no size in this tier is named as unavailable, so each of gpt25Ratios
      // appears on one side or the other.
      const sizes = imageWorkflowRatioSizes(id, resolution);
      return {
        resolution,
        ...open,
        aspect_ratio_sizes: sizes,
        unavailable_aspect_ratios: gpt25Ratios.filter((ratio) => !(ratio in sizes)),
      };
    }),
  };
}
