import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { isHiddenVideoModelId } from '../../core/contracts/video/capability/model-ids.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { feedingIds, hasLocalLine, upstreamNodes } from '../document/document-state.ts';
import { isCloudAddress, isNodeBusy, nodeAssetId } from '../document/node-reading.ts';
import {
  changedSincePress,
  type SetbackSince,
  stillRunning,
  stillUploading,
  unsavedChange,
  unsavedText,
} from '../document/setbacks.ts';
import type { uploadCanvasMedia } from '../media/canvas-upload.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from '../settings/model-routes.ts';
import { canvasGenerationForm } from '../settings/normalize-settings.ts';
import { canvasRoutesForNode, workflowImageModel } from '../settings/spec-options.ts';
import { validateCanvasGeneration } from '../settings/validate-generation.ts';
import { derivativeSpecOf, sourceIdsOf } from '../video-actions/derivative-spec.ts';
import { nodeToRun, notOnItsOwn } from '../video-actions/keyframe-images.ts';
import type { TypedPrompts } from '../workspace/typed-prompts.ts';
import type { OpenRuns } from './open-runs.ts';
import { createOwnPictures, type PreparedPictures, type Reference } from './own-pictures.ts';
import type { RunReply, RunSender } from './send-run.ts';

interface PreparationParts {
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  openRuns: OpenRuns;
  sender: RunSender;
  prompts: Pick<TypedPrompts, 'promptToOrder'>;
  businessMode: BusinessMode;
  upload: typeof uploadCanvasMedia;
  prepared: PreparedPictures;
}

const isRetiredModel = ({ type }: CanvasNode, model: unknown) => type === 'video' && isHiddenVideoModelId(model);
const retiredModel = '该视频模型已下线，历史结果仍可查看';

