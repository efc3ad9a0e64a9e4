/*
 * Holds the controls that decide how detail sheets are made: the template ticks, the image model,
 * and the ratio and size of a sheet. None of them keeps state: each draws the values it is given
 * and reports a change to its caller. What the service can do arrives as a capability, which
 * disables choices and supplies the texts that explain why.
 */
import { baseImageModelOptions } from '../../core/base/option-lists.ts';
import type { ImageWorkflowCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import { tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { pageForTemplate, workspaceLabelForTemplate } from '../../forms/templates/workspace-labels.ts';
import { Check, SectionHead, Select } from '../../ui/index.ts';
import s from './batch-page.module.css';
import type { BatchSettings } from './batch-settings.ts';
import type { TickedTemplates } from './use-ticked-templates.ts';

/** Each ticked template makes a line of every product, unless the model makes its sheets without them. */
export function TemplateTicks({ templates, isLocked, ticked, tick, isUsed }: TickedTemplates & { isUsed: boolean }) {
  // An empty library draws nothing, not even the heading.
  if (templates.length === 0) return null;
  // Ticks can be changed only when the model uses templates and the library is unlocked; either
  // one alone closes them all.
  const isOpen = isUsed && !isLocked;
  const note = isLocked ? '模板库已锁定，解锁后可勾选模板。' : '勾选本次使用的模板。';
  const order = '每条线路默认同时执行 3 个模板；超过 3 个时，剩余模板在当前线路内排队。';
  // When templates aren't used, the boxes show no tick, but the list of ticked ones isn't touched,
  // so the ticks show again once templates count. A tick is found by object identity: an equal
  // copy of a template would look unticked.
  return (
    <>
      <div className={s.first}>
        <SectionHead
          title="模板选择"
          note={isUsed ? note : 'Ombrix3.5 不使用模板，每个商品生成一张母图。'}
          end={isOpen && <span title={order}>默认并发 3</span>}
        />
      </div>
      <div className={s.templates}>
        {templates.map((template) => (
          <Check
            key={template.clientTemplateId}
            checked={isUsed && ticked.includes(template)}
            disabled={!isOpen}
            title={template.name}
            onChange={(isWanted) => tick(template, isWanted)}
          >
            <span className={s.template}>
              <span className="cut">{template.name}</span>
              <span className="hint">
                {workspaceLabelForTemplate(pageForTemplate(template), template.businessMode)}
              </span>
            </span>
          </Check>
        ))}
      </div>
    </>
  );
}

/**
 * value is the id of the model, as it also goes into the request.
 */
type ModelSelectProps = {
  value: string;
  capability: ImageWorkflowCapability;
  onChange: (model: string) => void;
};

export function ModelSelect({ value, capability: { available, message }, onChange }: ModelSelectProps) {
  // The note of an option becomes its tooltip, and is '' where there is none.
  const options = baseImageModelOptions.map(({ value: model, label, note = '' }) => ({
    value: model,
    label,
    title: note,
  }));
  // Stays in the list when it isn't available, disabled and with the service's message as its
  // tooltip, so the seller can read the reason.
  const newer = { value: 'image_gpt_2_5', label: 'Ombrix3.5', title: message, disabled: !available };
  return <Select label="图片模型" value={value} options={[...options, newer]} onChange={onChange} />;
}

/**
 * onChange gets only the field that changed; the caller merges it into the settings.
 */
type SheetSelectsProps = {
  settings: BatchSettings;
  capability: ImageWorkflowCapability;
  disabled: boolean;
  onChange: (changes: Partial<BatchSettings>) => void;
};

/** Ratio and size of a sheet on the newer road, as far as the service offers them. */
export function SheetSelects({ settings, capability, disabled, onChange }: SheetSelectsProps) {
  const { imageRatio: ratio, imageResolution: tier } = settings;
  // An unknown tier offers no ratios, which leaves the closed option below as the only entry.
  const ratios = tierOption(capability, tier)?.ratioOptions ?? [];
  const isOffered = ratios.some(({ value }) => value === ratio);
  // Keeps a chosen ratio visible after a change of tier has made it impossible. If 3:4 isn't
  // offered, the list begins with a disabled 3:4 entry that says so, and the setting isn't changed
  // behind the seller's back.
  const closed = { value: ratio, label: `${ratio}（当前清晰度不可用）`, disabled: true };
  // The value is turned into text for the select. A disabled tier carries its reason in the label
  // itself.
  const tiers = capability.resolutionOptions.map(({ value, label, disabledReason, ...option }) => ({
    value: String(value),
    label: option.disabled ? `${label}（${disabledReason}）` : label,
    disabled: option.disabled,
  }));
  return (
    <>
      <Select
        label="母图比例"
        value={ratio}
        options={isOffered ? ratios : [closed, ...ratios]}
        disabled={disabled}
        onChange={(imageRatio) => onChange({ imageRatio })}
      />
      <Select
        label="母图清晰度"
        value={tier}
        options={tiers}
        disabled={disabled}
        onChange={(imageResolution) => onChange({ imageResolution })}
      />
    </>
  );
}
