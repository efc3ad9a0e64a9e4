/*
 * Shows the settings for the detail pictures of a package inside the shared StepFrame. Values are
 * read from options, and changes go back through form.set as partial updates. The prompt mode
 * decides whether the seller gets one field per picture, through SchemePrompts from the main step,
 * or a single field for extra wishes.
 */
import { Segmented, Select, TextArea } from '../../ui/index.ts';
import { SchemePrompts } from './main-step.tsx';
import type { DetailPromptMode } from './package-options.ts';
import s from './package-page.module.css';
import { motherNote, StepFrame, type StepProps, StepRatio, StepTier } from './step-frame.tsx';

const modes: { value: DetailPromptMode; label: string }[] = [
  { value: 'auto', label: 'AI全自动匹配' },
  { value: 'manual', label: '自由填写提示词' },
];

export function DetailStep(props: StepProps) {
  const { options, form } = props;
  // Passed after the spread props, so it wins over any step among them. Frame, ratio, tier and
  // note all use this one key and so speak of the same step.
  const step = 'detail_images';
  // Sets the number in the result line, the selected value and how many prompts appear. The select
  // offers 9 alone, so its onChange has nothing to do.
  const { detailCount: count } = options;
  return (
    <StepFrame
      {...props}
      step={step}
      title="详情页参数"
      note="这一页只配置详情页参数。"
      name="详情页"
      result={`结果：生成 ${count} 张详情页，保存到素材包的“详情页/”文件夹。${motherNote(options, step, '网格')}`}
      fields={
        <>
          <div className={s.choices}>
            <Select
              label="预览数量"
              value={count}
              options={[{ value: 9, label: '9 张详情页方案' }]}
              onChange={() => undefined}
            />
            <StepRatio {...props} step={step} />
            <StepTier {...props} step={step} />
            <Segmented
              label="生成方式"
              value={options.detailPromptMode}
              options={modes}
              onChange={(detailPromptMode) => form.set({ detailPromptMode })}
            />
          </div>
          {options.detailPromptMode === 'manual' ? (
            <SchemePrompts
              name="详情页方案"
              prompts={options.detailPrompts.slice(0, count)}
              onChange={(detailPrompts) => form.set({ detailPrompts })}
            />
          ) : (
            <TextArea
              label="详情页全局补充要求（可选）"
              placeholder="例如：突出卖点、材质细节、使用场景；商品名在左侧每个商品单独填写"
              hint="系统会根据每张商品图和文件名自动匹配详情页卖点、结构、场景和细节版式；这里可补充商品类型或详情页方向。"
              value={options.detailProductHint}
              onChange={(detailProductHint) => form.set({ detailProductHint })}
            />
          )}
        </>
      }
    />
  );
}
