import type { TextStore } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { AgentConversation } from '../conversation.ts';

const listFields = ['messages', 'assets', 'runs', 'selectedAssetIds'];

/** The planner's own conversations. Throws when what is stored can't be read: it must not be written over then. */
export function readAgentConversations(store: Pick<TextStore, 'getItem'>, key: string): AgentConversation[] {
  const text = store.getItem(key);
  if (!text) return [];
  const list: unknown = JSON.parse(text);
  if (Array.isArray(list) && list.every(isConversation)) return list;
  throw new Refusal('本地对话记录暂时无法读取，请保留记录后再重试');
}

const isConversation = (entry: unknown): entry is AgentConversation =>
  isRecord(entry) &&
  typeof entry.id === 'string' &&
  listFields.every((name) => Array.isArray(entry[name])) &&
  Boolean(entry.settings);
