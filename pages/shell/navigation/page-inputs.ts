import type { PageId } from '../../core/base/page-id.ts';
import type {
  CanvasAgentHandoff,
  DirectorScript,
  SmartScriptApplication,
  VideoToolPreset,
  VideoToolsOpenRequest,
  WalletType,
  WorkspacePageProps,
} from '../../forms/workspace-page.ts';

export type WindowScheme = 'light' | 'dark';

export interface PageCallbacks {
  /** Points were charged or given back. */
  onTaskSettled: () => void;
  /** Guide and director desk: back to where the user came from. */
  onReturn: () => void;
  /** Home page. */
  pageCalled: (words: string) => PageId | undefined;
  /** Task centre. */
  canOpen: (page: PageId) => boolean;
  /** Recharge. */
  onWalletTypeChange: (wallet: WalletType) => void;
  /** Account. */
  onOpenRechargeWallet: (wallet: WalletType) => void;
  /** Canvas. */
  onOpenVideoTools: (preset: VideoToolPreset) => void;
  onOpenAgent: (handoff: CanvasAgentHandoff) => void;
  /** The page takes the place of navigation and status bar, and gives the whole window its scheme; null ends that. */
  onFillWindow: (scheme: WindowScheme | null) => void;
  /** Director desk. */
  onApply: (
    scriptText: DirectorScript['scriptText'],
    imageRefs: DirectorScript['imageRefs'],
    settings: DirectorScript['settings'],
  ) => void;
  /** Video creation. */
  onSmartScriptApplied: (id: number) => void;
}

/** All that any page of the workspace gets. Its component declares only what it uses. */
export interface PageInputs extends WorkspacePageProps, PageCallbacks {
  /** Recharge. */
  walletType: WalletType;
  /** Video tools. */
  openRequest: VideoToolsOpenRequest | undefined;
  /** Video creation. */
  smartScriptApplication: SmartScriptApplication | undefined;
}

/** Pages that share a component differ in these. */
export interface FixedInputs {
  /** Video creation. */
  mode: 'general' | 'motionTransfer';
  entry: 'general' | 'motion_transfer' | 'upscale' | 'replace_person';
  /** Social copy. */
  kind: 'xiaohongshu' | 'douyin';
  /** Batches that make only one kind of thing. */
  fixedTaskType: 'video' | undefined;
}
