import { type Fields, isRecord } from '../../../base/read-first.ts';
import { h3Durations, h3Ratios, h3Resolutions } from '../../generation-v2/choices.ts';
import { sameMembers } from '../../same-members.ts';
import {
  choiceListKeys,
  choiceValues,
  entryNamed,
  fieldLimits,
  fieldSchemas,
  firstField,
  type NamedField,
} from '../capability/field-schemas.ts';
import { firstDefined, isFiniteNumber } from '../capability/read-record.ts';
import { type H3MaterialContract, h3MaterialContractOf, schemaType } from './material-contract.ts';

export interface H3Defaults {
  duration: number | null;
  resolution: string | null;
  ratio: string | null;
}

export interface H3FieldContract {
  valid: boolean;
  defaults: H3Defaults;
  resolutions: string[];
  ratios: string[];
  materialContract: H3MaterialContract | null;
}

const choiceTypes = ['string', 'select', 'enum'];

export function readH3FieldContract(capability: Fields): H3FieldContract {
  const schemas = fieldSchemas(capability);
  const duration = firstField(schemas, ['duration', 'duration_seconds']);
  const resolution = firstField(schemas, ['resolution']);
  const ratio = firstField(schemas, ['ratio', 'aspect_ratio']);
  if (!duration || !resolution || !ratio) {
    const defaults = { duration: null, resolution: null, ratio: null };
    return { valid: false, defaults, resolutions: [], ratios: [], materialContract: null };
  }

  const defaults = {
    duration: isFiniteNumber(duration.schema.default) ? duration.schema.default : null,
    resolution: textOrNull(resolution.schema.default),
    ratio: textOrNull(ratio.schema.default),
  };
  const resolutions = offeredChoices(capability, resolution, isText);
  const ratios = offeredChoices(capability, ratio, isText);
  const materialContract = h3MaterialContractOf(capability, schemas);
  const valid =
    takesWholeSeconds(capability, duration) &&
    choiceTypes.includes(schemaType(resolution.schema)) &&
    choiceTypes.includes(schemaType(ratio.schema)) &&
    hasH3Defaults(defaults) &&
    sameMembers(resolutions, h3Resolutions) &&
    sameMembers(ratios, h3Ratios) &&
    materialContract !== null;
  return { valid, defaults, resolutions, ratios, materialContract };
}

export function hasH3Defaults(defaults: H3Defaults): boolean {
  return defaults.duration === 5 && defaults.resolution === '2K' && defaults.ratio === 'adaptive';
}

function takesWholeSeconds(capability: Fields, field: NamedField): boolean {
  const { name, schema } = field;
  const limits = fieldLimits(capability.limits, [name]);
  const minimum = firstDefined(schema, ['minimum', 'min'], limits);
  const maximum = firstDefined(schema, ['maximum', 'max'], limits);
  if (minimum !== 4 || maximum !== 15) return false;
  const listsAllSeconds = () => sameMembers(offeredChoices(capability, field, isFiniteNumber), h3Durations);
  switch (schemaType(schema)) {
    case 'integer':
      return true;
    case 'number':
      return schema.step === 1 || listsAllSeconds();
    case 'select':
    case 'enum':
      return listsAllSeconds();
    default:
      return false;
  }
}

/** The field's own choices, else those that the capability lists for it. */
function offeredChoices<Choice>(
  capability: Fields,
  { name, schema }: NamedField,
  fits: (value: unknown) => value is Choice,
): Choice[] {
  const own = choiceValues(firstDefined(schema, ['enum', 'options', 'enum_options', 'enumOptions'])).filter(fits);
  if (own.length > 0) return own;
  const general = firstDefined(capability, ['enum_options', 'enumOptions']);
  const listed = isRecord(general) ? general[name] : firstDefined(entryNamed(general, name), choiceListKeys);
  return choiceValues(listed).filter(fits);
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

function textOrNull(value: unknown): string | null {
  return isText(value) ? value : null;
}
