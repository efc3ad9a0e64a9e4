/*
 * Puts the gallery's sections on one sheet and, once they are mounted, makes their `data-forced`
 * attributes visible by copying the style sheets' state rules.
 */
import { useEffect } from 'react';
import { Actions } from './actions.tsx';
import { Entries } from './entries.tsx';
import { copyStateRules } from './forced-states.tsx';
import s from './gallery.module.css';
import { Layers } from './layers.tsx';
import { Results } from './results.tsx';

/** Every shared control in every state. */
export function Controls() {
  // The empty list matters: each run inserts rules into the document's sheets, so it mustn't
  // follow every render.
  useEffect(copyStateRules, []);
  return (
    <div className={s.sheet}>
      <main className={s.column}>
        <header className={s.top}>
          <h1>控件与状态</h1>
          <p className="muted">每个控件的全部状态。页面只用这里有的样式。</p>
        </header>
        <Actions />
        <Entries />
        <Results />
        <Layers />
      </main>
    </div>
  );
}
