import { Tabs as Base } from '@base-ui/react/tabs';
import { type Choices, readChoices } from './choice.ts';
import s from './tabs.module.css';

type TabsProps<V extends string | number> = {
  value: V;
  options: Choices<V>;
  onChange: (value: V) => void;
  /** Numbers them as the steps of a task. */
  numbered?: boolean;
  'aria-label': string;
};

/** The parts of a page. What belongs to the chosen one is rendered by the page. */
export function Tabs<V extends string | number>({ value, options, onChange, numbered, ...rest }: TabsProps<V>) {
  return (
    <Base.Root value={value} onValueChange={(next: V) => onChange(next)}>
      <Base.List {...rest} className={s.tabs} activateOnFocus>
        {readChoices(options).map((tab, index) => (
          <Base.Tab key={tab.value} className={s.tab} value={tab.value} disabled={tab.disabled} title={tab.title}>
            {numbered && <i>{index + 1}</i>}
            {tab.label}
          </Base.Tab>
        ))}
      </Base.List>
    </Base.Root>
  );
}
