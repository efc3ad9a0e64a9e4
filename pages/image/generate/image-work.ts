import { errorMessage } from '../../core/base/error-message.ts';
import { closedCapability, createImageWorkBase, type ImageWorkSetup } from './image-work-base.ts';
import { createAcceptedRequests } from './ledger-follow.ts';
import { createLedgerRecords } from './ledger-records.ts';
import { createLedgerRecovery } from './ledger-recovery.ts';
import { createLedgerRun } from './ledger-run.ts';
import { choiceError, composerFamilyLabel, isBrandFamily } from './model-choices.ts';
import { createFanOut } from './per-image-requests.ts';
import { createResultSaver } from './save-results.ts';
import { createServiceCapability } from './service-capability.ts';
import { createSingleRequestRun } from './single-request-run.ts';
import { choiceOf, filesOf, type Submission } from './task-records.ts';

/**
 * The paid work of the image page. It goes on while the page is hidden. A submission takes one of three roads: one request
 * for all images, one for each image at once, or (3.5 model) one for each image through the ledger.
 */
export function createImageWork(setup: ImageWorkSetup) {
  const work = createImageWorkBase(setup);
  const ledger = createLedgerRecords(work);
  const saver = createResultSaver(work, ledger);
  const capability = createServiceCapability(work);
  const accepted = createAcceptedRequests(work, ledger, saver);
  const ledgerRun = createLedgerRun(work, ledger, capability, accepted);
  const recovery = createLedgerRecovery(work, ledger, accepted);
  const singleRequest = createSingleRequestRun(work, saver, createFanOut(work, saver));

  /** '' when the submission can be sent. */
  function refusalOf({ form, images }: Submission): string {
    const { family } = choiceOf(form);
    const hasPrompt = form.prompt.trim() !== '';
    if (!work.session()?.access_token) return '请先登录账号后再提交任务';
    if (!hasPrompt && filesOf(images).length === 0) return '请先输入提示词或上传参考图';
    const error = choiceError(form.model, form.ratio, form.resolution);
    return error || (isBrandFamily(family) && !hasPrompt ? `${composerFamilyLabel(family)} 需要填写提示词` : '');
  }

  /** Takes up what earlier runs of the program have left. */
  function start(): void {
    work.followTasks();
    if (!work.isWanted()) {
      work.view.setState({ capability: closedCapability('登录后查看可用选项') });
      return;
    }
    refreshCapability();
    singleRequest.endUnsent();
    try {
      const open = ledger.publish();
      if (open.length > 0) work.putFirst(open);
      recover();
    } catch (error) {
      work.show(errorMessage(error, '原请求恢复记录无法读取，请保留本地数据'), true);
    }
  }

  function recover(): void {
    void recovery.recoverAll().catch(() => undefined);
  }

  /** What is open is asked about again, and so is a model that was closed. */
  function lookAfter(): void {
    recover();
    if (work.isWanted() && !work.view.getState().capability.available) refreshCapability();
  }

  const refreshCapability = () => void capability.refresh().catch(() => undefined);

  return {
    view: work.view,
    start,
    lookAfter,
    followTasks: work.followTasks,
    restore: work.restore,
    saveCurrent: saver.saveCurrent,
    cancelUnsubmitted: ledgerRun.cancelUnsubmitted,
    formChanged: ledgerRun.formChanged,

    async submit(submission: Submission): Promise<void> {
      if (work.view.getState().busy) return;
      const refusal = refusalOf(submission);
      if (refusal) {
        work.show(refusal, true);
      } else if (choiceOf(submission.form).family === 'gpt25') {
        // What the service has refused shows at once.
        if (await ledgerRun.start(submission)) recover();
      } else {
        await singleRequest.start(submission);
      }
    },

    /** The folder for what comes next, and for the task that the page shows. */
    chooseFolder(folder: string): void {
      setup.page().chooseOutputDir(folder);
      const { current } = work.view.getState();
      if (!current) return;
      work.tasks.patchGenerationTask(current.id, { outputDir: folder });
      try {
        ledger.takeOver(current.id, { outputDir: folder });
      } catch {
        // A ledger that can't be read has been reported; the list knows the folder.
      }
    },
  };
}

export type ImageWork = ReturnType<typeof createImageWork>;
