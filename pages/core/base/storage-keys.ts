/**
 * What the pages keep. Persistent values survive a restart, per-run values (session storage) are gone with the program.
 * Account data goes through `accountScopedKey`, so that no account ever reads another one's.
 */

export const accountKeys = {
  generationTasks: 'plrn.generation.tasks.v2',
  /** What was ordered, by request. */
  ownThings: 'plrn.own.things.v1',
  /** Followed by mode, page and workspace. */
  pendingImageRequests: 'plrn.image.pending.v1',
  /** Requests of the older road; followed by the mode. */
  pendingOutfits: 'plrn.outfit.legacy.pending.v1',
  pendingPoseReferences: 'plrn.pose_generation.legacy.pending.v1',
  /** What is arranged on the two pages; followed by the mode. */
  outfitWorkspace: 'plrn.outfit.workspace.v1',
  poseReferenceWorkspace: 'plrn.pose_generation.workspace.v1',
  /** Followed by the mode. */
  pendingFilms: 'plrn.video.pending.v1',
  /** Followed by the id of the canvas. */
  pendingCanvasRuns: 'plrn.canvas.pending.v1',
  /** Followed by the mode and the id of the canvas. */
  unsavedCanvasTexts: 'plrn.canvas.texts.v1',
  unsavedCanvasPromptsByMode: 'plrn.canvas.prompts.v1',
  /** Followed by the id of the canvas. */
  unsavedCanvasPrompts: 'plrn.canvas.prompts.v2',
  savedTemplates: 'plrn.saved.templates.v2',
  templatesSyncedAt: 'plrn.saved.templates.last_sync_at.v1',
  /** There once the service has sent a list, which may name no time. */
  templatesRead: 'plrn.saved.templates.read.v1',
  templatePendingDeletes: 'plrn.saved.templates.pending_deletes.v1',
  templateLock: 'plrn.template.lock.v1',
  lastTemplateSelection: 'plrn.template.last.selection',
  /** Earlier versions kept there what they knew of orders. All keys that begin with it are deleted. */
  ordersLeft: 'plrn.orders.left.v1',
  batchCompletionsAcked: 'plrn.batch.completion.acked.v1',
  /** Followed by the mode. */
  setPromptDraft: 'plrn.ecommerce-set.prompt-draft.v1',
};

export const accountRunKeys = {
  templateUnlocked: 'plrn.template.unlocked.v1',
  formDrafts: 'plrn.form.drafts.v1',
  batchDrafts: 'plrn.batch.drafts.v1',
  /** Followed by the id of a task. */
  resultImages: 'plrn.result.images.',
};

/** Belong to the computer, whoever is signed in. */
export const installationKeys = {
  outputDirs: 'plrn.output.dirs.v1',
  defaultOutputRoot: 'plrn.default.output.root.v1',
  defaultOutputRootPrompted: 'plrn.default.output.root.prompted.v1',
  /** Whose results have which name in these folders; followed by the page. */
  photoNames: 'plrn.photo.names.v1',
  rememberedLogin: 'plrn.remembered.login.v1',
  deviceId: 'plrn.device.id.v1',
  skippedUpdateVersion: 'plrn.update.skipped_version.v1',
  canvasColorMode: 'corvi.canvas.color-mode',
  canvasMinimapOpen: 'canvas-minimap-open',
  /** Blanks that keep room for the results of paid requests. */
  imageRequestReserve: 'plrn.image.reserve.v1',
  hiddenPresenterTasks: 'plrn.digitalHuman.hiddenTaskIds',
};

/** Followed by the id of the account, which it so names itself. */
export const presenterJournalKey = 'plrn.digitalHuman.pending.account-';

/** Followed by the account, the account that pays, and the mode. */
export const videoToolsJournalKey = 'plrn-video-tools-v1';

export const defaultOutputRootChangeEvent = 'plrn.default.output.root.change';
export const formDraftFieldUpdateEvent = 'plrn.form.draft.field.update';
