/*
 * Gives the choices for a video order: models, picture ratios and durations, picked by the model's
 * value. OMNI goes by two values. The lookup of its entry, its ratios and its default duration
 * treat them alike, but each has a duration list of its own.
 */
import { type Option, ratioOptions } from './option-lists.ts';

interface VideoModel extends Option {
  points: string;
  /** Closed: only earlier tasks still show its name. */
  disabled?: boolean;
}

/** The video models of the older route. */
const videoModels: readonly VideoModel[] = [
  { value: 'video_grok_imagine', label: 'GROK 视频', points: '1', disabled: true, note: '已下线' },
  { value: 'video_omni', label: 'OMNI', points: '服务端返回' },
  { value: 'veo3.1-fast', label: 'VEO3.1 Fast', points: '5', disabled: true, note: '上游维护中' },
];

/** The pages submit OMNI as `video_google_omni`. */
const isOmni = (model: string) => model === 'video_google_omni' || model === 'video_omni';

/**
 * Both OMNI values find the one entry stored as `video_omni`, so the result's `value` can differ
 * from the argument. An unknown model gives undefined.
 */
export function videoModelOf(model: string): VideoModel | undefined {
  return videoModels.find(({ value }) => value === (isOmni(model) ? 'video_omni' : model));
}

export function videoModelLabel(model: string): string {
  return videoModelOf(model)?.label ?? '视频模型';
}

/**
 * Disabled models drop out here but stay in `videoModels`, where `videoModelLabel` still finds
 * their names. OMNI is copied with the submitted value, which leaves the stored entry unchanged.
 */
export const videoModelOptions: readonly VideoModel[] = videoModels
  .filter(({ disabled }) => !disabled)
  .map((model) => (model.value === 'video_omni' ? { ...model, value: 'video_google_omni' } : model));

export function isSelectableVideoModel(model: string): boolean {
  return isOmni(model) || model === 'video_grok_imagine';
}

export function videoRatioOptionsForModel(model: string): readonly string[] {
  return isOmni(model) ? ['9:16', '16:9'] : ratioOptions;
}

interface DurationOption extends Option {
  points: string;
}

const seconds = (value: number, points = '服务端返回'): DurationOption => ({
  value: String(value),
  label: `${value}秒`,
  points,
});

const videoDurationOptions: readonly DurationOption[] = [
  seconds(6, '1'),
  seconds(10, '2'),
  seconds(15, '3'),
  seconds(20, '4'),
  seconds(30, '6'),
];

const ombrixVideo41DurationOptions: readonly DurationOption[] = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map((value) =>
  seconds(value),
);

const googleOmniDurationOptions = [4, 6, 8, 10].map((value) => seconds(value));

/**
 * The two OMNI values part here: `video_omni` offers 1 to 10 seconds, `video_google_omni` only 4,
 * 6, 8 and 10.
 */
export function videoDurationOptionsForModel(model: string): readonly DurationOption[] {
  if (model === 'video_omni') return ombrixVideo41DurationOptions;
  return model === 'video_google_omni' ? googleOmniDurationOptions : videoDurationOptions;
}

/**
 * Has to be a value of the model's own duration list: '10' is in both OMNI lists, '6' in the
 * general one.
 */
export function defaultVideoDuration(model: string): string {
  return isOmni(model) ? '10' : '6';
}
