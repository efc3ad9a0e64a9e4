import type { StoreApi } from 'zustand/vanilla';
import { acceptedImageFiles } from '../../forms/images/picked-pictures.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { isSame, upstreamNodes } from '../document/document-state.ts';
import { deletedForGood, isDeletedNode, isNodeBusy, mediaKeyOf } from '../document/node-reading.ts';
import { type GenerationPreparation, mostReferences } from '../runs/generation-preparation.ts';
import { canvasGenerationForm, normalizeCanvasSettings, settingsForModel } from '../settings/normalize-settings.ts';
import { validateCanvasGeneration } from '../settings/validate-generation.ts';
import { actionRefusal, derivativeSpecOf, notOffered } from '../video-actions/derivative-spec.ts';
import { nodeToRun, notOnItsOwn } from '../video-actions/keyframe-images.ts';
import type { KeptDrafts } from './kept-drafts.ts';
import type { Say } from './say.ts';
import { settingsForNextModel, withoutMissing } from './script-settings.ts';
import type { TypedPrompts } from './typed-prompts.ts';
import type { CanvasComposerDraft, CanvasDraftImage, CanvasWorkspace, ScreenState } from './workspace.ts';

interface DraftParts {
  kept: KeptDrafts;
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  preparation: GenerationPreparation;
  prompts: TypedPrompts;
  screen: StoreApi<ScreenState>;
  joinAgain: CanvasWorkspace['joinAgain'];
  say: Say;
}

