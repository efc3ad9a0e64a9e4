import { createStore } from 'zustand/vanilla';
import {
  type AccountScopeSnapshot,
  beginAccountScope,
  currentAccountScope,
  isAccountScopeCurrent,
} from '../../core/base/account-scope.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { type Clock, pageClock } from '../../core/tasks/clock.ts';
import { setTemplateLibraryUnlocked } from '../../forms/templates/template-lock.ts';
import type { AuthMessage } from '../sign-in/auth-sheet.tsx';
import type { SignInView } from '../sign-in/auth-shell.tsx';
import { clearRememberedLogin } from '../sign-in/remembered-login.ts';

export interface SignedInAccount {
  /** As the service answered the sign-in. */
  record: LoginSession;
  scope: AccountScopeSnapshot;
}

interface ClientState {
  /** Null: the workspace shows. */
  view: SignInView | null;
  prefillPhone: string;
  message: AuthMessage | undefined;
  /** Null: nobody is signed in. */
  account: SignedInAccount | null;
}

export type ClientSession = ReturnType<typeof createClientSession>;

/**
 * Who is signed in, and what the window shows of that. Nothing of it is stored: every start begins signed out. Make it
 * before the page has loaded: the host then hands over the link that started the program.
 */
export function createClientSession(clock = pageClock) {
  const state = createStore<ClientState>(() => ({
    view: 'login',
    prefillPhone: '',
    message: undefined,
    account: null,
  }));

  /** The one place where the account changes; without a record nobody is signed in any more. */
  function enterWorkspaceSession(record: LoginSession | null, shown: Partial<Omit<ClientState, 'account'>>): void {
    // The mark belongs to the account that leaves, so it goes before the next one comes.
    if (currentAccountScope().accountScope) setTemplateLibraryUnlocked(false);
    const scope = beginAccountScope(record);
    // After a reload of the page nobody leaves, but the mark of the account that comes is still there.
    if (scope.accountScope) setTemplateLibraryUnlocked(false);
    void bindAccountInHost(record, scope, clock);
    state.setState({ ...shown, account: record && { record, scope } });
  }

  // The service's web page has made an account. Whoever is signed in stays so until the next sign-in.
  desktopBridge()?.onRegisterSuccess?.(({ phone }) =>
    state.setState({ view: 'login', prefillPhone: phone, message: { tone: 'success', text: '注册成功，请登录' } }),
  );

  // The service's web page has set a new password.
  desktopBridge()?.onPasswordSuccess?.(({ scene, phone }) => {
    const text = scene === 'change_password' ? '密码已修改，请重新登录' : '密码已重置，请重新登录';
    clearRememberedLogin();
    enterWorkspaceSession(null, { view: 'login', prefillPhone: phone, message: { tone: 'success', text } });
  });

  return {
    state,

    signIn: (record: LoginSession) => enterWorkspaceSession(record, { view: null, message: undefined }),

    /** Signs out on this computer; the service is not told. */
    endSession: (reason: string) =>
      enterWorkspaceSession(null, { view: 'login', message: reason ? { tone: 'danger', text: reason } : undefined }),

    /** Whoever has registered meanwhile isn't the one who signs in next. */
    returnToWork: () => state.setState({ view: null, prefillPhone: '', message: undefined }),

    switchView: (view: SignInView, text: string) => state.setState({ view, prefillPhone: text, message: undefined }),
  };
}

/**
 * The host checks the token itself; nothing here waits for it. Until it has, the host gives out no private picture of the
 * account, so it is asked again, at last once a minute.
 */
async function bindAccountInHost(record: LoginSession | null, scope: AccountScopeSnapshot, clock: Clock) {
  const accounts = desktopBridge()?.platformAccountSession;
  if (!accounts) return;
  if (!record || !isAccountScopeCurrent(scope)) return void accounts.clear().catch(() => {});
  for (let pause = 1_000; isAccountScopeCurrent(scope); pause = Math.min(pause * 2, 60_000)) {
    const reply = await accounts.bind(record.access_token).catch(() => undefined);
    if (reply?.ok) return;
    await clock.pause(pause);
  }
}
