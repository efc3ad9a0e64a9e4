import type { ApiClient } from '../core/api/client/create-client.ts';
import type { AccountScopeSnapshot } from '../core/base/account-scope.ts';
import type { BusinessMode } from '../core/base/business-mode.ts';
import type { LoginSession } from '../core/base/login-session.ts';
import type { PageId } from '../core/base/page-id.ts';

export type NavigateToPage = (page: PageId, businessMode?: BusinessMode) => void;

export type WalletType = 'image' | 'video';

/** What the shell offers to every page. A page names only what it uses. */
export interface WorkspacePageProps {
  title: string;
  businessMode: BusinessMode;
  apiClient: ApiClient;
  /** Null: nobody is signed in. */
  session: LoginSession | null;
  /** Whether the page is the visible one. Hidden pages stay mounted and work on. */
  active: boolean;
  onNavigate: NavigateToPage;
}

/** Whose work a page does, and what that stands on: tests hand in parts of their own. */
export interface WorkSetup<Parts> {
  account: AccountScopeSnapshot;
  apiClient: ApiClient;
  businessMode: BusinessMode;
  parts: Parts;
}

/** A tool of the video tools, chosen elsewhere, and the video to load into it. */
export interface VideoToolPreset {
  tool: 'enhance_fast' | 'erase_standard';
  source?: { url: string; name: string };
}

/** Applied once per id, and only while the account's generation is the current one. */
export interface VideoToolsOpenRequest extends VideoToolPreset {
  id: number;
  accountGeneration: number;
}

/** A picture that a script speaks of. The service knows it by its id; the address is for those who show or send it. */
export interface ScriptPicture {
  /** What the script calls it, such as 商品图1. */
  placeholder: string;
  url: string;
  asset_id?: string;
}

/** What the script was written for. */
export interface ScriptSettings {
  durationSeconds: number;
  aspectRatio: string;
  resolution: string;
  generateAudio: boolean;
}

/** What the director desk makes for the video page, which reports the id back once it has applied it. */
export interface DirectorScript {
  scriptText: string;
  imageRefs: readonly ScriptPicture[];
  settings: ScriptSettings;
}

export interface SmartScriptApplication extends DirectorScript {
  id: number;
}

/** With it begin the ids of the pictures that the agent has got from a canvas. */
export const canvasPicture = 'canvas-';

/** Pictures of a canvas on their way to the agent. */
export interface CanvasAgentHandoff {
  canvasId: string;
  assets: readonly { id: string; name: string; url: string; kind: 'image'; role: 'reference' }[];
  instruction?: string;
}
