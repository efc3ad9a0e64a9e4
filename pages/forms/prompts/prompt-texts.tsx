/*
 * Picks the text fields of a page and, for detail and product pages, lets a mode selection decide
 * which of them appear. The mode lives in the form's choices, so a change redraws the fields at
 * once, while typed texts are bound to the draft by page, market and field name. Choosing an
 * automatic mode also clears the template locks of the form. Pages without a case of their own get
 * the plain prompts from the table.
 */
import { detailPromptModeFromParams, productPromptModeFromParams } from '../../core/base/form-values.ts';
import { DraftBoundInput, DraftBoundTextarea } from '../draft-bound-field.tsx';
import { clearTemplateLocksForCurrentForm } from '../form-drafts.ts';
import { FormSelect, type PromptForm } from './prompt-form.tsx';
import { promptFieldsForPage } from './prompt-table.ts';

const detailModeField = 'param_detail_mode_生成方式';
/**
 * Exported because the panel sets this field itself when the fast model meets an automatic mode in
 * the draft.
 */
export const productModeField = 'param_product_prompt_mode_提示词模式';

/** What the seller writes about the product and the pictures. */
export function PromptTexts({ form, isFast }: { form: PromptForm; isFast: boolean }) {
  const { page } = form;
  if (page === 'buyer_show') return <BuyerShowTexts form={form} />;
  if (page === 'detail') return <DetailTexts form={form} />;
  if (page === 'product') return <ProductTexts form={form} isFast={isFast} />;
  return <SchemePrompts form={form} />;
}

/** Where the service writes the prompts itself, those of a template no longer count. */
function freeFromTemplate({ page, businessMode }: PromptForm, mode: string): void {
  // Goes by the text of the option: AI全自动匹配 and AI智能匹配 contain these letters and the other modes
  // don't. Rewording an option can therefore change whether the locks are cleared.
  if (mode.includes('AI')) clearTemplateLocksForCurrentForm(page, businessMode);
}

/**
 * Picks out the two values that tell an input which draft it belongs to, so that choices and
 * choose aren't spread into it.
 */
const placeOf = ({ page, businessMode }: PromptForm) => ({ page, businessMode });

function SchemePrompts({ form }: { form: PromptForm }) {
  // The table decides how many appear: four for product, nine for detail, one elsewhere. The
  // spread supplies name, label and placeholder.
  return promptFieldsForPage(form.page).map((field) => (
    <DraftBoundTextarea key={field.name} {...placeOf(form)} {...field} />
  ));
}

/**
 * Has neither a mode nor scheme prompts, and its placeholders mark all three texts as optional.
 */
function BuyerShowTexts({ form }: { form: PromptForm }) {
  const place = placeOf(form);
  return (
    <>
      <DraftBoundInput
        {...place}
        name="param_buyer_product_name_商品名称"
        label="商品名称"
        placeholder="可选，例如：针织连衣裙、护肤面霜、保温杯"
      />
      <DraftBoundInput
        {...place}
        name="param_buyer_product_type_商品类型"
        label="商品类型"
        placeholder="可选，例如：服装、美妆、家居、数码"
      />
      <DraftBoundTextarea
        {...place}
        name="param_buyer_description_图片说明"
        label="图片说明"
        placeholder="可选，例如：想突出上身效果、日常通勤、户外随手拍、桌面开箱"
      />
    </>
  );
}

function DetailTexts({ form }: { form: PromptForm }) {
  const place = placeOf(form);
  // Judged from the choices, which the selection below updates, so the prompts replace the hint as
  // soon as the seller switches.
  const isAutomatic = detailPromptModeFromParams(form.choices) === 'auto';
  return (
    <>
      <DraftBoundInput
        {...place}
        name="param_detail_product_hint_商品名称"
        label="商品名称 / 类型"
        placeholder="例如：女士针织套装、护肤面霜、收纳架"
      />
      <FormSelect
        form={form}
        name={detailModeField}
        label="生成方式"
        options={['AI全自动匹配', '自由填写提示词']}
        start="AI全自动匹配"
        onChosen={(method) => freeFromTemplate(form, method)}
      />
      {isAutomatic ? (
        <p className="hint">
          系统会根据商品图、模特图和场景图自动匹配详情页内容；内部提示词不展示，切换为“自由填写提示词”后可手动输入。
        </p>
      ) : (
        <SchemePrompts form={form} />
      )}
    </>
  );
}

/**
 * The modes exclude one another: 'separate' shows four scheme prompts, 'combined' one text for all
 * pictures, and 'auto' asks for a name and selling points instead of prompts.
 */
function ProductTexts({ form, isFast }: { form: PromptForm; isFast: boolean }) {
  const place = placeOf(form);
  // With the fast model startChoices has already replaced a stored automatic mode. Otherwise the
  // selection, lacking that option, would show 分开控制 above the fields of 'auto'.
  const mode = productPromptModeFromParams(form.choices);
  return (
    <>
      <FormSelect
        form={form}
        name={productModeField}
        label="提示词模式"
        options={['分开控制', '综合填写', ...(isFast ? [] : ['AI智能匹配'])]}
        start="分开控制"
        onChosen={(chosen) => freeFromTemplate(form, chosen)}
      />
      {mode === 'auto' && (
        <>
          <DraftBoundInput
            {...place}
            name="param_product_ai_hint_商品名称"
            label="商品名称"
            placeholder="例如：保温杯、连衣裙、护肤面霜、厨房收纳架"
          />
          <DraftBoundTextarea
            {...place}
            name="param_product_ai_selling_points_核心卖点"
            label="核心卖点"
            placeholder="例如：轻薄透气、亲肤不闷、便携大容量、礼品感强；不填则由系统根据商品图提炼。"
          />
          <p className="hint">
            系统会根据商品图、商品名称和核心卖点自动匹配主图卖点、场景、质感和差异化构图；内部提示词不展示，生成后继续裁切为
            4 张主图。
          </p>
        </>
      )}
      {mode === 'combined' && (
        <DraftBoundTextarea
          {...place}
          name="prompt_主图综合提示词"
          label="主图综合提示词"
          placeholder="填写整体主图方向，系统会自动变化构图和拍摄角度，生成 4 张差异化主图。"
        />
      )}
      {mode === 'separate' && <SchemePrompts form={form} />}
    </>
  );
}
