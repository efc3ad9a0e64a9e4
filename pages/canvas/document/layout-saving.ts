import type { CanvasNode, CanvasViewport } from './canvas-records.ts';
import type { CanvasDocumentBase } from './document.ts';
import { withNodes } from './document-state.ts';

const saveAfterMs = 350;

type Place = Partial<Pick<CanvasNode, 'position' | 'size' | 'z_index'>>;

/** Where the cards stand, what the board shows and which card is selected. It changes at once and is saved a moment later. */
export function createLayoutSaving(document: CanvasDocumentBase) {
  const { state, unsavedPlaces } = document;
  let unsavedView: CanvasViewport | undefined;
  let isSelectionUnsaved = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let flight: Promise<boolean> | undefined;
  let failureCount = 0;

  function saveSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(() => void flushLayout(), saveAfterMs);
  }

  /** What only the page knows, a deleted card that undo has brought back among it, is no business of the service. */
  const savable = () => [...unsavedPlaces].filter((id) => document.isHeld(id));
  const selectionToSave = () => {
    const { selectedId } = state.getState();
    return isSelectionUnsaved && (selectedId === null || document.isHeld(selectedId));
  };
  const hasUnsaved = () => unsavedView !== undefined || selectionToSave() || savable().length > 0;

  async function save(): Promise<boolean> {
    if (!document.isWanted()) return false;
    clearTimeout(timer);
    if (!hasUnsaved()) return true;
    let putBack = () => {};
    try {
      const mark = await document.nextChange();
      const ids = savable();
      const view = unsavedView;
      const savesSelection = selectionToSave();
      for (const id of ids) unsavedPlaces.delete(id);
      unsavedView = undefined;
      if (savesSelection) isSelectionUnsaved = false;
      putBack = () => {
        for (const id of ids) unsavedPlaces.add(id);
        unsavedView ??= view;
        isSelectionUnsaved ||= savesSelection;
      };
      const nodes = ids.flatMap((id) => document.nodeOf(id) ?? []).map(placeRecord);
      const reply = await document.apiClient.patchCanvasSnapshot(document.canvasId, {
        ...mark,
        ...(view && { viewport: view }),
        ...(savesSelection && { last_selected_node_id: state.getState().selectedId }),
        ...(nodes.length > 0 && { nodes }),
      });
      if (!document.isWanted()) return false;
      const { revision } = (reply ?? {}) as { revision?: unknown };
      if (!Number.isInteger(revision)) throw new Error('布局保存未返回有效版本号');
      document.setRevision(revision as number);
      return true;
    } catch (error) {
      putBack();
      failureCount += 1;
      document.handleFailure(error, '画布布局未能保存');
      return false;
    }
  }

  /**
   * True when nothing is left unsaved. It takes its turn at once, so what is asked for next leaves after it. Who waits for a
   * save that fails doesn't try again; who asks later does.
   */
  function flushLayout(): Promise<boolean> {
    if (!flight && !hasUnsaved()) return Promise.resolve(document.isWanted());
    const countBefore = failureCount;
    const own = document
      .turn(async () => failureCount === countBefore && save())
      .finally(() => {
        if (flight === own) flight = undefined;
      });
    flight = own;
    return own;
  }

  return {
    flushLayout,

    moveNodes(places: ReadonlyMap<string, Place>): void {
      const placeById = new Map([...places].map(([id, place]) => [document.currentId(id), place]));
      const nodes = state.getState().nodes.map((node) => {
        const place = placeById.get(node.id);
        if (place) unsavedPlaces.add(node.id);
        return place ? { ...node, ...place } : node;
      });
      document.show(withNodes(nodes));
      saveSoon();
    },

    saveView(view: CanvasViewport): void {
      unsavedView = view;
      saveSoon();
    },

    select(id: string | null): void {
      if (!document.isWanted()) return;
      document.showSelection(id);
      isSelectionUnsaved = true;
      saveSoon();
    },
  };
}

export type LayoutSaving = ReturnType<typeof createLayoutSaving>;

const placeRecord = ({ id, position, size, z_index }: CanvasNode) => ({
  id,
  position_x: position.x,
  position_y: position.y,
  width: size.width,
  height: size.height,
  z_index,
});
