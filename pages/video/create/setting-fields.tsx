/*
 * Draws the controls for length, ratio and resolution from the lists of the model and the values
 * that `settingsOf` makes of the draft. A change goes up as a partial draft with just the one key.
 * The control depends on the options: a number field for consecutive seconds, a select for several
 * other values, and plain text when there is nothing to choose.
 */
import { Field, NumberField, Select } from '../../ui/index.ts';
import type { VideoModel } from '../models/video-model.ts';
import s from './create.module.css';
import { noneLeft, settingsOf, type VideoDraft } from './video-draft.ts';

type SettingFieldsProps = {
  model: VideoModel;
  draft: VideoDraft;
  onChange: (changes: Partial<VideoDraft>) => void;
};

/** Length, ratio and resolution in one row. What can't be chosen is shown as text. */
export function SettingFields({ model, draft, onChange }: SettingFieldsProps) {
  const { duration, ratio, resolution, ...others } = settingsOf(model, draft);
  // A setting that `settingsOf` gives beyond these three lands in `others` and is handed on here
  // instead of being dropped unnoticed.
  noneLeft(others);
  return (
    <div className={s.three}>
      <DurationField
        durations={model.durations}
        value={duration}
        onChange={(seconds) => onChange({ duration: seconds })}
      />
      <Choice
        label="画面比例"
        value={ratio}
        options={model.ratios.map((value) => ({ value, label: value === 'adaptive' ? '自适应' : value }))}
        onChange={(chosen) => onChange({ ratio: chosen })}
      />
      <Choice
        label="分辨率"
        value={resolution}
        options={model.resolutions.map((value) => ({ value, label: value.toUpperCase() }))}
        onChange={(chosen) => onChange({ resolution: chosen })}
      />
    </div>
  );
}

type DurationFieldProps = { durations: readonly number[]; value: number; onChange: (seconds: number) => void };

function DurationField({ durations, value, onChange }: DurationFieldProps) {
  const [from = 0, to = 0] = [durations[0], durations.at(-1)];
  // Expects ascending whole seconds without repeats. [4, 5, 6] is a range, as 6 - 4 equals 3 - 1;
  // [5, 10] is not, as 5 isn't 1, and gets a select. An empty or single-value list is no range
  // either.
  const isRange = durations.length > 1 && to - from === durations.length - 1;
  if (!isRange) {
    const options = durations.map((seconds) => ({ value: String(seconds), label: `${seconds} 秒` }));
    return (
      <Choice label="时长" value={String(value)} options={options} onChange={(chosen) => onChange(Number(chosen))} />
    );
  }
  return (
    <NumberField label="时长" note={`${from}–${to}`} unit="秒" min={from} max={to} value={value} onChange={onChange} />
  );
}

type ChoiceProps = {
  label: string;
  value: string;
  options: readonly { value: string; label: string }[];
  onChange: (value: string) => void;
};

function Choice({ options, ...field }: ChoiceProps) {
  // With one option its label is shown, and with none the bare value.
  if (options.length > 1) return <Select options={options} {...field} />;
  return (
    <Field label={field.label}>
      <p className={s.fixed}>{options[0]?.label ?? field.value}</p>
    </Field>
  );
}
