import { imageTokenPattern } from '../../image-token.ts';
import { setAssetRoles } from '../choices.ts';

/**
 * The words of JSON Schema in which the service describes its fields. They are compared with the service's own
 * schemas and never evaluated, so every key and every value counts.
 */
export type Schema = Readonly<Record<string, unknown>>;

/** What one workflow asks beyond the fields of every image request. Its properties replace the common ones. */
export interface WorkflowFields {
  required: readonly string[];
  properties: Readonly<Record<string, Schema>>;
  /** Fields of other workflows, which the service names to refuse them. */
  forbidden?: readonly string[];
}

export const text: Schema = { type: 'string' };
export const nonEmptyText: Schema = { type: 'string', minLength: 1 };
export const nullableText: Schema = { type: ['string', 'null'] };
export const blankText: Schema = { type: ['string', 'null'], pattern: '^\\s*$' };
export const textOrTextList: Schema = { oneOf: [text, { type: 'array', items: text }] };
export const imageToken: Schema = { type: 'string', pattern: imageTokenPattern };

const webUrl: Schema = { type: 'string', pattern: '^https?://' };

/** An object with exactly these properties. */
export function closedObject(properties: Readonly<Record<string, Schema>>, required?: readonly string[]): Schema {
  return { type: 'object', additionalProperties: false, properties, ...(required && { required }) };
}

export const asset: Schema = {
  ...closedObject({ asset_id: nonEmptyText, url: webUrl }),
  oneOf: [{ required: ['asset_id'] }, { required: ['url'] }],
};
export const singleAsset: Schema = { type: 'array', minItems: 1, maxItems: 1, items: asset };

const eitherIdOrUrl: readonly Schema[] = [
  { required: ['asset_id'], not: { required: ['url'] } },
  { required: ['url'], not: { required: ['asset_id'] } },
];

/** A material that a manual set names by its token in the prompts. */
export const tokenAsset: Schema = {
  ...closedObject(
    {
      asset_id: nonEmptyText,
      url: webUrl,
      role: { enum: setAssetRoles },
      token: imageToken,
    },
    ['role', 'token'],
  ),
  oneOf: eitherIdOrUrl,
};

/** A list of uploaded materials with their roles, as the models' own field schemas describe it. */
export function referenceSchema(roles: readonly string[]): Schema {
  return {
    type: 'array<object>',
    default: [],
    items: {
      ...closedObject({ role: { type: 'string', enum: roles }, asset_id: text, url: text }),
      oneOf: eitherIdOrUrl,
    },
  };
}

/** What holds for a request that meets a condition. */
export function when(condition: Schema, consequence: Schema): Schema {
  // biome-ignore lint/suspicious/noThenProperty: a word of JSON Schema; no schema is ever awaited.
  return { if: condition, then: consequence };
}
