import { ContextMenu as BaseContext } from '@base-ui/react/context-menu';
import { Menu as Base } from '@base-ui/react/menu';
import type { LucideIcon } from 'lucide-react';
import { type FocusEvent, type ReactElement, type ReactNode, useState } from 'react';
import { useGround } from './ground.ts';
import { Icon } from './icon.tsx';
import s from './menu.module.css';

export type MenuAction = {
  label: string;
  run: () => void;
  icon?: LucideIcon;
  /** Muted, at the right end: a shortcut or the present value. */
  note?: ReactNode;
  /** A hint, such as why it is disabled. */
  title?: string;
  danger?: boolean;
  disabled?: boolean;
};

/** `line` parts groups of actions. */
export type MenuItems = readonly (MenuAction | 'line')[];

/** Actions behind a button. `trigger` is the button itself. */
export function Menu({
  trigger,
  heading,
  items,
  align = 'start',
  eager = false,
}: {
  trigger: ReactElement;
  /** Says what the actions are about. */
  heading?: string;
  items: MenuItems;
  align?: 'start' | 'end';
  /** Opens as soon as the pointer or the keyboard reaches its button. */
  eager?: boolean;
}) {
  const [isOpen, setIsOpen] = useState(false);
  const openOnArrival = ({ target, relatedTarget }: FocusEvent) => {
    // A closing menu gives the focus back: from inside it, or from nowhere.
    const comesFromOutside = relatedTarget instanceof Element && !relatedTarget.closest('[role="menu"]');
    if (comesFromOutside && target.matches(':focus-visible')) setIsOpen(true);
  };
  return (
    <Base.Root modal={false} open={isOpen} onOpenChange={setIsOpen}>
      <Base.Trigger render={trigger} openOnHover={eager} delay={0} onFocus={eager ? openOnArrival : undefined} />
      <Base.Portal container={useGround().element}>
        <Base.Positioner className={s.positioner} sideOffset={4} align={align}>
          <MenuList heading={heading} items={items} />
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}

/** The same list at the pointer, for the right mouse button on `children`. */
export function ContextMenu({ items, children }: { items: MenuItems; children: ReactElement }) {
  return (
    <BaseContext.Root>
      <BaseContext.Trigger render={children} />
      <BaseContext.Portal container={useGround().element}>
        <BaseContext.Positioner className={s.positioner}>
          <MenuList items={items} />
        </BaseContext.Positioner>
      </BaseContext.Portal>
    </BaseContext.Root>
  );
}

function MenuList({ heading, items }: { heading?: string | undefined; items: MenuItems }) {
  const entries = items.map((item, index) =>
    item === 'line' ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing else to tell it from the next
      <hr key={index} />
    ) : (
      <Base.Item
        key={item.label}
        className={s.item}
        title={item.title}
        data-danger={item.danger || undefined}
        disabled={item.disabled}
        onClick={item.run}
      >
        {item.icon && <Icon of={item.icon} />}
        {item.label}
        {item.note && <small>{item.note}</small>}
      </Base.Item>
    ),
  );
  return (
    <Base.Popup className={s.menu}>
      {heading ? (
        <Base.Group>
          <Base.GroupLabel className={s.heading}>{heading}</Base.GroupLabel>
          {entries}
        </Base.Group>
      ) : (
        entries
      )}
    </Base.Popup>
  );
}
