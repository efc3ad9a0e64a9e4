/*
 * Draws the foot of the designer page, from open requests and messages down to the folder and the
 * paid button. Its parts share one work object, and each reads just the values it shows through
 * selectors on the designer state. Unsent requests are divided between two buttons: the main one
 * takes those that sentFirst names, and OpenRequests offers to go on with them itself when more
 * are left than that. Selectors that gather several texts join them into one string, which
 * compares by value where a new array would differ at each read.
 */
import { useStore } from 'zustand';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { Button, Message, Points } from '../../ui/index.ts';
import { analysisHint, generationBlocker, generationHints, sentFirst } from './button-rules.ts';
import { type DesignerState, isBusy, isSending } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import { nextThings } from './ordered-things.ts';
import { openRequestText } from './parking.ts';
import { analysisWarning, promptWarnings } from './press-warnings.ts';
import { setDraftKey } from './set-request.ts';
import s from './set-results.module.css';
import { estimatedPoints, isAtWork, isWaiting, toneOf, workflowMessage, workMessage } from './shown-words.ts';
import { useDesigner } from './use-designer-work.ts';

type SetDockProps = { work: DesignerWork; folder: string; onFolder: (folder: string) => void };

/** What is going on, where the pictures go, and the button that costs points. Messages grow upwards, so it keeps its place. */
export function SetDock({ work, folder, onFolder }: SetDockProps) {
  const busy = useDesigner(work, isBusy);
  return (
    <>
      <OpenRequests work={work} />
      <StateMessage work={work} />
      <SavedMessage work={work} />
      <PressWarnings work={work} />
      <OutputFolderRow
        folder={folder}
        label="保存路径"
        action="选择文件夹"
        chooseLabel="选择文件夹"
        disabled={busy}
        onChoose={onFolder}
      />
      <StartButton work={work} />
    </>
  );
}

/** Made once for each state: long prompts make it slow, and all below ask for it at every key. */
const draftKeys = new WeakMap<DesignerState, string>();

/** What the page shows of its work and the key of the draft that it shows. */
function useWithDraft<Value>(work: DesignerWork, read: (state: DesignerState, draftKey: string) => Value): Value {
  // The state object itself is the cache key, so states have to be replaced and never changed in
  // place; otherwise an old draft key would be served for new prompts. The weak map lets go of a
  // key together with its state.
  return useDesigner(work, (state) => {
    const draftKey = draftKeys.get(state) ?? setDraftKey(state, work.ownerKey);
    draftKeys.set(state, draftKey);
    return read(state, draftKey);
  });
}

/** What the seller should know before he orders a set. */
function PressWarnings({ work }: { work: DesignerWork }) {
  const sentences = useWithDraft(work, (state, draftKey) =>
    [analysisWarning(state, draftKey), ...promptWarnings(state, draftKey)].filter(Boolean).join('\n'),
  );
  // The joined text is cut at line breaks again, so no warning may contain one. Each sentence is
  // also its own key and has to differ from the others.
  return (
    <Message bare tone="warning" className={s.warnings}>
      {sentences !== '' && sentences.split('\n').map((sentence) => <span key={sentence}>{sentence}</span>)}
    </Message>
  );
}

const countSentFirst = (state: DesignerState, draftKey: string): number => sentFirst(state, draftKey).length;

/**
 * Works out three looks of the button: free with its price, barred with the reason, or busy.
 * Label, count and price follow the unsent requests if the main button would send some, else the
 * whole set.
 */
function StartButton({ work }: { work: DesignerWork }) {
  const blocker = useWithDraft(work, generationBlocker);
  const unsent = useWithDraft(work, countSentFirst);
  const hints = useWithDraft(work, (state, draftKey) => generationHints(state, draftKey).join('\n'));
  // Joined by commas here and split by them below, so no single entry may contain a comma.
  const things = useWithDraft(work, (state, draftKey) => nextThings(work.businessMode, state, draftKey).join());
  const note = useDesigner(work, analysisHint);
  const sending = useDesigner(work, isSending);
  const isMoving = useDesigner(work, isAtWork);
  // With 2 of 4 images unsent this gives 2, and the price is for those 2; with none unsent, the 0
  // falls through to the chosen count of 4.
  const count = useDesigner(work, (state) => unsent || state.count);
  const points = useDesigner(work, (state) => estimatedPoints(state, count));
  // The very images are being made: the button says so, and comes back with the last of them.
  const isInWork = sending || (blocker === openRequestText && isMoving);
  // Work in progress isn't treated as a bar: the button then shows "生成中" and the blocker's text is
  // not printed.
  const isBarred = blocker !== '' && !isInWork;
  // Hints take the place of the blocker's text, which is printed only when there are none. With
  // neither, splitting the empty text gives one empty line, and that is skipped when drawn, as is
  // an empty note.
  const lines = [...(hints || (isBarred ? blocker : '')).split('\n'), note];
  return (
    <>
      <OwnThingsLine things={things.split(',')} unit="张" />
      <Button
        kind="spend"
        size="l"
        wide
        disabled={isBarred}
        busy={isInWork && '生成中'}
        onClick={work.startSetGeneration}
      >
        {unsent > 0 ? '继续生成' : '生成套图'}
      </Button>
      {lines.map(
        (line) =>
          line && (
            <p key={line} className="hint">
              {line}
            </p>
          ),
      )}
      {!isBarred && (
        <p className="hint">
          {`${count} 张，预计 `}
          <Points>{points}</Points>
          {' 点，实际扣点以服务端为准'}
        </p>
      )}
    </>
  );
}

