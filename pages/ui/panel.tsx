import { ArrowRight, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Path } from './badge.tsx';
import { showToWriter } from './field.tsx';
import { Icon } from './icon.tsx';
import s from './panel.module.css';

/** A part of a page with a border of its own. Never a panel in a panel. */
export function Panel(props: { title: string; note?: string; actions?: ReactNode; children: ReactNode }) {
  const { title, note, actions, children } = props;
  return (
    <section className={s.panel}>
      <header className={s.head}>
        <h2>{title}</h2>
        {note && <p className="cut">{note}</p>}
        {actions}
      </header>
      {children}
    </section>
  );
}

/** Numbers at a glance; the first has the most room. */
export function Figures({ items }: { items: readonly { label: string; value: ReactNode; danger?: boolean }[] }) {
  return (
    <dl className={s.figures}>
      {items.map(({ label, value, danger }) => (
        <div key={label} data-danger={danger || undefined}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/** Ways into other pages, three in a row. */
export function Entries({
  items,
}: {
  items: readonly { title: string; note: string; icon: LucideIcon; onOpen: () => void }[];
}) {
  return (
    <div className={s.entries}>
      {items.map(({ title, note, icon, onOpen }) => (
        <button key={title} type="button" className={s.entry} onClick={onOpen}>
          <Icon of={icon} size={20} />
          <span>
            <b>{title}</b>
            <small className="cut">{note}</small>
          </span>
          <Icon of={ArrowRight} />
        </button>
      ))}
    </div>
  );
}

/** Where results go, with its small buttons; the first line of a dock. */
export function SavePlace({
  label = '保存位置',
  path,
  children,
}: {
  label?: string;
  path: string;
  children: ReactNode;
}) {
  return (
    <div className={s.save}>
      <span className="hint">{label}</span>
      <Path>{path}</Path>
      {children}
    </div>
  );
}

type PromptBoxProps = {
  /** `s` is low and stays so; `l` fills a dialog. */
  size?: 's' | 'm' | 'l';
  /** What is wrong with the text and how to mend it. */
  error?: ReactNode;
  foot?: ReactNode;
  children: ReactNode;
};

/** The frame of a prompt editor. The editable part comes first; `foot` holds counts and small buttons. */
export function PromptBox({ size, children, error, foot }: PromptBoxProps) {
  return (
    <div className={s.prompt} data-size={size}>
      {children}
      {error && (
        <p role="alert" ref={showToWriter} className={s.error}>
          {error}
        </p>
      )}
      {foot && <div className={s.foot}>{foot}</div>}
    </div>
  );
}
