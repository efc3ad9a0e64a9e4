/*
 * Offers the image models in a select and keeps those on the newer road closed while the tier
 * capability says they are unavailable. Closed models stay in the list, disabled and marked, so a
 * model already chosen still shows its name.
 */
import { isOnNewerRoad } from '../core/contracts/generation-v2/models.ts';
import {
  imageModelOptions,
  ombrix21ImageModelOption,
  ombrix25ImageModelOption,
} from '../core/contracts/image-models/catalogue.ts';
import type { TierCapability } from '../forms/fields/tier-and-ratio.ts';
import { Select } from '../ui/index.ts';

const [ombrix20, ...laterModels] = imageModelOptions;
/**
 * The first catalogue entry is taken out so that the two separate options can stand second and
 * third. An empty catalogue would leave it undefined, which the filter drops.
 */
const models = [ombrix20, ombrix21ImageModelOption, ombrix25ImageModelOption, ...laterModels].filter(
  (option) => option !== undefined,
);

type ModelSelectProps = {
  model: string;
  /** On the newer road. */
  capability: TierCapability;
  onChange: (model: string) => void;
};

export function ModelSelect({ model, capability, onChange }: ModelSelectProps) {
  const isClosed = (value: string) => isOnNewerRoad(value) && !capability.available;
  return (
    <Select
      label="图片模型"
      value={model}
      options={models.map(({ value, label }) => ({
        value: String(value),
        label: isClosed(value) ? `${label}（暂不可用）` : label,
        disabled: isClosed(value),
      }))}
      hint={isOnNewerRoad(model) && capability.message}
      onChange={onChange}
    />
  );
}
