/*
 * Lists the pages of the current business mode in titled groups and marks the active one. The
 * tables under navigation decide which entries there are and what they are called; this component
 * renders them and reports a click together with the mode. After a page change or a resize it
 * scrolls the marked entry into view.
 */
import { useEffect, useRef } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';
import type { NavigateToPage } from '../../forms/workspace-page.ts';
import { Icon } from '../../ui/index.ts';
import { entryNames, navigationGroups } from '../navigation/navigation-tables.ts';
import { pageIcon, pageName } from '../navigation/pages.ts';
import s from './side-nav.module.css';

interface SideNavProps {
  activePage: PageId;
  businessMode: BusinessMode;
  onSelect: NavigateToPage;
}

export function SideNav({ activePage, businessMode, onSelect }: SideNavProps) {
  const nav = useRef<HTMLElement>(null);
  // A page can also be opened from elsewhere, such as the dashboard, and a smaller window shows fewer entries.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it changes which entry is the current one
  useEffect(() => {
    // The entry is found by its aria-current attribute, so the scrolling depends on that staying
    // on the active button. With nearest, an entry already in full view doesn't move; a page
    // without an entry here finds nothing and is skipped.
    const showCurrent = () => nav.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
    // Effects run after the commit, so the attribute is already on the new entry.
    showCurrent();
    window.addEventListener('resize', showCurrent);
    return () => window.removeEventListener('resize', showCurrent);
  }, [activePage]);

  return (
    <nav ref={nav} className={s.nav} aria-label="功能导航">
      {navigationGroups[businessMode].map(({ title, pages }) => (
        <section key={title}>
          <h3>{title}</h3>
          <ul>
            {pages.map((page) => {
              // A name set for this mode's navigation wins; without one the entry takes the
              // general name of the page.
              const name = entryNames[businessMode][page] ?? pageName(page, businessMode);
              return (
                <li key={page}>
                  <button
                    type="button"
                    title={name}
                    aria-current={page === activePage ? 'page' : undefined}
                    onClick={() => onSelect(page, businessMode)}
                  >
                    <Icon of={pageIcon(page, businessMode)} />
                    <span className="cut">{name}</span>
                  </button>
                </li>
              );
            })}
          </ul>
        </section>
      ))}
    </nav>
  );
}
