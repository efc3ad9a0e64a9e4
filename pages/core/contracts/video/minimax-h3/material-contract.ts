import { type Fields, isRecord } from '../../../base/read-first.ts';
import { record } from '../../record.ts';
import { sameMembers } from '../../same-members.ts';
import { choiceValues, fieldSchemas } from '../capability/field-schemas.ts';
import { firstDefined, isFiniteNumber } from '../capability/read-record.ts';

/** One list of materials with their roles, or a field for each frame and one for the images. */
export type H3MaterialContract = 'image_refs' | 'role_fields';

type Schemas = ReadonlyMap<string, Fields>;

export const h3ImageRoles: readonly string[] = ['first_frame', 'last_frame', 'reference_image'];

const listTypes = ['array', 'array<object>', 'list', 'multiple'];
const singleImageTypes = ['image', 'asset', 'file', 'url', 'string'];
const frameMaximumKeys = ['max', 'maximum', 'maxItems'];
const generalImageKeys = ['max_reference_images', 'maxReferenceImages'];

export function schemaType(schema: Fields | undefined): string {
  return typeof schema?.type === 'string' ? schema.type.trim().toLowerCase() : '';
}

/** A list field decides as soon as it is there: a broken one is never replaced by the single fields. */
export function h3MaterialContractOf(capability: Fields, schemas: Schemas): H3MaterialContract | null {
  const frames = ['first_frame', 'last_frame'];
  const oneFrameEach = frames.every((frame) =>
    allEqual(collectedMaxima(capability, schemas, frame, [`max_${frame}`], frameMaximumKeys), 1),
  );
  if (!oneFrameEach) return null;

  const list = schemas.get('image_refs');
  if (list) return takesAllImageRoles(capability, schemas, list) ? 'image_refs' : null;

  const images = schemas.get('images');
  const imageMaxima = collectedMaxima(capability, schemas, 'images', generalImageKeys, [
    ...generalImageKeys,
    ...frameMaximumKeys,
  ]);
  const takesFields =
    frames.every((frame) => singleImageTypes.includes(schemaType(schemas.get(frame)))) &&
    listTypes.includes(schemaType(images)) &&
    allEqual(imageMaxima, 9);
  return takesFields ? 'role_fields' : null;
}

function takesAllImageRoles(capability: Fields, schemas: Schemas, list: Fields): boolean {
  const limits = record(capability.limits);
  const places = [
    capability,
    list,
    schemas.get('reference_image'),
    limits?.image_refs,
    limits?.reference_image,
    limits?.reference_images,
    limits,
  ];
  return (
    listTypes.includes(schemaType(list)) &&
    sameMembers(roleChoices(list), h3ImageRoles) &&
    allEqual(
      places.flatMap((place) => numbersUnder(place, generalImageKeys)),
      9,
    ) &&
    numbersUnder(list, ['maxItems', 'max_items']).every((maximum) => maximum >= 9)
  );
}

export type H3MediaField = 'video_refs' | 'audio_refs';

const mediaMaximumKeys: Record<H3MediaField, string[]> = {
  video_refs: ['max_reference_videos', 'max_video_count'],
  audio_refs: ['max_reference_audios', 'max_audio_count'],
};

/** Whether reference videos or audio clips can be sent as this program sends them. */
export function supportsH3MediaRefs(capability: Fields, field: H3MediaField, role: string): boolean {
  const schemas = fieldSchemas(capability);
  const schema = schemas.get(field);
  const properties = record(record(schema?.items)?.properties);
  const maxima = collectedMaxima(capability, schemas, field, mediaMaximumKeys[field], [
    'maxItems',
    'max_items',
    'max',
    'maximum',
  ]);
  return (
    schema !== undefined &&
    listTypes.includes(schemaType(schema)) &&
    sameMembers(roleChoices(schema), [role]) &&
    allEqual(maxima, 3) &&
    record(properties?.asset_id)?.type === 'string' &&
    record(properties?.url)?.type === 'string'
  );
}

function roleChoices(schema: Fields): string[] {
  const items = record(schema.items);
  const role = record(record(items?.properties)?.role) ?? record(items?.role);
  return choiceValues(firstDefined(role, ['enum', 'options', 'values'])).filter((choice) => typeof choice === 'string');
}

/** Every number that says how many materials a field takes: on the capability, in its schema and in the limits. */
function collectedMaxima(
  capability: Fields,
  schemas: Schemas,
  field: string,
  capabilityKeys: readonly string[],
  schemaKeys: readonly string[],
): number[] {
  const limits = record(capability.limits) ?? {};
  return [
    ...numbersUnder(capability, capabilityKeys),
    ...numbersUnder(schemas.get(field), schemaKeys),
    ...[field, ...capabilityKeys].flatMap((name) =>
      isRecord(limits[name]) ? numbersUnder(limits[name], schemaKeys) : numbersUnder(limits, [name]),
    ),
  ];
}

function numbersUnder(source: unknown, keys: readonly string[]): number[] {
  const fields = record(source);
  return keys.map((key) => fields?.[key]).filter(isFiniteNumber);
}

/** No number at all says nothing. */
function allEqual(numbers: readonly number[], expected: number): boolean {
  return numbers.length > 0 && numbers.every((number) => number === expected);
}
