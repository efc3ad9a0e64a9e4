/*
 * Carries one press of the button from the filled form to a placed order for a motion film. It
 * checks the form against the offer that was shown, reads the offer again, uploads the film and
 * the pictures, and looks among the stored tasks for the same order before `orderFilm` gets a new
 * task. Two guards overlap: a lock of this button from the start, and a signature in `onTheWay`,
 * shared across the module, from the claim on. Once the lock is taken, each way out has to pass
 * through `release`, which gives back both.
 */
import { useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { MotionTransferCapabilityView } from '../../core/contracts/video/motion-transfer/capability.ts';
import {
  claimRequestSignature,
  releaseRequestSignature,
  releaseSubmitLock,
  requestIdentityForSignature,
  tryLockSubmit,
} from '../../core/contracts/video/motion-transfer/submit-guard.ts';
import { newOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import {
  droppedGenerationTasks,
  loadGenerationTasks,
  upsertGenerationTask,
} from '../../core/tasks/store/task-store.ts';
import { workspaceLabelForTemplate } from '../../forms/templates/workspace-labels.ts';
import { useNotice } from '../../forms/use-notice.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { useStoredTasks } from '../../tasks/cards/use-stored-tasks.ts';
import { uploadMaterials } from '../materials/upload-material.ts';
import { orderFilm } from '../order-film.ts';
import { repetitionOf } from './earlier-order.ts';
import {
  type MotionDraft,
  motionFault,
  motionOrder,
  motionSettings,
  motionSignature,
  orderedMotion,
} from './motion-form.ts';

type MotionButtonInputs = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> & {
  onTaskSettled: () => void;
};

/**
 * What the page shows at the moment of the press. `readOffer` brings a second `capability` and
 * `view`: the settings come from the shown pair, while the order is checked and built with the new
 * one.
 */
interface MotionForm {
  capability: unknown;
  view: MotionTransferCapabilityView | null;
  draft: MotionDraft;
  outputDir: string;
  estimatedPoints: string;
}

const notOffered = '服务端未提供动作迁移能力';

/** Orders on their way, whichever market's page has placed them. */
const onTheWay = new Set<string>();

/** An unchanged order is placed once: pressed again, it is followed and not repeated. */
export function useMotionButton(
  { apiClient, session, businessMode, onTaskSettled }: MotionButtonInputs,
  choices: Pick<MotionForm, 'draft' | 'outputDir'> & {
    /** Why the page is closed: what a press has said of it ends when that changes. */
    closed: string;
  },
) {
  // State gives the same object to each render, so a second press meets the lock of the first even
  // before a render has shown the new `stage`.
  const [lock] = useState({ locked: false });
  const [stage, setStage] = useState<'' | '准备中' | '上传中' | '提交中'>('');
  const notice = useNotice({ ...choices, video: choices.draft.video });
  const isRunning = useStoredTasks('motion_transfer', businessMode).some(isTaskRunning);

  /** `readOffer` asks what the service offers now: the page may have read it days ago. */
  async function press(
    { outputDir, estimatedPoints, ...shown }: MotionForm,
    readOffer: () => Promise<Pick<MotionForm, 'capability' | 'view'>>,
  ) {
    if (!tryLockSubmit(lock)) return;
    // Whoever is signed in may change during a wait. It is compared after the offer and again
    // after the uploads, and a press that began under another account ends there without a word,
    // before anything is stored or ordered.
    const account = currentAccountScope();
    let film = '';
    const release = () => {
      releaseRequestSignature(onTheWay, film);
      releaseSubmitLock(lock);
      setStage('');
    };
    const tell = notice.press();
    try {
      refuseUnless(Boolean(session?.access_token), '请先登录后再生成视频');
      refuseUnless(shown.view !== null, notOffered);
      const fault = motionFault(shown.capability, shown.view, shown.draft);
      refuseUnless(fault === '', fault);
      setStage('准备中');
      const { capability, view } = await readOffer();
      if (!isAccountScopeCurrent(account)) return release();
      refuseUnless(view !== null, notOffered);
      // The service may suggest other settings by now. The film gets those that have shown.
      const draft = { ...shown.draft, settings: motionSettings(shown.view, shown.draft) };
      // The form is judged a second time because the new offer may no longer allow what the shown
      // one did. This comes before the uploads, so that an order which can't be placed doesn't
      // wait for them.
      const outdated = motionFault(capability, view, draft);
      refuseUnless(outdated === '', outdated);
      setStage('上传中');
      // The film goes first because the uploaded list is taken apart by place: the first entry
      // becomes `video`, the rest become `pictures` in the order of the references.
      const materials = [draft.video, ...draft.references.map(({ material }) => material)].filter(
        (one) => one !== undefined,
      );
      const uploaded = await uploadMaterials(apiClient, materials);
      const [video, ...pictures] = uploaded;
      if (!video || !isAccountScopeCurrent(account)) return release();
      // The service may have given addresses that it doesn't take itself.
      const unfit = motionFault(capability, view, draft, uploaded);
      refuseUnless(unfit === '', unfit);
      const order = motionOrder(view, draft, video, pictures);
      // This signature comes from the draft, the one below from the finished order with what the
      // uploads returned. The same files uploaded again can therefore match an earlier order by
      // `film` even where `signature` differs.
      const wanted = motionSignature(view, draft);
      refuseUnless(claimRequestSignature(onTheWay, wanted), '同样的任务正在提交，请稍候');
      // Set only after the claim has succeeded. A press that was refused one line earlier must not
      // give `wanted` to `release`, or it would free the signature that the other press still
      // holds.
      film = wanted;

      const signature = JSON.stringify(order);
      // Failed orders may have left the list of tasks. They are added so that `repetitionOf` can
      // still find the id of one that was refused.
      const refusals = droppedGenerationTasks().filter((task) => isAt(task, 'failed'));
      const placed = pageTasks('motion_transfer', businessMode, [...loadGenerationTasks(), ...refusals]);
      const repetition = repetitionOf(placed, { film, signature });
      if (repetition.kind === 'running') {
        tell(repetition.message, false, { tasks: [repetition.id], fields: 'all' });
        return release();
      }
      // An order that was refused passes its id on to this one, so the service and the list of
      // tasks both meet it under the same id. Otherwise there is no earlier identity to offer, and
      // `newId` is there to make one.
      const refused = repetition.kind === 'again' ? { signature, clientRequestId: repetition.clientRequestId } : null;
      const newId = () => makeClientRequestId(`${businessMode}-motion`, session);
      const { clientRequestId: id } = requestIdentityForSignature(refused, signature, newId);
      setStage('提交中');
      const task = newOlderTask({
        ...{ id, businessMode, page: 'motion_transfer', outputDir, saveAs: { baseName: `${businessMode}_motion` } },
        workspace: workspaceLabelForTemplate('motion_transfer', businessMode),
        title: '动作迁移',
        status: '提交任务',
        outputCount: '1',
        operator: session?.actor_user_name || '当前账号',
        selectedClientModel: view.model,
        estimatedPoints,
        details: {
          model: '动作迁移',
          seconds: String(Math.round(draft.seconds)),
          photo: draft.references[0]?.material.name ?? '',
          movement: video.name,
          film,
          signature,
          orderedThing: orderedMotion(businessMode, view, draft),
        },
      });
      // A refused one stands in the list already, with its end: the reason, and that it cost nothing.
      upsertGenerationTask({ ...task, message: undefined, chargedPoints: undefined });
      // Not awaited, since the film takes far longer than the press. `release` goes along as
      // `onAnswered`, so the button needn't stay locked until the film is ready; `onTaskSettled`
      // waits for the whole run.
      void orderFilm(apiClient, {
        task,
        body: { ...order, business_mode: businessMode, client_request_id: id },
        submit: (body, onBody) => apiClient.submitMotionTransfer(body, capability, onBody),
        route: 'motion',
        onAnswered: release,
        // Messages that aren't failures are dropped here, so the notice speaks only when something
        // went wrong.
        tell: (message, hasFailed, about) => hasFailed && tell(message, hasFailed, about),
      }).then(onTaskSettled);
    } catch (error) {
      tell(messageForSeller(error, '视频生成失败，请稍后重试'), true);
      release();
    }
  }

  return { press, stage, notice, isRunning };
}
