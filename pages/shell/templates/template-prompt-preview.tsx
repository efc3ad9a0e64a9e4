/*
 * Shows the prompts of a template as pairs of label and text, or one sentence when it has none.
 * The summary above the list appears only from two prompts on, as a single prompt is already read
 * in full below it.
 */
import { promptFieldLabel } from '../../core/base/prompt-fields.ts';
import { templatePromptDetails, templatePromptSummary } from '../../forms/templates/template-payload.ts';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import { Tag } from '../../ui/index.ts';
import s from './template-prompt-preview.module.css';

/** The texts of a template, in the place where other cards have their picture. */
export function TemplatePromptPreview({ template }: { template: TemplateRecord }) {
  const prompts = templatePromptDetails(template);
  // The count, the summary and the list below can rely on at least one prompt.
  if (prompts.length === 0) return <p className={s.empty}>此模板暂时没有可预览的提示词。</p>;
  return (
    <div className={s.preview}>
      <header>
        <b>模板内容</b>
        <Tag>{prompts.length} 个提示词</Tag>
      </header>
      {prompts.length > 1 && <p className="two-lines">{templatePromptSummary(template, 140)}</p>}
      <dl>
        {prompts.map(({ name, value }) => (
          <div key={name}>
            <dt>{promptFieldLabel(name)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
}
