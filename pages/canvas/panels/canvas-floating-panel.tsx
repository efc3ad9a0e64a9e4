/*
 * Gives the canvas panels a common frame: a head with title, extra actions and close button, then
 * the content, then a foot if there is one. Whether the panel is open is up to the caller, who
 * gets onClose.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes, IconButton } from '../../ui/index.ts';
import { Float } from '../workspace/float.tsx';
import { useScreen } from '../workspace/open-canvas.tsx';
import s from './canvas-floating-panel.module.css';

interface CanvasFloatingPanelProps {
  title: string;
  closeLabel?: string;
  onClose: () => void;
  /** In the head, before the button that closes it. */
  actions?: ReactNode;
  /** Stays at the lower edge while the content scrolls. */
  foot?: ReactNode;
  /**
   * Goes to the content area, not to the panel around it.
   */
  className?: string | undefined;
  children: ReactNode;
}

/** Paper beside the rail. */
export function CanvasFloatingPanel(props: CanvasFloatingPanelProps) {
  const { title, closeLabel = '关闭', onClose, actions, foot, className, children } = props;
  // Passed on as undefined when false, because React would write a false data attribute out as the
  // text "false", and a selector for its presence would still match.
  const isArranged = useScreen(({ arrangedFrom }) => arrangedFrom !== null);
  return (
    <Float className={s.panel} aria-label={title} data-panel data-over-question={isArranged || undefined}>
      <header className={s.head}>
        <h2>{title}</h2>
        {actions}
        <IconButton icon={X} size="s" label={closeLabel} onClick={onClose} />
      </header>
      <div className={classes(s.content, className)}>{children}</div>
      {foot && <footer className={s.foot}>{foot}</footer>}
    </Float>
  );
}
