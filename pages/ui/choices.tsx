import { type ReactNode, useId } from 'react';
import { type Choices, readChoices } from './choice.ts';
import s from './choices.module.css';
import { classes } from './classes.ts';
import { Field, type FieldProps } from './field.tsx';

type OneOfProps<V extends string | number> = FieldProps & {
  value: V | undefined;
  options: Choices<V>;
  onChange: (value: V) => void;
  disabled?: boolean;
  'aria-label'?: string;
};

/** One of two to five short choices. */
export function Segmented<V extends string | number>({ size, ...rest }: OneOfProps<V> & { size?: 'm' | 's' }) {
  return <OneOf {...rest} group={s.segmented} item={s.segment} size={size} />;
}

/** One of a few choices that need a line of their own. */
export function Radios<V extends string | number>(props: OneOfProps<V>) {
  return <OneOf {...props} group={s.radios} item={s.check} />;
}

function OneOf<V extends string | number>(
  props: OneOfProps<V> & { group: string | undefined; item: string | undefined; size?: 'm' | 's' | undefined },
) {
  const { label, note, hint, error, className, value, options, onChange, disabled, group, item, size } = props;
  const name = useId();
  return (
    <Field {...{ label, note, hint, error, className }}>
      {(ids) => (
        <div {...ids} role="radiogroup" aria-label={props['aria-label']} className={group} data-size={size}>
          {readChoices(options).map((choice) => (
            <label key={choice.value} className={item} title={choice.title}>
              <input
                type="radio"
                name={name}
                checked={choice.value === value}
                disabled={disabled || choice.disabled}
                onChange={() => onChange(choice.value)}
              />
              {choice.label}
            </label>
          ))}
        </div>
      )}
    </Field>
  );
}

/** Several of a few, such as pack sizes. They come back in the order of the options. */
export function Options<V extends string | number>(
  props: {
    value: readonly V[];
    options: Choices<V>;
    onChange: (value: V[]) => void;
    disabled?: boolean;
    'aria-label'?: string;
  } & FieldProps,
) {
  const { label, note, hint, error, className, value, options, onChange, disabled } = props;
  const choices = readChoices(options);
  const toggle = (changed: V, on: boolean) =>
    onChange(choices.map((choice) => choice.value).filter((item) => (item === changed ? on : value.includes(item))));
  return (
    <Field {...{ label, note, hint, error, className }}>
      {(ids) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would need its own legend beside the label
        <div {...ids} role="group" aria-label={props['aria-label']} className={s.options}>
          {choices.map((choice) => (
            <label key={choice.value} className={s.option} title={choice.title}>
              <input
                type="checkbox"
                checked={value.includes(choice.value)}
                disabled={disabled || choice.disabled}
                onChange={(event) => toggle(choice.value, event.currentTarget.checked)}
              />
              {choice.label}
            </label>
          ))}
        </div>
      )}
    </Field>
  );
}

export type CheckProps = {
  /** With a value, for forms that are read by name. */
  name?: string;
  value?: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  children?: ReactNode;
  disabled?: boolean;
  /** Only some of what it stands for is chosen. */
  partly?: boolean;
  title?: string;
  className?: string;
  'aria-label'?: string;
};

/** A yes or no that is sent later, with its form. */
export function Check(props: CheckProps) {
  return <Tick {...props} look={s.check} />;
}

/** A setting that acts at once. */
export function Switch(props: Omit<CheckProps, 'partly'>) {
  return <Tick {...props} look={s.switch} role="switch" />;
}

function Tick({
  look,
  className,
  title,
  children,
  partly = false,
  onChange,
  ...rest
}: CheckProps & { look: string | undefined; role?: 'switch' }) {
  return (
    <label className={classes(look, className)} title={title}>
      <input
        {...rest}
        type="checkbox"
        ref={(input) => {
          if (input) input.indeterminate = partly;
        }}
        onChange={(event) => onChange(event.currentTarget.checked)}
      />
      {children}
    </label>
  );
}
