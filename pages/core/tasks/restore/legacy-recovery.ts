import type { ApiClient } from '../../api/client/create-client.ts';
import type { LoginSession } from '../../base/login-session.ts';

/** NOT BUILT YET: it is to look up tasks of the older route whose outcome is unknown, while somebody is signed in. */
export function useLegacyTaskRecovery(_client: ApiClient, _session: LoginSession | null): void {}
