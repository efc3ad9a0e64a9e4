/*
 * Wraps the fields of a page in a form that keeps its draft. Changes bubble up from the fields and
 * are saved as they happen. On sending, the values are merged with those of the applied template,
 * saved once more and handed to the page.
 */
import type { ReactNode, SubmitEvent } from 'react';
import type { BusinessMode } from '../core/base/business-mode.ts';
import { type FormValues, formValues } from '../core/base/form-values.ts';
import { OutputDirectoryField } from './fields/output-directory-field.tsx';
import { saveFormDraft, saveFormDraftFromElement } from './form-drafts.ts';
import { mergeTemplateDraftValues } from './prompts/locked-values.ts';
import s from './workspace-form.module.css';

export interface WorkspaceFormProps {
  page: string;
  businessMode: BusinessMode;
  outputDir: string;
  /**
   * Passed unchanged to the folder field; remember tells a lasting choice from one for now.
   */
  onOutputDirChange: (folder: string, remember: boolean) => void;
  onSubmit: (values: FormValues) => void;
}

/** What is typed becomes the draft of the page. What the applied template holds goes before it when the form is sent. */
export function WorkspaceForm({
  page,
  businessMode,
  outputDir,
  onOutputDirChange,
  onSubmit,
  button,
  children,
}: WorkspaceFormProps & { button: ReactNode; children: ReactNode }) {
  function submit(event: SubmitEvent<HTMLFormElement>) {
    // Otherwise the browser would send the form itself and reload the page.
    event.preventDefault();
    const submission = mergeTemplateDraftValues(page, businessMode, formValues(event.currentTarget));
    // Saved before onSubmit, so that the draft holds the merged values that are sent, together
    // with the locked ones.
    saveFormDraft(page, businessMode, submission.params, submission.locked);
    onSubmit(submission);
  }

  return (
    <form
      className={s.fields}
      onChange={(event) => saveFormDraftFromElement(page, businessMode, event.currentTarget)}
      onSubmit={submit}
    >
      {children}
      <OutputDirectoryField
        page={page}
        businessMode={businessMode}
        value={outputDir}
        onValueChange={onOutputDirChange}
      />
      {button}
    </form>
  );
}
