import { useRef, useState } from 'react';
import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import type { PageId } from '../core/base/page-id.ts';
import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { sentDraftText, tasksOfDraft } from '../core/tasks/draft-keys.ts';
import { mayHaveLeft, type PendingImageRequest, unsentOfDraft } from '../core/tasks/image-requests/pending-request.ts';
import type { OlderTask } from '../core/tasks/older-requests/older-task.ts';
import {
  type Ends,
  endsOf,
  outcomesNow,
  type PressCounts,
  type PressOutcome,
  runOlderTasks,
  type Together,
} from '../core/tasks/older-requests/older-tasks.ts';
import { isLostForLong } from '../core/tasks/repeated-order.ts';
import { makeClientRequestId } from '../core/tasks/request-ids.ts';
import { thingsOfPress } from '../core/tasks/store/own-things.ts';
import { isTierOpen } from '../forms/fields/tier-and-ratio.ts';
import { useImageGenerationWorkflow } from '../forms/use-image-generation-workflow.ts';
import { useNotice } from '../forms/use-notice.ts';
import { useToolOutputDir } from '../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { leftOfOtherForms } from './left-of-other-forms.ts';
import { endText, type OrderWords, progressText } from './order-words.ts';

type OrderPage = {
  page: PageId;
  /** On the wire. */
  workspace: string;
  capabilityWorkflowId: string;
  /** What the page calls an order. */
  task: string;
};

interface FormOrder {
  /** One for each request, in their order (`thingKey`). */
  things: readonly string[];
  /** Of a form on the newer road: what its requests carry, and the size that it asks for. */
  newer?: { draftKey: string; tier: string } | false;
}

type OlderOrder = Pick<Together, 'atOnce' | 'summary'> & {
  requests: readonly OlderTask[];
  words: OrderWords;
};

/** What the pages share whose press orders several pictures, on either road: folder, messages, and what is under way. */
export function useImageOrders(
  { apiClient, session, businessMode }: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>,
  { page, workspace, capabilityWorkflowId, task }: OrderPage,
  form: Readonly<Record<string, unknown>>,
  { things, newer }: FormOrder,
) {
  const [outputDir, chooseOutputDir] = useToolOutputDir(page, { apiClient, businessMode });
  const notice = useNotice({ ...form, outputDir });
  const [isSubmitting, setSubmitting] = useState(false);
  /** Presses on the older road whose pictures are still to come. */
  const [openPresses, setOpenPresses] = useState(0);
  /** What the page speaks of. Pictures of the newer road can be saved once more. */
  const [shown, setShown] = useState({ taskId: '', canSaveAgain: false });
  const draftRevisionRef = useRef(0);
  const workflow = useImageGenerationWorkflow({
    ...{ apiClient, session, businessMode, draftRevisionRef, capabilityWorkflowId, notice },
    pendingWorkflow: { page, workspace },
    keepsUnsent: true,
    onPreview: ({ taskId = '', generationRoute }, images) =>
      setShown({ taskId, canSaveAgain: generationRoute === 'v2' && images.length > 0 }),
  });

  /** As they were at the press: the seller may type on while it uploads. */
  const withThing = <Task extends StoredGenerationTask>(task: Task, place: number): Task => ({
    ...task,
    details: { ...task.details, orderedThing: things[place] ?? '' },
  });

  async function sendOlder({ requests, words, ...together }: OlderOrder): Promise<void> {
    const tell = notice.press();
    // The pictures would be paid for and not saved.
    if (!outputDir) return void tell('请先选择保存目录', true);
    let isLeaving = true;
    const onCount = (counts: PressCounts) => {
      // Once: pictures of this press still come while the next one leaves.
      if (isLeaving && counts.answered === requests.length) {
        isLeaving = false;
        setSubmitting(false);
      }
      tell(progressText(words, counts, requests.length));
    };
    /** What is still open is found or given up later. Then the seller goes on reading of the others. */
    const tellEnds = (outcomes: readonly PressOutcome[], ends: Ends, taskId = '') => {
      const tasks = outcomes.map(({ id }) => id);
      const next = () => {
        const now = outcomesNow(outcomes);
        const later = endsOf(now);
        if (later?.failed || later?.open) tellEnds(now, later);
      };
      tell(endText(words, ends, taskId), ends.failed > 0, { tasks, next });
    };
    const ordered = requests.map((request, place) => ({ ...request, task: withThing(request.task, place) }));
    setShown({ taskId: '', canSaveAgain: false });
    setSubmitting(true);
    setOpenPresses((count) => count + 1);
    tell(words.starting);
    try {
      const outcomes = await runOlderTasks(apiClient, ordered, { ...together, onCount });
      const ends = endsOf(outcomes);
      if (!ends) return;
      const [taskId = ''] = outcomes.flatMap((end) => end.submitted?.taskId || []);
      tellEnds(outcomes, ends, taskId);
      setShown({ taskId, canSaveAgain: false });
    } catch (error) {
      setSubmitting(false);
      tell(messageForSeller(error), true);
    } finally {
      setOpenPresses((count) => count - 1);
    }
  }

  async function sendNewer(build: () => Promise<PendingImageRequest[]>, draftKey: string): Promise<void> {
    const tell = notice.press();
    // Many photos take minutes, of which the workflow knows nothing.
    const upload = async () => {
      const takeBack = tell('正在上传素材');
      const requests = await build().finally(takeBack);
      // Their pictures are counted together.
      const generationBatchId = makeClientRequestId(`${page}-gpt25-batch`, session);
      return requests.map((request, place) => ({ ...withThing(request, place), generationBatchId }));
    };
    await workflow.beginQuote(upload, { draftKey });
  }

  /** What the main button does with a form on the newer road. */
  function newerButton({ draftKey, tier }: { draftKey: string; tier: string }) {
    const { pending, busy, capability } = workflow;
    const rest = busy ? [] : unsentOfDraft(pending, draftKey);
    const isUnfinished = rest.length > 0;
    // What never left goes on, whatever has become of the others. Nothing new is made beside them.
    const sentText = isUnfinished ? '' : sentDraftText(pending, draftKey, task);
    const isOpen = isUnfinished || (!sentText && isTierOpen(capability, tier));
    const sent = tasksOfDraft(pending, draftKey);
    /** For good, perhaps: then `sentText` says how the button is had all the same. */
    const isLost = sent.every((request) => isLostForLong(request, Date.now()));
    return { rest, isUnfinished, sentText, isOpen, lostIds: isLost ? sent.map(({ id }) => id) : [] };
  }

  const changing =
    <Value>(change: (value: Value) => void) =>
    (value: Value) => {
      workflow.invalidateQuote();
      change(value);
    };

  const isBusy = isSubmitting || workflow.busy;
  const olderButton = { rest: [], isUnfinished: false, sentText: '', isOpen: true, lostIds: [] };
  const button = newer ? newerButton(newer) : olderButton;
  const own = { things: thingsOfPress(button.rest, things), unit: '张' } as const;

  return {
    workflow,
    outputDir,
    chooseFolder: changing(chooseOutputDir),
    isBusy,
    isWorking: openPresses > 0 || workflow.pending.some(mayHaveLeft),
    shown,
    notice,
    button,
    ofOtherForms: leftOfOtherForms(workflow.pending, newer ? newer.draftKey : undefined, own, (ids) => {
      notice.press();
      return workflow.recoverPending(ids);
    }),
    own,
    refuse: (reason: string) => void notice.press()(reason, true),
    sendOlder,
    sendNewer,
    changing,
  };
}

export type ImageOrders = ReturnType<typeof useImageOrders>;
