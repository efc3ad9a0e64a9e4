import {
  imageModelOptions,
  ombrix21ImageModelOption,
  ombrix25ImageModelOption,
} from '../core/contracts/image-models/catalogue.ts';
import type { TierCapability } from '../forms/fields/tier-and-ratio.ts';
import { Select } from '../ui/index.ts';

const [ombrix20, ...laterModels] = imageModelOptions;
const models = [ombrix20, ombrix21ImageModelOption, ombrix25ImageModelOption, ...laterModels].filter(
  (option) => option !== undefined,
);

type ModelSelectProps = {
  model: string;
  /** Of the 3.5 model. */
  capability: TierCapability;
  onChange: (model: string) => void;
};

export function ModelSelect({ model, capability, onChange }: ModelSelectProps) {
  const isClosed = (value: string) => value === 'image_gpt_2_5' && !capability.available;
  return (
    <Select
      label="图片模型"
      value={model}
      options={models.map(({ value, label }) => ({
        value: String(value),
        label: isClosed(value) ? `${label}（暂不可用）` : label,
        disabled: isClosed(value),
      }))}
      hint={model === 'image_gpt_2_5' && capability.message}
      onChange={onChange}
    />
  );
}
