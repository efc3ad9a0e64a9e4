import type { TextStore } from '../core/base/page-storage.ts';
import { Refusal } from '../core/base/refusal.ts';
import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import type { ImageModelId } from '../core/contracts/image-models/catalogue.ts';

export interface AgentImageSettings {
  model: string;
  resolution: string;
  ratio: string;
}

/** A picture or video that a conversation can speak of. */
export interface AgentAsset {
  id: string;
  name: string;
  url: string;
  kind: 'image' | 'video';
  role: 'reference' | 'result';
  /** The generation task of a result. */
  sourceTaskId?: string;
}

export interface AgentMessage {
  id: string;
  role: 'user' | 'assistant' | 'tool';
  content: string;
  createdAt: string;
  assetIds: readonly string[];
  /** The turn that a message of the seller began. */
  turnId?: string;
  /** The image run that a tool message reports. */
  runId?: string;
}

export interface AgentImageAction extends AgentImageSettings {
  kind: 'generate_image';
  model: ImageModelId;
  prompt: string;
  asset_ids: readonly string[];
  count: number;
}

/** Pictures that the planner has had made. */
export interface AgentImageRun {
  /** Also the batch id of its tasks. */
  id: string;
  conversationId: string;
  action: AgentImageAction;
  createdAt: string;
  state: 'preparing' | 'running' | 'saving' | 'completed' | 'failed' | 'needs_recovery';
  tasks: readonly StoredGenerationTask[];
  outputDir: string;
  error?: string;
}

export interface AgentConversation {
  id: string;
  title: string;
  createdAt: string;
  updatedAt: string;
  settings: AgentImageSettings;
  /** Wishes that hold for every message. */
  instructions: string;
  messages: readonly AgentMessage[];
  assets: readonly AgentAsset[];
  /** Only the planner has runs of its own. */
  runs: readonly AgentImageRun[];
  /** What the next message speaks of. */
  selectedAssetIds: readonly string[];
  /** The canvas that it was opened from. */
  canvasId?: string;
}

export const agentDefaultImageSettings: AgentImageSettings = {
  model: 'image_nanoBanana2',
  resolution: '1K',
  ratio: '3:4',
};

export const newAgentId = (): string => crypto.randomUUID();

export function newAgentConversation(settings: AgentImageSettings = agentDefaultImageSettings): AgentConversation {
  const now = new Date().toISOString();
  return {
    id: newAgentId(),
    title: '新的创作',
    createdAt: now,
    updatedAt: now,
    settings: { ...settings },
    instructions: '',
    messages: [],
    assets: [],
    runs: [],
    selectedAssetIds: [],
  };
}

/** Whoever calls this sends nothing further when it throws: the answer could not be kept. */
export function writeAgentStorage(store: TextStore, key: string, value: unknown): void {
  try {
    store.setItem(key, JSON.stringify(value));
  } catch (cause) {
    throw new Refusal('对话保存失败，请释放本地空间后重试；本次操作未继续提交', { cause });
  }
}
