/*
 * Describes, as JSON Schema fragments, what the plain image workspaces and buyer_show ask beyond
 * the common fields. imageWorkflowSchema spreads each fragment's properties over the common ones,
 * so a key repeated here replaces the common rule. The simpler workflows build on the poster
 * fragment, and those with tiles add a closed params object that fixes the grid.
 */
import {
  asset,
  closedObject,
  nonEmptyText,
  referenceSchema,
  type Schema,
  singleAsset,
  textOrTextList,
  type WorkflowFields,
} from './shapes.ts';

const collageFlow: Schema = { const: 'collage_then_client_slice' };
/**
 * Both keys are optional, since neither collage lists them as required.
 */
const tileRatios = { tile_ratio: nonEmptyText, tile_aspect_ratio: nonEmptyText };

/** Two rows of two tiles. */
const squareCollage = closedObject(
  {
    slice_rows: { type: 'integer', enum: [2] },
    slice_cols: { const: 2 },
    display_output_count: { type: 'integer', enum: [4] },
    client_result_flow: collageFlow,
    ...tileRatios,
  },
  ['slice_rows', 'slice_cols', 'display_output_count', 'client_result_flow'],
);

/** Two or three rows of three tiles. */
const detailCollage: Schema = {
  ...closedObject(
    {
      slice_rows: { type: 'integer', enum: [2, 3] },
      slice_cols: { const: 3 },
      display_output_count: { type: 'integer', enum: [6, 9] },
      client_result_flow: collageFlow,
      ...tileRatios,
    },
    ['slice_rows', 'slice_cols', 'display_output_count'],
  ),
  oneOf: [
    { properties: { slice_rows: { const: 2 }, display_output_count: { const: 6 } } },
    { properties: { slice_rows: { const: 3 }, display_output_count: { const: 9 } } },
  ],
};

/**
 * The type must come after the spread, because it replaces the 'array<object>' that
 * referenceSchema sets.
 */
const references = {
  image_refs: { ...referenceSchema(['reference_image']), type: 'array' },
  urls: textOrTextList,
};

/**
 * With no properties and none allowed besides, params can only be an empty object.
 */
export const poster: WorkflowFields = {
  required: ['prompt'],
  properties: { ...references, params: closedObject({}) },
};

/**
 * Replaces the common output_count, which is fixed at 1.
 */
export const multiImage: WorkflowFields = {
  required: poster.required,
  properties: { ...poster.properties, output_count: { type: 'integer', minimum: 1, maximum: 10 } },
};

/**
 * Both size keys are pinned to the square. When tiers are offered, their aspectRatio is spread
 * later and replaces this one, while aspect_ratio stays 1:1.
 */
export const whiteBackground: WorkflowFields = {
  required: poster.required,
  properties: {
    ...poster.properties,
    aspect_ratio: { const: '1:1', default: '1:1' },
    aspectRatio: { const: '1024x1024', default: '1024x1024' },
  },
};

export const productMain: WorkflowFields = {
  required: ['params', 'prompt'],
  properties: { ...references, params: squareCollage },
};

/**
 * The task type is required here and replaces the common choice of '' or the workflow id.
 */
export const detail: WorkflowFields = {
  required: ['params', 'task_type', 'prompt'],
  properties: { ...references, params: detailCollage, task_type: { const: 'detail_collage' } },
};

/**
 * Materials travel in reference_roles, so the general reference fields are forbidden. The product
 * is required; buyer_reference may be absent or empty.
 */
export const buyerShow: WorkflowFields = {
  required: ['params', 'prompt', 'task_type', 'reference_roles'],
  properties: {
    params: squareCollage,
    task_type: { const: 'buyer_show' },
    reference_roles: closedObject(
      { product: singleAsset, buyer_reference: { type: 'array', minItems: 0, maxItems: 1, items: asset } },
      ['product'],
    ),
  },
  forbidden: ['image_refs', 'urls', 'role_indices'],
};