/** The way from the composer to a run: settings checked, own pictures uploaded and joined to the card. */
export function createGenerationPreparation(parts: PreparationParts) {
  const { document, changes, openRuns, sender, prompts, businessMode } = parts;
  const { state } = document;
  const ownPictures = createOwnPictures(parts);
  const routesOf = (node: CanvasNode) => canvasRoutesForNode(node, state.getState().models);

  /**
   * Gives what tells why a card can't feed a run as the board has shown it; '' when it can. What went wrong before the press
   * doesn't count, nor do files and runs that are begun from now on.
   */
  function watchSources(setbackSince: SetbackSince): (nodeId: string) => string {
    const arrivals = new Map(document.arrivals);
    const preparing = state.getState().submittingNodeIds;
    return (id) => {
      const source = document.nodeOf(id);
      if (!source) return '';
      const { submittingNodeIds, recoveryNodeIds } = state.getState();
      const isPreparing = preparing.has(id) && submittingNodeIds.has(id);
      if (isPreparing || recoveryNodeIds.has(id) || isNodeBusy(source)) return stillRunning;
      const vainRun = preparing.has(id) && setbackSince('run', id);
      const setback = vainRun || setbackSince('content', id) || (changes.saveTextAgain.has(id) ? unsavedText : '');
      return setback || (arrivals.get(document.keyOf(id))?.isSaved === false ? stillUploading : '');
    };
  }

  /** Fails when the seller has taken back what he pressed for: one of his own pictures, or the card. */
  function checkWanted(nodeId: string, setbackSince: SetbackSince, references: readonly Reference[]): void {
    ownPictures.checkKept(references);
    // Undo had hidden it, and a reading of the canvas has shown it again. Or it couldn't be deleted.
    if (setbackSince('content', nodeId) === unsavedChange) throw new Error(unsavedChange);
  }

  /** Of the cards that feed this one. They take their turns at once. */
  const saveTexts = (nodeId: string) =>
    Promise.all(feedingIds(state.getState(), nodeId).map((id) => changes.saveTextAgain.get(id)?.()));

  /**
   * Sends the run behind all that was asked for before. In its turn, before its record is written, it fails with the reason
   * why nothing may be paid for, or gives the settings that the card gets.
   */
  function send(
    nodeId: string,
    setbackSince: SetbackSince,
    settingsOf: (node: CanvasNode) => Fields | undefined,
    references: readonly Reference[] = [],
  ): Promise<RunReply | undefined> {
    const refusalOf = watchSources(setbackSince);
    const { nodeById: shown } = state.getState();
    const hasShown = (id: string) => shown.has(id) || shown.has(document.keyOf(id));
    // Undo has hidden the card, and its line is still there.
    const isHidden = (id: string) => document.isHeld(id) && !document.nodeOf(id);
    void saveTexts(nodeId);
    return sender.send(nodeId, () => {
      checkWanted(nodeId, setbackSince, references);
      ownPictures.checkParted(nodeId);
      const node = document.nodeOf(nodeId);
      const spec = node && derivativeSpecOf(node);
      const sourceIds = spec ? sourceIdsOf(spec) : feedingIds(state.getState(), nodeId);
      const reason = [...sourceIds.map(refusalOf), setbackSince('lines', nodeId)].find((text) => text !== '');
      const hiddenIds = sourceIds.filter(isHidden);
      // The seller sees again what feeds the card.
      if (hiddenIds.length > 0) void document.reload();
      if (reason) throw new Error(reason);
      if (hiddenIds.length > 0) throw new Error(hiddenIds.some(hasShown) ? changedSincePress : unsavedChange);
      return node && settingsOf(node);
    });
  }

  /** The card's new settings, whose run was asked for when it was `pressed`. Fails with the reason why it can't run. */
  function checkedSettings(
    node: CanvasNode,
    pressed: CanvasNode,
    form: CanvasGenerationForm,
    references: readonly Reference[],
  ): Fields {
    if (isRetiredModel(node, form.model)) throw new Error(retiredModel);
    const connected = upstreamNodes(state.getState(), node.id);
    const pictures = connected.filter(({ type }) => type === 'image');
    const unlinked = references.filter(({ id, file }) => file && !ownPictures.linkedIds(node.id).includes(id));
    const routes = routesOf(node);
    const prompt = prompts.promptToOrder(pressed, form.prompt);
    const settings = validateCanvasGeneration(node, routes, { ...form, prompt }, connected, unlinked.length);

    if (form.model === workflowImageModel && !pictures.every(nodeAssetId)) {
      throw new Error('参考图缺少当前账号的上传证明，请下载原图后重新上传并替换参考连线');
    }
    const most = mostReferences(routes.find(({ key }) => key === form.model));
    if (!Number.isInteger(most) || most < 0 || pictures.length + unlinked.length > most) {
      throw new Error('参考图数量超过服务端允许范围，请调整后生成');
    }
    const hasAddress = ({ current_payload: payload }: CanvasNode) =>
      isCloudAddress(payload?.download_url || payload?.preview_url);
    if (!pictures.every(hasAddress)) throw new Error('上游参考图尚无可用云端地址，请先上传素材');
    const knownIds = new Set([...references, ...connected].map(({ id }) => id));
    if (!form.image_refs.every((reference) => knownIds.has(referenceId(reference)))) {
      throw new Error('参考图未关联到当前节点，请重新添加后生成');
    }
    return { ...settings, business_mode: businessMode };
  }

  /** Fails with the reason why the card can't run with the settings that it has. */
  function checkStored(node: CanvasNode): undefined {
    const settings = node.editor_state ?? {};
    // The pictures of a grid find their cards only when its first one is run.
    if (nodeToRun(node, document.heldNodes())?.id !== node.id) throw new Error(notOnItsOwn);
    if (settings.canvas_derivative_spec) return;
    if (isRetiredModel(node, settings.logical_model_key)) throw new Error(retiredModel);
    const message = typeof settings.message === 'string' ? settings.message : '';
    const form = canvasGenerationForm(settings, message);
    validateCanvasGeneration(node, routesOf(node), form, upstreamNodes(state.getState(), node.id));
  }

  async function prepareAndSend(
    node: CanvasNode,
    form: CanvasGenerationForm,
    references: readonly Reference[],
    setbackSince: SetbackSince,
  ): Promise<RunReply | undefined> {
    const settingsOf = (now: CanvasNode) => checkedSettings(now, node, form, references);
    if (references.length === 0) return send(node.id, setbackSince, settingsOf);
    const savedTexts = saveTexts(node.id);
    const isFedAsPressed = ownPictures.noteSources(node.id, references);
    // Nothing is uploaded in vain.
    await savedTexts;
    // What is drawn in this turn feeds the card, too.
    if (hasLocalLine(state.getState(), node.id)) await document.turn(async () => {});
    const refusalOf = watchSources(setbackSince);
    for (const { id } of upstreamNodes(state.getState(), node.id)) if (refusalOf(id)) throw new Error(refusalOf(id));
    settingsOf(node);
    for (const reference of references) {
      await ownPictures.upload(node.id, reference, form.model);
      ownPictures.checkKept(references);
    }
    for (const [position, reference] of references.entries()) {
      for (const step of [ownPictures.place, ownPictures.join]) {
        // The card may be on its way out, or have been deleted elsewhere.
        await document.turn(async () => void (document.nodeOf(node.id) && (await ownPictures.readLostLines())));
        if (!document.isOpen() || !document.nodeOf(node.id)) return undefined;
        checkWanted(node.id, setbackSince, references);
        await step(node, reference, position);
      }
    }
    const settingsIfFed = (now: CanvasNode) => {
      if (!isFedAsPressed()) throw new Error(changedSincePress);
      return settingsOf(now);
    };
    return send(node.id, setbackSince, settingsIfFed, references);
  }

  /** Does one thing with a card that may run, and says why it failed. */
  async function submit(
    nodeId: string,
    fallback: string,
    work: (node: CanvasNode) => Promise<unknown>,
    afterFailure?: (node: CanvasNode) => Promise<void>,
  ): Promise<unknown> {
    const node = document.nodeOf(nodeId);
    const end = node && openRuns.beginSubmission(node.id);
    if (!end) return undefined;
    ownPictures.partTakenOut();
    const result = await work(node).catch((error) => {
      if (document.isOpen()) document.show({ notice: canvasErrorText(error, fallback) });
    });
    // Whoever has pressed a card behind it waits for the new picture, and doesn't pay for the old one.
    if (!result) document.setbacks.add('run', node.id, state.getState().notice);
    if (!result) await afterFailure?.(node);
    end();
    return result;
  }

  return {
    routesOf,
    watchSources,
    takeOut: ownPictures.takeOut,

    submitGeneration(nodeId: string, form: CanvasGenerationForm, references: readonly Reference[]) {
      const setbackSince = document.setbacks.watch();
      return submit(
        nodeId,
        '生成准备失败，尚未提交任务',
        (node) =>
          prepareAndSend(node, form, references, setbackSince).catch((cause) => {
            ownPictures.checkKept(references);
            throw cause;
          }),
        (node) => ownPictures.takeBack(node.id, references),
      );
    },

    /** Runs the card with the settings that it has. Whoever had work to do since the press watches from there. */
    runNode: (nodeId: string, { dryRun = false, setbackSince = document.setbacks.watch() } = {}): Promise<unknown> =>
      submit(nodeId, '当前节点暂不可生成', async (node) => {
        if (!dryRun) return send(node.id, setbackSince, checkStored);
        checkStored(node);
        return sender.tryOut(node.id);
      }),
  };
}

export type GenerationPreparation = ReturnType<typeof createGenerationPreparation>;

/** How many reference pictures a model takes. */
export const mostReferences = (route: CanvasModelRoute | undefined) =>
  Number(route?.limits?.max_reference_images ?? route?.limits?.max_image_count ?? 0);

const referenceId = (reference: unknown) =>
  typeof reference === 'object' && reference !== null && 'id' in reference ? String(reference.id) : String(reference);
