/*
 * Builds what the answering side gets for one turn, and checks the image action that may come
 * back. Recent messages go out as they are, while older ones join the lasting instructions in one
 * memory text; whatever passes a limit is refused, not cut. The action arrives as an unknown value
 * and leaves as a new object made of checked fields. Both functions work on their arguments alone
 * and change no stored conversation.
 */
import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { allImageModelOptions } from '../../core/contracts/image-models/catalogue.ts';
import { validateImageModelSelection } from '../../core/contracts/image-models/selection.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { AgentConversation, AgentImageAction, AgentImageSettings } from '../conversation.ts';

export const mostAssets = 32;
const recentMessages = 20;
const longestMessage = 6000;
const longestMemory = 16_000;

/** All that the answering side learns of a conversation. */
interface AgentTurnRequest {
  conversation_id: string;
  client_request_id: string;
  messages: { role: string; content: string }[];
  /** Lasting wishes, and what was said before the recent messages. */
  memory: string;
  /**
   * Addresses are left out: an action points back to its material by id.
   */
  assets: { id: string; name: string; role: string }[];
  settings: AgentImageSettings;
  available_models: readonly string[];
}

interface AgentTurnReply {
  message: string;
  action?: unknown;
}

/** Answers in place of the service, for a rehearsal that costs nothing. */
export interface AgentPreviewProvider {
  turn: (request: AgentTurnRequest) => Promise<AgentTurnReply>;
  /** Gives an HTTPS address. */
  upload: (file: File) => Promise<string>;
}

export function buildAgentTurnRequest(conversation: AgentConversation, clientRequestId: string): AgentTurnRequest {
  const { id, messages, assets, instructions, settings } = conversation;
  refuseUnless(assets.length <= mostAssets, '本段对话最多保留 32 张素材，请新建对话继续');
  // Covers the older messages too, not just the recent ones. Exactly 6000 characters still pass.
  const isShort = messages.every(({ content }) => content.length <= longestMessage);
  refuseUnless(isShort, '单条消息太长，请缩短后发送');
  // Of 25 messages, the first 5 land here and the last 20 are sent as messages. With 20 or fewer
  // this is empty and its heading is dropped below.
  const older = messages.slice(0, -recentMessages).map(({ role, content }) => `[${role}] ${content}`);
  const parts = [
    instructions && `用户固定要求：\n${instructions}`,
    older.length > 0 && `较早对话原文（后续更正优先）：\n${older.join('\n')}`,
  ];
  const memory = parts.filter(Boolean).join('\n\n');
  // The limit counts headings and role marks as well as the words themselves.
  const isRemembered = memory.length <= longestMemory;
  refuseUnless(isRemembered, '这段对话较长，请把需要保留的要求整理到新对话后继续；原记录会保留');
  return {
    conversation_id: id,
    client_request_id: clientRequestId,
    messages: messages.slice(-recentMessages).map(({ role, content }) => ({ role, content })),
    memory,
    assets: assets.map(({ id: assetId, name, role }) => ({ id: assetId, name, role })),
    settings,
    available_models: allImageModelOptions.map(({ value }) => value),
  };
}

/** Checks what an answer wants to have made. */
export function parseAgentImageAction(value: unknown, { assets }: Pick<AgentConversation, 'assets'>): AgentImageAction {
  const action = isRecord(value) ? value : {};
  const { kind, prompt, count, asset_ids: ids, model } = action;
  const text = typeof prompt === 'string' ? prompt.trim() : '';
  // Anything but a whole number, even the text "3", becomes 0 and fails the lower bound.
  const images = Number.isInteger(count) ? Number(count) : 0;
  // An empty list of ids passes, for an image without references. Each id given must belong to
  // this conversation and may stand there only once.
  const isComplete =
    kind === 'generate_image' &&
    text !== '' &&
    text.length <= 12_000 &&
    images >= 1 &&
    images <= 10 &&
    Array.isArray(ids) &&
    ids.length <= 10 &&
    new Set(ids).size === ids.length &&
    ids.every((id) => assets.some((asset) => asset.id === id)) &&
    allImageModelOptions.some((option) => option.value === model);
  refuseUnless(isComplete, '本次生成要求不完整，请补充说明后再试');
  const selection = validateImageModelSelection(model, action);
  if (!selection.ok) throw new Refusal(selection.error);
  const { ratio, resolution } = selection;
  // Built field by field, so extra fields of the answer go no further; model, ratio and resolution
  // come from the validated selection.
  return { kind, prompt: text, asset_ids: [...ids], count: images, model: selection.model, resolution, ratio };
}
