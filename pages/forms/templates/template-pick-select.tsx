/*
 * Offers the saved templates of one page and business mode, and applies the chosen one to the
 * form's draft. The component remembers only an id and looks the template up in the current list
 * at each render, so a renamed template shows its new name. While the library is locked the choice
 * is disabled.
 */
import { useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { Message, Select } from '../../ui/index.ts';
import { clearTemplateLocksForCurrentForm } from '../form-drafts.ts';
import { announceTemplateChange, applySavedTemplateToCurrentDraft } from './apply-template.ts';
import { useTemplateLibraryLocked } from './template-lock.ts';
import { templatesForPage } from './template-store.ts';
import { useSavedTemplates } from './use-saved-templates.ts';

type TemplatePickSelectProps = {
  page: string;
  businessMode: BusinessMode;
  onTemplateModeChange?: (mode: 'template' | 'manual') => void;
};

/** Fills the form with a template as soon as it is chosen. */
export function TemplatePickSelect({ page, businessMode, onTemplateModeChange }: TemplatePickSelectProps) {
  const templates = templatesForPage(page, businessMode, useSavedTemplates());
  const isLocked = useTemplateLibraryLocked();
  // Its other id changes when the service takes the template in.
  const [clientTemplateId, setClientTemplateId] = useState('');
  // When the chosen template leaves the list this is undefined: the selection falls back to the
  // empty option and the success message goes.
  const chosen = templates.find((template) => template.clientTemplateId === clientTemplateId);
  const none = templates.length > 0 ? '不使用模板' : '暂无可用模板';

  function choose(id: string) {
    setClientTemplateId(id);
    // The empty option has the id "", which matches no template, so choosing it takes the second
    // branch: the form's template locks are cleared and the change is announced without a
    // template.
    const template = templates.find((listed) => listed.clientTemplateId === id);
    if (template) {
      applySavedTemplateToCurrentDraft(page, businessMode, template);
    } else {
      clearTemplateLocksForCurrentForm(page, businessMode);
      announceTemplateChange({ page, businessMode });
    }
    onTemplateModeChange?.(template ? 'template' : 'manual');
  }

  return (
    <>
      <Select
        aria-label="模板"
        value={chosen?.clientTemplateId ?? ''}
        disabled={isLocked}
        options={[
          { value: '', label: isLocked ? '模板库已锁定' : none },
          ...templates.map((template) => ({ value: template.clientTemplateId, label: template.name })),
        ]}
        onChange={choose}
      />
      {chosen && (
        <Message tone="success" bare>
          已读取：{chosen.name}
        </Message>
      )}
    </>
  );
}
