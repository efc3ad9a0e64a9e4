import type { LoginSession } from '../../core/base/login-session.ts';
import type { AuthMessage } from './auth-sheet.tsx';
import { RecoveryView } from './recovery-view.tsx';
import { RegistrationView } from './registration-view.tsx';
import { SignInForm } from './sign-in-form.tsx';

const views = { login: SignInForm, register: RegistrationView, forgot: RecoveryView };

export type SignInView = keyof typeof views;

export interface SignInViewProps {
  /** Typed as an account name in another view, or brought back by the service's web pages. */
  prefillPhone: string;
  initialMessage: AuthMessage | undefined;
  onSwitch: (view: SignInView, text: string) => void;
  onEnter: (session: LoginSession) => void;
  /** Back to the work of whoever is signed in; absent when nobody is. */
  onReturn?: (() => void) | undefined;
}

/** The small window before signing in. Mount it with a key: its fields start anew with every change from outside. */
export function AuthShell({ view, ...props }: SignInViewProps & { view: SignInView }) {
  const View = views[view];
  return <View {...props} />;
}
