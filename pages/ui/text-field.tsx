/*
 * Text inputs whose parent holds the value and is given the new text, not the event, through
 * `onChange`. `Input` passes value and handler through `useComposedText` and serves the one-line
 * fields, while `TextArea` calls that hook itself. The labelled ones render inside `Field`, which
 * hands down the ids to spread on the control. The order of the spreads decides whether the caller
 * or the component wins.
 */
import { Eye, EyeOff, Search } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { IconButton } from './button.tsx';
import { classes } from './classes.ts';
import { withPointTyped } from './composed-number.ts';
import { useComposedText } from './composed-text.ts';
import s from './field.module.css';
import { Field, type FieldProps, ownName } from './field.tsx';
import { Icon } from './icon.tsx';

type Text = { value: string; onChange: (text: string) => void };

export type TextFieldProps = FieldProps &
  Text & { size?: 'l' | 'm' | 's' } & Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'size'>;

export function TextField({ label, note, hint, error, className, ...rest }: TextFieldProps) {
  // `rest` is spread last, so an attribute from the caller wins over the same one from `ids` or
  // `ownName`. `className` goes to the `Field`, not the input.
  return (
    <Field {...{ label, note, hint, error, className }}>
      {(ids) => <Input {...ids} {...ownName(rest)} {...rest} />}
    </Field>
  );
}

export type TextAreaProps = FieldProps & Text & Omit<ComponentProps<'textarea'>, 'value' | 'onChange'>;

export function TextArea({ label, note, hint, error, className, value, onChange, ...rest }: TextAreaProps) {
  const text = useComposedText(value, onChange);
  // `text` follows `rest`, so the composed value and handlers can't be displaced by the caller's
  // attributes.
  return (
    <Field {...{ label, note, hint, error, className }}>
      {(ids) => <textarea {...ids} {...ownName(rest)} {...rest} {...text} className={s.control} />}
    </Field>
  );
}

/** The eye shows what was typed. The mark keeps it out of saved forms meanwhile. */
export function PasswordField({ label, note, hint, error, className, ...rest }: TextFieldProps) {
  const [shown, setShown] = useState(false);
  // `autoComplete` stands before `rest` and can be replaced, by `new-password` for instance;
  // `type` and `data-secret` stand after it and can't.
  return (
    <Field {...{ label, note, hint, error, className }}>
      {(ids) => (
        <span className={s.inside}>
          <Input
            autoComplete="current-password"
            {...ids}
            {...rest}
            type={shown ? 'text' : 'password'}
            data-secret="true"
          />
          <IconButton
            icon={shown ? EyeOff : Eye}
            label={shown ? '隐藏密码' : '显示密码'}
            size={rest.size === 'l' ? 'm' : 'xs'}
            disabled={rest.disabled}
            onClick={() => setShown(!shown)}
          />
        </span>
      )}
    </Field>
  );
}

/** The one search box of a list. Its placeholder says what it finds and serves as its name. */
export function SearchField({ className, ...rest }: Omit<TextFieldProps, keyof FieldProps> & { className?: string }) {
  // A caller's own `aria-label` replaces the placeholder as the name, since `rest` comes after it.
  return (
    <span className={classes(s.inside, className)}>
      <Icon of={Search} size={14} />
      <Input type="search" aria-label={rest.placeholder} {...rest} />
    </span>
  );
}

function Input({ value, onChange, size, ...rest }: Omit<TextFieldProps, keyof FieldProps>) {
  const text = useComposedText(value, onChange);
  // A number input needs the parent's `value` beside the composed text; other types use the
  // composed props as they are.
  const typed = rest.type === 'number' ? withPointTyped(value, text) : text;
  return <input {...rest} {...typed} className={s.control} data-size={size} />;
}
