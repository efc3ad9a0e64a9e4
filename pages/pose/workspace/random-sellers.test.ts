/*
 * Plays 200 random selling sessions against the pose page and checks that money and pictures come
 * out right. Each session draws its choices from one seeded source, and wrappers around the
 * service and the folder note what was ordered, accepted and saved. A press is judged by comparing
 * the number read beforehand with the pictures already had, and each step is followed by a look
 * for paid work that the page doesn't show. At the end the page is closed and opened again, and
 * what is completed must reach the folder. A session returns either the details of a fault or its
 * count of paid pictures.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import type { PoseRequestBody } from '../requests/request-body.ts';
import { folder, lostReply, photo, posePage, refusal, settled } from './pose-page.fixture.ts';

// Only intervals and the date are faked, so that `later` can let ten seconds pass at once while
// promises go on as usual.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] }));
afterEach(() => void vi.useRealTimers());

interface Ordered {
  /** Photo, pose, words and ratio. All of a run without a chosen pose are alike. */
  picture: string;
  /**
   * True for the modes without a chosen pose. `countHad` then counts all equal pictures he has,
   * not just as many as he orders.
   */
  isDrawn: boolean;
  /** Absent: it was refused, and cost nothing. */
  taskId: string | undefined;
}

/** Does whatever comes to his mind, and reads what stands above the button. */
async function randomSeller(seed: number) {
  // All choices share this one sequence, so a call to random() more or less changes the rest of
  // the session for that seed.
  const random = numbersOf(seed);
  // Listing a value twice doubles its odds. An empty list would give undefined in spite of the
  // cast.
  const pick = <Value>(values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = posePage();
  const { api, answers, host } = page;
  const presses: Ordered[][] = [];
  const bodies: PoseRequestBody[] = [];
  const photoOf = new Map<string, string>();

  // Every upload gets an id of its own, as the service does it.
  const { uploadPoseAsset, submitPose } = api;
  api.uploadPoseAsset = async (kind, file) => {
    // The first upload of a.png becomes a.png-0, and a second one a.png-1. `photoOf` leads both
    // back to a.png, so that the same photo counts as the same picture. The id is noted before the
    // await, so uploads that overlap can't get the same one.
    const assetId = `${file.name}-${photoOf.size}`;
    photoOf.set(assetId, file.name);
    return { ...(await uploadPoseAsset(kind, file)), assetId };
  };
  api.submitPose = async (body) => {
    // Nothing may be sent while the page is hidden, which `press` brings about in one of ten runs.
    expect(page.page.active).toBe(true);
    bodies.push(body);
    return submitPose(body);
  };
  // A fifth of the orders is refused. Of all orders, two fifths are completed at once, a fifth is
  // left processing and a fifth fails.
  answers.refuse = () => {
    if (random() < 0.2) throw refusal(402);
    return pick(['processing', 'completed', 'completed', 'failed']);
  };
  /** Of the others the number above the button is exact. */
  const losesReplies = seed % 2 === 0;
  // Seeds with an even number lose one reply in ten. `press` then demands only that the number
  // read isn't too low.
  answers.reply = async () => {
    if (losesReplies && random() < 0.1) throw lostReply();
  };

  /** What has reached his folder, which is away at times. */
  const saved = new Set<unknown>();
  // Can be replaced because the last rounds of the session need a folder that is there.
  let isAway = () => random() < 0.2;
  // Taken before the mock gets its new implementation, which calls this one.
  const write = host.saveGeneratedImages.getMockImplementation();
  host.saveGeneratedImages.mockImplementation(async (request) => {
    if (!write || isAway()) throw new Error('目录没有写入权限');
    saved.add(request.baseName);
    return write(request);
  });

  let work = await page.open();
  // An order without a task id counts as failed, so `isMade` leaves out what was refused.
  const statusOf = ({ taskId = '' }: Ordered) => (taskId ? answers.statuses.get(taskId) : 'failed');
  const isSaved = ({ taskId }: Ordered) => saved.has(`pose_studio_${taskId}`);
  const isMade = (one: Ordered) => statusOf(one) !== 'failed';
  const paid = () => presses.flat().filter(({ taskId }) => taskId);
  /** The page does it at every change. */
  const save = () => {
    work.saveFinishedTasks();
    return settled();
  };
  // The answers to the queries must have come in before saving looks for finished tasks, hence the
  // wait between the two.
  const later = async () => {
    vi.advanceTimersByTime(10_000);
    await settled();
    await save();
  };
  const endAll = () => {
    // Setting a key that the map already has, during the loop, neither adds an entry nor visits
    // one twice.
    for (const [taskId, status] of answers.statuses) {
      if (status === 'processing') answers.statuses.set(taskId, pick(['completed', 'failed']));
    }
  };

  /** What the last press has ordered. */
  function orderedSince(from: number): Ordered[] {
    return bodies.slice(from).map((body) => {
      const { mode, customerAssetId, aspectRatio, textPrompt } = body;
      const pose = mode === 'image' ? body.poseSources : '';
      // Words that differ only in a line break at the end are the same picture here, as with 叉腰
      // chosen with and without one.
      const words = textPrompt?.trim();
      const picture = JSON.stringify([mode, photoOf.get(customerAssetId), pose, aspectRatio, words]);
      return { picture, isDrawn: mode !== 'image', taskId: page.taskOf(body.clientRequestId) };
    });
  }

  async function press() {
    const { things, own } = work.pictures();
    const read = countOwn(own, things, work.view.getState().mode !== 'image');
    const isBarred = work.blockingMessage() !== '';
    // Taken before the press, since the orders of this run must not count as pictures he already
    // had.
    const had = paid().filter(isMade);
    const before = bodies.length;
    const run = work.submitPoseChange();
    // He turns to another page right away.
    if (random() < 0.1) work.hide();
    await run;
    if (!page.page.active) await work.show();
    await save();
    const press = orderedSince(before);
    presses.push(press);
    /** How much of these he had. */
    const countHad = (ordered: readonly Ordered[]) =>
      [...new Set(ordered.map(({ picture }) => picture))].reduce((sum, picture) => {
        const isIt = (one: Ordered) => one.picture === picture;
        const count = had.filter(isIt).length;
        // With a chosen pose, having two of a picture and ordering it once counts as one. Without
        // a chosen pose, having three and ordering two counts as three.
        return sum + (press.some(({ isDrawn }) => isDrawn) ? count : Math.min(count, ordered.filter(isIt).length));
      }, 0);
    const least = countHad(press.filter(({ taskId }) => taskId));
    const isWhole = press.length === things.length;
    // The number must cover at least the accepted orders. It must be exact only if no replies get
    // lost for this seed and as many requests went out as the page had set up. Refused requests
    // count as sent, since their bodies are noted first.
    const isRight = read >= least && (losesReplies || !isWhole || read === countHad(press));
    return isBarred || isRight ? undefined : { read, least, press, had };
  }

  // The loop picks from these keys at random. They use `work` at the time of the call, because a
  // restart replaces it.
  const hands: Record<string, () => unknown> = {
    photo: () => work.changeCustomerImages([photo(pick(['a.png', 'b.png']))]),
    async poses() {
      work.openPoseLibrary();
      await settled();
      work.togglePoseSelection(`template:${pick(['t1', 't2', 't3'])}`);
      work.closePoseLibrary(true);
    },
    async mode() {
      work.selectMode(pick(['image', 'image', 'text', 'smart']));
      work.loadMode();
      await settled();
    },
    words: () => work.changeTextPrompt(pick(['叉腰', '叉腰\n', '回眸'])),
    count: () => work.changeCount(pick([1, 2, 3])),
    ratio: () => work.changeRatio(pick(['1:1', '3:4'])),
    source: () => work.setFolderMode(random() < 0.5),
    folder: () => work.readModelFolder(folder('模特', 'a.png', 'b.png', ...pick([[], ['c.png']]))),
    batch: () => work.startNewFolderBatch(),
    wait: later,
    async end() {
      endAll();
      await later();
    },
    async restart() {
      // The old page ends before a new one opens, and a photo is chosen again in only four of five
      // restarts, so that a press without one is tried as well.
      work.end();
      work = await page.open();
      await later();
      if (random() < 0.8) hands.photo?.();
      await hands.poses?.();
    },
  };
  /** What is being made, or not saved yet, has a card or shows as the current task. */
  const hidden = () => {
    const { taskItems, currentTask } = work.view.getState();
    const shown = new Set([
      currentTask?.mainTaskId,
      ...taskItems.map(({ clientRequestId }) => page.taskOf(clientRequestId)),
    ]);
    // An undefined id among the shown ones hides nothing, since `paid` gives only orders with a
    // task id.
    return paid().filter((one) => isMade(one) && !isSaved(one) && !shown.has(one.taskId));
  };
  // Returned with a fault, so that the steps leading to it can be read next to the seed.
  const done: string[] = [];
  hands.photo?.();
  await hands.poses?.();
  for (let step = 0; step < 60; step += 1) {
    const hand = random() < 0.3 ? 'press' : pick(Object.keys(hands));
    done.push(hand);
    if (hand !== 'press') await hands[hand]?.();
    else {
      const fault = await press();
      if (fault) return { done, ...fault };
    }
    if (hidden().length > 0) return { done, hidden: hidden() };
  }
  // Whatever he has paid for gets into his folder, though he never comes back to the page.
  work.end();
  isAway = () => false;
  // Nothing may be left processing, or the last check would pass over pictures still to come.
  endAll();
  work = await page.open(false);
  for (let round = 0; round < 3; round += 1) await later();
  work.end();
  // Failed tasks have no picture, so only completed ones are looked for in the folder.
  const missing = paid().filter((one) => statusOf(one) === 'completed' && !isSaved(one));
  return missing.length > 0 ? { missing } : { pictures: paid().length };
}

it('nobody pays again for a picture without having read so, loses one, or misses what is still being made', async () => {
  let pictures = 0;
  for (let seed = 1; seed <= 200; seed += 1) {
    const outcome = await randomSeller(seed);
    // A fault adds keys of its own and has no count of pictures, so the comparison fails and
    // prints the seed with the details.
    expect({ seed, ...outcome }).toEqual({ seed, pictures: expect.any(Number) });
    pictures += outcome.pictures ?? 0;
  }
  // Keeps the test from passing with sessions that hardly order anything: it takes more than five
  // paid pictures a session on average.
  expect(pictures).toBeGreaterThan(1000);
});
