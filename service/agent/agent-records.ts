/*
 * Gives the agent's records their shapes and their place in the service's state. Turns name their
 * conversation and runs name their turn by id, so three flat lists are joined by ids instead of
 * nesting. agentRecords hands out the live object, so a push into one of its lists changes the
 * state itself.
 */
import type { ServiceState } from '../state.ts';

type Fields = Record<string, unknown>;

export interface AgentReference {
  asset_id: string;
  name: string;
  url: string;
  kind: 'image' | 'video';
  role: 'reference' | 'result';
  sourceTaskId?: string;
}

export interface AgentContext extends Fields {
  settings: { model: string; resolution: string; ratio: string };
  references: AgentReference[];
}

export interface AgentConversationRow {
  id: string;
  accountId: number;
  title: string;
  createdAt: string;
  updatedAt: string;
  context: AgentContext;
  messages: { id: string; role: string; content: string; created_at: string }[];
}

export interface AgentEvent extends Fields {
  event: string;
  turn_id: string;
  /**
   * Starts at 1 and is one more than the event's index in the turn's list, so a reader who has
   * seen seq 3 goes on at index 3.
   */
  seq: number;
}

export interface AgentTurnRow {
  id: string;
  conversationId: string;
  accountId: number;
  clientRequestId: string;
  messageId: string;
  status: string;
  events: AgentEvent[];
}

/** A step that the client's computer does. */
export interface AgentRunRow {
  id: string;
  turnId: string;
  callId: string;
  skill: string;
  args: Fields;
  deadlineAt: string;
  claim?: { deviceId: string; token: string };
  /** The completion as it came. */
  outcome?: Fields;
}

export interface AgentRecords {
  conversations: AgentConversationRow[];
  turns: AgentTurnRow[];
  runs: AgentRunRow[];
}

/** The agent's part of what the service knows. A folder of an older service has none yet. */
export function agentRecords({ records }: ServiceState): AgentRecords {
  records.agent ??= { conversations: [], turns: [], runs: [] };
  return records.agent;
}

/**
 * Running and awaiting_local still count as open.
 */
export const isOver = ({ status }: AgentTurnRow): boolean => ['done', 'stopped', 'failed'].includes(status);
