import type { DirectorScript, ScriptPicture } from '../../forms/workspace-page.ts';
import type { createBoardView } from '../board/board-view.ts';
import { boxOf } from '../board/boxes.ts';
import { freePlace, nextPlace, placeBeside } from '../board/new-node-place.ts';
import { canvasRevisionConflict } from '../document/canvas-error-text.ts';
import { type CanvasNode, canvasNodeDefaultSize, isLocalNode, localEdgeId } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import type { LocalNodes } from '../document/local-nodes.ts';
import { isDeletedNode, isNodeRunning, mediaKeyOf, nodeDocumentText } from '../document/node-reading.ts';
import type { UnsavedTexts } from '../document/unsaved-texts.ts';
import { pictureContent } from '../runs/own-pictures.ts';
import { normalizeCanvasSettings } from '../settings/normalize-settings.ts';
import { derivativeSpecOf } from '../video-actions/derivative-spec.ts';
import type { createDrafts } from './drafts.ts';
import type { Say } from './say.ts';
import { picturesMissing, scriptNotice, settingsOfScript } from './script-settings.ts';
import { otherTexts, type TypedPrompts } from './typed-prompts.ts';
import type { CanvasWorkspace } from './workspace.ts';

type PlaceScriptParts = Pick<
  CanvasWorkspace,
  'screen' | 'takeUndoSnapshot' | 'pressNode' | 'draftOf' | 'setDraft' | 'routesOf' | 'upstreamReferenceNodes'
> &
  Pick<TypedPrompts, 'setScript'> &
  Pick<ReturnType<typeof createDrafts>, 'photoCountOf' | 'expectPhotos'> & {
    board: ReturnType<typeof createBoardView>;
    document: CanvasDocumentBase;
    local: LocalNodes;
    changes: DocumentChanges;
    unsavedTexts: UnsavedTexts;
    say: Say;
  };

const filmMissing = '视频节点未能保存，脚本已放入文本节点；请新建视频节点并连上';
const textInPrompt = '脚本未能保存为文本节点，已放入这个视频的生成指令';
const textKept = '脚本未能保存为文本节点，会出现在下一个新建的文本节点里';

const besideFilm = 100;

/** Leaves room for an upright photo. Each card takes the shape of its picture once that shows. */
const pictureSize = { width: 320, height: 427 };

