import type { ReactNode } from 'react';
import s from './facts.module.css';

type FactsProps = {
  items: readonly { label: string; value: ReactNode }[];
  /** Two facts on a line. */
  twoColumns?: boolean;
  /** Names above their values, for narrow places. */
  stacked?: boolean;
};

/** What is known about one thing: names on the left, values behind them. */
export function Facts({ items, twoColumns, stacked }: FactsProps) {
  return (
    <dl className={s.facts} data-two-columns={twoColumns || undefined} data-stacked={stacked || undefined}>
      {items.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
