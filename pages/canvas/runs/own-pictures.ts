import type { Fields } from '../../core/base/read-first.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { feedingIds, isSame, joinedBy } from '../document/document-state.ts';
import { feedsAsBefore } from '../document/node-reading.ts';
import { changedSincePress, unsavedChange } from '../document/setbacks.ts';
import type { CanvasUpload, uploadCanvasMedia } from '../media/canvas-upload.ts';
import { workflowImageModel } from '../settings/spec-options.ts';
import type { CanvasDraftImage } from '../workspace/workspace.ts';

export type Reference = Pick<CanvasDraftImage, 'id' | 'file'>;

/** What an earlier attempt has reached already, so that no picture is uploaded or put on the board twice. */
interface PreparedReference extends CanvasUpload {
  file: File;
  /** On the board, as it is once it has the picture. */
  card?: CanvasNode;
  isSaved?: boolean;
}

/** By the ids of the cards that they are for, and their own. */
export type PreparedPictures = Map<string, Map<string, PreparedReference>>;

interface OwnPictureParts {
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  upload: typeof uploadCanvasMedia;
  /** They outlive the page: the answer to a line may have got lost before it was left. */
  prepared: PreparedPictures;
}

/**
 * The pictures that the seller gives to a run from his computer. They are uploaded and put on the board, where they feed the
 * card. That takes a while, in which he works on: what feeds the card beside them is noted at the press.
 */
