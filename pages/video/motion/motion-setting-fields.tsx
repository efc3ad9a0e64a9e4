/*
 * Offers the resolution, the quality and three numeric settings of a film, with choices and ranges
 * taken from the parsed capability. It shows the draft's settings filled up with the service's
 * defaults, but reports only what the seller has touched. The folded part sums itself up in its
 * title line, so strengths that differ from the defaults can be seen while it is closed.
 */
import type {
  MotionNumericField,
  MotionTransferCapabilityView,
} from '../../core/contracts/video/motion-transfer/capability.ts';
import { Fold, NumberField, Segmented } from '../../ui/index.ts';
import { type MotionDraft, type MotionSettings, motionSettings } from './motion-form.ts';

type MotionSettingFieldsProps = {
  view: MotionTransferCapabilityView;
  draft: MotionDraft;
  onChange: (changes: Partial<MotionDraft>) => void;
};

/**
 * The keys are the values that go into the settings; the labels are only shown.
 */
const qualityLabels = { fast: '快速', quality: '高质量' };

/**
 * The order here is that of the fields and also of the strengths in the summary.
 */
const numbers: readonly [field: MotionNumericField, label: string, unit?: string][] = [
  ['frame_rate', '帧率', '帧/秒'],
  ['jitter_strength', '抖动强度'],
  ['pose_strength', '姿势强度'],
];

/** Those that aren't as the service suggests. They may have been meant for the last film. */
const chosenStrengths = ({ defaults }: MotionTransferCapabilityView, { settings }: MotionDraft) =>
  numbers
    .filter(([field]) => field !== 'frame_rate' && (settings[field] ?? defaults[field]) !== defaults[field])
    .map(([field, label]) => `${label} ${settings[field]}`);

export function MotionSettingFields({ view, draft, onChange }: MotionSettingFieldsProps) {
  const settings = motionSettings(view, draft);
  // Adds to `draft.settings`, not to the filled-up `settings`: storing those would freeze defaults
  // that the seller never chose.
  const change = (changes: Partial<MotionSettings>) => onChange({ settings: { ...draft.settings, ...changes } });
  return (
    <>
      <Segmented
        label="分辨率"
        options={view.options.resolutions}
        value={settings.resolution}
        onChange={(resolution) => change({ resolution })}
      />
      <Segmented
        label="质量"
        options={view.options.qualityModes.map((value) => ({ value, label: qualityLabels[value] }))}
        value={settings.quality_mode}
        onChange={(mode) => change({ quality_mode: mode })}
      />
      <Fold title="高级设置" summary={[`${settings.frame_rate} 帧/秒`, ...chosenStrengths(view, draft)].join(' · ')}>
        {numbers.map(([field, label, unit]) => {
          // Without a range for the field all three are undefined; then it shows no note and sets
          // no limits.
          const { min, max, step } = view.numeric[field] ?? {};
          return (
            <NumberField
              key={field}
              label={label}
              note={min !== undefined && `${min}–${max}`}
              {...(unit && { unit })}
              {...(min !== undefined && max !== undefined && step !== undefined && { min, max, step })}
              value={settings[field]}
              onChange={(value) => change({ [field]: value })}
            />
          );
        })}
      </Fold>
    </>
  );
}
