/*
 * Draws a titled row of buttons of which the one equal to `value` is pressed. It keeps no choice
 * itself: a press reports the option, and the parent must pass it back.
 */
import { Button } from '../../ui/index.ts';
import s from './composer.module.css';

interface OptionGroupProps<Value> {
  title: string;
  options: readonly Value[];
  /**
   * Compared strictly, so the text '5' presses nothing among numeric options.
   */
  value: unknown;
  label?: (value: Value) => string;
  disabled: boolean;
  onChange: (value: Value) => void;
}

/** One of many short choices. Without any there is no group. */
export function OptionGroup<Value extends string | number>(props: OptionGroupProps<Value>) {
  const { title, options, value, label = String, disabled, onChange } = props;
  if (options.length === 0) return null;
  return (
    <fieldset className={s.group} disabled={disabled}>
      <legend>{title}</legend>
      {options.map((option) => (
        <Button
          key={option}
          kind="quiet"
          size="xs"
          aria-pressed={option === value}
          disabled={disabled}
          onClick={() => onChange(option)}
        >
          {label(option)}
        </Button>
      ))}
    </fieldset>
  );
}
