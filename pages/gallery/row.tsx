/*
 * Frames gallery samples: a section with a title, a rule and its contents, and a plain line that
 * groups small controls within it.
 */
import type { ReactNode } from 'react';
import s from './gallery.module.css';

/** One kind of control with the rule for its use. */
export function Row({ title, rule, children }: { title: string; rule: string; children: ReactNode }) {
  return (
    <section className={s.row}>
      <header>
        <h2>{title}</h2>
        <p className="hint">{rule}</p>
      </header>
      <div className={s.show}>{children}</div>
    </section>
  );
}

export function Line({ children }: { children: ReactNode }) {
  return <div className={s.line}>{children}</div>;
}
