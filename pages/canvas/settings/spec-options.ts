import { isHiddenVideoModelId } from '../../core/contracts/video/capability/model-ids.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isAudioNode } from '../document/node-reading.ts';
import type { CanvasModelRoute, CanvasModelRoutes } from './model-routes.ts';

/** Its ratios depend on the resolution, and its settings on whether one picture is made or several. */
export const workflowImageModel = 'image_gpt_2_5';

type NodeKind = Pick<CanvasNode, 'type' | 'editor_state'>;

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';
const textsOf = (list: unknown) => (Array.isArray(list) ? list.filter(isFilledText) : []);

export const isSchemaRoute = (route: CanvasModelRoute | undefined) => Boolean(route?.field_schema);

/** Whether the seller chooses between a film with sound and one without. */
export const takesSound = (route: CanvasModelRoute | undefined): boolean =>
  route?.field_schema
    ? 'generate_audio' in route.field_schema
    : route?.request_fields?.includes('generate_audio') === true;

/** For an image card the enabled ones, for a video card those that are still offered. */
export const isUsableRoute = ({ type }: NodeKind, route: CanvasModelRoute) =>
  route.enabled === true && !(type === 'video' && isHiddenVideoModelId(route.key));

/** The models that a card may generate with. Text and audio cards have none. */
export function canvasRoutesForNode(node: NodeKind, routes: CanvasModelRoutes | null): readonly CanvasModelRoute[] {
  if (node.type === 'markdown' || isAudioNode(node)) return [];
  const models = routes?.[node.type]?.models ?? [];
  const hasNewerOmni = models.some(({ key, enabled }) => key === 'video_google_omni' && enabled === true);
  return models.filter(
    (route) => isUsableRoute(node, route) && !(node.type === 'video' && hasNewerOmni && route.key === 'video_omni'),
  );
}

export interface CanvasSpecOptions {
  resolutions: readonly string[];
  ratios: readonly string[];
  counts: readonly number[];
  /** Whole seconds; only for videos. */
  durations: readonly number[];
}

/** What the model offers a card at this resolution and for this many results. */
export function canvasSpecOptions(
  node: NodeKind,
  route: CanvasModelRoute | undefined,
  resolution: string,
  count = 1,
): CanvasSpecOptions {
  const isOpen = route && node.type !== 'markdown' && !isAudioNode(node) && isUsableRoute(node, route);
  if (!isOpen) return { resolutions: [], ratios: [], counts: [], durations: [] };
  return {
    ...picturesOf(node, route, resolution, count),
    counts: countsOf(node, route),
    durations: node.type === 'video' ? durationsOf(route) : [],
  };
}

function picturesOf(
  { type }: NodeKind,
  route: CanvasModelRoute,
  resolution: string,
  count: number,
): Pick<CanvasSpecOptions, 'resolutions' | 'ratios'> {
  if (type === 'video' && isSchemaRoute(route)) {
    const { enum_options: options } = route;
    return {
      resolutions: textsOf(options?.resolution ?? options?.size),
      ratios: textsOf(options?.aspect_ratio ?? options?.aspectRatio),
    };
  }
  if (route.key === workflowImageModel) {
    const offered = (workflowFor(route, count)?.resolution_options ?? []).filter(({ available }) => available === true);
    const sizes = offered.find((option) => option.resolution === resolution)?.aspect_ratio_sizes ?? {};
    return {
      resolutions: offered.map((option) => option.resolution),
      ratios: Object.keys(sizes).filter((ratio) => sizes[ratio]),
    };
  }
  const resolutions = type === 'image' ? (route.resolutions ?? route.sizes) : route.resolutions;
  return { resolutions: textsOf(resolutions), ratios: textsOf(route.aspect_ratios) };
}

function workflowFor(route: CanvasModelRoute, count: number) {
  const id = count > 1 ? 'multi_image' : 'poster';
  return route.workflows?.find((workflow) => workflow.id === id && workflow.available === true);
}

function countsOf({ type }: NodeKind, route: CanvasModelRoute): number[] {
  const most = Number(route.limits?.max_generate_count ?? 1);
  if (!Number.isInteger(most) || most < 1) return [];
  const counts = Array.from({ length: type === 'video' ? 1 : Math.min(most, 4) }, (_, index) => index + 1);
  return route.key === workflowImageModel ? counts.filter((count) => workflowFor(route, count)) : counts;
}

/** How carefully a picture can be made. */
export const qualitiesOf = (route: CanvasModelRoute | undefined): string[] =>
  route?.request_fields?.includes('quality') ? textsOf(route.limits?.quality_options ?? route.limits?.qualities) : [];

/** A range of more than two minutes would be no list to choose from. */
const longestRange = 120;

function durationsOf(route: CanvasModelRoute): number[] {
  if (isSchemaRoute(route)) {
    const { enum_options: options } = route;
    return (options?.duration ?? options?.duration_seconds ?? []).map(Number).filter((seconds) => seconds > 0);
  }
  const limit = route.limits?.duration_seconds;
  if (Array.isArray(limit)) return limit.filter((seconds) => Number.isInteger(seconds) && seconds > 0);
  const { min, max } = (limit ?? {}) as { min?: unknown; max?: unknown };
  const isRange = isWhole(min) && isWhole(max) && min > 0 && max >= min && max - min <= longestRange;
  return isRange ? Array.from({ length: max - min + 1 }, (_, index) => min + index) : [];
}

const isWhole = (value: unknown): value is number => Number.isInteger(value);

/** They have controls of their own. */
const knownFields = ['aspect_ratio', 'aspectRatio', 'resolution', 'size', 'duration', 'duration_seconds', 'prompt'];

/** Marks a setting that only the model knows. */
const modelPrefix = 'params.';

export const isModelField = (name: string) => name.startsWith(modelPrefix);
export const fieldKey = (name: string) => (isModelField(name) ? name.slice(modelPrefix.length) : name);

/** All settings that a model describes, in its order. */
export const schemaFields = ({ field_schema, enum_options }: CanvasModelRoute) => [
  ...new Set([...Object.keys(field_schema ?? {}), ...Object.keys(enum_options ?? {})]),
];

/** Those that the composer has no control of its own for, as far as something can be chosen. */
export const canvasExtraFields = (route: CanvasModelRoute | undefined): string[] =>
  route
    ? schemaFields(route).filter(
        (name) =>
          !knownFields.includes(name) &&
          (route.field_schema?.[name]?.type === 'boolean' || (route.enum_options?.[name]?.length ?? 0) > 0),
      )
    : [];
