/*
 * Draws the fields of a buyer show and keeps no state of its own. Values come from the show's
 * form, and each edit goes back through change as a patch with a single key. Some fields depend on
 * others: the chosen clarity shapes the list of ratios, and the reference photo and the person
 * switch decide which controls are open.
 */
import { capabilityRatioOptions, capabilityTierOptions, withChosenOption } from '../../forms/fields/tier-and-ratio.ts';
import { Check, FieldGrid, Segmented, Select, TextArea, TextField } from '../../ui/index.ts';
import { BuyerShowImagePicker } from './buyer-show-image-picker.tsx';
import s from './buyer-show-page.module.css';
import { buyerShowStrengthOptions, styleList } from './show-choices.ts';
import type { BuyerShow } from './use-buyer-show.ts';

type ShowFieldsProps = { show: BuyerShow; hasComments: boolean };

/** What the photos start from and how they are to look. */
export function ShowFields({ show, hasComments }: ShowFieldsProps) {
  // withComment lives outside the form and has its own setter, so ticking it doesn't go through
  // change.
  const { form, change, ratioFault, withComment, setWithComment } = show;
  const { capability } = show.workflow;
  // Clarity feeds both its own list and that of the ratios. Choosing another one patches only
  // resolution; the ratio stays, and a fault in it shows at its own field.
  const { ratio, resolution, requirePerson } = form;
  // Closed controls keep their values here: taking the reference away disables strength and the
  // other model without clearing them. The style works alike: with outfit chosen and no person,
  // the list shows its placeholder while the form still holds outfit, which returns when the
  // person is ticked again.
  return (
    <>
      <FieldGrid>
        <BuyerShowImagePicker
          label="商品图"
          isRequired
          file={form.product}
          onChange={(product) => change({ product })}
        />
        <BuyerShowImagePicker
          label="买家参考图"
          file={form.reference}
          onChange={(reference) => change({ reference })}
        />
      </FieldGrid>
      <FieldGrid>
        <TextField
          label="商品名称"
          placeholder="例如：棉质外套"
          value={form.productName}
          onChange={(productName) => change({ productName })}
        />
        <TextField
          label="商品类目"
          placeholder="例如：女装"
          value={form.category}
          onChange={(category) => change({ category })}
        />
      </FieldGrid>
      <TextArea
        label="使用场景"
        rows={3}
        placeholder="例如：周末居家，窗边自然光"
        value={form.scene}
        onChange={(scene) => change({ scene })}
      />
      <FieldGrid>
        <Select
          label="母图清晰度"
          value={resolution}
          options={withChosenOption(capabilityTierOptions(capability, resolution), resolution, '暂不可用')}
          onChange={(chosen) => change({ resolution: chosen })}
        />
        <Select
          label="单张比例"
          value={ratio}
          options={capabilityRatioOptions(capability, resolution, ratio)}
          error={ratioFault}
          onChange={(chosen) => change({ ratio: chosen })}
        />
        <Select label="画面风格" {...styleList(form)} onChange={(style) => change({ style })} />
        <Segmented
          label="参考强度"
          value={form.strength}
          options={buyerShowStrengthOptions}
          disabled={!form.reference}
          onChange={(strength) => change({ strength })}
        />
      </FieldGrid>
      <div className={s.checks}>
        <Check checked={requirePerson} onChange={(chosen) => change({ requirePerson: chosen })}>
          真人出镜
        </Check>
        <Check
          checked={form.regenerateModel}
          title="整组四张使用另一位模特"
          disabled={!form.reference || !requirePerson}
          onChange={(regenerateModel) => change({ regenerateModel })}
        >
          换一位模特
        </Check>
        {hasComments && (
          <Check checked={withComment} onChange={setWithComment}>
            同时生成评语
          </Check>
        )}
      </div>
    </>
  );
}
