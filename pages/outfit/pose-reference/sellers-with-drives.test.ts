/*
 * Runs the shared trial of sellers and drives against the pose page. `poseShop` turns a simulated
 * computer into the calls the trial makes. `take` notes a request as paid when it is submitted and
 * sets in `readyAt` the time from which queries call it completed. `signIn` sets `page` and
 * `account`, so it has to come before an order or a choice of folder.
 */
import { afterEach, test, vi } from 'vitest';
import { taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { type Computer, trySellersWithDrives } from '../../tasks/cards/seller-with-drives.fixture.ts';
import { outfitComputer } from '../outfit-page.fixture.ts';
import { createPoseWorkspace, type PoseWorkspace } from './pose-workspace.ts';

afterEach(() => vi.unstubAllGlobals());

/** All have the same name. */
const photoOf = (what: string) => new File([`x${what}`], '1.png', { type: 'image/png' });

function poseShop({ random, oneOf, save, notePaid }: Computer) {
  const computer = outfitComputer();
  const { answers, pass, reply, tasks } = computer;
  const { apiClient, parts } = computer.setup();
  const { clock } = parts;
  const readyAt = new Map<string, number>();
  let page: PoseWorkspace;
  let account = 0;
  // Looks the request up among the pending ones, as the service is given only its id. Account and
  // garment together name the piece, so one garment under two accounts counts as two.
  function take(id: string): void {
    const { details, outputDir = '' } = page.readPending().find((request) => request.id === id) ?? {};
    notePaid([`https://media.example/${id}.png`], `${account} ${details?.poseGarmentAssetId}`, outputDir);
    // With 0.5 the picture is ready after 100 seconds, longer than one `wait`, so it can still be
    // under way when the folder or account changes.
    readyAt.set(id, clock.now() + random() * 200_000);
  }
  const isReady = (id: string) => clock.now() >= (readyAt.get(id) ?? 0);
  // Kept before `answers` is overwritten; the new `queryOlder` would otherwise call itself.
  const { queryOlder } = answers;
  Object.assign(answers, {
    submit(id: string) {
      take(id);
      return taskReply(id, 'running');
    },
    submitOlder(id: string) {
      take(id);
      return reply(id, 'processing');
    },
    query: (id: string) => taskReply(id, isReady(id) ? 'completed' : 'running'),
    queryOlder: (id: string) => (isReady(id) ? queryOlder(id) : reply(id, 'processing')),
  });
  return {
    ...{ clock, apiClient, pass },
    tasks: tasks.loadGenerationTasks,
    async signIn(as: number) {
      // Stops the page of the last account before the next signs in; at the first sign-in there is
      // none.
      page?.stop();
      account = as;
      computer.signInAgain({ access_token: 't', actor_user_id: as, actor_user_name: '店员' });
      const setup = computer.setup();
      page = createPoseWorkspace({ ...setup, parts: { ...setup.parts, save } }, async () => photoOf('姿势'));
      page.start();
      await pass(0);
    },
    async order() {
      await page.setModelFile([photoOf('模特')]);
      for (const { id } of page.form().garments) page.removeGarment(id);
      await page.addGarmentFiles(['裙', '裤子', '帆布鞋'].filter(() => random() < 0.5).map(photoOf));
      for (const { id } of page.form().garments) page.setGarmentCount(id, oneOf(1, 2));
      page.setPosePool([{ templateId: 'a', name: 'a' }]);
      page.changeSettings({ prompt: '自然光', model: oneOf('image_gpt', 'image_gpt_2_5') });
      // Not awaited, so the trial can go on to other steps while the pictures are being made.
      void page.generate();
    },
    choose: (folder: string) => page.chooseOutputDir(folder),
    async wait() {
      for (let step = 0; step < 10; step += 1) await pass(6_000);
    },
    onResave: (...given: Parameters<PoseWorkspace['saveTask']>) => page.saveTask(...given),
    // Drops the numbering: `裙_01.png` and `裙_01_2.png` both give `裙`.
    nameOf: (path: string) => path.replace(/_\d\d(?:_\d+)?\.png$/, ''),
  };
}

test('each picture comes under a name that is its piece’s alone, whatever becomes of the drives', () =>
  trySellersWithDrives(poseShop, 20));
