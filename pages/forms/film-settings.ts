import type { DirectorScript } from './workspace-page.ts';

export interface FilmSettings {
  duration: number;
  ratio: string;
  resolution: string;
}

/** What a video model offers. */
export interface FilmChoices {
  label: string;
  /** In seconds. */
  durations: readonly number[];
  ratios: readonly string[];
  resolutions: readonly string[];
  defaults: FilmSettings;
  /** How many references it takes. */
  most: { readonly image: number };
  /** Absent where the seller doesn't choose between a film with sound and one without. */
  takesSound?: boolean;
}

/** What of the wishes the model offers, and what comes nearest to the others. */
export function settingsFor(
  { durations, ratios, resolutions, defaults }: FilmChoices,
  { duration, ratio, resolution }: Partial<FilmSettings>,
): FilmSettings {
  return {
    duration: duration === undefined ? defaults.duration : nearestLength(durations, duration),
    ratio: ratios.find((offered) => offered === ratio) ?? defaults.ratio,
    resolution: resolutions.find((offered) => isSameText(offered, resolution)) ?? defaults.resolution,
  };
}

/** A film that is a little shorter is nearer to the wish than the usual one. */
export function nearestLength(offered: readonly number[], wish: number): number {
  const distance = (seconds: number) => Math.abs(seconds - wish);
  return offered.toSorted((one, other) => distance(one) - distance(other))[0] ?? wish;
}

const isSameText = (one: string, other = '') => one.toLowerCase() === other.toLowerCase();

/** What of a script the model can't take, in the seller's words; '' when it takes all of it. */
export function leftOutOfScript(model: FilmChoices, { imageRefs, settings }: DirectorScript): string {
  const { durationSeconds, aspectRatio, resolution, generateAudio } = settings;
  const { most, durations, ratios, resolutions, takesSound } = model;
  const left = [
    imageRefs.length > most.image && (most.image > 0 ? `第 ${most.image} 张之后的参考图` : '参考图'),
    !durations.includes(durationSeconds) && `${durationSeconds} 秒时长`,
    !ratios.includes(aspectRatio) && `${aspectRatio} 比例`,
    !resolutions.some((offered) => isSameText(offered, resolution)) && `${resolution} 分辨率`,
    takesSound === false && generateAudio && '声音',
  ].filter(Boolean);
  return left.length > 0 ? `${model.label} 不支持脚本中的：${left.join('、')}，已改用该模型的设置` : '';
}
