import type { Fields } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { nearestLength } from '../../forms/film-settings.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from './model-routes.ts';
import {
  canvasExtraFields,
  canvasSpecOptions,
  fieldKey,
  isModelField,
  isSchemaRoute,
  isUsableRoute,
  qualitiesOf,
  takesSound,
  workflowImageModel,
} from './spec-options.ts';

type Settings = Pick<CanvasNode, 'type' | 'editor_state'>;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** The settings without what belongs to one video model only. */
export function withoutModelFields(node: Settings, routes: readonly CanvasModelRoute[]): Fields {
  const settings = { ...node.editor_state };
  if (node.type !== 'video') return settings;
  for (const name of routes.flatMap(canvasExtraFields)) if (!isModelField(name)) delete settings[name];
  return settings;
}

/**
 * The settings of a card, with everything filled that its model asks for. `routes` are those of the card. Stored values
 * stay, also when the model no longer offers them: the seller is told so before a run. With `newModel` only what the new
 * model offers too is kept, and of a film's length what comes nearest.
 */
export function normalizeCanvasSettings(
  node: Settings,
  routes: readonly CanvasModelRoute[],
  newModel?: string,
): Fields {
  const isSwitching = newModel !== undefined;
  const candidates = routes.filter((route) => isUsableRoute(node, route));
  const base = isSwitching ? withoutModelFields(node, routes) : { ...node.editor_state };
  const model = newModel || textOf(base.logical_model_key) || candidates[0]?.key || '';
  const route = candidates.find(({ key }) => key === model);
  const count = isSwitching ? 1 : Number(base.generate_count || 1);

  const keep = (wanted: unknown, offered: readonly string[]) => {
    const isKept = isSwitching ? offered.includes(textOf(wanted)) : (wanted ?? undefined) !== undefined;
    return isKept ? textOf(wanted) : undefined;
  };
  const { resolutions } = canvasSpecOptions(node, route, '', count);
  const resolution = keep(wantedResolution(node, model, route, base), resolutions) ?? resolutions[0] ?? '';
  const { ratios, durations } = canvasSpecOptions(node, route, resolution, count);
  const seconds = base.duration_seconds ?? durations[0];
  const hasSound = node.editor_state?.generate_audio === true && (!isSwitching || takesSound(route));
  const ratio = keep(base.aspect_ratio, ratios) ?? (ratios.includes('1:1') ? '1:1' : (ratios[0] ?? ''));

  return {
    ...base,
    ...(route && isSchemaRoute(route) && modelFields(route, base, isSwitching)),
    logical_model_key: model,
    resolution,
    aspect_ratio: ratio,
    quality: isSwitching ? undefined : base.quality,
    generate_count: count,
    ...(node.type === 'video' && {
      duration_seconds: isSwitching && seconds ? nearestLength(durations, Number(seconds)) : seconds,
      generate_audio: hasSound,
    }),
  };
}

/** The settings of a card for a model, which keeps of the form what it offers, too. A quality belongs to one model. */
export function settingsForModel(
  node: Settings,
  routes: readonly CanvasModelRoute[],
  { model, ratio, resolution, params }: CanvasGenerationForm,
  key: string,
): Fields {
  const { duration_seconds, generate_audio } = params;
  const film = node.type === 'video' && { duration_seconds, generate_audio };
  // The size is that of the last run.
  const chosen = { ...node.editor_state, aspect_ratio: ratio, resolution, size: '', ...film };
  const qualities = model === key ? qualitiesOf(routes.find((route) => route.key === key)) : [];
  return {
    ...normalizeCanvasSettings({ ...node, editor_state: chosen }, routes, key),
    quality: qualities.find((offered) => offered === params.quality),
  };
}

/** Image models keep their resolution as a size. */
function wantedResolution({ type }: Settings, model: string, route: CanvasModelRoute | undefined, base: Fields) {
  if (type === 'image' && model !== workflowImageModel) return base.size || base.resolution;
  return isSchemaRoute(route) ? (base.resolution ?? base.size) : base.resolution;
}

function modelFields(route: CanvasModelRoute, base: Fields, isSwitching: boolean): Fields {
  const names = canvasExtraFields(route);
  const defaults = (ofModel: boolean) =>
    Object.fromEntries(
      names
        .filter((name) => isModelField(name) === ofModel && route.field_schema?.[name]?.default !== undefined)
        .map((name) => [fieldKey(name), route.field_schema?.[name]?.default]),
    );
  const held = isSwitching
    ? {}
    : Object.fromEntries(names.filter((name) => !isModelField(name) && name in base).map((name) => [name, base[name]]));
  return {
    ...held,
    params: { ...defaults(true), ...(!isSwitching && recordOrEmpty(base.params)) },
    video_fields: { ...defaults(false), ...held, ...(!isSwitching && recordOrEmpty(base.video_fields)) },
  };
}

/** What the composer edits of settings. */
export function canvasGenerationForm(settings: Fields, prompt: string): CanvasGenerationForm {
  return {
    model: textOf(settings.logical_model_key),
    prompt,
    prompt_text: prompt,
    ratio: textOf(settings.aspect_ratio),
    resolution: textOf(settings.resolution),
    format: '',
    count: Number(settings.generate_count || 1),
    image_refs: [],
    params: {
      ...recordOrEmpty(settings.params),
      ...recordOrEmpty(settings.video_fields),
      duration_seconds: settings.duration_seconds,
      generate_audio: settings.generate_audio,
      quality: settings.quality,
    },
  };
}
