import type { ReactNode } from 'react';
import { Count } from './badge.tsx';
import s from './notices.module.css';

export type Notice = {
  id: string;
  title: string;
  kind: string;
  text: string;
  time: string;
  unread: boolean;
  /** Shows its whole text. */
  unfolded?: boolean;
};

type NoticesProps = {
  title: string;
  note?: string;
  /** Small quiet buttons in its head. */
  actions?: ReactNode;
  /** Above the list, such as why it could not be read. */
  message?: ReactNode;
  notices: readonly Notice[];
  onOpen: (notice: Notice) => void;
  /** Stands in place of the list when there is nothing. */
  empty?: ReactNode;
};

/** The list of notices, for a popover. */
export function Notices({ title, note, actions, message, notices, onOpen, empty }: NoticesProps) {
  return (
    <section className={s.notices}>
      <header className={s.head}>
        <div>
          <b>{title}</b>
          {note && <p className="hint">{note}</p>}
        </div>
        {actions}
      </header>
      {message}
      {notices.length === 0 && empty}
      <ul>
        {notices.map((notice) => (
          <li key={notice.id}>
            <button
              type="button"
              className={s.notice}
              aria-expanded={notice.unfolded === true}
              onClick={() => onOpen(notice)}
            >
              {notice.unread ? <Count label="未读" /> : <i />}
              <b className={notice.unfolded ? undefined : 'cut'}>{notice.title}</b>
              <span>{notice.kind}</span>
              <p className={notice.unfolded ? s.whole : 'two-lines'}>{notice.text}</p>
              <p className="num">{notice.time}</p>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
