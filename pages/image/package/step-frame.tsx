import type { ReactNode } from 'react';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { imageModelRatioOptions } from '../../core/contracts/image-models/catalogue.ts';
import type { ImageWorkflowView } from '../../core/tasks/image-requests/workflow-run.ts';
import { capabilityTierOptions, tierOption, withChosenOption } from '../../forms/fields/tier-and-ratio.ts';
import { Check, Segmented, Select } from '../../ui/index.ts';
import { olderRatios, type PackageOptions } from './package-options.ts';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';
import { type PackageStep, packageSteps } from './package-steps.ts';

export interface StepProps extends PackageParts {
  options: PackageOptions;
  workflows: Readonly<Record<PackageStep, ImageWorkflowView>>;
  /** The ways to the other steps. */
  children: ReactNode;
}

type StepFrameProps = StepProps & {
  step: PackageStep;
  title: string;
  note: string;
  /** What the step is called beside its tick. */
  name: string;
  fields: ReactNode;
  result: string;
};

/** The settings of a step, with its tick above and what it will make below. */
export function StepFrame({ step, title, note, name, options, form, fields, result, children }: StepFrameProps) {
  const { enabled } = options;
  return (
    <div className={s.step}>
      <header>
        <div>
          <h2>{title}</h2>
          <p className="hint">{note}</p>
        </div>
        <Check checked={enabled[step]} onChange={(on) => form.set({ enabled: { ...enabled, [step]: on } })}>
          启用{name}
        </Check>
      </header>
      {fields}
      <footer>
        <p>{result}</p>
        <div className={s.moves}>{children}</div>
      </footer>
    </div>
  );
}

type StepFieldProps = StepProps & { step: PackageStep };

type ModelChoice = { value: string; label: string };

/** On the newer road one model makes all steps: there the choice only says so. */
export function StepModel(props: StepFieldProps & { name: string; models: readonly ModelChoice[]; newer?: string }) {
  const { step, name, models, newer = 'Ombrix3.5', options, form } = props;
  const choice = isOnNewerRoad(options.model)
    ? { value: 'image_gpt_2_5', options: [{ value: 'image_gpt_2_5', label: newer }], disabled: true }
    : { value: options.models[step], options: models };
  return (
    <Select
      label="模型选择"
      aria-label={name}
      {...choice}
      onChange={(model) => form.set({ models: { ...options.models, [step]: model } })}
    />
  );
}

/** The older models have few ratios, those on the newer road the ratios of their tier. */
export function StepRatio({ step, options, workflows, form }: StepFieldProps) {
  const ratio = options.ratios[step];
  const change = (value: string) => form.set({ ratios: { ...options.ratios, [step]: value } });
  if (!isOnNewerRoad(options.model)) {
    return <Segmented label="输出比例" value={ratio} options={olderRatios[step]} onChange={change} />;
  }
  const tier = options.resolutions[step];
  const offered =
    tierOption(workflows[step].capability, tier)?.ratioOptions ?? imageModelRatioOptions(options.model, tier);
  const choices = withChosenOption(offered, ratio, '当前档位不支持，请重新选择');
  return <Select label="输出比例" value={ratio} options={choices} onChange={change} />;
}

/** The tier on the newer road. The older models have none to choose. */
export function StepTier({ step, options, workflows, form }: StepFieldProps) {
  if (!isOnNewerRoad(options.model)) return null;
  const { capability } = workflows[step];
  const tier = options.resolutions[step];
  const ratio = options.ratios[step];
  const option = tierOption(capability, tier);
  const lacksRatio = option && !option.disabled && !(ratio in option.aspectRatioSizes);
  return (
    <Select
      label={`${packageSteps[step].label}分辨率`}
      value={tier}
      options={capabilityTierOptions(capability)}
      error={lacksRatio && `当前档位不支持 ${ratio}，请重新选择比例`}
      onChange={(value) => form.set({ resolutions: { ...options.resolutions, [step]: value } })}
    />
  );
}

/** What the mother image of the newer road means for the sizes. */
export function motherNote(options: PackageOptions, step: PackageStep, grid: string): string {
  return isOnNewerRoad(options.model)
    ? ` 由 1 张 ${options.resolutions[step]} 母图按${grid}裁切，单张尺寸以实际像素为准。`
    : '';
}
