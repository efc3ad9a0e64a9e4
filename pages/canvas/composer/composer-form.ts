/*
 * Works out what the composer offers for a model, and what the form becomes after a choice. The
 * offers start from the spec options of the route; for image cards two fixed lists narrow them and
 * set their order.
 */
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from '../settings/model-routes.ts';
import { canvasGenerationForm, settingsForModel } from '../settings/normalize-settings.ts';
import { canvasSpecOptions, qualitiesOf } from '../settings/spec-options.ts';

/** Image models name more than a seller can choose from at a glance. */
const imageRatios = ['auto', '1:1', '4:3', '3:4', '4:5', '9:16', '16:9', '3:2', '2:3', '21:9'];
const imageResolutions = ['1K', '2K', '4K'];

export interface ComposerChoices {
  ratios: readonly string[];
  resolutions: readonly string[];
  /**
   * Empty for a card that isn't an image.
   */
  qualities: readonly string[];
  durations: readonly number[];
}

/** What the composer offers for the model and resolution of the form. */
export function composerChoices(
  node: CanvasNode,
  route: CanvasModelRoute | undefined,
  form: CanvasGenerationForm,
): ComposerChoices {
  // The resolution is passed on because a model may have other ratios at 4K than at 1K.
  const { ratios, resolutions, durations } = canvasSpecOptions(node, route, form.resolution, 1);
  const isImage = node.type === 'image';
  return {
    ratios: isImage ? imageRatios.filter((ratio) => ratios.includes(ratio)) : ratios,
    resolutions: isImage ? imageResolutions.filter((resolution) => resolutions.includes(resolution)) : resolutions,
    qualities: isImage ? qualitiesOf(route) : [],
    durations,
  };
}

/**
 * The settings for the new model are worked out first and then turned back into a form, with the
 * prompt carried over unchanged.
 */
export const withModel = (
  node: CanvasNode,
  routes: readonly CanvasModelRoute[],
  form: CanvasGenerationForm,
  key: string,
): CanvasGenerationForm => canvasGenerationForm(settingsForModel(node, routes, form, key), form.prompt);

/** Keeps the ratio when the new resolution has it too. */
export function withResolution(
  node: CanvasNode,
  route: CanvasModelRoute | undefined,
  form: CanvasGenerationForm,
  resolution: string,
): CanvasGenerationForm {
  const { ratios } = canvasSpecOptions(node, route, resolution, 1);
  // Going from 3:4 to a resolution with only 16:9 gives 16:9; with no ratios at all it gives ''.
  return { ...form, resolution, ratio: ratios.includes(form.ratio) ? form.ratio : (ratios[0] ?? '') };
}

/**
 * Copies the params as well, so the form passed in stays as it was.
 */
export const withParam = (form: CanvasGenerationForm, name: string, value: unknown): CanvasGenerationForm => ({
  ...form,
  params: { ...form.params, [name]: value },
});
