/*
 * Builds the workspace of one open canvas by wiring its parts together and merging their methods
 * into a single object. The parts share the document, the screen, link and flights stores, one
 * undo history and one set of open runs. They are created in order of need, as most take earlier
 * ones as arguments. The caller gets the workspace with `open`, which starts loading and then the
 * recovery of runs, and `close`, which sends off what is unsaved before the document is closed.
 */
import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { AccountScopeSnapshot } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { TextStore } from '../../core/base/page-storage.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import type { CanvasAgentHandoff, VideoToolPreset } from '../../forms/workspace-page.ts';
import { createArrangement } from '../arrange/arrange-nodes.ts';
import { createBoardView } from '../board/board-view.ts';
import { createVideoConcatTarget } from '../concat/video-concat-target.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import { createCanvasDocument } from '../document/document.ts';
import { createDocumentChanges } from '../document/document-changes.ts';
import { createLayoutSaving } from '../document/layout-saving.ts';
import { createLocalNodes } from '../document/local-nodes.ts';
import { createUnsavedTexts } from '../document/unsaved-texts.ts';
import { createVideoMetadata } from '../document/video-metadata.ts';
import { createCanvasGroups } from '../groups/groups.ts';
import type { uploadCanvasMedia } from '../media/canvas-upload.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { createNodeExports } from '../media/node-exports.ts';
import { createNodeUploads } from '../media/node-uploads.ts';
import { createRunFollower } from '../runs/follow-runs.ts';
import { createGenerationPreparation } from '../runs/generation-preparation.ts';
import { createOpenRuns } from '../runs/open-runs.ts';
import { createCanvasRunJournal } from '../runs/run-journal.ts';
import { createRunRecovery } from '../runs/run-recovery.ts';
import { nodeRunningLabel } from '../runs/running-label.ts';
import { createRunSender } from '../runs/send-run.ts';
import type { CanvasModelRoutes } from '../settings/model-routes.ts';
import { createDerivativeActions } from '../video-actions/derivative-actions.ts';
import { createKeyframeImages } from '../video-actions/keyframe-images.ts';
import { agentHandoff } from './agent-handoff.ts';
import { createDocumentText } from './document-text.ts';
import { createDrafts } from './drafts.ts';
import { createInsertNode } from './insert-node.ts';
import { keptDraftsOf } from './kept-drafts.ts';
import { nodeInfoText } from './node-info.ts';
import { createNotices } from './notices.ts';
import { createPlaceScript } from './place-script.ts';
import { createSay, doneMs, hintMs } from './say.ts';
import { createSelection } from './selection.ts';
import { createTypedPrompts } from './typed-prompts.ts';
import { createUndoHistory } from './undo-history.ts';
import type { CanvasWorkspace, FlightState, LinkState, ScreenState } from './workspace.ts';

export interface WorkspaceSetup {
  account: AccountScopeSnapshot;
  apiClient: ApiClient;
  canvasId: string;
  businessMode: BusinessMode;
  /** What the workspace stands on. Tests hand in their own. */
  parts: {
    store: () => TextStore;
    clock: Clock;
    upload: typeof uploadCanvasMedia;
  };
  /** As it is now: the page gives new ones with every rendering. */
  page: () => {
    outputDir: string;
    isSignedIn: boolean;
    onQuotaChanged: () => void;
    onOpenAgent: (handoff: CanvasAgentHandoff) => void;
    onOpenVideoTools: (preset: VideoToolPreset) => void;
  };
}

const retryMs = 15_000;