export function createOwnPictures({ document, changes, upload, prepared }: OwnPictureParts) {
  const { state, keyOf } = document;
  const known = (nodeId: string, { id }: Reference) => prepared.get(nodeId)?.get(id);
  const takenOut = new WeakSet<Reference>();
  /** What ends the wait for the upload of each. */
  const stopWaiting = new WeakMap<Reference, () => void>();

  const linkedIds = (nodeId: string) => state.getState().linkedReferenceImageIds[nodeId] ?? [];

  /** As the canvas has them, by their keys. */
  const sourcesOf = (nodeId: string) =>
    new Map(
      feedingIds(state.getState(), nodeId)
        .flatMap((id) => document.heldNode(id) ?? [])
        .map((node) => [keyOf(node.id), node]),
    );

  const cardsOf = (nodeId: string, references: readonly Reference[]) =>
    references.flatMap((reference) => known(nodeId, reference)?.card ?? []);

  const isFedBy = (sources: ReadonlyMap<string, CanvasNode>, card: CanvasNode): boolean => {
    const now = sources.get(keyOf(card.id));
    return now !== undefined && feedsAsBefore(card, now);
  };

  /** Those that feed their card don't wait in its composer. What undo hides feeds nothing: its line is about to go. */
  function showLinked(): void {
    const linked: Record<string, readonly string[]> = {};
    for (const [nodeId, pictures] of prepared) {
      const sources = sourcesOf(nodeId);
      const isLinked = ({ card, isSaved }: PreparedReference) =>
        isSaved && card && document.nodeOf(card.id) && isFedBy(sources, card);
      const ids = [...pictures].filter(([, picture]) => isLinked(picture)).map(([id]) => id);
      if (ids.length > 0) linked[nodeId] = ids;
    }
    if (!isSame(linked, state.getState().linkedReferenceImageIds)) document.show({ linkedReferenceImageIds: linked });
  }

  // Undo takes their lines away and redo brings them back, and so may a reading of the canvas.
  state.subscribe(({ nodes, edges }, before) => {
    if (nodes !== before.nodes || edges !== before.edges) showLinked();
    // The answer to an unwanted one may have got lost, or the seller have drawn another in its place.
    if (edges !== before.edges && edges.some((edge) => !before.edges.includes(edge))) partTakenOut();
  });

  /** For use inside a turn. The answer to a line may have got lost. */
  const readLostLines = async () => void (document.isWanted() && (await document.nextChange().catch(() => {})));

  const unwantedLines = () => state.getState().edges.filter(document.isUnwanted);

  /** Takes its turn at once. Lines that a broken connection keeps are left for the next press, which would pay for them. */
  function partTakenOut(): void {
    if (document.unwantedLines.size === 0) return;
    void document.turn(async () => {
      await readLostLines();
      for (const { id } of unwantedLines()) await document.tryTwice(() => changes.inTurn.removeEdge(id));
    });
  }

  return {
    linkedIds,
    readLostLines,
    partTakenOut,

    /** The seller doesn't want it. A line that is just being drawn for it goes again. */
    takeOut(nodeId: string, reference: Reference): void {
      takenOut.add(reference);
      stopWaiting.get(reference)?.();
      const { card } = known(nodeId, reference) ?? {};
      prepared.get(nodeId)?.delete(reference.id);
      // By now it may have another picture, which he has put there himself.
      if (!card || !feedsAsBefore(card, document.heldNode(card.id) ?? card)) return;
      document.unwantedLines.add(lineOf(card, nodeId));
      partTakenOut();
    },

    /** Fails when the seller has taken one of them out since the press. */
    checkKept(references: readonly Reference[]): void {
      if (references.some((reference) => takenOut.has(reference))) throw new Error(changedSincePress);
    },

    /** Fails while a picture that he has taken out still feeds the card. */
    checkParted(nodeId: string): void {
      if (unwantedLines().some((edge) => edge.target_node_id === nodeId)) throw new Error(unsavedChange);
    },

    async upload(nodeId: string, reference: Reference, model: string): Promise<void> {
      const { file } = reference;
      if (known(nodeId, reference)?.file === file) return;
      if (!file?.type.startsWith('image/')) throw new Error('参考素材必须是可上传的图片文件');
      const isTakenOut = new Promise<never>((_resolve, reject) => {
        stopWaiting.set(reference, () => reject(new Error(changedSincePress)));
      });
      const uploaded = await Promise.race([upload(document.apiClient, file, document.isOpen, 'reference'), isTakenOut]);
      if (model === workflowImageModel && !uploaded.assetId) {
        throw new Error('参考图缺少当前账号的上传证明，请重新上传');
      }
      // The canvas may have changed elsewhere meanwhile, and what is put on it next would be refused.
      document.forgetRevision();
      prepared.set(nodeId, new Map(prepared.get(nodeId)).set(reference.id, { ...uploaded, file }));
    },

    /** A picture whose card has gone since the last attempt, or shows something else by now, gets another one. */
    async place(node: CanvasNode, reference: Reference, position: number): Promise<void> {
      const own = known(node.id, reference);
      if (!own) return;
      const { url, assetId, file } = own;
      const payload = { ...pictureContent(url, assetId), file_name: file.name, mime_type: file.type };
      const held = document.heldNode(own.card?.id ?? '');
      if (own.card && held && feedsAsBefore(own.card, held)) {
        // Undo may have hidden it.
        if (!document.nodeOf(held.id)) document.showNodes([...state.getState().nodes, held]);
      } else {
        const place = { x: node.position.x - node.size.width - 100, y: node.position.y + 80 * position };
        const made = await changes.addNode('image', place);
        if (!made) throw new Error('参考图节点创建失败，尚未生成');
        own.card = { ...made, current_payload: payload };
        own.isSaved = false;
      }
      const { id } = own.card;
      if (!own.isSaved) {
        own.isSaved = await changes.writeNodePayload(id, payload, 'reference_upload');
        if (!own.isSaved) throw new Error('参考图保存失败，尚未生成');
        own.card = document.heldNode(id) ?? own.card;
      }
    },

    async join(node: CanvasNode, reference: Reference): Promise<void> {
      const { card } = known(node.id, reference) ?? {};
      if (!card) return;
      if (!(await changes.addEdge(card.id, node.id, 'reference'))) {
        // The next press finds what has become of the line, at the latest in its own turn.
        document.lostLines.add(lineOf(card, node.id));
        await document.turn(readLostLines);
        throw new Error('参考图关联失败，尚未生成');
      }
      showLinked();
    },

    /**
     * Gives what tells, in the turn of the run, whether the card is fed by what fed it now and by its own pictures. What was
     * asked for before counts as done: it is noted behind that.
     */
    noteSources(nodeId: string, references: readonly Reference[]): () => boolean {
      const { nodeById } = state.getState();
      let noted: readonly CanvasNode[] = [];
      void document.turn(async () => {
        const sources = sourcesOf(nodeId);
        const earlier = cardsOf(nodeId, references).filter((card) => isFedBy(sources, card));
        const earlierKeys = earlier.map(({ id }) => keyOf(id));
        noted = [...sources]
          .filter(([key]) => !earlierKeys.includes(key))
          // A text shows at once, and is sent a second time when the first try fails.
          .map(([key, node]) => (node.type === 'markdown' && (nodeById.get(node.id) ?? nodeById.get(key))) || node);
      });
      return () => {
        const sources = sourcesOf(nodeId);
        const expected = [...noted, ...cardsOf(nodeId, references)];
        return sources.size === expected.length && expected.every((card) => isFedBy(sources, card));
      };
    },

    /** Nothing was ordered. Pictures that don't feed the card any more wait in its composer again. */
    async takeBack(nodeId: string, references: readonly Reference[]): Promise<void> {
      if (!references.some(({ id }) => linkedIds(nodeId).includes(id))) return;
      // Undo may still be taking their lines away.
      await document.turn(async () => showLinked());
    },
  };
}

/** As 生成 draws it. */
const lineOf = (card: CanvasNode, nodeId: string) =>
  joinedBy({ source_node_id: card.id, target_node_id: nodeId, edge_type: 'reference' });

/** What a card holds of a picture that the service has. */
export const pictureContent = (url: string, assetId?: string): Fields => ({
  type: 'image',
  asset_type: 'image',
  media_type: 'image',
  preview_url: url,
  download_url: url,
  ...(assetId && { asset_id: assetId }),
});
