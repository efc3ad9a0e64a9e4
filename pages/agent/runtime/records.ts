/*
 * Translates between the service's loosely typed records and the shapes that the agent's pages
 * work with. Fields are read leniently: what is missing or of the wrong type mostly becomes an
 * empty text, 0, an empty list or a default. `conversationFromServer` brings the readers together:
 * the references give the assets, these limit the selection, and the turns decide which messages
 * are shown. No state is kept here; merging with drafts and memory is left to the caller.
 */
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import {
  type AgentAsset,
  type AgentConversation,
  type AgentImageSettings,
  type AgentMessage,
  agentDefaultImageSettings,
} from '../conversation.ts';

/** A reference as the service holds it. */
export interface AgentWireReference extends Omit<AgentAsset, 'id'> {
  asset_id: string;
}

export interface AgentTurnRecord {
  id: string;
  messageId: string;
  status: string;
  /**
   * `hasMoreToTell` compares it with what was applied, so even a finished turn has its events
   * opened while this is higher.
   */
  latestSeq: number;
  /** The message that began it; '' when the service doesn't say. */
  requestId: string;
}

/**
 * Numbers become text, so an id of 7 matches '7' elsewhere. Null, booleans and objects give ''.
 */
export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';
export const recordsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);
const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.map(textOf) : []);

export const isHttpsAddress = (value: unknown): value is string =>
  typeof value === 'string' && /^https:\/\//i.test(value);

/** Only pictures and videos with a safe address can be shown and used. */
export function agentReferencesFromWire(list: unknown): AgentAsset[] {
  return recordsOf(list).flatMap(({ asset_id: id, name, url, kind, role, sourceTaskId }) => {
    if ((kind !== 'image' && kind !== 'video') || !isHttpsAddress(url)) return [];
    const source = textOf(sourceTaskId);
    return {
      id: textOf(id),
      name: textOf(name),
      url,
      kind,
      role: role === 'result' ? 'result' : 'reference',
      ...(source && { sourceTaskId: source }),
    };
  });
}

export const agentReferenceToWire = ({ id, ...asset }: AgentAsset): AgentWireReference => ({ asset_id: id, ...asset });

export const conversationIdOf = (record: Fields): string => textOf(record.id) || textOf(record.conversation_id);

export function turnsOf(record: Fields): AgentTurnRecord[] {
  return recordsOf(record.turns).map((turn) => ({
    id: textOf(turn.turn_id) || textOf(turn.id),
    messageId: textOf(turn.message_id),
    status: textOf(turn.status),
    latestSeq: Number(turn.latest_seq) || 0,
    requestId: textOf(turn.client_request_id),
  }));
}

export function conversationFromServer(value: unknown): AgentConversation {
  const record = recordOrEmpty(value);
  const context = recordOrEmpty(record.context);
  const assets = agentReferencesFromWire(context.references);
  const canvasId = textOf(context.canvas_id);
  return {
    id: conversationIdOf(record),
    title: textOf(record.title) || '新的创作',
    createdAt: textOf(record.created_at),
    updatedAt: textOf(record.updated_at),
    settings: settingsOf(context.settings),
    instructions: textOf(context.instructions),
    messages: messagesOf(record),
    assets,
    runs: [],
    selectedAssetIds: onlyAssetsOf(assets, textsOf(context.selected_asset_ids)),
    ...(canvasId && { canvasId }),
  };
}

/**
 * Keeps the order of `ids`, not that of the assets: with assets a and b, the ids b, x, a give b,
 * a.
 */
export const onlyAssetsOf = (assets: readonly AgentAsset[], ids: readonly string[]): string[] =>
  ids.filter((id) => assets.some((asset) => asset.id === id));

function settingsOf(value: unknown): AgentImageSettings {
  // The defaults come first, so a record that names only `ratio` keeps the default model and
  // resolution.
  const { model, resolution, ratio } = { ...agentDefaultImageSettings, ...recordOrEmpty(value) };
  return { model: textOf(model), resolution: textOf(resolution), ratio: textOf(ratio) };
}

/**
 * The agent's own notes stay hidden: its answers are the messages that a turn names. No turn names the message that began
 * it, but each of these has one, in their order. They are counted from the last: a long record may leave out old ones.
 */
function messagesOf(record: Fields): AgentMessage[] {
  const turns = turnsOf(record);
  const answers = new Set(turns.map(({ messageId }) => messageId));
  // One iterator for the whole walk: each user message takes the next older turn from it.
  const begun = turns.toReversed().values();
  const messages = recordsOf(record.messages).toReversed();
  const shown = messages.flatMap((message): AgentMessage | [] => {
    const { role } = message;
    const id = textOf(message.id);
    if (role !== 'user' && !(role === 'assistant' && answers.has(id))) return [];
    // The role is tested first, so an answer uses up no turn. With messages a, b, c and turns b,
    // c, message c takes turn c, b takes b, and a finds none and gets no `turnId`.
    const turnId = role === 'user' && begun.next().value?.id;
    return {
      id,
      role,
      content: textOf(message.content),
      createdAt: textOf(message.created_at),
      assetIds: [],
      ...(turnId && { turnId }),
    };
  });
  // The walk went from the newest to the oldest; this restores the order of the record.
  return shown.toReversed();
}
