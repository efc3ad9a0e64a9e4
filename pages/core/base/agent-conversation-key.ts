import { Refusal } from './refusal.ts';

/** Where the agent keeps the conversations of an account. The preview has keys of its own. */
export function agentConversationStorageKey(accountScope: string, isPreview = false): string {
  const isValid = isPreview ? accountScope !== '' : /^actor-[1-9]\d*$/.test(accountScope);
  if (!isValid) throw new Refusal('请先登录后再使用 Agent');
  return `plrn-agent-v1:${isPreview ? 'preview' : 'account'}:${accountScope}`;
}

/** Per run: what the canvas hands over to the agent, who removes it. */
export function agentHandoffKey(accountScope: string): string {
  return `${agentConversationStorageKey(accountScope)}:handoff`;
}
