/*
 * Settles which voice, emotion, ratio and subtitle style count, from the view's raw choices and
 * the service's options. Nothing is written back: a withdrawn choice stays in the view and counts
 * again once it is offered again.
 */
import { unknownOptions } from './options.ts';
import type { PresenterView } from './presenter-base.ts';
import { builtInRatios, usualStyleId } from './presenter-form.ts';
import { type Emotion, emotionsOfVoice, type PresenterVoice } from './voices.ts';

/** What the seller has chosen, as far as the service offers it; else the first that it offers. */

export function chosenVoice({
  options,
  voiceId,
}: Pick<PresenterView, 'options' | 'voiceId'>): PresenterVoice | undefined {
  const voices = options?.voices.filter(({ enabled }) => enabled) ?? [];
  return voices.find(({ id }) => id === voiceId) ?? voices[0];
}

/** Speaks in place of the seller's own choice, which the service has withdrawn. */
export function replacingVoice(view: Pick<PresenterView, 'options' | 'voiceId'>): PresenterVoice | undefined {
  // '' means that the seller hasn't chosen, so nothing is replaced. With 'v2' chosen but disabled
  // and 'v1' enabled, this gives 'v1'; with no voice enabled it gives undefined.
  const voice = chosenVoice(view);
  return view.voiceId === '' || voice?.id === view.voiceId ? undefined : voice;
}

export const offeredEmotions = (view: Pick<PresenterView, 'options' | 'voiceId'>): Emotion[] =>
  emotionsOfVoice(view.options?.emotions ?? [], chosenVoice(view));

/**
 * Depends on the voice that counts, so another voice can change the emotion while `emotionId`
 * stays the same.
 */
export function chosenEmotion(view: Pick<PresenterView, 'options' | 'voiceId' | 'emotionId'>): Emotion | undefined {
  const emotions = offeredEmotions(view);
  return emotions.find(({ id }) => id === view.emotionId) ?? emotions[0];
}

export const offeredRatios = ({ options }: Pick<PresenterView, 'options'>): string[] =>
  options?.ratios.length ? options.ratios : builtInRatios;

export const chosenRatio = ({ options, ratio }: Pick<PresenterView, 'options' | 'ratio'>): string =>
  ratio || options?.ratios[0] || '';

/** '' when the service offers none. */
export function chosenStyle({
  options = unknownOptions,
  subtitleStyle,
}: Pick<PresenterView, 'options' | 'subtitleStyle'>) {
  const styles = options.subtitleStyles.filter(({ enabled }) => enabled);
  return (styles.find(({ id }) => id === subtitleStyle) ?? styles[0])?.id ?? '';
}

/**
 * '' stands for no subtitles. With subtitles on it falls back to `usualStyleId` when no style is
 * enabled.
 */
export const sentStyle = (view: Pick<PresenterView, 'options' | 'subtitleStyle' | 'hasSubtitles'>): string =>
  view.hasSubtitles ? chosenStyle(view) || usualStyleId : '';
