import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import s from './fold.module.css';
import { Icon } from './icon.tsx';

type FoldProps = {
  title: string;
  /** What is set inside, for those who leave it closed. */
  summary?: ReactNode;
  children: ReactNode;
};

/** Settings that few need: closed at first, but mounted, so that a form sends them all the same. */
export function Fold({ title, summary, children }: FoldProps) {
  return (
    <details className={s.fold}>
      <summary>
        <Icon of={ChevronRight} />
        <b>{title}</b>
        {summary && <span className="hint cut">{summary}</span>}
      </summary>
      <div>{children}</div>
    </details>
  );
}
