import type {
  CanvasAgentHandoff,
  DirectorScript,
  SmartScriptApplication,
  VideoToolPreset,
  VideoToolsOpenRequest,
  WalletType,
  WorkspacePageProps,
} from '../../forms/workspace-page.ts';

/** All that any page of the workspace gets. Its component declares only what it uses. */
export interface PageInputs extends WorkspacePageProps {
  /** Points were charged or given back. */
  onTaskSettled: () => void;
  /** Back to where the user came from: the guide and the director desk. */
  onReturn: () => void;

  /** Recharge and account. */
  walletType: WalletType;
  onWalletTypeChange: (wallet: WalletType) => void;
  onOpenRechargeWallet: (wallet: WalletType) => void;

  /** Canvas. */
  onOpenVideoTools: (preset: VideoToolPreset) => void;
  onOpenAgent: (handoff: CanvasAgentHandoff) => void;

  /** Video tools. */
  openRequest: VideoToolsOpenRequest | undefined;

  /** Director desk. */
  onApply: (
    scriptText: DirectorScript['scriptText'],
    imageRefs: DirectorScript['imageRefs'],
    settings: DirectorScript['settings'],
  ) => void;

  /** Video creation. */
  smartScriptApplication: SmartScriptApplication | undefined;
  onSmartScriptApplied: (id: number) => void;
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
