/*
 * Shows the settings of the white background step inside the common StepFrame: model, a fixed
 * square ratio, resolution and an optional product type for the whole package.
 */
import { FixedSetting } from '../../forms/fields/fixed-setting.tsx';
import { TextField } from '../../ui/index.ts';
import s from './package-page.module.css';
import { StepFrame, StepModel, type StepProps, StepTier } from './step-frame.tsx';

/**
 * The values are what options.models holds for this step; the resolution field compares them with
 * image_gpt.
 */
const models = [
  { value: 'image_gpt', label: 'Ombrix3.0' },
  { value: 'image_ombrix2_5', label: 'Ombrix2.5 · 2K' },
  { value: 'image_nanoBanana2_1', label: 'Ombrix2.1 · 2K' },
  { value: 'image_nanoBanana2', label: 'Ombrix2.0 · 2K' },
];

/**
 * With the legacy model the resolution is only displayed: 2048*2048 for image_gpt and 2K for the
 * other choices. Otherwise StepTier lets the seller choose.
 */
export function WhiteStep(props: StepProps) {
  const { options, form } = props;
  // One constant serves the frame, the model, the tier and the lookup in options.models, so they
  // can't drift apart.
  const step = 'white_bg';
  return (
    <StepFrame
      {...props}
      step={step}
      title="白底图参数"
      note="这一页只配置白底图参数。"
      name="白底图"
      result="结果：生成 1 张白底图，保存到素材包的“白底图/”文件夹。"
      fields={
        <>
          <div className={s.choices}>
            <StepModel {...props} step={step} name="白底图模型" models={models} />
            <FixedSetting label="输出比例" value="1:1" />
            {options.model === 'legacy' ? (
              <FixedSetting label="分辨率" value={options.models[step] === 'image_gpt' ? '2048*2048' : '2K'} />
            ) : (
              <StepTier {...props} step={step} />
            )}
          </div>
          <TextField
            label="商品类型补充（可选）"
            placeholder="全局补充，不覆盖左侧每个商品名，例如：护肤面霜、杯子、连衣裙"
            value={options.whiteProductType}
            onChange={(whiteProductType) => form.set({ whiteProductType })}
          />
        </>
      }
    />
  );
}
