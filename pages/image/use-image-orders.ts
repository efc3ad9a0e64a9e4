import { useEffect, useRef, useState } from 'react';
import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import type { PageId } from '../core/base/page-id.ts';
import { isTaskDone } from '../core/base/status-words.ts';
import { sentDraftText } from '../core/tasks/draft-keys.ts';
import {
  isUnsent,
  mayHaveLeft,
  type PendingImageRequest,
  unsentOfDraft,
} from '../core/tasks/image-requests/pending-request.ts';
import type { OlderTask } from '../core/tasks/older-task.ts';
import { endsOf, type PressCounts, runOlderTasks, type Together } from '../core/tasks/older-tasks.ts';
import { loadGenerationTasks, taskStoreChangeEvent } from '../core/tasks/store/task-store.ts';
import { isTierOpen } from '../forms/fields/tier-and-ratio.ts';
import { useImageGenerationWorkflow } from '../forms/use-image-generation-workflow.ts';
import { useToolOutputDir } from '../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { endText, type OrderWords, progressText } from './order-words.ts';

type OrderPage = {
  page: PageId;
  /** On the wire. */
  workspace: string;
  capabilityWorkflowId: string;
};

type OlderOrder = Pick<Together, 'atOnce' | 'summary'> & {
  requests: readonly OlderTask[];
  words: OrderWords;
};

interface Notice {
  message: string;
  hasFailed: boolean;
  /** Requests of which it says that their pictures aren't all there. */
  about?: readonly string[];
}

const nothingToSay: Notice = { message: '', hasFailed: false };

/** What the pages share whose press orders several pictures, on either road: folder, messages, and what is under way. */
export function useImageOrders(
  { apiClient, session, businessMode }: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>,
  { page, workspace, capabilityWorkflowId }: OrderPage,
) {
  const [outputDir, chooseOutputDir] = useToolOutputDir(page, businessMode);
  const [{ about, ...notice }, setNotice] = useState(nothingToSay);
  const [isSubmitting, setSubmitting] = useState(false);
  /** Presses on the older road whose pictures are still to come. */
  const [openPresses, setOpenPresses] = useState(0);
  /** What the page speaks of. Pictures of the 3.5 model can be saved once more. */
  const [shown, setShown] = useState({ taskId: '', canSaveAgain: false });
  const draftRevisionRef = useRef(0);
  const lastPress = useRef(0);
  const workflow = useImageGenerationWorkflow({
    ...{ apiClient, session, businessMode, draftRevisionRef, capabilityWorkflowId },
    pendingWorkflow: { page, workspace },
    onEvent({ state, task, message = task.message ?? '' }) {
      if (state === 'rejected' || state === 'terminal_failed') setNotice({ message, hasFailed: true });
    },
    onPreview: ({ taskId = '', generationRoute }, images) =>
      setShown({ taskId, canSaveAgain: generationRoute === 'v2' && images.length > 0 }),
  });

  // Lost replies are found, and the seller saves again what could not be saved.
  useEffect(() => {
    if (!about) return undefined;
    const follow = () => {
      const done = loadGenerationTasks().filter(({ id, status = '' }) => about.includes(id) && isTaskDone(status));
      if (done.length === about.length) setNotice(nothingToSay);
    };
    window.addEventListener(taskStoreChangeEvent, follow);
    return () => window.removeEventListener(taskStoreChangeEvent, follow);
  }, [about]);

  /** The page speaks of its last press alone; the cards of the others speak for themselves. */
  function beginPress() {
    const press = ++lastPress.current;
    setNotice(nothingToSay);
    return (message: string, hasFailed = false, more: Pick<Notice, 'about'> = {}) => {
      if (press === lastPress.current) setNotice({ message, hasFailed, ...more });
    };
  }

  async function sendOlder({ requests, words, ...together }: OlderOrder): Promise<void> {
    const tell = beginPress();
    // The pictures would be paid for and not saved.
    if (!outputDir) return tell('请先选择保存目录', true);
    let isLeaving = true;
    const onCount = (counts: PressCounts) => {
      // Once: pictures of this press still come while the next one leaves.
      if (isLeaving && counts.answered === requests.length) {
        isLeaving = false;
        setSubmitting(false);
      }
      tell(progressText(words, counts, requests.length));
    };
    setShown({ taskId: '', canSaveAgain: false });
    setSubmitting(true);
    setOpenPresses((count) => count + 1);
    tell(words.starting);
    try {
      const outcomes = await runOlderTasks(apiClient, requests, { ...together, onCount });
      const ends = endsOf(outcomes);
      if (!ends) return;
      const [taskId = ''] = outcomes.flatMap((end) => end.submitted?.taskId || []);
      const isWhole = ends.open + ends.failed === 0;
      const more = isWhole ? {} : { about: requests.map(({ task }) => task.id) };
      tell(endText(words, ends, taskId), ends.failed > 0, more);
      setShown({ taskId, canSaveAgain: false });
    } catch (error) {
      setSubmitting(false);
      tell(messageForSeller(error), true);
    } finally {
      setOpenPresses((count) => count - 1);
    }
  }

  async function sendNewer(build: () => Promise<PendingImageRequest[]>, draftKey: string): Promise<void> {
    const tell = beginPress();
    // Many photos take minutes, of which the workflow knows nothing.
    const upload = () => {
      tell('正在上传素材');
      return build().finally(() => tell(''));
    };
    await workflow.beginQuote(upload, { draftKey });
  }

  /** What was refused for the form as it was may be right by now. */
  const changing =
    <Value>(change: (value: Value) => void) =>
    (value: Value) => {
      workflow.invalidateQuote();
      setNotice((known) => (known.hasFailed ? nothingToSay : known));
      change(value);
    };

  return {
    workflow,
    outputDir,

    /** Also for what waits to be sent. */
    chooseFolder: changing((folder: string) => {
      chooseOutputDir(folder);
      const unsent = workflow.busy ? [] : workflow.pending.filter(isUnsent);
      for (const { id } of unsent) workflow.changeFolder(id, folder);
    }),
    isBusy: isSubmitting || workflow.busy,
    isWorking: openPresses > 0 || workflow.pending.some(mayHaveLeft),
    shown,
    ...(notice.message ? notice : { message: workflow.message, hasFailed: workflow.hasFailed }),
    refuse: (reason: string) => beginPress()(reason, true),
    sendOlder,
    sendNewer,
    changing,

    /** What the main button does with a form of the 3.5 model. `task` is what the page calls an order. */
    newerButton(draftKey: string, tier: string, task: string) {
      const { pending, busy, capability } = workflow;
      const isUnfinished = !busy && unsentOfDraft(pending, draftKey).length > 0;
      const sentText = sentDraftText(pending, draftKey, task);
      return { isUnfinished, sentText, isOpen: !sentText && (isUnfinished || isTierOpen(capability, tier)) };
    },
  };
}

export type ImageOrders = ReturnType<typeof useImageOrders>;
