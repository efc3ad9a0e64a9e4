/*
 * Shows three linked choices for a picture: model, resolution and ratio. The chosen model's
 * capability gives the resolutions, and the chosen resolution gives the ratios. The fields hold no
 * state, so each choice goes up through `onChange` and returns in `settings`.
 */
import { allImageModelOptions } from '../../core/contracts/image-models/catalogue.ts';
import type { ImageWorkflowCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import { FieldGrid, Select } from '../../ui/index.ts';
import type { OutfitParameters } from '../outfit-models.ts';

type ParameterFieldsProps = {
  /** Stands before the names that screen readers give the fields. */
  area?: string;
  settings: OutfitParameters;
  /**
   * Asked for every model in the list, not just the chosen one, on each rendering.
   */
  capabilityOf: (model: string) => ImageWorkflowCapability;
  disabled: boolean;
  /**
   * Gets just the field that was changed. After a new model, it's up to the caller whether the old
   * resolution and ratio still fit.
   */
  onChange: (changes: Partial<OutfitParameters>) => void;
};

/** Model, size and ratio, as far as the service offers them. */
export function ParameterFields({ area, settings, capabilityOf, disabled, onChange }: ParameterFieldsProps) {
  const { model, resolution, ratio } = settings;
  const { resolutionOptions } = capabilityOf(model);
  // A resolution that the model doesn't list leaves the ratio field without options.
  const ratioOptions = resolutionOptions.find(({ value }) => value === resolution)?.ratioOptions ?? [];
  // Without an area this is undefined, which spreads to nothing, and the visible label names the
  // field.
  const named = (name: string) => area && { 'aria-label': `${area}${name}` };
  return (
    <>
      <Select
        label="生成模型"
        {...named('生成模型')}
        value={model}
        options={allImageModelOptions.map(({ value, label }) => {
          const { available, message } = capabilityOf(value);
          // A model that can't be used stays in the list, greyed out, with the service's message
          // as its tooltip.
          return { value, label, disabled: !available, ...(!available && { title: message }) };
        })}
        disabled={disabled}
        onChange={(chosen) => onChange({ model: chosen })}
      />
      <FieldGrid>
        <Select
          label="清晰度"
          {...named('图片清晰度')}
          value={resolution}
          options={resolutionOptions.map(({ value, label, disabled: isClosed, disabledReason }) => ({
            value,
            label,
            disabled: isClosed,
            ...(disabledReason && { title: disabledReason }),
          }))}
          disabled={disabled}
          onChange={(chosen) => onChange({ resolution: chosen })}
        />
        <Select
          label="图片比例"
          {...named('图片比例')}
          value={ratio}
          options={ratioOptions}
          disabled={disabled}
          onChange={(chosen) => onChange({ ratio: chosen })}
        />
      </FieldGrid>
    </>
  );
}
