import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded, isAt } from '../../core/base/task-states.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import type { DesignerBase } from './designer-base.ts';
import { isSending } from './designer-state.ts';
import type { SetSlotState, SetSlots } from './image-results.ts';
import { isImageOf, parseRegenerationPreview, regenerationGroupId, regenerationsOf } from './regeneration-group.ts';
import { aggregateSetChildren, isSet, shownOutcome } from './set-progress.ts';
import { findOlderRouteRegenerations, mergeRegenerationGroup, specOf } from './set-slots.ts';

/**
 * Keeps sets in step with their images, and the page with the set that it shows. Whoever changes an image, on whichever
 * road, only writes its record: every change of the list of tasks comes here.
 */
export function createSetView(base: DesignerBase) {
  /** What was said of the shown set last, so that it isn't said again over newer words. */
  let lastOutcome = '';

  function follow(): void {
    if (!base.isWanted()) return;
    const tasks = base.setDesignerTasks();
    const known = base.knownTasks();
    const isMoving = isSending(base.state());
    const changesOf = (set: StoredGenerationTask) => {
      // A listed set that has ended speaks for its images once none of them is listed.
      if (hasEnded(set) && tasks.includes(set) && !tasks.some((task) => isImageOf(set.id, task))) return {};
      const images = known.filter((task) => isImageOf(set.id, task));
      return aggregateSetChildren(set, images, isMoving);
    };
    const changed = tasks.filter(isSet).flatMap((set) => {
      const changes = changesOf(set);
      return Object.keys(changes).length > 0 ? [{ ...set, ...changes }] : [];
    });
    // Once they are stored, the change itself brings us back.
    if (changed.length > 0 && base.tasks.upsertGenerationTasks(changed)) return;
    const openDrafts = draftsWith(tasks, (image) => !hasEnded(image));
    const unsavedDrafts = draftsWith(tasks, isUnsaved);
    if (openDrafts.join() !== base.state().openDrafts.join()) base.set({ openDrafts });
    if (unsavedDrafts.join() !== base.state().unsavedDrafts.join()) base.set({ unsavedDrafts });
    const isElsewhere = ({ set }: { set: StoredGenerationTask }) =>
      regenerationGroupId(set.id, tasks) !== base.state().shownGroup;
    const isRemaking = findOlderRouteRegenerations(tasks).some(isElsewhere);
    if (isRemaking !== base.state().isRemaking) base.set({ isRemaking });
    const shown = known.find(({ id }) => id === base.state().currentSetId);
    // Nobody writes down what becomes of a set that the list has dropped.
    if (shown && !base.state().isWholeTask) refresh({ ...shown, ...changesOf(shown) }, known, isMoving);
  }

  function refresh(shown: StoredGenerationTask, tasks: readonly StoredGenerationTask[], isMoving: boolean): void {
    const { currentSetId, shownGroup, slots } = base.state();
    base.set({ slots: keepSame(slots, mergeRegenerationGroup(currentSetId, tasks, isMoving)) });
    const madeAnew = regenerationsOf(shownGroup, tasks).flatMap(({ image }) => image ?? []);
    const ofSet = tasks.filter((task) => isImageOf(shownGroup, task));
    const isLeft = [...ofSet, ...madeAnew].some((image) => isAt(image, 'waiting'));
    const { status, message } = shownOutcome(shown, base.state().slots, madeAnew, isLeft);
    const outcome = [currentSetId, status, message].join('\n');
    if (outcome === lastOutcome) return;
    lastOutcome = outcome;
    base.showStatus(status, message);
  }

  /** Shows a record from now on: a set, an image of one, or an image that was made anew. */
  function show(id: string): void {
    const tasks = base.knownTasks();
    const task = tasks.find((one) => one.id === id);
    if (!task) return;
    const shownGroup = regenerationGroupId(id, tasks);
    const isOther = shownGroup !== base.state().shownGroup;
    const spec = parseRegenerationPreview(task)?.spec ?? specOf(task);
    base.set({
      currentSetId: id,
      shownGroup,
      isWholeTask: false,
      spec,
      ...(isOther && { slots: {}, saved: undefined }),
    });
    lastOutcome = '';
    follow();
  }

  return { follow, show };
}

/** Those of the newer road have a ledger. */
const isOlder = ({ generationRoute }: StoredGenerationTask) => generationRoute !== 'v2';

/** Sets of the older models that have such an image. */
const draftsWith = (tasks: readonly StoredGenerationTask[], isMeant: (image: StoredGenerationTask) => boolean) =>
  tasks.flatMap((set) => {
    const { generationDraftKey: key } = set.details ?? {};
    const hasOne = isSet(set) && tasks.some((task) => isImageOf(set.id, task) && isOlder(task) && isMeant(task));
    return key && hasOne ? [key] : [];
  });

export type SetView = ReturnType<typeof createSetView>;

/** What hasn't changed stays the very same, so that its row isn't drawn again. */
function keepSame(old: SetSlots, next: SetSlots): SetSlots {
  const entries = Object.entries(next).map(([index, slot]): [index: string, slot: SetSlotState] => {
    const before = old[Number(index)];
    return [index, before && JSON.stringify(before) === JSON.stringify(slot) ? before : slot];
  });
  const isSame =
    entries.length === Object.keys(old).length && entries.every(([index, slot]) => old[Number(index)] === slot);
  return isSame ? old : Object.fromEntries(entries);
}
