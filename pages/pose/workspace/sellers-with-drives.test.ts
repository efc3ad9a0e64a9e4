/*
 * Lets the shared trial of sellers with changing drives work on the pose page. `poseShop` wraps
 * the service so that uploads, orders and pictures take random time, and gives the trial its
 * hands: signing in, ordering, choosing a folder, waiting and saving again. Each order is noted
 * with the folder chosen at its press, so the trial can compare that with where the picture lands.
 * Time passes only through `pass`, which moves the faked intervals and the moved clock together.
 */
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { movedClock } from '../../core/tasks/moved-clock.fixture.ts';
import { type Computer, trySellersWithDrives } from '../../tasks/cards/seller-with-drives.fixture.ts';
import { isAutoSaved } from '../results/saved-marks.ts';
import { folder, photo, posePage } from './pose-page.fixture.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function poseShop({ random, oneOf, save, notePaid }: Computer) {
  // The program of the seller before is gone.
  vi.clearAllTimers();
  const page = posePage();
  const { api, answers, storage } = page;
  const { clock, pass: passClock } = movedClock();
  // Code that reads the global storage must find the same entries as the page does.
  vi.stubGlobal('localStorage', storage);
  const market = { businessMode: 'domestic', workspace: 'pose' } as const;
  let account = 0;
  let work: Awaited<ReturnType<typeof page.open>>;
  /** What the page showed at the last press. */
  let ordered = '';
  const readyAt = new Map<string, number>();
  const folderOf = new Map<string, string>();

  // Taken before the methods are replaced, because the new ones call them.
  const { uploadPoseAsset, submitPose, queryPoseTask } = api;
  api.uploadPoseAsset = async (...picture) => {
    // Up to twenty seconds, long enough for another folder to be chosen before the order goes out.
    await clock.pause(random() * 20_000);
    return uploadPoseAsset(...picture);
  };
  answers.refuse = () => 'processing';
  api.submitPose = async (body) => {
    const receipt = await submitPose(body);
    const { mainTaskId } = receipt;
    // The order counts as paid before its reply is back. In the up to five seconds after that, the
    // seller may already do something else.
    notePaid([`https://media.example/${mainTaskId}.png`], mainTaskId, ordered);
    folderOf.set(mainTaskId, ordered);
    readyAt.set(mainTaskId, clock.now() + random() * 200_000);
    await clock.pause(random() * 5000);
    return receipt;
  };
  api.queryPoseTask = async (taskId, route) => {
    // A picture becomes complete only when somebody asks after its time, up to 200 seconds from
    // the order. A task without a noted time is ready at once.
    if (clock.now() >= (readyAt.get(taskId) ?? 0)) answers.statuses.set(taskId, 'completed');
    return queryPoseTask(taskId, route);
  };

  const pass = async (ms: number) => {
    // Both must move by the same amount, or queries and pauses would live in different times.
    vi.advanceTimersByTime(ms);
    await passClock(ms);
  };
  const ways = {
    async image() {
      work.openPoseLibrary();
      await pass(0);
      work.togglePoseSelection(`template:${oneOf('t1', 't2', 't3')}`);
      work.closePoseLibrary(true);
      const isFolder = random() < 0.5;
      work.setFolderMode(isFolder);
      if (!isFolder) return;
      // A batch that was taken completely bars the button, so each folder order starts a new one.
      await work.startNewFolderBatch();
      await work.readModelFolder(folder('模特', 'a.png', 'b.png'));
    },
    async text() {
      // Words that differ nearly every time keep one order from looking like a repeat of another.
      work.changeTextPrompt(String(random()));
      // Two of three orders are for one picture and take the way of a single run. The others go as
      // a batch.
      work.changeCount(oneOf(1, 1, 2));
    },
    smart: async () => work.changeCount(oneOf(1, 2)),
  };

  return {
    ...{ clock, pass, apiClient: api as unknown as ApiClient },
    async signIn(as: number) {
      // There is no page yet at the first sign-in.
      work?.end();
      account = as;
      work = await page.open(true, { account, save });
      // Saving is tried only when the cards or the current task were replaced, not at other
      // changes of the view.
      work.view.subscribe((now, before) => {
        if (now.taskItems !== before.taskItems || now.currentTask !== before.currentTask) work.saveFinishedTasks();
      });
      // For what the page listed on opening, before there was a subscription.
      work.saveFinishedTasks();
    },
    async order() {
      if (work.shown().busy) return;
      const mode = oneOf('image', 'text', 'smart');
      work.selectMode(mode);
      work.loadMode();
      await pass(0);
      work.changeCustomerImages([photo(oneOf('a.png', 'b.png'))]);
      await ways[mode]();
      // Read right before the press and not at the start, as the folder may change during the
      // waits above.
      ordered = page.page.outputDir;
      // Not awaited, so that the seller can change drives or sign out while the run goes on.
      void work.submitPoseChange();
    },
    choose(outputDir: string) {
      // Compared before the folder is set, since afterwards both would be equal.
      const isSame = page.page.outputDir === outputDir;
      page.page.outputDir = outputDir;
      work.saveFinishedTasks(isSame);
    },
    async wait() {
      // A minute in ten steps, so that answers can come in between the rounds of queries.
      for (let step = 0; step < 10; step += 1) await pass(6000);
    },
    tasks: (): StoredGenerationTask[] =>
      work.shown().taskItems.flatMap(({ clientRequestId: id, mainTaskId: taskId, status, saved }) => {
        // Without a task id, only a request whose fate is unknown is listed, since it may have
        // been paid.
        if (!taskId && status !== 'submit_unknown') return [];
        const isSaved = isAutoSaved(storage, `actor-${account}`, taskId);
        // The saved mark outranks what the card says. A picture that is finished but neither saved
        // nor failed to save still counts as being made.
        const state = isSaved ? '已完成' : saved?.tone === 'danger' ? '保存失败' : '生成中';
        return [{ id, taskId, status: state, outputDir: folderOf.get(taskId ?? ''), ...market }];
      }),
    async resave({ id, taskId = '' }: StoredGenerationTask) {
      const isSingle = work.shown().taskItems.some((item) => item.clientRequestId === id && item.isSingle);
      // A single run is saved as the current task, so it has to be selected from the history
      // first.
      if (!isSingle) return work.saveTaskItemResults(id);
      await work.selectHistoryTask(taskId);
      await work.saveCurrentTaskResults();
    },
    // Cuts off what follows the number, so a name with v2_17_abc.png at its end then ends in
    // v2_17. Other names stay as they are.
    nameOf: (path: string) => path.replace(/(?<=v2_\d+)_.*/, ''),
  };
}

test('each picture comes once, and into the folder of its press, whatever becomes of the drives', () =>
  trySellersWithDrives(poseShop));
