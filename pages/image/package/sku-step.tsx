/*
 * Draws the settings for SKU pictures: pack sizes, model, ratio, resolution, style and reference
 * pictures. Values are read from `options` and the form's store, and changes go back through
 * `form`, so the step keeps no copy of the order. The shared frame and fields come from
 * `step-frame.tsx` and are told which step they serve. `StyleReferences` alone holds local state,
 * the note on files that were left out.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { FixedSetting } from '../../forms/fields/fixed-setting.tsx';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { PickedThumbs } from '../../forms/images/picked-thumbs.tsx';
import { DropTarget, Message, NumberField, Options, Select, Strip } from '../../ui/index.ts';
import { mostSkuReferences, skuQuantityOptions, skuReferenceModes, skuStyleTemplates } from '../sku/sku-choices.ts';
import { effectiveSkuSizes } from './package-options.ts';
import s from './package-page.module.css';
import { StepFrame, StepModel, type StepProps, StepRatio, StepTier } from './step-frame.tsx';

/**
 * Offered only off the newer road; on it `StepModel` replaces this list with a single fixed
 * choice.
 */
const models = [
  { value: 'image_nanoBanana2', label: 'Ombrix2.0' },
  { value: 'image_nanoBanana2_1', label: 'Ombrix2.1' },
  { value: 'image_gpt', label: 'Ombrix3.0' },
];

/**
 * Marks the custom entry among numeric sizes. Being a string, it can be parted from them by type:
 * choosing 1, 2 and `custom` stores `skuSizes` as [1, 2] and sets `hasCustomSkuSize`. It must
 * therefore never become a number.
 */
const custom = 'custom';
const sizeOptions = [...skuQuantityOptions, { value: custom, label: '自定义数量' } as const];

/**
 * The custom size is rounded and then held between 1 and 12 before it reaches the form: 2.5
 * becomes 3, 40 becomes 12, and an empty or unreadable entry, like 0, becomes 1. Clearing the
 * custom tick leaves the entered number in the form, since only the flag changes.
 */
export function SkuStep(props: StepProps) {
  const { options, form } = props;
  const step = 'sku_images';
  // The pictures lie beside `options` in the form's state, so they are read from the store. With
  // none of them, the choice of reference mode is disabled.
  const references = useStore(form.state, (state) => state.references);
  const sizes = effectiveSkuSizes(options).map((size) => `${size}件装`);
  return (
    <StepFrame
      {...props}
      step={step}
      title="SKU 图片参数"
      note="这一页只配置 SKU 图片。可多选数量，每个数量会并发生成一张 SKU 图。"
      name=" SKU"
      result={`将生成：${sizes.join('、') || '未选择'}。扣点以实际结算为准。`}
      fields={
        <>
          <div className={s.sizes}>
            <Options
              label="SKU 数量，可多选"
              value={[...options.skuSizes, ...(options.hasCustomSkuSize ? [custom] : [])]}
              options={sizeOptions}
              onChange={(chosen) =>
                form.set({
                  skuSizes: chosen.filter((size) => typeof size === 'number'),
                  hasCustomSkuSize: chosen.includes(custom),
                })
              }
            />
            {options.hasCustomSkuSize && (
              <NumberField
                aria-label="自定义数量"
                min={1}
                max={12}
                value={options.customSkuSize}
                onChange={(size) => form.set({ customSkuSize: Math.min(Math.max(Math.round(size) || 1, 1), 12) })}
              />
            )}
          </div>
          <div className={s.choices}>
            <StepModel {...props} step={step} name="SKU 图片模型" models={models} />
            <StepRatio {...props} step={step} />
            {options.model === 'legacy' ? (
              <FixedSetting label="分辨率" value="1K" />
            ) : (
              <StepTier {...props} step={step} />
            )}
          </div>
          <div className={s.choices}>
            <Select
              label="展示风格"
              value={options.skuStyle}
              options={skuStyleTemplates}
              hint={skuStyleTemplates.find(({ value }) => value === options.skuStyle)?.description}
              onChange={(skuStyle) => form.set({ skuStyle })}
            />
            <Select
              label="参考方式"
              value={options.skuReferenceMode}
              options={skuReferenceModes}
              disabled={references.length === 0}
              onChange={(skuReferenceMode) => form.set({ skuReferenceMode })}
            />
          </div>
          <StyleReferences {...props} references={references} />
        </>
      }
    />
  );
}

function StyleReferences({ work, form, references }: StepProps & { references: readonly File[] }) {
  // Kept here because it concerns only the last pick. Removing a thumbnail does not clear it; the
  // next pick replaces it.
  const [leftOut, setLeftOut] = useState('');
  const add = (files: readonly File[]) => {
    // The form decides which files it takes, and its answer tells both what was taken and why
    // others were left out.
    const chosen = form.addReferences(files);
    const isAdded = chosen.taken.length > 0;
    setLeftOut(chosen.leftOut);
    // One accepted file is enough to clear the page's message; the rest are told by the warning
    // below. The error appears only when nothing was taken.
    work.show(isAdded ? '' : '请上传 JPG、PNG 或 WEBP 风格参考图', !isAdded);
  };
  const title = 'SKU 风格参考图，可选';
  return (
    <div className={s.references}>
      <p>
        <b>{title}</b>
        <span className="hint">最多 3 张，只参考背景、光影、构图或整体风格。</span>
      </p>
      <Strip>
        <PickedThumbs files={references} label="风格参考图" onChange={form.keepReferences} />
        {references.length < mostSkuReferences && (
          <DropTarget tile title={title} accept={pictureAccept} onFiles={add} />
        )}
      </Strip>
      <Message bare tone="warning">
        {leftOut}
      </Message>
    </div>
  );
}
