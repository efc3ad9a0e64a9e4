/*
 * Sets up the buyer show batch for tests without a screen: the batch, workflow, ledger and task
 * store run together over one storage, while the service, uploads, saving and clock are under the
 * test's control. A test changes the answers, calls open() and starts a run, then reads the row
 * states, the sent requests and the saved results. Pages opened from the same batchPage() share
 * storage, ledger and tasks, so ending one and opening another acts out a restart.
 */
import { vi } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { imageService } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { createImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { createImageWorkflow } from '../../core/tasks/image-requests/workflow-controller.ts';
import { movedClock, settled } from '../../core/tasks/moved-clock.fixture.ts';
import type { ResultsToSave } from '../../core/tasks/saving/save-results.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { pageStore } from '../../core/tasks/store/memory-storage.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import { createTaskStore } from '../../core/tasks/store/task-store.ts';
import type { BatchOrder } from './batch-requests.ts';
import { createBuyerBatch } from './run-buyer-batch.ts';
import { firstChoices } from './show-choices.ts';

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };

/**
 * What a start uses unless the test overrides a field; a changed choices object replaces this one
 * whole, as the merge is shallow.
 */
const order: BatchOrder = {
  session,
  choices: { ...firstChoices, resolution: '1K' },
  scene: '窗边',
  outputDir: 'D:\\素材',
};

/** The batch page without its screen, on a clock that moves while a run goes on. */
export function batchPage() {
  // The same account goes to the batch, the workflow and the ledger reads, so that they look at
  // the same records.
  const account = beginAccountScope(session);
  const storage = pageStore();
  vi.stubGlobal('localStorage', storage);
  const service = imageService();
  const ledger = createImageRecoveryLedger(storage);
  const { clock, pass, passWhile } = movedClock();
  const saved: ResultsToSave[] = [];
  // Object.assign extends service.answers itself, so one object steers both the image service and
  // the additions here. The functions are looked up at the time of a call, so a test may replace
  // them in the middle of a run.
  const answers = Object.assign(service.answers, {
    /** How long a photo takes, or why it fails. */
    upload: async (_name: string): Promise<void> => undefined,
    /** The reason why photos can't be saved. */
    save: (): string => '',
    /** How long a request waits in the instant before it leaves. */
    leave: async (): Promise<void> => undefined,
  });
  const apiClient = {
    ...service.api,
    // The wait comes before the service sees the request, which lets a test stop a run while a
    // request is about to leave.
    async submitGenerationV2(...request: Parameters<typeof service.api.submitGenerationV2>) {
      await answers.leave();
      return service.api.submitGenerationV2(...request);
    },
  } as unknown as ApiClient;
  // Wrapped in an arrow so that an answers.save set later is still the one asked.
  const host = savingHost(() => answers.save());
  const save = (results: ResultsToSave) => {
    // Noted before the host answers, so saved also holds attempts that fail.
    saved.push(results);
    return host.save(results);
  };
  const tasks = createTaskStore({ storage, now: clock.now, announce: () => undefined });
  // Looks at the first file only. The returned address ends in the file name, which lets a test
  // tell whose photo a request carries; a rejection from answers.upload becomes a failed upload.
  const upload = (async (_client: unknown, [file]: readonly File[]) => {
    await answers.upload(file?.name ?? '');
    return [`https://up.example/${file?.name}`];
  }) as never;

  /** The page as it is after a start of the program. */
  async function open() {
    const batch = createBuyerBatch({
      ...{ account, apiClient, businessMode: 'domestic' },
      parts: { ledger, tasks, clock, upload },
    });
    const settings = {
      ...{ apiClient, session, businessMode: 'domestic' as const, backgroundPolling: false, allTaskPreviews: true },
      pendingWorkflow: { page: 'buyer_show_batch', workspace: 'buyer_show' },
      capabilityWorkflowId: 'buyer_show',
      draftRevisionRef: { current: 0 },
      // Gives four tiles for a request, numbered 1 to 4, without cutting a real picture.
      prepareResult: ({ id }: { id: string }) => [1, 2, 3, 4].map((place) => `plrn-local://tile/${id}/${place}.png`),
      onEvent: batch.onEvent,
    };
    const more = { canSave: () => true, keepPreviews: () => undefined, announceQuotaChange: () => undefined };
    const workflow = createImageWorkflow({
      account,
      settings,
      options: () => settings,
      parts: { ledger, tasks, clock, save, ...more },
    });
    workflow.start();
    const endFollowing = batch.followRecords();
    // It reads what the service offers.
    await settled();
    // Reads the view anew at each call; a copy kept from before would miss what the run has
    // changed since.
    const shown = () => ({ ...workflow.view(), ...workflow.operations });
    return {
      ...batch,
      workflow: shown,
      // Stops the workflow and the following of records, but leaves storage, ledger and tasks for
      // the next open().
      end() {
        workflow.stop();
        endFollowing();
      },
      // Content and lastModified depend on nothing but the name, so bringing the same name twice
      // gives files that look alike.
      bring: (...names: string[]) =>
        batch.add(
          names.map((name) => new File([name], name, { type: 'image/jpeg', lastModified: 1 })),
          '家居',
          '',
        ),
      start: (changes: Partial<BatchOrder> = {}) => batch.startBuyerShowBatch(shown(), { ...order, ...changes }),
      /** How much of what a start makes the seller has already. */
      countOwn: (changes: Partial<BatchOrder> = {}, isRetry = false) =>
        countOwn(tasks.ownThings(), batch.thingsOfStart(shown(), { ...order, ...changes }, isRetry)),
      retry: (changes: Partial<BatchOrder> = {}) => batch.startBuyerShowBatch(shown(), { ...order, ...changes }, true),
      stop: () => batch.stopBuyerShowBatch(shown()),
      cancelUnsent: () => shown().cancelPending(),
      states: () => batch.rows.getState().map(({ status }) => status),
      messages: () => batch.rows.getState().map(({ message }) => message),
      says: () => batch.notice.said.getState().message,
    };
  }
  const pair = { page: 'buyer_show_batch', workspace: 'buyer_show' };
  const unfinished = () => ledger.readImageRecoveryLedger('domestic', account, pair);

  /** As the history page ends a request that it has looked after. */
  function endElsewhere(id: string, status: '已完成' | '生成失败', message = ''): void {
    // An id that isn't among the unfinished requests gives an empty list, so nothing is recorded
    // as ended.
    const ended = unfinished().flatMap((request) => (request.id === id ? { ...request, status, message } : []));
    // The end is written to the tasks and the ledger before the ledger lets go of the request, so
    // at no step is it missing from both.
    tasks.upsertGenerationTasks(ended);
    ledger.mergeImageRecoveryRecords('domestic', ended, account, pair);
    ledger.removeImageRecoveryRecords('domestic', [id], 'terminal-recorded', account, pair);
  }
  return { open, answers, sent: service.sent, saved, tasks, clock, pass, passWhile, unfinished, endElsewhere };
}
