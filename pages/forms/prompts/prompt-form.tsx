import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { FormParams } from '../../core/base/form-values.ts';
import { type Choices, Select } from '../../ui/index.ts';

/** The open form as its parts see it. Texts live in the draft; this holds what selections show. */
export interface PromptForm {
  page: string;
  businessMode: BusinessMode;
  choices: FormParams;
  choose: (name: string, value: string) => void;
}

/** A draft may hold a choice that another model offered. */
export function offeredChoice(options: Choices<string>, chosen: string | undefined, start: string): string {
  const isOffered = options.some((option) => (typeof option === 'object' ? option.value : option) === chosen);
  return chosen !== undefined && isOffered ? chosen : start;
}

type FormSelectProps = {
  form: PromptForm;
  name: string;
  label: string;
  options: Choices<string>;
  start: string;
  hint?: string;
  onChosen?: (value: string) => void;
};

export function FormSelect({ form, name, label, options, start, hint, onChosen }: FormSelectProps) {
  return (
    <Select
      name={name}
      label={label}
      hint={hint}
      options={options}
      value={offeredChoice(options, form.choices[name], start)}
      onChange={(value) => {
        form.choose(name, value);
        onChosen?.(value);
      }}
    />
  );
}
