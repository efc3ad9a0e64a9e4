import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { BrandMark } from './brand-mark.tsx';
import { IconButton } from './button.tsx';
import stillLife from './pictures/still-life.jpg';
import s from './sign-in-sheet.module.css';

/** The whole small window: picture, name, and below it a column of fields and a row of links. */
export function SignInSheet({
  onClose,
  links,
  children,
}: {
  /** Ends the program. Absent while somebody's work lies behind the window. */
  onClose?: (() => void) | undefined;
  links?: ReactNode;
  children: ReactNode;
}) {
  return (
    <div className={s.sheet}>
      {onClose && <IconButton icon={X} label="退出" className={s.close} onClick={onClose} />}
      <img className={s.picture} src={stillLife} alt="" draggable={false} />
      <main className={s.column}>
        <header className={s.name}>
          <BrandMark size={44} />
          <div>
            <h1>Pelorin</h1>
            <p className="muted">AI 图片 / 视频生成工作台</p>
          </div>
        </header>
        {children}
        {links && <div className={s.links}>{links}</div>}
      </main>
    </div>
  );
}
