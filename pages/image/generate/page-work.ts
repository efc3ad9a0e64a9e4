import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { closedCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import { isToldHereAlone } from '../../core/tasks/notice.ts';
import { choiceError, composerFamilyLabel, isBrandFamily } from './model-choices.ts';
import { createNewerRun } from './newer-run.ts';
import { createOlderRun } from './older-run.ts';
import { createPageWorkBase, type PageWorkSetup, type PageWorkView } from './page-work-base.ts';
import { createResultCards } from './result-cards.ts';
import { choiceOf, filesOf, type Submission } from './task-records.ts';

/**
 * The paid work of the image page. It goes on while the page is hidden. A submission takes the newer road, with one
 * request for each image, or the older one, with one for all of them or for each.
 */
export function createPageWork(setup: PageWorkSetup) {
  const work = createPageWorkBase(setup);
  const saver = createResultCards(work);
  const newerRun = createNewerRun(work);
  const olderRun = createOlderRun(work, saver);

  /** '' when the submission can be sent. */
  function refusalOf({ form, images }: Submission): string {
    const { family } = choiceOf(form);
    const hasPrompt = form.prompt.trim() !== '';
    if (!work.session()?.access_token) return '请先登录账号后再提交任务';
    if (!hasPrompt && filesOf(images).length === 0) return '请先输入提示词或上传参考图';
    const error = choiceError(form.model, form.ratio, form.resolution);
    return error || (isBrandFamily(family) && !hasPrompt ? `${composerFamilyLabel(family)} 需要填写提示词` : '');
  }

  function followTasks(): void {
    saver.splitFoundTasks();
    work.followTasks();
  }

  /** Takes up what earlier runs of the program have left. */
  function start(): void {
    followTasks();
    newerRun.start();
    if (!work.isWanted()) work.view.setState({ capability: closedCapability('登录后查看可用选项') });
  }

  return {
    view: work.view,
    notice: work.notice,
    start,
    stop: newerRun.stop,
    followTasks,
    restore: work.restore,
    sendUnsent: newerRun.sendUnsent,
    cancelUnsubmittedRequests: newerRun.cancelUnsubmittedRequests,
    formChanged: newerRun.formChanged,

    async submitImageRequest(submission: Submission): Promise<void> {
      if (isBusy(work.view.getState())) return;
      work.notice.press();
      const refusal = refusalOf(submission);
      if (refusal) work.show(refusal, true);
      else if (isOnNewerRoad(submission.form.model)) await newerRun.startOmbrix35Run(submission);
      else await olderRun.start(submission);
    },

    async saveCurrent(): Promise<void> {
      if (isToldHereAlone(work.notice.said.getState())) work.notice.press();
      const saved = await saver.saveCurrent();
      // Where their automatic save had failed, their requests are done now.
      const { pending } = work.view.getState().workflow;
      const ids = pending.flatMap(({ id }) => (saved.includes(id) ? id : []));
      if (ids.length > 0) await newerRun.operations.recoverPending(ids);
    },
  };
}

export type PageWork = ReturnType<typeof createPageWork>;

export const isBusy = ({ busy, workflow }: PageWorkView): boolean => busy || workflow.busy;
