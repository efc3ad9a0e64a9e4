import type { StoreApi } from 'zustand/vanilla';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import type { DirectorScript, VideoToolPreset } from '../../forms/workspace-page.ts';
import type { ConcatForm } from '../concat/concat-form.ts';
import type { ConcatParams } from '../concat/concat-rules.ts';
import type { ConcatStore } from '../concat/video-concat-target.ts';
import type {
  CanvasEdge,
  CanvasEdgeType,
  CanvasGroup,
  CanvasNode,
  CanvasNodeType,
  CanvasRecord,
  CanvasRun,
  CanvasViewport,
  Point,
  Size,
} from '../document/canvas-records.ts';
import type { UnsavedText } from '../document/unsaved-texts.ts';
import type { Downloads } from '../media/library-exchange.ts';
import type { CanvasGenerationForm, CanvasModelRoute, CanvasModelRoutes } from '../settings/model-routes.ts';
import type { VideoAction } from '../video-actions/derivative-spec.ts';

type ReadonlyStore<State> = Pick<StoreApi<State>, 'getState' | 'getInitialState' | 'subscribe'>;

/** The page's copy of the canvas. An object stays the same as long as nothing in it has changed. */
export interface DocumentState {
  /** Also while the canvas is read again. */
  loading: boolean;
  /** Why the canvas couldn't be read. */
  error: string;
  /** The service refused a change because the canvas has changed elsewhere. */
  conflict: { expected: number; actual: number } | null;
  /** The last message of a change or run. */
  notice: string;
  record: CanvasRecord | null;
  /** Later ones lie on top. */
  nodes: readonly CanvasNode[];
  /** The same cards, for whoever follows one of them. */
  nodeById: ReadonlyMap<string, CanvasNode>;
  edges: readonly CanvasEdge[];
  selectedId: string | null;
  models: CanvasModelRoutes | null;
  modelsError: string;
  /** The last run of each card, by its id. */
  runs: Readonly<Record<string, CanvasRun>>;
  /** Cards whose generation is being prepared or sent, or whose run is being looked up. */
  submittingNodeIds: ReadonlySet<string>;
  /** Cards whose last request has an unknown outcome. */
  recoveryNodeIds: ReadonlySet<string>;
  /** Reference images that lie on the board by now, by the card that they belong to. */
  linkedReferenceImageIds: Readonly<Record<string, readonly string[]>>;
}

export interface GroupsState {
  groups: readonly CanvasGroup[];
  busy: boolean;
  error: string;
}

/** Where connections were dropped on the empty board: `point` on the board, `screen` in pixels of the window. */
export interface LinkDrop {
  point: Point;
  screen: Point;
  sourceNodeIds: readonly string[];
}

/** Connections to one point while they are drawn, and while the insert menu at their end is open. */
export interface LinkState {
  preview: { starts: readonly Point[]; pointer: Point } | null;
  /** The card with the nearest port. */
  candidateId: string | null;
  drop: LinkDrop | null;
}

/** A menu of a card, in pixels of the window. */
export type NodeMenu = Point & { nodeId: string };

/** A card's text that is worked on outside of it. */
export interface TextWork {
  nodeId: string;
  /** As the card had it. */
  baseText: string;
  text: string;
  /** With the director's help, or in a larger field. */
  mode: 'assist' | 'expand';
}

/** What is open and chosen on the screen. Components may change it directly. */
export interface ScreenState {
  tool: 'select' | 'pan';
  /** Several cards, in the order in which they were chosen. */
  selectedNodeIds: readonly string[];
  selectedEdgeId: string | null;
  insertMenuOpen: boolean;
  contextMenu: NodeMenu | null;
  modelPicker: NodeMenu | null;
  /** Shows its composer although it has no media yet. */
  directGenerationNodeId: string | null;
  /** The text card that was added last. Its field takes the focus as it shows. */
  newTextId: string | null;
  /** The card that the asset picker is open for. */
  assetPickerNodeId: string | null;
  /** Where the cards stood before they were tidied, until the seller keeps the new places or takes them back. */
  arrangedFrom: ReadonlyMap<string, Point> | null;
  /** Beside the rail. */
  panel: 'edit' | 'template' | 'history' | 'concat' | null;
  /** What was filled in for a joined video. It stays when its panel is closed. */
  concatForm: ConcatForm | null;
  preview: { url: string; kind: 'image' | 'video' } | null;
  /** The card whose video is open in the editor. No control opens it yet. */
  editorNodeId: string | null;
  textWork: TextWork | null;
  notice: string;
  /** The same text when the notice tells of no failure. */
  hint: string;
}

export interface Notice {
  from: 'document' | 'groups' | 'screen';
  text: string;
  /** Otherwise it is a hint, or tells what was done or goes on. */
  hasFailed: boolean;
}

/** Where the media of cards are saved: into the folder or the library of this computer. */
export type SaveGoal = 'download' | 'library';

