import { useEffect } from 'react';
import type { ApiClient } from '../../api/client/create-client.ts';
import type { LoginSession } from '../../base/login-session.ts';
import { createLegacySweep } from './legacy-sweep.ts';

const sweepPauseMs = 30_000;

/** Looks after lost tasks of the older road for as long as somebody is signed in. */
export function useLegacyTaskRecovery(client: ApiClient, session: LoginSession | null): void {
  const accessToken = session?.access_token;
  const actorUserId = session?.actor_user_id;

  useEffect(() => {
    if (!accessToken || actorUserId === undefined) return undefined;
    const { sweep, end } = createLegacySweep(client, actorUserId);
    void sweep();
    const timer = setInterval(sweep, sweepPauseMs);
    return () => {
      clearInterval(timer);
      end();
    };
  }, [client, accessToken, actorUserId]);
}
