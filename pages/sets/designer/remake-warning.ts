import { mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { canContinue, generationBlocker } from './button-rules.ts';
import type { DesignerState } from './designer-state.ts';
import { isAlike } from './set-request.ts';

const remakeText = '整套生成会重做已完成的图片并重新扣点';
const someFailedText = `${remakeText}；只需重做失败的图片时，请用该行的重新生成`;

/** What the seller reads before a press that makes again what is paid for. It never bars the press. */
export function remakeWarning(state: DesignerState, draftKey: string): string {
  if (generationBlocker(state, draftKey) || canContinue(state, draftKey)) return '';
  const { rows, slots, spec, mode } = state;
  const shown = spec?.mode === mode ? rows.map(({ index }) => slots[index]) : [];
  const isMade = shown.some((slot) => slot?.url);
  if (isMade && shown.some((slot) => slot?.status === 'failed')) return someFailedText;
  const { running, unsaved } = alikeOnTheirWay(state, draftKey);
  if (isMade && running === 0 && shown.includes(undefined)) return remakeText;
  return repeatWarning({ paid: running + unsaved, failed: 0, added: 0, running, unsaved, lost: 0 });
}

/** The very same set is barred until it has ended, unless the program was started anew since. */
function alikeOnTheirWay({ perImageWorkflow, openDrafts, unsavedDrafts }: DesignerState, draftKey: string) {
  const isOfAlike = (key = '') => isAlike(key, draftKey);
  const sent = perImageWorkflow.pending.filter(
    (request) => mayHaveLeft(request) && isOfAlike(request.details?.generationDraftKey),
  );
  const unsaved = sent.filter(isUnsaved).length;
  return {
    running: sent.length - unsaved + openDrafts.filter(isOfAlike).length,
    unsaved: unsaved + unsavedDrafts.filter(isOfAlike).length,
  };
}