/** Work of the screen that is under way. */
export interface FlightState {
  /** '' while nothing is uploaded. */
  uploadingNodeId: string;
  /** A film may take half an hour over a slow line, so nothing else waits for it. */
  savingMedia: SaveGoal | null;
  settingCover: boolean;
  savingText: boolean;
  arranging: boolean;
}

/** A picture that the seller added to a card's instruction and that isn't uploaded yet. */
export interface CanvasDraftImage {
  id: string;
  file: File;
  /** '': the picture is drawn from the file. */
  url: string;
  fileName: string;
  role: 'reference';
  label: string;
  insertedToken: string;
}

export interface CanvasComposerDraft {
  payload: CanvasGenerationForm;
  images: readonly CanvasDraftImage[];
  /** The form as it was before other models were looked at, and the last script: the next model may take more of them. */
  wished?: {
    form: CanvasGenerationForm;
    script?: DirectorScript;
    /** A film was made from both. The next one keeps its settings. */
    isOrdered?: boolean;
  };
}

export interface DraftState {
  /** Rises when another prompt shows in a field. */
  typedCount: number;
  /** What was chosen for the next generation, by the id of the card. */
  drafts: Readonly<Record<string, CanvasComposerDraft>>;
}

/**
 * An open canvas. Everything on its screen gets this one object, reads its stores and calls its operations; none of them
 * fails, unless it says so: what went wrong stands in a notice.
 */
export interface CanvasWorkspace {
  canvasId: string;
  businessMode: BusinessMode;

  document: ReadonlyStore<DocumentState>;
  groupList: ReadonlyStore<GroupsState>;
  /** Written at the rate of the pointer: follow it with a subscription, not by rendering. */
  view: ReadonlyStore<CanvasViewport>;
  /** Size of the board on the screen; 0 × 0 until it is known. */
  stage: ReadonlyStore<Size>;
  screen: StoreApi<ScreenState>;
  link: StoreApi<LinkState>;
  flights: ReadonlyStore<FlightState>;
  /** The newest first. */
  notices: ReadonlyStore<readonly Notice[]>;
  drafts: ReadonlyStore<DraftState>;

  /** Also by the id that the card had before the service knew it. */
  nodeOf: (id: string) => CanvasNode | undefined;
  /** Stays the same when the service gives a new card its id: React goes by it. */
  keyOf: (id: string) => string;

  /** Cards, lines and title, on the service too. They come back with false, or nothing, when the service refused. */
  addNode: (type: CanvasNodeType, position: Point) => Promise<CanvasNode | undefined>;
  patchNode: (nodeId: string, changes: Fields) => Promise<boolean>;
  writeNodePayload: (nodeId: string, payload: Fields, reason?: string) => Promise<boolean>;
  removeNode: (nodeId: string) => Promise<boolean>;
  duplicateNode: (nodeId: string) => Promise<CanvasNode | undefined>;
  addEdge: (sourceId: string, targetId: string, type?: CanvasEdgeType, replacedEdgeId?: string) => Promise<boolean>;
  removeEdge: (edgeId: string) => Promise<boolean>;
  rename: (title: string) => Promise<boolean>;
  persistVideoMetadata: (node: CanvasNode, seconds: number) => Promise<boolean>;
  reload: () => Promise<void>;
  /** Changes positions and sizes at once, and saves them a moment later. */
  moveNodes: (boxes: ReadonlyMap<string, Partial<Pick<CanvasNode, 'position' | 'size'>>>) => void;
  /** True when nothing is left unsaved. */
  flushLayout: () => Promise<boolean>;
  clearNotice: (from: Notice['from']) => void;

  select: (nodeId: string | null) => void;
  /** A press on a card. `adds`: with Shift, Ctrl or Meta. */
  pressNode: (nodeId: string, adds: boolean) => void;
  /** What a marquee or a group frame has caught. Only a marquee also makes a single card the selected one. */
  selectNodes: (nodeIds: readonly string[], selectsSingle?: boolean) => void;
  selectEdge: (edgeId: string | null) => void;
  /** A press on the empty board: nothing is selected and no menu open. */
  clearSelection: () => void;
  /** Fails with the message for the toolbar. */
  deleteMultiSelection: () => Promise<void>;

  /** Tidies the whole board, or these cards. */
  arrangeNodes: (nodeIds?: ReadonlySet<string>) => Promise<void>;
  /** Puts the cards back to where they stood before. */
  restoreArrangement: () => void;

  takeUndoSnapshot: () => void;
  undoCanvas: () => Promise<void>;
  redoCanvas: () => Promise<void>;

  /** The element of the board, whose place on the screen all view operations need. */
  attachBoard: (element: HTMLElement | null) => void;
  boardRect: () => Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;
  setViewport: (view: CanvasViewport) => void;
  zoomBy: (factor: number) => void;
  fitToView: () => void;
  resetViewport: () => void;
  centreOn: (point: Point) => void;

