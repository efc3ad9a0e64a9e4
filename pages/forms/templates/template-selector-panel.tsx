/*
 * Lays out the template section of a work page: a select that fills the form, a button that saves
 * it, and the options for saving. It keeps no state of its own. Select and button both get the
 * page and business mode, and the service client goes to the button alone.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { SectionHead, Tag } from '../../ui/index.ts';
import { TemplateAssetSaveOptions } from '../pickers/template-asset-save-options.tsx';
import { TemplatePickSelect } from './template-pick-select.tsx';
import type { TemplateClient } from './template-requests.ts';
import { TemplateSaveButton } from './template-save-button.tsx';
import s from './template-selector-panel.module.css';

type TemplateSelectorPanelProps = { page: string; businessMode: BusinessMode; apiClient: TemplateClient };

/** The templates of a work page: use one, or save the form as one. */
export function TemplateSelectorPanel({ apiClient, ...place }: TemplateSelectorPanelProps) {
  return (
    <section className={s.panel}>
      <SectionHead title="模板" end={<Tag>选择即读取</Tag>} />
      <TemplatePickSelect {...place} />
      <TemplateSaveButton {...place} apiClient={apiClient} />
      <TemplateAssetSaveOptions />
    </section>
  );
}
