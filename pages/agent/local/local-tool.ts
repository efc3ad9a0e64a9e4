import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { Fields } from '../../core/base/read-first.ts';

interface LocalToolContext {
  runId: string;
  apiClient: ApiClient;
  session: LoginSession;
  /** Fires when the turn is stopped or its time is up. */
  signal: AbortSignal;
  /** Throws once the account has changed. */
  check: () => void;
  /** Brings a file to the service; '' when it got no address. */
  upload: (file: File, role: string) => Promise<string>;
}

/** A step of the agent that needs this computer. What it throws is told to the service as its failure. */
export type LocalTool = (args: Fields, context: LocalToolContext) => Promise<Fields>;
