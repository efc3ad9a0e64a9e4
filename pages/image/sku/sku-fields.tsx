/*
 * Draws the entry fields for pack sizes, style, reference mode, model, ratio and resolution. The
 * form belongs to the parent: values come in as props, and each control hands back only the fields
 * it changes. ModelFields takes its choices from the capability on the newer road and from fixed
 * lists on the older one.
 */
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { FixedSetting } from '../../forms/fields/fixed-setting.tsx';
import {
  capabilityRatioOptions,
  capabilityTierOptions,
  type TierCapability,
} from '../../forms/fields/tier-and-ratio.ts';
import { FieldGrid, NumberField, Options, SectionHead, Segmented, Select } from '../../ui/index.ts';
import { ModelSelect } from '../model-select.tsx';
import {
  skuQuantityLabel,
  skuQuantityOptions,
  skuRatioOptions,
  skuReferenceModes,
  skuStyleTemplates,
} from './sku-choices.ts';
import { type SkuForm, sizesOf } from './sku-orders.ts';

/**
 * Stands among the numeric sizes in the list of options. The form itself keeps it as
 * hasCustomSize, so sizes stays a list of numbers.
 */
const custom = 'custom';
const sizeOptions = [...skuQuantityOptions, { value: custom, label: '自定义数量' } as const];

type SkuFieldsProps = {
  form: SkuForm;
  capability: TierCapability;
  onChange: (changes: Partial<SkuForm>) => void;
};

/**
 * The size options are joined for display and split again on change: choosing 1, 5 and custom
 * gives sizes [1, 5] and hasCustomSize true. customSize isn't touched there, so the typed number
 * survives switching the option off and on.
 */
export function SkuFields(props: SkuFieldsProps) {
  const { form, onChange } = props;
  const { sizes, hasCustomSize, customSize, templateId, references, referenceMode } = form;
  // Made from sizesOf, so the hint lists the sizes as the order counts them. A size without a name
  // of its own is written with its number, such as 4支装.
  const labels = sizesOf(form).map(skuQuantityLabel);
  return (
    <>
      <SectionHead title="SKU 参数" />
      <Options
        label="SKU 数量"
        hint={`将生成：${labels.join('、') || '未选择'}`}
        value={[...sizes, ...(hasCustomSize ? [custom] : [])]}
        options={sizeOptions}
        onChange={(chosen) =>
          onChange({
            sizes: chosen.filter((size) => typeof size === 'number'),
            hasCustomSize: chosen.includes(custom),
          })
        }
      />
      {/* Without limits: a number out of range is to be seen, not changed behind the seller's back. */}
      {hasCustomSize && (
        <NumberField
          label="自定义数量"
          note="1–12"
          value={customSize}
          onChange={(size) => onChange({ customSize: size })}
        />
      )}
      <Select
        label="画面风格"
        value={templateId}
        options={skuStyleTemplates.map(({ value, label }) => ({ value, label }))}
        hint={skuStyleTemplates.find(({ value }) => value === templateId)?.description}
        onChange={(style) => onChange({ templateId: style })}
      />
      <Select
        label="参考方式"
        value={references.length > 0 ? referenceMode : undefined}
        options={skuReferenceModes}
        placeholder="无参考图"
        disabled={references.length === 0}
        onChange={(mode) => onChange({ referenceMode: mode })}
      />
      <SectionHead title="输出与执行" />
      <ModelFields {...props} />
    </>
  );
}

/** What one model allows is nothing to another, so ratio and tier start anew with each. */
function ModelFields({ form, capability, onChange }: SkuFieldsProps) {
  // Choosing a model sets all three fields in one change: 2K for image_ombrix2_5, 1K for any
  // other, and the ratio 1:1. Otherwise a resolution picked for the former model could stay
  // behind.
  const { model, resolution, aspectRatio } = form;
  const isNewer = isOnNewerRoad(model);
  // Used only by the segmented control of the older road, where one model goes without 4:5.
  const ratios = model === 'image_ombrix2_5' ? skuRatioOptions.filter((ratio) => ratio !== '4:5') : skuRatioOptions;
  // Shared by two controls of which only one is drawn: Segmented on the older road, Select on the
  // newer.
  const ratio = { label: '图片比例', value: aspectRatio, onChange: (next: string) => onChange({ aspectRatio: next }) };
  // For image_gpt this list isn't shown, as its resolution is fixed at 1K.
  const tiers = isNewer ? capabilityTierOptions(capability) : ['1K', '2K', '4K'];
  return (
    <>
      <ModelSelect
        model={model}
        capability={capability}
        onChange={(chosen) =>
          onChange({ model: chosen, resolution: chosen === 'image_ombrix2_5' ? '2K' : '1K', aspectRatio: '1:1' })
        }
      />
      {!isNewer && <Segmented {...ratio} options={ratios} />}
      <FieldGrid>
        {isNewer && <Select {...ratio} options={capabilityRatioOptions(capability, resolution, aspectRatio)} />}
        {model === 'image_gpt' ? (
          <FixedSetting label="分辨率" value="1K" />
        ) : (
          <Select
            label="分辨率"
            value={resolution}
            options={tiers}
            onChange={(tier) => onChange({ resolution: tier })}
          />
        )}
      </FieldGrid>
    </>
  );
}
