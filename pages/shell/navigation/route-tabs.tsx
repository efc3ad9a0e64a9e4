/*
 * Keeps one mounted page for each tab of the navigation store and shows the one whose key fits the
 * current place. Each page takes its session, wallet and hand-offs from the stores of the work
 * session, and its actions go back there through callbacks bound to its own tab. Hidden pages stay
 * subscribed, so a hand-off can reach them before they are shown.
 */
import { memo, useMemo } from 'react';
import { useStore } from 'zustand';
import { Layer } from '../../ui/index.ts';
import type { WorkSession } from '../session/work-session.ts';
import { type RouteTab, routeTabKey } from './navigation-state.ts';
import { knownPages } from './navigation-tables.ts';
import type { PageCallbacks } from './page-inputs.ts';
import { getPageTitle, pageCalled } from './pages.ts';
import { WorkspacePageRouter } from './workspace-page-router.tsx';

/** Every page opened since the sign-in. Only one shows; the others stay mounted, so that their work goes on. */
export function RouteTabs({ work }: { work: WorkSession }) {
  const tabs = useStore(work.navigation, (navigation) => navigation.tabs);
  return tabs.map((tab) => <TabPage key={tab.key} tab={tab} work={work} />);
}

/**
 * With memo, a change of place renders a tab again only if its own selectors give something new,
 * as long as the store keeps the same tab objects.
 */
const TabPage = memo(function TabPage({ tab, work }: { tab: RouteTab; work: WorkSession }) {
  const { key, businessMode, page } = tab;
  // Two entries share a tab.
  const entry = useStore(work.navigation, (place) =>
    routeTabKey(place.businessMode, place.page) === key ? place.page : undefined,
  );
  // The place may name another page than `tab.page` under the same key, so the key decides and
  // `entry` tells the page which of them was asked for.
  const active = entry !== undefined;
  // A record with an empty token counts as no session, so the page gets null.
  const session = useStore(work.session, ({ record }) => (record.access_token ? record : null));
  const { wallet } = useStore(work.rechargeWallet);
  const openRequest = useStore(work.handOffs.state, ({ videoTools }) => videoTools[businessMode]);
  const smartScriptApplication = useStore(work.handOffs.state, ({ scripts }) => scripts[key]);
  const callbacks = useMemo(() => callbacksFor(tab, work), [tab, work]);

  return (
    <Layer active={active}>
      <WorkspacePageRouter
        page={page}
        entry={entry}
        title={getPageTitle(page, businessMode)}
        businessMode={businessMode}
        apiClient={work.api}
        session={session}
        active={active}
        onNavigate={work.navigateToPage}
        walletType={wallet}
        openRequest={openRequest}
        smartScriptApplication={smartScriptApplication}
        {...callbacks}
      />
    </Layer>
  );
});

/** They never change, so that a page can rely on them. */
function callbacksFor({ key, businessMode, page }: RouteTab, work: WorkSession): PageCallbacks {
  // Key and business mode are captured from the tab, not read from the current place. Work that
  // ends in a hidden page therefore still goes to its own tab.
  return {
    onTaskSettled: () => void work.balance.refreshAccountQuota(),
    onReturn: page === 'guide' ? work.returnFromGuide : () => work.returnFromDirector(businessMode),
    pageCalled,
    canOpen: (id) => knownPages.has(id),
    onWalletTypeChange: (wallet) => work.rechargeWallet.setState({ wallet }),
    onOpenRechargeWallet: work.openRechargeWallet,
    onOpenVideoTools: (preset) => work.openVideoTools(businessMode, preset),
    onOpenAgent: work.openAgent,
    onFillWindow: (scheme) => work.fillWindow(key, scheme),
    onApply: (scriptText, imageRefs, settings) =>
      work.applyDirectorScript(businessMode, { scriptText, imageRefs, settings }),
    onSmartScriptApplied: (id) => work.handOffs.clearAppliedScript(key, id),
  };
}
