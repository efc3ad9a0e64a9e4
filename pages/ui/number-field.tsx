import { NumberField as Base } from '@base-ui/react/number-field';
import type { CSSProperties } from 'react';
import { useComposedNumber } from './composed-number.ts';
import s from './field.module.css';
import { Field, type FieldProps } from './field.tsx';

export type NumberProps = FieldProps & {
  value: number;
  onChange: (value: number) => void;
  min?: number;
  max?: number;
  step?: number;
  disabled?: boolean;
  'aria-label'?: string;
};

type NumberFieldProps = Omit<NumberProps, 'value' | 'onChange'> & {
  unit?: string;
  placeholder?: string;
  /** A fraction is rounded when the field is left. */
  whole?: boolean;
  /** What is typed is handed on as it is, also beyond the limits. */
  allowOutOfRange?: boolean;
  onFocus?: () => void;
} & (
    | { optional?: false; value: number; onChange: (value: number) => void }
    | { optional: true; value: number | null; onChange: (value: number | null) => void }
  );

/** Arrow keys step. An emptied field returns to its last number when it is left, unless it is `optional`. */
export function NumberField(props: NumberFieldProps) {
  const { label, note, hint, error, className, unit, placeholder, 'aria-label': name, ...rest } = props;
  const { optional, value, onChange, onFocus, whole = false, ...limits } = rest;
  const change = onChange as (value: number | null) => void;
  const composed = useComposedNumber();
  return (
    <Field {...{ label, note, hint, error, className }}>
      {({ id, ...ids }) => (
        <Base.Root
          {...limits}
          id={id}
          className={s.inside}
          value={value}
          format={{ useGrouping: false, maximumFractionDigits: whole ? 0 : 10 }}
          onValueChange={(next) => (optional || next !== null) && change(next)}
        >
          <Base.Input
            {...ids}
            {...composed}
            aria-label={name}
            placeholder={placeholder}
            className={s.control}
            onFocus={onFocus}
            onKeyDown={(event) => {
              // The library would take the smallest and the largest number.
              if (event.key === 'Home' || event.key === 'End') event.preventBaseUIHandler();
            }}
          />
          {unit && <span className={s.unit}>{unit}</span>}
        </Base.Root>
      )}
    </Field>
  );
}

/** For amounts that are felt rather than counted. Show the number in `note`. */
export function Slider(props: NumberProps) {
  const { label, note, hint, error, className, value, onChange, min = 0, max = 100, ...rest } = props;
  const share = { '--at': `${((value - min) / (max - min)) * 100}%` } as CSSProperties;
  return (
    <Field {...{ label, note, hint, error, className }}>
      {(ids) => (
        <input
          {...ids}
          {...rest}
          type="range"
          className={s.slider}
          style={share}
          min={min}
          max={max}
          value={value}
          onChange={(event) => onChange(event.currentTarget.valueAsNumber)}
        />
      )}
    </Field>
  );
}
