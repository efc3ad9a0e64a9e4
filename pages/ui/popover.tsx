import { Popover as Base } from '@base-ui/react/popover';
import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip';
import type { ReactElement, ReactNode } from 'react';
import { useGround } from './ground.ts';
import s from './menu.module.css';

/** A small panel at a button, for what is more than a list of actions. */
export function Popover(props: {
  trigger: ReactElement;
  label: string;
  align?: 'start' | 'end';
  /** Left out, it opens and closes by itself. */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  children: ReactNode;
}) {
  const { trigger, label, align = 'start', open, onOpenChange, children } = props;
  return (
    <Base.Root open={open} onOpenChange={onOpenChange}>
      <Base.Trigger render={trigger} />
      <Base.Portal container={useGround().element}>
        <Base.Positioner className={s.positioner} sideOffset={4} align={align}>
          <Base.Popup className={s.popover} aria-label={label}>
            {children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}

/** A hint that appears with pointer and keyboard. Never the only place of a fact; a plain `title` is often enough. */
export function Tooltip({ text, children }: { text: ReactNode; children: ReactElement }) {
  return (
    <BaseTooltip.Root>
      <BaseTooltip.Trigger render={children} />
      <BaseTooltip.Portal container={useGround().element}>
        <BaseTooltip.Positioner className={s.tooltipPositioner} sideOffset={6}>
          <BaseTooltip.Popup className={s.tooltip}>{text}</BaseTooltip.Popup>
        </BaseTooltip.Positioner>
      </BaseTooltip.Portal>
    </BaseTooltip.Root>
  );
}
