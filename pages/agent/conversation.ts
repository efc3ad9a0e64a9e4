import type { TextStore } from '../core/base/page-storage.ts';
import {
  imageModelOptions,
  ombrix21ImageModelOption,
  ombrix25ImageModelOption,
  ombrix31ImageModelOption,
} from '../core/contracts/image-models/catalogue.ts';

export interface AgentImageSettings {
  model: string;
  resolution: string;
  ratio: string;
}

/** Conversations of an account are stored as one list, under `agentConversationStorageKey`. */
export interface AgentConversation {
  id: string;
  title: string;
  createdAt: string;
  updatedAt: string;
  settings: AgentImageSettings;
  /** Wishes that hold for every message. */
  instructions: string;
  messages: readonly unknown[];
  assets: readonly unknown[];
  runs: readonly unknown[];
  /** What the next message speaks of. */
  selectedAssetIds: readonly string[];
  /** The canvas that it was opened from. */
  canvasId?: string;
}

const { compare } = new Intl.Collator('zh-Hans-CN', { numeric: true });

export const agentImageModelOptions = [
  ...imageModelOptions,
  ombrix21ImageModelOption,
  ombrix25ImageModelOption,
  ombrix31ImageModelOption,
].sort((one, other) => compare(one.label, other.label));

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
    throw new Error('对话保存失败，请释放本地空间后重试；本次操作未继续提交', { cause });
  }
}
