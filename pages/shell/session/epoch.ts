import type { ApiClient } from '../../core/api/client/create-client.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { loginExpiredNotice, shouldLogoutForSessionCheck } from './sign-in-end.ts';

interface Question<Reply> {
  request: () => Promise<Reply>;
  answered: (reply: Reply) => void;
  /** Any failure but that of an ended sign-in, which ends the epoch. */
  failed?: () => void;
}

/**
 * The time from one sign-in or sign-out to the next. All that the shell asks of the service goes through it, so that no
 * late reply touches the next account, and a sign-in that the service has ended ends here too.
 */
export interface Epoch {
  readonly scope: AccountScopeSnapshot;
  readonly api: ApiClient;
  isCurrent(): boolean;
  ask<Reply>(question: Question<Reply>): Promise<void>;
  /** Asks again and again until the returned function is called; later replies are dropped. */
  follow<Reply>(pauseMs: number, question: Question<Reply>, options?: { atOnce: boolean }): () => void;
}

export function createEpoch(api: ApiClient, scope: AccountScopeSnapshot, endSession: (message: string) => void): Epoch {
  const isCurrent = () => api.accessToken !== '' && isAccountScopeCurrent(scope);

  async function ask<Reply>({ request, answered, failed }: Question<Reply>, isWanted = isCurrent) {
    if (!isWanted()) return;
    await request().then(
      (reply) => {
        if (isWanted()) answered(reply);
      },
      (error) => {
        if (!isWanted()) return;
        if (shouldLogoutForSessionCheck(error)) endSession(loginExpiredNotice(error));
        else failed?.();
      },
    );
  }

  return {
    scope,
    api,
    isCurrent,
    ask: (question) => ask(question),
    follow(pauseMs, question, { atOnce } = { atOnce: false }) {
      let isStopped = false;
      const next = () => void ask(question, () => !isStopped && isCurrent());
      if (atOnce) next();
      const timer = setInterval(next, pauseMs);
      return () => {
        isStopped = true;
        clearInterval(timer);
      };
    },
  };
}
