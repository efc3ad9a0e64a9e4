import { useState } from 'react';
import { useStore } from 'zustand';
import { rememberedDefaultOutputRoot } from '../core/tasks/output-folders.ts';
import { BottomUsageBar } from './chrome/bottom-usage-bar.tsx';
import { SideNav } from './chrome/side-nav.tsx';
import { TicketReplyCard } from './chrome/ticket-reply-card.tsx';
import { TopBar } from './chrome/top-bar.tsx';
import { DefaultOutputSetupDialog } from './dialogs/output-folder-dialog.tsx';
import { crossNav, domesticNav } from './navigation/navigation-tables.ts';
import { RouteTabs } from './navigation/route-tabs.tsx';
import { useWorkSessionLoops } from './session/use-work-session-loops.ts';
import type { WorkSession } from './session/work-session.ts';
import s from './workspace.module.css';

/** The window while somebody is signed in. */
export function Workspace({ work, onLogout }: { work: WorkSession; onLogout: () => void }) {
  useWorkSessionLoops(work);
  const { businessMode, page } = useStore(work.navigation);
  const session = useStore(work.session, ({ record }) => record);
  const hasTicketReply = useStore(work.notices.state, ({ ticketReply }) => ticketReply);
  const [asksForFolder, setAsksForFolder] = useState(
    () => Boolean(session.access_token) && !rememberedDefaultOutputRoot(),
  );

  return (
    <div className={s.window}>
      <TopBar work={work} onLogout={onLogout} />
      <SideNav
        groups={businessMode === 'crossBorder' ? crossNav : domesticNav}
        activePage={page}
        activeBusinessMode={businessMode}
        onSelect={work.navigateToPage}
      />
      <main className={s.page}>
        <RouteTabs work={work} />
      </main>
      <BottomUsageBar session={session} />
      {hasTicketReply && <TicketReplyCard onOpen={() => work.navigateToPage('tickets')} />}
      {asksForFolder && <DefaultOutputSetupDialog onClose={() => setAsksForFolder(false)} />}
    </div>
  );
}
