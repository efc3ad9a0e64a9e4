import type { ComponentProps } from 'react';
import { type Choices, readChoices } from './choice.ts';
import s from './field.module.css';
import { Field, type FieldProps, ownName } from './field.tsx';

export type SelectProps<V extends string | number> = FieldProps & {
  value: V | undefined;
  options: Choices<V>;
  onChange: (value: V) => void;
  size?: 'm' | 's';
  /** Shown while nothing is chosen. */
  placeholder?: string;
} & Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'size' | 'multiple' | 'children'>;

export function Select<V extends string | number>(props: SelectProps<V>) {
  const {
    label,
    note,
    hint,
    error,
    className,
    value,
    options,
    onChange,
    size,
    placeholder = '请选择',
    ...rest
  } = props;
  const choices = readChoices(options);
  const chosen = choices.find((choice) => choice.value === value);
  return (
    <Field {...{ label, note, hint, error, className }}>
      {(ids) => (
        <select
          // Also of a closed choice, whose list can't be opened.
          title={chosen?.title}
          {...ids}
          {...ownName(rest)}
          {...rest}
          className={s.control}
          data-size={size}
          value={value ?? ''}
          onKeyDown={(event) => {
            // Escape closes the open list, not the dialog around it.
            if (event.key === 'Escape' && event.currentTarget.matches(':open')) event.stopPropagation();
          }}
          onChange={(event) => {
            const choice = choices.find((choice) => String(choice.value) === event.currentTarget.value);
            if (choice) onChange(choice.value);
          }}
        >
          <button type="button">
            <span className={s.chosen}>{chosen?.label ?? (value || placeholder)}</span>
          </button>
          {/* A value that left the list is shown as it is: the first option must not pose as the choice. */}
          {!chosen && (
            <option value={value ?? ''} hidden>
              {value || placeholder}
            </option>
          )}
          {choices.map((choice) => (
            <option key={choice.value} value={choice.value} disabled={choice.disabled} title={choice.title}>
              {choice.label}
            </option>
          ))}
        </select>
      )}
    </Field>
  );
}
