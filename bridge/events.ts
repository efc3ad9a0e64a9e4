import type { AgentStreamEvent } from './agent.ts';
import { hostEvent } from './operation.ts';

/** The page's subscriptions, by their name in `pelorin`. */
export const hostEvents = {
  onAgentStream: hostEvent<AgentStreamEvent>('agent-stream-event'),
  onRegisterSuccess: hostEvent<{ phone: string }>('register-success'),
  onPasswordSuccess: hostEvent<{ scene: string; phone: string }>('password-success'),
  onNavigatePage: hostEvent<{ page: string }>('navigate-page'),
};
