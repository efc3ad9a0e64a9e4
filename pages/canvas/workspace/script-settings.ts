import type { Fields } from '../../core/base/read-first.ts';
import { type FilmChoices, leftOutOfScript, settingsFor } from '../../forms/film-settings.ts';
import type { DirectorScript } from '../../forms/workspace-page.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { mostReferences } from '../runs/generation-preparation.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from '../settings/model-routes.ts';
import { normalizeCanvasSettings } from '../settings/normalize-settings.ts';
import { canvasSpecOptions, takesSound } from '../settings/spec-options.ts';

/** What the model of a film's card takes of a script. */
interface ScriptSettings {
  /** What the composer shows. */
  form: CanvasGenerationForm;
  /** The same, as the card keeps it. */
  settings: Fields;
  pictures: DirectorScript['imageRefs'];
  /** Names the rest; '' when there is none. */
  leftOut: string;
}

/** `form` is that of the card until now, which `pictureCount` pictures feed already. */
export function settingsOfScript(
  film: CanvasNode,
  routes: readonly CanvasModelRoute[],
  form: CanvasGenerationForm,
  script: DirectorScript,
  pictureCount: number,
): ScriptSettings {
  const { durationSeconds, aspectRatio, resolution: wanted, generateAudio } = script.settings;
  const route = routes.find(({ key }) => key === form.model);
  const choices = route && choicesOf(film, route, form, script, pictureCount);
  const wishes = { duration: durationSeconds, ratio: aspectRatio, resolution: wanted };
  const { duration, ratio, resolution } = choices ? settingsFor(choices, wishes) : wishes;
  const own = { duration_seconds: duration, generate_audio: generateAudio && choices?.takesSound !== false };
  const hasOtherModel = form.model !== film.editor_state?.logical_model_key;
  return {
    form: { ...form, ratio, resolution, params: { ...form.params, ...own } },
    settings: {
      ...normalizeCanvasSettings(film, routes, hasOtherModel ? form.model : undefined),
      ...own,
      aspect_ratio: ratio,
      resolution,
    },
    pictures: script.imageRefs.slice(0, choices?.most.image),
    leftOut: choices ? leftOutOfScript(choices, script) : '',
  };
}

function choicesOf(
  film: CanvasNode,
  route: CanvasModelRoute,
  { ratio, resolution, params }: CanvasGenerationForm,
  { settings }: DirectorScript,
  pictureCount: number,
): FilmChoices {
  const { resolutions, ratios, durations } = canvasSpecOptions(film, route, resolution);
  const { display_name, key, field_schema: schema, duration_source } = route;
  // Without a list the seller types the length, unless it is that of a connected video.
  const isTyped = Boolean(schema) && durations.length === 0 && duration_source !== 'reference_video';
  return {
    label: display_name ?? key,
    durations: isTyped ? [settings.durationSeconds] : durations,
    ratios,
    resolutions,
    defaults: { duration: Number(params.duration_seconds), ratio, resolution },
    most: { image: Math.max(0, mostReferences(route) - pictureCount) },
    takesSound: takesSound(route),
  };
}