/** An open canvas, until `close`. */
export function createCanvasWorkspace({ account, apiClient, canvasId, businessMode, parts, page }: WorkspaceSetup) {
  const screen = createStore<ScreenState>(() => ({
    tool: 'select',
    selectedNodeIds: [],
    selectedEdgeId: null,
    insertMenuOpen: false,
    contextMenu: null,
    modelPicker: null,
    directGenerationNodeId: null,
    newTextId: null,
    assetPickerNodeId: null,
    arrangedFrom: null,
    panel: null,
    concatForm: null,
    preview: null,
    editorNodeId: null,
    textWork: null,
    notice: '',
    hint: '',
  }));
  const link = createStore<LinkState>(() => ({ preview: null, candidateId: null, drop: null }));
  // Work under way, by kind. Uploads, texts, exports and the arrangement get this same store, so
  // the interface can lock what is busy without asking the parts.
  const flights = createStore<FlightState>(() => ({
    uploadingNodeId: '',
    savingMedia: null,
    settingCover: false,
    savingText: false,
    arranging: false,
  }));

  const { clock, store, upload } = parts;
  const document = createCanvasDocument({ account, apiClient, canvasId });
  const layout = createLayoutSaving(document);
  const kept = { account, canvasId, store };
  // Texts are stored under a name with the business mode in it, so the two modes keep theirs
  // apart. Prompts below have one name for both.
  const unsavedTexts = createUnsavedTexts({ name: `${accountKeys.unsavedCanvasTexts}:${businessMode}`, ...kept });
  // Opened as 'domestic', the earlier names are those of crossBorder and then domestic; the
  // current mode stands last in either case.
  const unsavedPrompts = createUnsavedTexts({
    name: accountKeys.unsavedCanvasPrompts,
    // Each market had its own, and this one's counts.
    earlierNames: [businessMode === 'domestic' ? 'crossBorder' : 'domestic', businessMode].map(
      (mode) => `${accountKeys.unsavedCanvasPromptsByMode}:${mode}`,
    ),
    ...kept,
  });
  const keptDrafts = keptDraftsOf(account, canvasId);
  // The typed prompts are kept in records outside this store. Raising the count changes the store,
  // which makes its subscribers look again.
  const showPrompts = () => keptDrafts.store.setState(({ typedCount }) => ({ typedCount: typedCount + 1 }));
  const say = createSay(screen, document.isOpen);
  const prompts = createTypedPrompts({ document, records: unsavedPrompts, onChange: showPrompts, say });
  // Runs when a card made here gets another id. Whatever was filed under the local id has to move
  // along: unsaved texts, prompts, drafts, the selection and the upload mark. A new place that
  // remembers card ids needs its line here too. `drafts` is created further down, so this callback
  // must not run before the setup is through.
  const local = createLocalNodes(document, layout, (localId, id) => {
    unsavedTexts.rename(localId, id);
    prompts.named(localId, id);
    drafts.named(localId, id);
    screen.setState(({ selectedNodeIds, directGenerationNodeId: directId }) => ({
      selectedNodeIds: selectedNodeIds.map(document.currentId),
      directGenerationNodeId: directId && document.currentId(directId),
    }));
    flights.setState(({ uploadingNodeId }) => ({ uploadingNodeId: document.currentId(uploadingNodeId) }));
  });
  const changes = createDocumentChanges(document, layout, local);
  const groups = createCanvasGroups(document, layout);
  // Nodes and frames are passed as functions, so the board view reads them as they are at the time
  // of use and not as they were at setup.
  const board = createBoardView({
    nodes: () => document.state.getState().nodes,
    frames: () => groups.framed().map(({ box }) => box),
    saveView: layout.saveView,
  });

  // Asks page() at the time of the call. Taking the callback out once would hold on to that of an
  // early rendering. outputDir below is wrapped for the same reason.
  const onQuotaChanged = () => page().onQuotaChanged();
  const journal = createCanvasRunJournal(canvasId, account, store);
  // The sender, the follower, the recovery and the preparation all get this one object, so a run
  // that one of them enters is known to the others.
  const openRuns = createOpenRuns(document, local, journal);
  const deliverKeyframes = createKeyframeImages(document);
  // The follower is given the delivery of grid pictures, since a grid's run fills its own card and
  // the other cards have to be served separately.
  const follower = createRunFollower({ document, openRuns, deliverKeyframes, clock, onQuotaChanged });
  const sender = createRunSender({ document, layout, openRuns, follower });
  const recovery = createRunRecovery({ document, openRuns, follower, clock, onQuotaChanged });
  const preparation = createGenerationPreparation({
    document,
    changes,
    openRuns,
    sender,
    prompts,
    businessMode,
    upload,
    prepared: keptDrafts.preparedPictures,
  });

  const history = createUndoHistory(document, layout, changes, say);
  // Handed to the parts that change the board, so that their steps land in the same history.
  const { takeUndoSnapshot } = history;
  const outputDir = () => page().outputDir;
  const refreshGroups = groups.refresh;
  const selection = createSelection({ document, layout, changes, screen, link, takeUndoSnapshot, refreshGroups });
  const { recoverGeneration } = recovery;
  const joining = createVideoConcatTarget({
    document,
    changes,
    layout,
    preparation,
    recoverGeneration,
    screen,
    ...selection,
    ...board,
  });
  // Comes after `joining`, whose methods it takes, and after the preparation and the prompts.
  const drafts = createDrafts({ kept: keptDrafts, document, changes, preparation, prompts, screen, say, ...joining });
  const uploads = createNodeUploads({ document, changes, screen, flights, upload, say, ...selection, ...board });
  const texts = createDocumentText({
    document,
    changes,
    unsavedTexts,
    screen,
    flights,
    say,
  });

  async function loadModels(): Promise<boolean> {
    // Clears the message of the try before, so it doesn't stand while a new one is under way.
    document.show({ modelsError: '' });
    try {
      const models = (await apiClient.getCanvasModelRoutes()) as CanvasModelRoutes;
      document.show({ models });
      return true;
    } catch (error) {
      document.show({ modelsError: canvasErrorText(error, '模型清单加载失败') });
      // Failure is reported as false and not thrown, because untilLoaded repeats on false, while
      // an error would end its loop.
      return false;
    }
  }

  /** Without them there is nothing to work with, so they come as soon as the connection is back. */
  async function untilLoaded(load: () => Promise<boolean>): Promise<void> {
    // The first try comes at once, and a pause of 15 seconds follows each failed one while the
    // document is open.
    while (!(await load()) && document.isOpen()) await clock.pause(retryMs);
  }

  // Where two parts have a method of the same name, the later one in this list wins, so moving a
  // spread can change behaviour. A spread also copies values as they are now: state that changes
  // must be handed over as a store or read inside a function.
  const workspace: CanvasWorkspace = {
    canvasId,
    businessMode,
    document: document.state,
    groupList: groups.state,
    screen,
    link,
    flights,
    notices: createNotices({ document: document.state, groupList: groups.state, screen }),
    nodeOf: document.nodeOf,
    keyOf: document.keyOf,
    ...changes,
    ...layout,
    ...board,
    ...selection,
    ...history,
    ...drafts,
    ...uploads,
    ...createNodeExports({ document, layout, screen, flights, say, businessMode, outputDir }),
    ...createDerivativeActions({
      document,
      local,
      changes,
      preparation,
      say,
      takeUndoSnapshot,
      ...selection,
      ...board,
    }),
    ...createArrangement({ document, layout, groups, screen, flights, say, takeUndoSnapshot, ...board }),
    ...joining,
    ...texts,
    ...createPlaceScript({
      board,
      document,
      local,
      changes,
      unsavedTexts,
      screen,
      say,
      takeUndoSnapshot,
      setScript: prompts.setScript,
      ...selection,
      ...drafts,
    }),
    persistVideoMetadata: createVideoMetadata(document, layout),
    async reload() {
      // The seller may have typed in the other market since.
      showPrompts();
      await Promise.all([document.reload(), groups.refresh()]);
    },
    clearNotice(from) {
      // A notice can stand in three places, and `from` names the one to clear. For the document
      // its conflict goes too; anything but 'document' and 'groups' means the screen's own
      // message.
      if (from === 'document') document.show({ notice: '', conflict: null });
      else if (from === 'groups') groups.clearError();
      else say('');
    },
    ...createInsertNode({
      document,
      local,
      changes,
      board,
      link,
      screen,
      say,
      takeUndoSnapshot,
      ...selection,
      ...uploads,
      ...texts,
    }),
    recoverGeneration,
    cancelRun: follower.cancelRun,
    refreshRun: follower.refreshRun,
    runNode: preparation.runNode,
    // Looks up the card's latest run at each call, so the label follows the run's state.
    nodeRunningLabel: (node) => nodeRunningLabel(node, document.state.getState().runs[node.id]),
    createGroup: groups.createGroup,
    renameGroup: groups.renameGroup,
    removeGroup: groups.removeGroup,

    listTemplates: apiClient.listTemplates,
    sayForAMoment: (notice) => say(notice, hintMs),

    async copyNodeInfo(nodeId) {
      // First of all, so the menu also closes when the card is gone or copying fails.
      screen.setState({ contextMenu: null });
      const node = document.nodeOf(nodeId);
      if (!node) {
        say('节点已不存在，请重试');
        return;
      }
      // The card stores a model's key, and the text needs its display name. A model that is no
      // longer among the card's routes leaves the name empty.
      const model = drafts.routesOf(node).find(({ key }) => key === node.editor_state?.logical_model_key);
      try {
        // The browser rejects this when clipboard access is denied, which ends in the message
        // below.
        await navigator.clipboard.writeText(nodeInfoText(node, model?.display_name ?? ''));
        say('节点信息已复制', doneMs);
      } catch {
        say('复制失败，请检查剪贴板权限');
      }
    },

    scriptAssistRefusal: () => (page().isSignedIn ? '' : '请先登录后使用智能编导'),

    openVideoTool(node, tool) {
      const { url, name } = canvasNodeAsset(node) ?? {};
      // Does nothing for a card without media, or with media that lacks an address or a name.
      if (url && name) page().onOpenVideoTools({ tool, source: { url, name } });
    },

    openAgentHandoff() {
      const { nodes, selectedId } = document.state.getState();
      const { selectedNodeIds } = screen.getState();
      // Cards selected on the screen go first; with none, the document's selectedId stands in. If
      // that is null too, no card matches and the agent opens with an empty list. The filter below
      // keeps the order of the document, not that of selecting.
      const chosen = selectedNodeIds.length > 0 ? selectedNodeIds : [selectedId];
      try {
        page().onOpenAgent(
          agentHandoff(
            canvasId,
            nodes.filter(({ id }) => chosen.includes(id)),
          ),
        );
      } catch {
        say('暂时无法打开 Agent，请稍后重试');
      }
    },
  };

  async function open(): Promise<void> {
    openRuns.start();
    // Models and groups load on their own and are not awaited, so a slow or failing list doesn't
    // hold up the cards.
    void untilLoaded(loadModels);
    void untilLoaded(groups.refresh);
    // The seller or a change may have read the canvas first.
    const stopWaiting = document.state.subscribe(({ record }) => {
      // The store calls this on changes and not at subscribing, so it has to be in place before
      // the first reload below. It ends itself at the first record: a later reload would otherwise
      // throw the view back to the stored one while somebody is working.
      if (!record) return;
      stopWaiting();
      if (!document.isOpen()) return;
      board.showStoredView(record.viewport);
    });
    // Awaited, as the recovery of runs comes after the cards have been read.
    await untilLoaded(document.reload);
    await recovery.start();
  }

  return {
    workspace,
    open: () => void open(),

    /** What waits to be saved still goes out. */
    close(): void {
      // Both savings are started before the document closes and are not awaited, so `close`
      // returns at once while they may still be under way.
      void layout.flushLayout();
      void drafts.savePrompts();
      drafts.leave();
      document.close();
    },
  };
}
