import { createStore } from 'zustand/vanilla';
import { createApiClient } from '../../core/api/client/create-client.ts';
import { type AccountScopeSnapshot, mergeSessionForScope } from '../../core/base/account-scope.ts';
import { agentHandoffKey } from '../../core/base/agent-conversation-key.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { waitsForItsPage } from '../../core/tasks/older-requests/lost-task.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import type {
  CanvasAgentHandoff,
  DirectorScript,
  NavigateToPage,
  VideoToolPreset,
  WalletType,
} from '../../forms/workspace-page.ts';
import { hasOpenRequests } from '../../pose/requests/pending-storage.ts';
import {
  changeBusinessMode,
  firstPage,
  leaveGuide,
  openBehind,
  openPage,
  routeTabKey,
} from '../navigation/navigation-state.ts';
import type { WindowScheme } from '../navigation/page-inputs.ts';
import { createNotices } from '../notices/notices.ts';
import { createBalanceRefresh } from './balance-refresh.ts';
import { createEpoch } from './epoch.ts';
import { createHandOffs } from './hand-offs.ts';

/** Which wallet the recharge page shows. It outlives the sign-in. */
const rechargeWallet = createStore<{ wallet: WalletType }>(() => ({ wallet: 'image' }));

export type WorkSession = ReturnType<typeof createWorkSession>;

/**
 * Everything that belongs to one sign-in: the record, its balances and notices, the open pages and what they leave for
 * each other. The next sign-in gets a new one, so nothing has to be put back.
 */
export function createWorkSession(
  record: LoginSession,
  scope: AccountScopeSnapshot,
  endSession: (message: string) => void,
  api = createApiClient({ accessToken: record.access_token }),
) {
  const session = createStore<{ record: LoginSession }>(() => ({ record }));
  const epoch = createEpoch(api, scope, endSession);

  /** Refreshed balances and permissions; the account and its token stay. */
  function takeAccountReply(reply: unknown): void {
    session.setState(({ record }) => ({ record: mergeSessionForScope(record, recordOrEmpty(reply), scope) }));
  }

  const notices = createNotices(epoch);
  const handOffs = createHandOffs(scope.generation);
  const navigation = createStore(() => openBehind(firstPage, pagesWithOpenWork(scope)));
  /** Pages that want the whole window, by the key of their tab. */
  const windowSchemes = createStore<Readonly<Record<string, WindowScheme | null>>>(() => ({}));

  const navigateToPage: NavigateToPage = (page, businessMode) => {
    if (page === 'video_subtitle_erase') {
      const mode = businessMode ?? navigation.getState().businessMode;
      handOffs.leaveForVideoTools(mode, { tool: 'erase_standard' });
    }
    navigation.setState((state) => openPage(state, page, businessMode));
    if (page === 'tickets') notices.ticketsSeen();
  };

  return {
    scope,
    api,
    isCurrent: epoch.isCurrent,
    signOut: () => endSession(''),
    session,
    navigation,
    windowSchemes,
    handOffs,
    notices,
    rechargeWallet,
    balance: createBalanceRefresh(epoch, takeAccountReply),

    followSessionCheck: (seconds: unknown) =>
      epoch.follow(sessionCheckPause(seconds), { request: api.checkSession, answered: takeAccountReply }),

    navigateToPage,
    changeBusinessMode: (mode: BusinessMode) => navigation.setState((state) => changeBusinessMode(state, mode)),
    fillWindow: (tabKey: string, scheme: WindowScheme | null) => windowSchemes.setState({ [tabKey]: scheme }),
    returnFromGuide: () => navigation.setState(leaveGuide),

    openRechargeWallet(wallet: WalletType): void {
      rechargeWallet.setState({ wallet });
      navigateToPage('recharge');
    },

    openVideoTools(businessMode: BusinessMode, preset: VideoToolPreset): void {
      handOffs.leaveForVideoTools(businessMode, preset);
      navigateToPage('video_tools', businessMode);
    },

    /** Throws when nobody is signed in; the canvas says so. */
    openAgent(handoff: CanvasAgentHandoff): void {
      sessionStorage.setItem(agentHandoffKey(scope.accountScope), JSON.stringify(handoff));
      navigateToPage('ai_agent_workflow');
    },

    applyDirectorScript(businessMode: BusinessMode, script: DirectorScript): void {
      if (!epoch.isCurrent()) return;
      handOffs.leaveScript(routeTabKey(businessMode, 'video'), script);
      navigateToPage('video', businessMode);
    },

    returnFromDirector(businessMode: BusinessMode): void {
      if (epoch.isCurrent()) navigateToPage('video', businessMode);
    },
  };
}

/** Their tasks may have cost points, and nobody else brings them to their end. */
function pagesWithOpenWork({ accountScope }: AccountScopeSnapshot): Parameters<typeof openBehind>[1] {
  const tasks = loadGenerationTasks().filter(waitsForItsPage);
  return hasOpenRequests(accountScope) ? [...tasks, { page: 'pose_studio', businessMode: 'domestic' }] : tasks;
}

/** A timer that is set longer than this, some 24 days, ends at once. */
const longestPause = 2 ** 31 - 1;

/** At least a minute; five where the service names no pace. */
export function sessionCheckPause(seconds: unknown): number {
  return Math.min(Math.max(60, Number(seconds) || 300) * 1000, longestPause);
}
