import type { Fields } from '../../core/base/read-first.ts';
import { type FilmChoices, leftOutOfScript, settingsFor } from '../../forms/film-settings.ts';
import type { DirectorScript } from '../../forms/workspace-page.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { nodeDocumentText } from '../document/node-reading.ts';
import { mostReferences } from '../runs/generation-preparation.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from '../settings/model-routes.ts';
import { canvasSpecOptions, takesSound } from '../settings/spec-options.ts';
import { otherTexts } from './typed-prompts.ts';

interface FilmForm {
  /** What the composer shows. */
  form: CanvasGenerationForm;
  /** The same, as the card keeps it. */
  settings: Fields;
}

/** What the model of a film's card takes of a script. */
interface TakenScript extends FilmForm {
  pictures: DirectorScript['imageRefs'];
  /** Names the rest; '' when there is none. */
  leftOut: string;
}

/** What the model lacks stays as the card has it until now. `pictureCount` pictures feed it already. */
export function settingsOfScript(
  film: CanvasNode,
  routes: readonly CanvasModelRoute[],
  { form, settings }: FilmForm,
  script: DirectorScript,
  pictureCount = 0,
): TakenScript {
  const { durationSeconds, aspectRatio, resolution: wanted, generateAudio } = script.settings;
  const route = routes.find(({ key }) => key === form.model);
  const choices = route && choicesOf(film, route, form, script, pictureCount);
  const wishes = { duration: durationSeconds, ratio: aspectRatio, resolution: wanted };
  const { duration, ratio, resolution } = choices ? settingsFor(choices, wishes) : wishes;
  const own = { duration_seconds: duration, generate_audio: generateAudio && choices?.takesSound !== false };
  return {
    form: { ...form, ratio, resolution, params: { ...form.params, ...own } },
    settings: { ...settings, ...own, aspect_ratio: ratio, resolution },
    pictures: script.imageRefs.slice(0, choices?.most.image),
    leftOut: choices ? leftOutOfScript(choices, script) : '',
  };
}

export const picturesMissing = '脚本的参考图未能全部加入，请补上后再运行';

/** What the film won't have of its script, and what it has besides. `sources` are the cards that feed it, without those of the script. */
export function scriptNotice({ leftOut }: TakenScript, sources: readonly CanvasNode[], isLacking = false): string {
  const isFedByText = sources.some((node) => nodeDocumentText(node).trim() !== '');
  return [leftOut, isLacking && picturesMissing, isFedByText && otherTexts].filter(Boolean).join('；');
}

/** For when the last of them has come. */
export const withoutMissing = (notice: string): string =>
  notice
    .split('；')
    .filter((sentence) => sentence !== picturesMissing)
    .join('；');

/** What feeds a film. */
interface Feeding {
  sources: readonly CanvasNode[];
  prompt: string;
  /** Also those in its composer. */
  photoCount: number;
}

/**
 * What another model takes of a script that the film has already. Nothing is said of one that no longer feeds it. Whatever
 * photos feed the film count as those of the script: the seller may have put them there himself. `wantedCount`: with so
 * many of them none is missing.
 */
export function settingsForNextModel(
  film: CanvasNode,
  routes: readonly CanvasModelRoute[],
  own: FilmForm,
  script: DirectorScript,
  { sources, prompt, photoCount }: Feeding,
): FilmForm & { notice: string; wantedCount: number } {
  const text = script.scriptText.trim();
  const isOfScript = (node: CanvasNode) =>
    Boolean(node.editor_state?.from_script) || nodeDocumentText(node).includes(text);
  const isFed = prompt.includes(text) || sources.some((node) => node.type === 'markdown' && isOfScript(node));
  const isShort = photoCount < script.imageRefs.length;
  const most = mostReferences(routes.find(({ key }) => key === own.form.model));
  const wantedCount = Math.min(script.imageRefs.length, most);
  const taken = settingsOfScript(film, routes, own, isShort ? script : { ...script, imageRefs: [] });
  const others = sources.filter((node) => !isOfScript(node));
  return { ...taken, notice: isFed ? scriptNotice(taken, others, photoCount < wantedCount) : '', wantedCount };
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
