import { ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import s from './fold.module.css';
import { Icon } from './icon.tsx';

type FoldProps = {
  title: string;
  /** What is set inside, for those who leave it closed. */
  summary?: ReactNode;
  /** Of the folds of one group only one is open. */
  group?: string;
  /** For heavy content without entries: it is there only while the fold is open. */
  lazy?: boolean;
  /** Open at first, where most will need it. */
  startsOpen?: boolean;
  children: ReactNode;
};

/** Settings that few need: closed at first, but mounted, so that a form sends them all the same. */
export function Fold({ title, summary, group, lazy, startsOpen = false, children }: FoldProps) {
  const [isOpen, setOpen] = useState(startsOpen);
  return (
    <details className={s.fold} name={group} open={startsOpen} onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary>
        <Icon of={ChevronRight} />
        <b>{title}</b>
        {summary && <span className="hint cut">{summary}</span>}
      </summary>
      <div>{(isOpen || !lazy) && children}</div>
    </details>
  );
}
