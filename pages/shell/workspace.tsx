import { useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { rememberedDefaultOutputRoot } from '../core/tasks/output-folders.ts';
import { Layer } from '../ui/index.ts';
import { BottomUsageBar } from './chrome/bottom-usage-bar.tsx';
import { FloatingCards } from './chrome/floating-cards.tsx';
import { SideNav } from './chrome/side-nav.tsx';
import { TopBar } from './chrome/top-bar.tsx';
import { DefaultOutputSetupDialog } from './dialogs/output-folder-dialog.tsx';
import { routeTabKey } from './navigation/navigation-state.ts';
import { RouteTabs } from './navigation/route-tabs.tsx';
import { isEditableTarget } from './protected-text.ts';
import type { SignedInAccount } from './session/client-session.ts';
import { useWorkSessionLoops } from './session/use-work-session-loops.ts';
import { createWorkSession } from './session/work-session.ts';
import s from './workspace.module.css';

interface WorkspaceProps {
  /** Another one needs another key. */
  account: SignedInAccount;
  /** False while the sign-in view covers it. */
  active: boolean;
  endSession: (reason: string) => void;
}

/** The window while somebody is signed in. */
export function Workspace({ account, active, endSession }: WorkspaceProps) {
  const [work] = useState(() => createWorkSession(account.record, account.scope, endSession));
  useWorkSessionLoops(work);
  const { businessMode, page } = useStore(work.navigation);
  const scheme = useStore(work.windowSchemes, (schemes) => schemes[routeTabKey(businessMode, page)]);
  const session = useStore(work.session, ({ record }) => record);
  const [asksForFolder, setAsksForFolder] = useState(
    () => Boolean(session.access_token) && !rememberedDefaultOutputRoot(),
  );

  const left = useRef<Element>(null);
  // Whoever was typing when the sign-in view came goes on there: beside the field, his keys would delete cards of a canvas. A
  // button isn't given back: the key that has left the view would press it.
  useLayoutEffect(() => {
    if (!active) return undefined;
    if (isEditableTarget(left.current)) left.current.focus({ preventScroll: true });
    return () => {
      left.current = document.activeElement;
    };
  }, [active]);

  return (
    <Layer active={active} scheme={scheme ?? undefined}>
      <div className={s.window} data-filled={scheme ? true : undefined}>
        <TopBar work={work} />
        {!scheme && (
          <SideNav
            key={businessMode} // another market begins at its top
            activePage={page}
            businessMode={businessMode}
            onSelect={work.navigateToPage}
          />
        )}
        <main className={s.page} tabIndex={-1}>
          <RouteTabs work={work} />
        </main>
        {!scheme && <BottomUsageBar session={session} />}
        <FloatingCards work={work} />
        {asksForFolder && <DefaultOutputSetupDialog onClose={() => setAsksForFolder(false)} />}
      </div>
    </Layer>
  );
}
