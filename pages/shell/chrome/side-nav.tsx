import { useEffect, useRef } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';
import type { NavigateToPage } from '../../forms/workspace-page.ts';
import { Icon } from '../../ui/index.ts';
import type { NavigationGroup } from '../navigation/navigation-tables.ts';
import { pageIcon } from '../navigation/pages.ts';
import s from './side-nav.module.css';

interface SideNavProps {
  groups: readonly NavigationGroup[];
  activePage: PageId;
  activeBusinessMode: BusinessMode;
  onSelect: NavigateToPage;
}

export function SideNav({ groups, activePage, activeBusinessMode, onSelect }: SideNavProps) {
  const nav = useRef<HTMLElement>(null);
  // A page can also be opened from elsewhere, such as the dashboard.
  // biome-ignore lint/correctness/useExhaustiveDependencies: they change which entry is the current one
  useEffect(() => {
    nav.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [activePage, activeBusinessMode]);

  return (
    <nav ref={nav} className={s.nav} aria-label="功能导航">
      {groups.map(({ title, items }) => (
        <section key={title}>
          <h3>{title}</h3>
          <ul>
            {items.map(({ key, label, businessMode }) => (
              <li key={key}>
                <button
                  type="button"
                  title={label}
                  aria-current={
                    key === activePage && (businessMode ?? activeBusinessMode) === activeBusinessMode
                      ? 'page'
                      : undefined
                  }
                  onClick={() => onSelect(key, businessMode)}
                >
                  <Icon of={pageIcon(key, activeBusinessMode)} />
                  <span className="cut">{label}</span>
                </button>
              </li>
            ))}
          </ul>
        </section>
      ))}
    </nav>
  );
}
