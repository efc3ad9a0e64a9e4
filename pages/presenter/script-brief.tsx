/*
 * Draws the fields from which the service writes a new text, with the price and the button that
 * starts the writing. The components keep no state: values come from `view`, and each edit goes to
 * `work.change`, which brings the new value back through the view. Number fields may hold anything
 * while they are being typed in and are settled when the focus leaves them. The product image has
 * a part of its own, since it is uploaded at once instead of being kept as a field.
 */
import { drawableAddress } from '../core/base/drawable-address.ts';
import {
  Button,
  DropTarget,
  Field,
  FieldGrid,
  NumberField,
  Select,
  Strip,
  TextArea,
  TextField,
  Thumb,
} from '../ui/index.ts';
import { unknownOptions } from './options.ts';
import { PhotoPlace } from './photo-place.tsx';
import s from './presenter.module.css';
import { limits, platforms, scriptTypes } from './presenter-form.ts';
import { scriptPriceText } from './prices.ts';
import type { StepProps } from './step-props.ts';
import { sellingPointNotice } from './write-scripts.ts';

/** What the service needs to know for a new text. */
export function ScriptBrief({ work, view }: Pick<StepProps, 'work' | 'view'>) {
  const { productName, sellingPoints, scriptType, platform, seconds, scriptCount, requirement, busy } = view;
  // Until the options have been loaded, the stand-by ones supply the billing rules, so the price
  // line can be drawn from the start.
  const { options = unknownOptions } = view;
  // React lets blur events bubble, so the one handler on the fieldset serves everything within it,
  // and it also runs when the focus moves from one of these fields to the next. It brings the
  // numbers into their limits: 200 seconds become 120, and an empty count becomes 1. The button is
  // blocked while other work is going on; during its own writing, `busy` gives it the label of a
  // running task instead.
  return (
    <>
      <TextField
        label="商品名称"
        placeholder="例如：便携榨汁杯"
        value={productName}
        onChange={(text) => work.change({ productName: text })}
      />
      <TextArea
        label="核心卖点"
        placeholder="功能、特点或优惠"
        rows={2}
        error={sellingPointNotice(sellingPoints)}
        value={sellingPoints}
        onChange={(text) => work.change({ sellingPoints: text })}
      />
      <fieldset onBlur={work.settleNumbers}>
        <FieldGrid>
          <Select
            label="类型"
            value={scriptType}
            options={scriptTypes}
            onChange={(chosen) => work.change({ scriptType: chosen })}
          />
          <Select
            label="平台"
            value={platform}
            options={platforms}
            onChange={(chosen) => work.change({ platform: chosen })}
          />
          <NumberField
            label="时长（秒）"
            optional
            min={limits.seconds[0]}
            max={limits.seconds[1]}
            value={seconds}
            onChange={(number) => work.change({ seconds: number })}
          />
          <NumberField
            label="生成数量"
            optional
            min={limits.scriptCount[0]}
            max={limits.scriptCount[1]}
            value={scriptCount}
            onChange={(number) => work.change({ scriptCount: number })}
          />
        </FieldGrid>
      </fieldset>
      <ProductImage work={work} view={view} />
      <TextArea
        label="补充要求"
        placeholder="例如：更口语化，先说使用场景"
        rows={2}
        value={requirement}
        onChange={(text) => work.change({ requirement: text })}
      />
      <div className={s.line}>
        <span className="hint">{`${scriptPriceText(options.billing)}，最终扣点以服务端返回为准`}</span>
        <Button
          kind="spend"
          busy={busy === 'script' && '生成中'}
          disabled={!work.availability().mayWriteScripts || (busy !== undefined && busy !== 'script')}
          onClick={work.generatePresenterScripts}
        >
          生成文案
        </Button>
      </div>
    </>
  );
}

/**
 * A file can come in through the surrounding `PhotoPlace` or through the tile, and both hand it to
 * the same upload, so any rule about product images belongs there and not here.
 */
function ProductImage({ work, view }: Pick<StepProps, 'work' | 'view'>) {
  const { productImage, busy } = view;
  // Narrower than `busy`: any work at all disables the tile, but only this upload changes the hint
  // and takes away the button that removes the image.
  const isUploading = busy === 'product_image';
  const ready = productImage ? `商品图已就绪：${productImage.name}` : '上传商品图（可选）';
  // The thumbnail depends on `productImage` alone, so an earlier image stays in sight during an
  // upload for as long as the view holds it. Passing no `onRemove` meanwhile keeps the seller from
  // removing an image that is just being replaced.
  return (
    <Field label="商品图识别">
      <PhotoPlace view={view} onFiles={work.uploadProductImage}>
        <Strip>
          {productImage && (
            <Thumb
              src={drawableAddress(productImage.url)}
              label="已就绪"
              action="已上传的商品"
              onRemove={isUploading ? undefined : work.removeProductImage}
              removeLabel="移除商品图"
            />
          )}
          <DropTarget
            tile
            title="上传商品图"
            accept="image/*"
            multiple={false}
            disabled={busy !== undefined}
            onFiles={work.uploadProductImage}
          />
        </Strip>
        <span className="hint">{isUploading ? '正在上传…' : ready}</span>
      </PhotoPlace>
    </Field>
  );
}
