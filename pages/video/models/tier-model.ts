/*
 * Turns one capability entry into a VideoModel, reading lengths, ratios and defaults from the
 * entry's own field schemas. Several spellings of a key are accepted, and a schema that isn't
 * there is read as an empty one. An entry without lengths or ratios therefore becomes a closed
 * model with a reason, not an error.
 */
import { type Fields, readFirst } from '../../core/base/read-first.ts';
import { capabilityPointsPerSecond, isCapabilityUsable } from '../../core/contracts/video/capability/availability.ts';
import { choiceValues, fieldSchemas, firstField } from '../../core/contracts/video/capability/field-schemas.ts';
import { videoCapabilityLabel } from '../../core/contracts/video/capability/labels.ts';
import { capabilityModelId } from '../../core/contracts/video/capability/model-ids.ts';
import { readNumber } from '../../core/contracts/video/capability/read-record.ts';
import { videoTierOptionOf } from '../../core/contracts/video/capability/tiers.ts';
import type { VideoModel } from './video-model.ts';

/** One of the models that are sold by edition and resolution. What it can do stands in its own field descriptions. */
export function tierModel(capability: Fields): VideoModel {
  const schemas = fieldSchemas(capability);
  const field = (...names: string[]) => firstField(schemas, names)?.schema ?? {};
  const [duration, ratio, pictures] = [
    field('duration', 'duration_seconds'),
    field('aspect_ratio', 'aspectRatio', 'ratio'),
    field('image_urls', 'images', 'image_refs', 'urls'),
  ];
  const durations = secondsOf(duration);
  const ratios = choicesOf(ratio).filter((choice) => typeof choice === 'string');
  const resolution = `${videoTierOptionOf(capability)?.resolution}p`;
  // A form could offer no valid choice without a length or a ratio, so this closes the model even
  // where the capability counts as usable.
  const canBeFilled = durations.length > 0 && ratios.length > 0;
  const isUsable = isCapabilityUsable(capability) && canBeFilled;
  const preferred = readNumber(defaultOf(duration));
  const label = videoCapabilityLabel(capability);
  const closedText = String(readFirst(capability, ['disabled_reason', 'disabledReason']) ?? `${label} 暂不可用`);
  // Only an explicit false means no: an entry that doesn't say takes pictures, and one picture
  // where its schema gives no maximum.
  const takesPictures = readFirst(capability, ['supports_image_input', 'supportsImageInput']) !== false;
  // A default counts only if it is among the choices: with lengths 5 and 10 and a default of 8,
  // the film starts at 5.
  return {
    id: capabilityModelId(capability),
    label,
    family: 'tier',
    capability,
    disabledReason: isUsable ? '' : closedText,
    pointsPerSecond: capabilityPointsPerSecond(capability) ?? null,
    durations,
    ratios,
    resolutions: [resolution],
    defaults: {
      duration: durations.includes(preferred) ? preferred : (durations[0] ?? 0),
      ratio: ratios.find((choice) => choice === defaultOf(ratio)) ?? ratios[0] ?? '',
      resolution,
    },
    most: { image: takesPictures ? readNumber(pictures.maxItems ?? pictures.max_items ?? 1) : 0, video: 0, audio: 0 },
    takesFrames: false,
  };
}

const choicesOf = (schema: Fields) => choiceValues(readFirst(schema, ['enum', 'options', 'values']));
const defaultOf = (schema: Fields) => readFirst(schema, ['default', 'default_value', 'defaultValue']);

/** The lengths that are listed, else all whole seconds between the bounds. */
function secondsOf(schema: Fields): number[] {
  // Values that are no whole numbers are dropped; if none is left, the bounds decide.
  const listed = choicesOf(schema).map(readNumber).filter(Number.isInteger);
  if (listed.length > 0) return listed;
  const [from, to] = [readNumber(schema.minimum ?? schema.min), readNumber(schema.maximum ?? schema.max)];
  // From 4 to 8 the length is 5, which gives 4, 5, 6, 7, 8. Bounds in the wrong order give no
  // lengths, and so a closed model.
  return Number.isInteger(from) && to >= from ? Array.from({ length: to - from + 1 }, (_, index) => from + index) : [];
}