/** The state of the shown work, with the one thing that can be done about it. */
function StateMessage({ work }: { work: DesignerWork }) {
  // Remarks live in a store of their own, apart from the designer state, so both have to be
  // watched.
  const { message: remark } = useStore(work.remarked);
  const state = useDesigner(work, workMessage);
  const tone = useDesigner(work, toneOf);
  const atWork = useDesigner(work, isAtWork);
  const mayStopWaiting = useDesigner(work, isWaiting);
  // A remark covers the message of the state. Tone and busy sign are then left out below, as they
  // describe the state and not the remark.
  const message = remark || state;
  // Without a message there is still a way to save: the button stands alone, or nothing shows
  // where SaveAgain has nothing to offer.
  if (!message) return <SaveAgain work={work} className={s.alone} />;
  // Only one action fits beside the message. While the page waits, stopping the wait goes before
  // saving.
  const action = mayStopWaiting ? (
    <Button size="xs" onClick={work.stopForegroundWait}>
      取消等待
    </Button>
  ) : (
    <SaveAgain work={work} />
  );
  return (
    <Message bare className={s.state} busy={atWork && !remark} tone={remark ? undefined : tone} action={action}>
      {message}
    </Message>
  );
}

/**
 * Offers to save the shown images once more. A set made as one whole task is saved by another
 * method than images made one by one, and the label says which of them a press will call.
 */
function SaveAgain({ work, className }: { work: DesignerWork; className?: string | undefined }) {
  // One image with an address is enough; failed or empty slots beside it don't hide the button.
  const hasResults = useDesigner(work, ({ slots }) => Object.values(slots).some(({ url }) => url));
  const isWholeTask = useDesigner(work, (state) => state.isWholeTask);
  const isMoving = useDesigner(work, isAtWork);
  // Saves of single records are listed by id, while the whole set has just a busy flag, so both
  // are asked.
  const isSaving = useDesigner(
    work,
    ({ savingIds, wholeSetWorkflow }) => savingIds.length > 0 || wholeSetWorkflow.busy,
  );
  // Hidden rather than disabled while work goes on, since more images may still come.
  if (!hasResults || isMoving) return null;
  return (
    <Button
      size="xs"
      className={className}
      busy={isSaving && '保存中'}
      onClick={isWholeTask ? work.saveWholeSet : work.resaveShownSet}
    >
      {isWholeTask ? '保存原套图结果' : '重新保存到本地'}
    </Button>
  );
}

/**
 * Shows the notice that saveChosenSlots keeps in the state: first the running one, then its result
 * in the same place.
 */
function SavedMessage({ work }: { work: DesignerWork }) {
  const saved = useDesigner(work, (state) => state.saved);
  if (!saved) return null;
  const { message, hasFailed, isRunning } = saved;
  return (
    <Message bare busy={isRunning} tone={hasFailed ? 'danger' : undefined}>
      {publicText(message)}
    </Message>
  );
}

/** Requests of which the page doesn't speak already: those that were never sent, and those of other sets. */
function OpenRequests({ work }: { work: DesignerWork }) {
  const perImageWorkflow = useDesigner(work, (state) => state.perImageWorkflow);
  const wholeSetWorkflow = useDesigner(work, (state) => state.wholeSetWorkflow);
  const group = useDesigner(work, (state) => state.shownGroup);
  const setId = useDesigner(work, (state) => state.currentSetId);
  const isRemaking = useDesigner(work, (state) => state.isRemaking);
  const sending = useDesigner(work, isSending);
  const sentByMainButton = useWithDraft(work, countSentFirst);
  // Counts the per-image requests alone, as these are what the button below goes on with. The
  // sentence beside it counts the unsent ones of both workflows, so the two numbers may differ.
  const left = perImageWorkflow.pending.filter(isUnsent).length;
  /** The main button leaves some of them, perhaps of another product than the page shows. */
  const goesOnHere = left > sentByMainButton;
  const pending = [...perImageWorkflow.pending, ...wholeSetWorkflow.pending];
  // Empty during sending, so that nobody is offered to cancel requests that are just going out.
  const unsent = sending ? [] : pending.filter(isUnsent);
  // Requests already sent for the shown group or the current set are left out, because
  // StateMessage speaks for the shown work.
  const others = pending.filter((request) => !isUnsent(request) && ![group, setId].includes(request.generationBatchId));
  // Both workflows may report the same sentence; the set keeps it from showing twice and keeps the
  // keys below unique.
  const messages = [...new Set([workflowMessage(perImageWorkflow), workflowMessage(wholeSetWorkflow)])].filter(Boolean);
  // One flag serves both workflows: if either has failed, all messages here take the danger tone.
  const hasFailed = perImageWorkflow.hasFailed || wholeSetWorkflow.hasFailed;
  return (
    <>
      {(others.length > 0 || isRemaking) && (
        <Message bare busy>
          任务处理中，结果会自动更新
        </Message>
      )}
      {messages.map((message) => (
        <Message key={message} bare tone={hasFailed ? 'danger' : 'warning'}>
          {message}
        </Message>
      ))}
      {unsent.length > 0 && (
        <Message
          bare
          className={goesOnHere ? s.unsent : ''}
          action={
            <>
              {goesOnHere && (
                <Button paid size="xs" onClick={work.sendUnsent}>
                  {`继续生成上次的 ${left} 张 `}
                  <Points>{estimatedPoints({ model: 'image_gpt_2_5', resolution: '' }, left)}</Points>
                </Button>
              )}
              <Button kind="quiet" size="xs" danger onClick={work.cancelUnsent}>
                取消未提交请求
              </Button>
            </>
          }
        >
          {`${goesOnHere ? '上次的 ' : ''}${unsent.length} 张尚未提交`}
        </Message>
      )}
      {goesOnHere && <OwnThingsLine things={thingsOfPress(unsent, [])} unit="张" />}
    </>
  );
}
