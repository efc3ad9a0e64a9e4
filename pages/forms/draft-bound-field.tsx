/*
 * Ties text fields to the stored draft of a page. `useDraftField` reads the starting value from
 * the draft, follows update events on the window, and saves what the user types. The two
 * components differ just in the control they render, and spread the hook's `value` and `onChange`
 * last so that these win over the other props.
 */
import { useEffect, useState } from 'react';
import type { BusinessMode } from '../core/base/business-mode.ts';
import { formDraftFieldUpdateEvent } from '../core/base/storage-keys.ts';
import { TextArea, type TextAreaProps, TextField, type TextFieldProps } from '../ui/index.ts';
import { type DraftFieldUpdate, draftFieldValue, saveFormDraftField } from './form-drafts.ts';

interface Binding {
  page: string;
  businessMode: BusinessMode;
  name: string;
  /** Shown while the draft has no value. */
  defaultValue?: string;
  onChange?: (text: string) => void;
}

/**
 * `value` is taken out because it comes from the draft, and `onChange` is replaced by one that
 * receives the text.
 */
type Bound<Props> = Binding & Omit<Props, keyof Binding | 'value'>;

/** A text field whose value lives in the page's draft, so that a template or another part of the page can set it. */
export function DraftBoundInput({ page, businessMode, name, defaultValue, onChange, ...rest }: Bound<TextFieldProps>) {
  return <TextField {...rest} name={name} {...useDraftField({ page, businessMode, name, defaultValue, onChange })} />;
}

export function DraftBoundTextarea({
  page,
  businessMode,
  name,
  defaultValue,
  onChange,
  ...rest
}: Bound<TextAreaProps>) {
  return <TextArea {...rest} name={name} {...useDraftField({ page, businessMode, name, defaultValue, onChange })} />;
}

function useDraftField({ page, businessMode, name, defaultValue, onChange }: Binding) {
  const [value, setValue] = useState(() => draftFieldValue(page, businessMode, name, defaultValue));

  useEffect(() => {
    // The initial state is computed once, so a change of page, mode or name needs a fresh read
    // here.
    setValue(draftFieldValue(page, businessMode, name, defaultValue));
    const follow = (event: Event) => {
      const { detail } = event as CustomEvent<DraftFieldUpdate>;
      // Updates for other fields are skipped, and a missing value empties the field.
      if (detail.name === name) setValue(String(detail.value ?? ''));
    };
    window.addEventListener(formDraftFieldUpdateEvent, follow);
    return () => window.removeEventListener(formDraftFieldUpdateEvent, follow);
  }, [page, businessMode, name, defaultValue]);

  return {
    value,
    // The page's own handler runs last, after the call that saves the draft.
    onChange: (text: string) => {
      setValue(text);
      saveFormDraftField(page, businessMode, name, text);
      onChange?.(text);
    },
  };
}