/** What the director desk has written comes onto the board, and feeds the film for which it was written. */
export function createPlaceScript(parts: PlaceScriptParts): Pick<CanvasWorkspace, 'placeScript'> {
  const { board, document, local, changes, unsavedTexts, say, screen } = parts;
  const { state } = document;
  const isHeld = ({ id }: CanvasNode) => document.isHeld(document.currentId(id));

  /** Earlier pictures stay where the script has none: they may be all that shows the product. */
  function givesWay(node: CanvasNode, { imageRefs }: DirectorScript): boolean {
    const { from_script: mark } = node.editor_state ?? {};
    if (!mark || node.type === 'markdown') return mark === true;
    const isBeingChanged = isNodeRunning(node) || document.arrivals.has(document.keyOf(node.id));
    const shown = mediaKeyOf(node);
    return imageRefs.length > 0 && !isBeingChanged && (mark === true || shown === '' || shown === mark);
  }

  /** What the film's model can take of the pictures, once the card has the settings of the script. */
  function takeSettings(film: CanvasNode, script: DirectorScript): readonly ScriptPicture[] {
    const { payload: form, images } = parts.draftOf(film);
    const routes = parts.routesOf(film);
    const hasOtherModel = form.model !== film.editor_state?.logical_model_key;
    const settings = normalizeCanvasSettings(film, routes, hasOtherModel ? form.model : undefined);
    const sources = parts.upstreamReferenceNodes(film.id).filter((node) => !givesWay(node, script));
    const pictureCount = sources.filter(({ type }) => type === 'image').length + images.length;
    const taken = settingsOfScript(film, routes, { form, settings }, script, pictureCount);
    parts.setDraft(film.id, { payload: taken.form, images, wished: { form: taken.form, script } });
    void changes.patchSettings(film.id, taken.settings, () => isHeld(film));
    const notice = scriptNotice(taken, sources);
    if (notice) say(notice);
    return taken.pictures;
  }

  /** Shows at once, with its line to the film. */
  function showCard(content: Pick<CanvasNode, 'type' | 'size'> & Partial<CanvasNode>, film?: CanvasNode): CanvasNode {
    const { nodes } = state.getState();
    const { type, size } = content;
    const wanted = film
      ? { x: film.position.x - size.width - besideFilm, y: film.position.y }
      : nextPlace(nodes.length, board.view.getState(), board.boardRect());
    const place = freePlace({ ...size, ...wanted }, nodes.map(boxOf));
    const card = local.addNodeOptimistic(type, place, { status: 'pending', editor_state: ofScript, ...content });
    if (film) local.joinOptimistic(card, film.id, lineOf(card));
    return card;
  }

  /** The service knows a change by its id: a card that is asked for twice stays one. */
  const changeTwice: typeof document.changeInTurn = (fallback, send, ...rest) => {
    const sendTwice: typeof send = (mark) =>
      send(mark).catch(async (cause) => {
        if (!document.isWanted()) throw cause;
        if (!canvasRevisionConflict(cause)) return send(mark);
        document.forgetRevision();
        return send(await document.nextChange());
      });
    return document.changeInTurn(fallback, sendTwice, ...rest);
  };

  /** What the service has made of other films it only makes again: the script gets a film of its own beside it. */
  function filmFor(asked: CanvasNode): CanvasNode {
    if (!derivativeSpecOf(asked)) return asked;
    const place = placeBeside(asked, state.getState().nodes);
    const film = local.addNodeOptimistic('video', place, { status: 'pending' });
    void document.turn(() => local.persistOptimisticNode(film.id, changeTwice));
    return film;
  }

  /** For use inside a turn. Whether the canvas has the card, with its content and its line. */
  async function saveCard(card: CanvasNode, filmId?: string): Promise<boolean> {
    const made = await local.persistOptimisticNode(card.id, changeTwice);
    if (!made) return false;
    const write = () => changes.inTurn.writeNodePayload(made.id, card.current_payload ?? {}, 'edit');
    const isWritten = await document.tryTwice(write);
    if (!isWritten) {
      const { current_payload = null } = document.heldNode(made.id) ?? {};
      document.updateNode(made.id, (node) => ({ ...node, current_payload }));
    }
    const join = () => changes.inTurn.addEdge(made.id, filmId ?? '', lineOf(card), localEdgeId(card.id));
    const isJoined = !filmId || (await document.tryTwice(join));
    return isWritten && isJoined;
  }

  /** For use inside a turn, before the new cards are made. Whether an earlier text feeds the film all the same. */
  async function replaceEarlier(filmId: string, script: DirectorScript): Promise<boolean> {
    const isEarlier = (node: CanvasNode) => givesWay(node, script) && isHeld(node);
    const earlier = () => parts.upstreamReferenceNodes(filmId).filter(isEarlier);
    const ids = earlier().map(({ id }) => id);
    for (const { id, source_node_id: source, target_node_id: target } of state.getState().edges) {
      const isOld = target === filmId && ids.includes(source);
      if (isOld) await document.tryTwice(() => changes.inTurn.removeEdge(id));
    }
    return earlier().some(({ type }) => type === 'markdown');
  }

  /** What was typed into another text card isn't among them. */
  const waitingScripts = () =>
    unsavedTexts
      .all()
      .filter(([id]) => document.nodeOf(id)?.editor_state?.from_script ?? !document.nodeOf(id))
      .map(([, { text }]) => text);

  /** Its card is still to be made, after that of the script which has failed now. */
  const hasNewerScript = (filmId: string) =>
    parts.upstreamReferenceNodes(filmId).some(({ id, type }) => type === 'markdown' && isLocalNode(id));

  /** For use inside a turn, once the service has been asked for the text card. Says where the script is when it isn't there. */
  function settleScript({ id }: CanvasNode, script: string, filmId: string | undefined, hasFailed: boolean): string {
    const cardId = document.currentId(id);
    const card = document.heldNode(cardId);
    const kept = unsavedTexts.of(cardId);
    // What the seller has written on stays, too.
    if (card && nodeDocumentText(card) === script && kept?.text === script) unsavedTexts.keep(cardId);
    const isForPrompt = filmId !== undefined && hasFailed && !hasNewerScript(filmId);
    if (filmId) parts.setScript(filmId, isForPrompt ? script : '');
    if (isForPrompt) return textInPrompt;
    // Another text card may have taken it over meanwhile.
    return !card && kept ? textKept : '';
  }

  return {
    async placeScript(filmId, script) {
      if (!document.isOpen()) return;
      parts.takeUndoSnapshot();
      // It may have been deleted while the script was written.
      const asked = document.nodeOf(filmId);
      const film = asked && !isDeletedNode(asked) ? filmFor(asked) : undefined;
      const { scriptText } = script;
      const pictures = film ? takeSettings(film, script) : script.imageRefs;
      const written = { markdown: scriptText, text: scriptText };
      const text = showCard({ type: 'markdown', size: canvasNodeDefaultSize, current_payload: written }, film);
      if (film) parts.setScript(film.id, '', waitingScripts());
      // It was paid for, and the program may end at any moment: it is kept until its card has it.
      unsavedTexts.keep(text.id, { text: scriptText, began: [''] });
      const cards = pictures.map((picture) => showCard(pictureCard(picture), film));
      if (film) {
        parts.pressNode(film.id, false);
        screen.setState({ directGenerationNodeId: film.id });
      }
      board.bringIntoSight(film ?? text);
      // All of it in one turn: a film that is ordered meanwhile waits for its pictures.
      await document.turn(async () => {
        const target = film && isHeld(film) ? document.currentId(film.id) : undefined;
        // First of all: the program may end at any moment, and the film would be made from both.
        const isFedByOld = target !== undefined && (await replaceEarlier(target, script));
        const failed: CanvasNode[] = [];
        for (const card of [text, ...cards]) {
          // Nobody misses what undo has taken back before its turn.
          const isShown = document.nodeOf(card.id) !== undefined;
          if (!(await saveCard(card, target)) && isShown) failed.push(card);
        }
        const left = film && !target ? document.nodeOf(text.id) : undefined;
        if (left && document.isOpen()) board.bringIntoSight(left);
        const lostCount = cards.filter((card) => failed.includes(card)).length;
        if (target) parts.expectPhotos(target, parts.photoCountOf(target) + lostCount);
        const notice = [
          settleScript(text, scriptText, target, failed.includes(text)) || (film && !target && filmMissing),
          lostCount > 0 && picturesMissing,
          isFedByOld && otherTexts,
        ]
          .filter(Boolean)
          .join('；');
        if (!notice) return;
        // A run that was pressed meanwhile says the same.
        if (film && (failed.length > 0 || isFedByOld)) document.setbacks.add('lines', film.id, notice);
        document.show({ notice });
      });
    },
  };
}

/** Marks the cards that a script has brought, also for when the canvas was left: those of the next one take their place. */
const ofScript = { from_script: true };

const lineOf = ({ type }: CanvasNode) => (type === 'image' ? 'reference' : 'instruction');

/** Its mark names the picture: another one in its card is the seller's own. */
function pictureCard({ placeholder, url, asset_id }: ScriptPicture) {
  const content = { type: 'image', current_payload: pictureContent(url, asset_id), editor_state: null } as const;
  return { ...content, size: pictureSize, title: placeholder, editor_state: { from_script: mediaKeyOf(content) } };
}