  /** From the insert menus. With an open drop point the new card is joined to the source. */
  insertNode: (kind: CanvasNodeType | 'audio') => Promise<void>;
  /** Into the selected card when it is empty, else into a new one beside it: what it holds may have been paid for. */
  insertMedia: (from: 'file' | 'library') => Promise<void>;
  /** Leaves the insert menu without a card. */
  dropPendingLink: () => void;
  copyNodeInfo: (nodeId: string) => Promise<void>;

  nodePrompt: (nodeId: string) => string;
  setNodePrompt: (nodeId: string, text: string) => void;
  /** Puts what was typed for the next generation into the cards, for when the canvas is opened again. */
  savePrompts: () => Promise<void>;
  /** The stored draft, or what the card's settings give. */
  draftOf: (node: CanvasNode) => CanvasComposerDraft;
  setDraft: (nodeId: string, draft: CanvasComposerDraft) => void;
  addReferenceImages: (files: readonly File[]) => void;
  removeDraftImage: (nodeId: string, imageId: string) => void;
  routesOf: (node: CanvasNode) => readonly CanvasModelRoute[];
  upstreamReferenceNodes: (nodeId: string) => readonly CanvasNode[];
  /** '' when the card can run, else the reason. */
  runRefusal: (node: CanvasNode) => string;
  /** Of the selected card. */
  runSelectedNode: () => Promise<void>;
  submitGeneration: (nodeId: string, form: CanvasGenerationForm, images: readonly CanvasDraftImage[]) => Promise<void>;
  /** For the card that the model picker is open for. */
  pickNodeModel: (modelKey: string) => Promise<void>;
  recoverGeneration: (nodeId: string) => Promise<void>;
  cancelRun: (nodeId: string) => Promise<boolean>;
  /** With the settings that the card has. A dry run only asks what the service would say. */
  runNode: (nodeId: string, options?: { dryRun?: boolean }) => Promise<unknown>;
  /** Asks once how far the last run is. */
  refreshRun: (nodeId: string) => Promise<void>;
  /** What its card says while it is busy. */
  nodeRunningLabel: (node: CanvasNode) => string;

  /** Makes new cards of a video. Says in a notice why it couldn't. */
  runDerivative: (sourceId: string, action: Exclude<VideoAction, 'video_concat'>, params?: Fields) => Promise<void>;

  concat: ConcatStore;
  /** Says in its store what came of it. */
  submitConcat: (params: ConcatParams) => Promise<void>;
  /** Opens the panel for the clips of a joined video, whose card gets the next one. */
  joinAgain: (node: CanvasNode) => void;

  uploadIntoNode: (nodeId: string, files: readonly File[]) => Promise<boolean>;
  /** Opens the system's file chooser, which needs a press within the last seconds. */
  pickReplacementFile: (nodeId: string) => void;
  openAssetPicker: (nodeId: string) => void;
  placeLibraryAsset: (nodeId: string, asset: LibraryAsset) => Promise<void>;
  /** As a new card. Fails with the message for the panel, and arrives also when that is closed meanwhile. */
  placeHistoryAsset: (asset: LibraryAsset) => Promise<void>;
  /** Into the folder of the canvas. */
  downloadHistoryAssets: (assets: readonly LibraryAsset[], isStillWanted: () => boolean) => Promise<Downloads>;
  saveNodeMedia: (nodes: readonly CanvasNode[], to: SaveGoal) => Promise<void>;
  setCanvasCoverNode: (node: CanvasNode) => Promise<void>;
  showMediaPreview: (node: CanvasNode) => void;

  openScriptAssist: (node: CanvasNode) => void;
  /** Why nobody can write a script; '' when one can be written. */
  scriptAssistRefusal: () => string;
  /**
   * The film gets its settings, and is fed by its text and its pictures as new cards. One that was cut or joined stays as it
   * is: a new film beside it gets the script. Says what the model can't take.
   */
  placeScript: (filmId: string, script: DirectorScript) => Promise<void>;
  /**
   * What was typed into a card. Only the texts in `began` give way to it; without them, the one that the page has. When it
   * can't be saved, `again` is called before it is paid for.
   */
  saveCardText: (
    nodeId: string,
    text: string,
    began?: readonly string[],
    again?: () => Promise<unknown>,
  ) => Promise<boolean>;
  /** What was typed into a card earlier and could not be saved. */
  unsavedText: (nodeId: string) => UnsavedText | undefined;
  /** Into the card whose text is being worked on. */
  saveDocumentText: (text: string) => Promise<boolean>;

  createGroup: (nodes: readonly CanvasNode[]) => Promise<boolean>;
  renameGroup: (groupId: string, title: string) => Promise<boolean>;
  removeGroup: (groupId: string) => Promise<boolean>;

  /** Hands pictures over to the agent. */
  openAgentHandoff: () => void;
  /** As the service sends them. */
  listTemplates: () => Promise<unknown>;
  /** A notice that goes by itself. */
  sayForAMoment: (notice: string) => void;
  /** Hands the video over to the page of the video tools. */
  openVideoTool: (node: CanvasNode, tool: VideoToolPreset['tool']) => void;
}