/** What was typed and chosen for the next generation of each card. Only a run sends it, and `savePrompts` what was typed. */
export function createDrafts(parts: DraftParts) {
  const { kept, document, changes, preparation, prompts, screen, joinAgain, say } = parts;
  const { store, cardForms, pages } = kept;
  const { routesOf } = preparation;
  const { currentId } = document;
  const { nodePrompt, setNodePrompt, savePrompts } = prompts;

  pages.add(parts);
  /** The other market, while it prepares a run of this card with the same photos. */
  const otherSender = (nodeId: string) =>
    [...pages].find((page) => page !== parts && page.document.state.getState().submittingNodeIds.has(currentId(nodeId)))
      ?.preparation;
  // The buttons of the other market wait for what is being prepared here.
  document.state.subscribe(({ submittingNodeIds }, before) => {
    if (submittingNodeIds !== before.submittingNodeIds) store.setState({});
  });

  const upstreamReferenceNodes = (nodeId: string) => upstreamNodes(document.state.getState(), nodeId);
  const unlinked = (nodeId: string, images: readonly CanvasDraftImage[]) => {
    const linked = document.state.getState().linkedReferenceImageIds[nodeId] ?? [];
    return images.filter(({ id }) => !linked.includes(id));
  };

  /** On the board, or waiting in the composer. A card without a picture gives none. */
  function photoCountOf(nodeId: string): number {
    const id = currentId(nodeId);
    const photos = upstreamReferenceNodes(id).filter((node) => node.type === 'image' && mediaKeyOf(node) !== '');
    return photos.length + unlinked(id, store.getState().drafts[id]?.images ?? []).length;
  }

  /** The film whose script was said last to lack photos, and with how many it has them all. */
  let lacking: { filmId: string; wantedCount: number } | undefined;

  function endLack(): void {
    if (!lacking || photoCountOf(lacking.filmId) < lacking.wantedCount) return;
    lacking = undefined;
    screen.setState(({ notice }) => ({ notice: withoutMissing(notice) }));
    document.show({ notice: withoutMissing(document.state.getState().notice) });
  }
  const stopWatchingPhotos = store.subscribe(endLack);
  document.state.subscribe(endLack);

  /** Once so many photos feed the film, nothing says any more that some are missing. */
  function expectPhotos(filmId: string, wantedCount: number): void {
    const isLacking = photoCountOf(filmId) < wantedCount;
    // What was said of another film stays.
    if (isLacking || lacking?.filmId === filmId) lacking = { filmId, wantedCount };
    endLack();
  }

  // What was changed elsewhere until the canvas is opened again takes the place of what was chosen. A form without a model
  // is made anew from the card.
  document.state.subscribe(({ nodes }, { nodes: nodesBefore, nodeById, record }) => {
    if (nodes === nodesBefore) return;
    for (const { id, editor_state } of nodes) {
      if (editor_state === nodeById.get(id)?.editor_state) continue;
      const [known, now] = [cardForms.get(id), canvasGenerationForm(editor_state ?? {}, '')];
      cardForms.set(id, now);
      const draft = store.getState().drafts[id];
      const isForeign = !record && known && !isSame(known, now);
      if (draft && isForeign) setDraft(id, { payload: { ...draft.payload, model: '' }, images: draft.images });
    }
  });

  /** A form that was kept before the models were known still lacks one. */
  function draftOf(node: CanvasNode): CanvasComposerDraft {
    const kept = store.getState().drafts[currentId(node.id)];
    if (kept?.payload.model) return kept;
    // The composer shows the price of one result, whatever the card was made with elsewhere.
    const single = { ...node, editor_state: { ...node.editor_state, generate_count: 1 } };
    const settings = normalizeCanvasSettings(single, routesOf(node));
    return { payload: canvasGenerationForm(settings, nodePrompt(node.id)), images: kept?.images ?? [] };
  }

  function setDraft(nodeId: string, draft: CanvasComposerDraft): void {
    store.setState(({ drafts }) => ({ drafts: { ...drafts, [currentId(nodeId)]: draft } }));
  }

  function dropImages(nodeId: string, isDropped: (image: CanvasDraftImage) => boolean): void {
    const draft = store.getState().drafts[currentId(nodeId)];
    if (!draft?.images.some(isDropped)) return;
    setDraft(nodeId, { ...draft, images: draft.images.filter((image) => !isDropped(image)) });
  }

  const formOf = (node: CanvasNode) => {
    const prompt = nodePrompt(node.id);
    return { ...draftOf(node).payload, prompt, prompt_text: prompt };
  };

  function runRefusal(node: CanvasNode): string {
    const { submittingNodeIds, models, nodes } = document.state.getState();
    const run = nodeToRun(node, nodes);
    const isSubmitting = ({ id }: CanvasNode) => submittingNodeIds.has(id) || otherSender(id);
    if ([node, run].some((card) => card && (isNodeBusy(card) || isSubmitting(card)))) return '处理中，请稍候';
    if (isDeletedNode(node)) return deletedForGood;
    if (!run || isDeletedNode(run)) return notOnItsOwn;
    const spec = derivativeSpecOf(node);
    if (spec) return actionRefusal(models, spec.action, notOffered);
    try {
      const pending = unlinked(node.id, draftOf(node).images).length;
      validateCanvasGeneration(node, routesOf(node), formOf(node), upstreamReferenceNodes(node.id), pending);
      return '';
    } catch (error) {
      return canvasErrorText(error);
    }
  }

  const submitGeneration: CanvasWorkspace['submitGeneration'] = async (nodeId, form, images) => {
    if (otherSender(nodeId)) return;
    const { wished } = store.getState().drafts[currentId(nodeId)] ?? {};
    const reply = await preparation.submitGeneration(nodeId, form, images);
    prompts.settle(nodeId);
    const draft = store.getState().drafts[currentId(nodeId)];
    // Its answer may have got lost. A script that has come meanwhile is for the next film.
    const isOrdered = Boolean(reply) || document.state.getState().recoveryNodeIds.has(currentId(nodeId));
    if (isOrdered && wished && wished === draft?.wished) {
      setDraft(nodeId, { ...draft, wished: { ...wished, form: draft.payload, isOrdered } });
    }
    // They lie on the board by now.
    const left = unlinked(nodeId, images);
    dropImages(nodeId, (image) => images.includes(image) && !left.includes(image));
    // The other market has read the board before, and its composer has them no longer.
    if (left.length < images.length) for (const page of pages) if (page !== parts) void page.document.reload();
  };

  const drafts = {
    drafts: store,
    routesOf,
    upstreamReferenceNodes,
    nodePrompt,
    setNodePrompt,
    savePrompts,
    duplicateNode: (nodeId) => changes.duplicateNode(nodeId, (copy) => prompts.copyPrompt(nodeId, copy.id)),
    draftOf,
    setDraft,
    runRefusal,
    submitGeneration,

    removeDraftImage(nodeId, imageId) {
      const image = store.getState().drafts[currentId(nodeId)]?.images.find(({ id }) => id === imageId);
      if (image) (otherSender(nodeId) ?? preparation).takeOut(nodeId, image);
      dropImages(nodeId, (other) => other === image);
    },

    addReferenceImages(picked) {
      const files = acceptedImageFiles(picked, 'image/*');
      const node = document.nodeOf(document.state.getState().selectedId ?? '');
      if (!node || picked.length === 0) return;
      const draft = draftOf(node);
      const most = mostReferences(routesOf(node).find(({ key }) => key === draft.payload.model));
      const upstream = upstreamReferenceNodes(node.id).filter(({ type }) => type === 'image');
      const count = upstream.length + unlinked(node.id, draft.images).length + picked.length;
      const isAllowed = Number.isInteger(most) && most > 0 && count <= most;
      if (!isAllowed || files.length < picked.length) {
        const notice = most > 0 ? `参考图最多 ${most} 张，请减少图片数量` : '当前模型未开放参考图';
        screen.setState({ notice });
        return;
      }
      setDraft(node.id, { ...draft, images: [...draft.images, ...files.map(draftImage)] });
    },

    async pickNodeModel(modelKey) {
      const node = document.nodeOf(screen.getState().modelPicker?.nodeId ?? '');
      const isOffered = node && routesOf(node).some(({ key }) => key === modelKey);
      if (!isOffered || document.state.getState().submittingNodeIds.has(node.id)) return;
      const [draft, routes] = [draftOf(node), routesOf(node)];
      const { wished = { form: draft.payload } } = draft;
      const { script, isOrdered } = wished;
      const settings = settingsForModel(node, routes, wished.form, modelKey);
      const prompt = nodePrompt(node.id);
      const own = { form: canvasGenerationForm(settings, prompt), settings };
      const feeding = { sources: upstreamReferenceNodes(node.id), prompt, photoCount: photoCountOf(node.id) };
      const taken = script && settingsForNextModel(node, routes, own, script, feeding);
      const chosen = (!isOrdered && taken) || own;
      setDraft(node.id, { ...draft, payload: chosen.form, wished });
      // The board doesn't show how long a film will be, nor whether it has sound.
      if (taken) {
        say(taken.notice);
        expectPhotos(node.id, taken.wantedCount);
      }
      await changes.patchSettings(node.id, chosen.settings);
    },

    async runSelectedNode() {
      const { nodes, selectedId } = document.state.getState();
      const node = document.nodeOf(selectedId ?? '');
      if (!node || runRefusal(node)) return;
      const spec = derivativeSpecOf(node);
      if (spec?.action === 'video_concat') joinAgain(node);
      else if (spec) await preparation.runNode(nodeToRun(node, nodes)?.id ?? '');
      else await submitGeneration(node.id, formOf(node), draftOf(node).images);
    },
  } satisfies Partial<CanvasWorkspace>;

  return {
    ...drafts,
    photoCountOf,
    expectPhotos,

    /** The service has given the card its id. */
    named(localId: string, id: string): void {
      const { [localId]: draft, ...drafts } = store.getState().drafts;
      if (draft) store.setState({ drafts: { ...drafts, [id]: draft } });
    },

    /** What is under way still joins photos to their cards, and saves settings. */
    leave(): void {
      stopWatchingPhotos();
      pages.delete(parts);
      store.setState({}); // what is still being prepared is never sent
      void document.turn(async () => {
        if (!document.isWanted() || !document.state.getState().record) return;
        if (document.isOutdated()) await document.read().catch(() => {});
        // Nobody knows which settings the cards have by now: what was chosen stays.
        if (document.isOutdated()) cardForms.clear();
        const { linkedReferenceImageIds } = document.state.getState();
        for (const [nodeId, ids] of Object.entries(linkedReferenceImageIds)) {
          dropImages(nodeId, ({ id }) => ids.includes(id));
        }
      });
    },
  };
}

const draftImage = (file: File): CanvasDraftImage => ({
  id: `${Date.now()}-${crypto.randomUUID().replaceAll('-', '')}`,
  file,
  url: '',
  fileName: file.name,
  role: 'reference',
  label: '',
  insertedToken: '',
});
