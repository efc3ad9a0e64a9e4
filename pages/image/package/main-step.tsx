/*
 * Shows the settings for the main pictures of a package: model, ratio, tier and the way prompts
 * are written. MainStep fills the shared StepFrame, and MainPrompts swaps the text fields
 * according to the chosen mode. Every change goes through form.set with only the changed field, so
 * text typed in one mode is not overwritten by choosing another. SchemePrompts is exported because
 * the detail step uses it too.
 */
import { FieldGrid, Segmented, TextArea } from '../../ui/index.ts';
import type { MainPromptMode } from './package-options.ts';
import s from './package-page.module.css';
import { motherNote, StepFrame, StepModel, type StepProps, StepRatio, StepTier } from './step-frame.tsx';

const models = [
  { value: 'image_gpt', label: 'Ombrix3.0' },
  { value: 'image_ombrix2_5', label: 'Ombrix2.5 · 4K 母图' },
  { value: 'image_nanoBanana2_1', label: 'Ombrix2.1 · 4K 母图' },
  { value: 'image_nanoBanana2', label: 'Ombrix2.0' },
];

const modes: { value: MainPromptMode; label: string }[] = [
  { value: 'auto', label: 'AI智能匹配' },
  { value: 'combined', label: '综合填写' },
  { value: 'separate', label: '分开控制' },
];

export function MainStep(props: StepProps) {
  const { options, form } = props;
  const step = 'main_images';
  // Follows the tier chosen for this step: with '2K' it reads 'Ombrix3.5 · 2K 母图'. The labels in
  // models are fixed text and don't change with it.
  const newer = `Ombrix3.5 · ${options.resolutions[step]} 母图`;
  return (
    <StepFrame
      {...props}
      step={step}
      title="主图参数"
      note="为每个商品生成 4 张主图方案。"
      name="主图"
      result={`结果：生成 4 张主图，保存到素材包的“主图/”文件夹。${motherNote(options, step, ' 2×2 网格')}`}
      fields={
        <>
          <div className={s.choices}>
            <StepModel {...props} step={step} name="主图模型" models={models} newer={newer} />
            <StepRatio {...props} step={step} />
            <StepTier {...props} step={step} />
            <Segmented
              label="提示词模式"
              value={options.mainPromptMode}
              options={modes}
              onChange={(mainPromptMode) => form.set({ mainPromptMode })}
            />
          </div>
          <MainPrompts {...props} />
        </>
      }
    />
  );
}

function MainPrompts({ options, form }: StepProps) {
  const { mainPromptMode: mode, mainSchemePrompts: prompts } = options;
  // Each mode edits its own field of options. Whatever is neither 'combined' nor 'separate' falls
  // through to the automatic fields at the end.
  if (mode === 'combined') {
    return (
      <TextArea
        label="主图综合提示词"
        placeholder="填写整体主图方向，系统会自动变化构图和拍摄角度，生成 4 张差异化主图。"
        value={options.mainCombinedPrompt}
        onChange={(mainCombinedPrompt) => form.set({ mainCombinedPrompt })}
      />
    );
  }
  if (mode === 'separate') {
    return (
      <SchemePrompts
        name="主图方案"
        prompts={prompts}
        onChange={(mainSchemePrompts) => form.set({ mainSchemePrompts })}
      />
    );
  }
  return (
    <>
      <FieldGrid>
        <TextArea
          label="商品名称 / 类型补充（可选）"
          placeholder="例如：保温杯、连衣裙、护肤面霜；商品名在左侧每个商品单独填写"
          value={options.mainProductHint}
          onChange={(mainProductHint) => form.set({ mainProductHint })}
        />
        <TextArea
          label="核心卖点（可选）"
          placeholder="例如：轻薄透气、亲肤不闷、便携大容量、礼品感强；不填则由系统根据商品图提炼。"
          value={options.mainSellingPoints}
          onChange={(mainSellingPoints) => form.set({ mainSellingPoints })}
        />
      </FieldGrid>
      <p className="hint">系统根据每张商品图、商品名称和核心卖点自动匹配主图卖点、场景、质感和差异化构图。</p>
    </>
  );
}

type SchemePromptsProps = { name: string; prompts: readonly string[]; onChange: (prompts: string[]) => void };

/** A prompt of its own for each picture. */
export function SchemePrompts({ name, prompts, onChange }: SchemePromptsProps) {
  // The number of fields is the length of prompts, so an empty list shows none. The component
  // holds no text itself: an edit appears once the caller passes the new list back in.
  return (
    <div className={s.schemes}>
      {prompts.map((prompt, index) => {
        // Also the key. It depends on name and position and not on the text, so a field keeps its
        // focus while someone types. For '主图方案' the second label is '主图方案2提示词', and its
        // placeholder loses '主图' and speaks of '方案'; '详情页方案' stays whole. On a change,
        // prompts.with returns a new array with that one entry replaced, leaving the list in
        // options untouched.
        const label = `${name}${index + 1}提示词`;
        return (
          <TextArea
            key={label}
            label={label}
            rows={2}
            placeholder={`填写当前${name.replace('主图', '')}的重点要求`}
            value={prompt}
            onChange={(text) => onChange(prompts.with(index, text))}
          />
        );
      })}
    </div>
  );
}
