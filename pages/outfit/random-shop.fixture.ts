import { expect } from 'vitest';
import { ApiRequestError, transportError } from '../core/base/request-errors.ts';
import { isTaskDone } from '../core/base/status-words.ts';
import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { lookupAnswer, taskReply } from '../core/tasks/image-requests/image-service.fixture.ts';
import { isUnsent, mayHaveLeft } from '../core/tasks/image-requests/pending-request.ts';
import { fullDisk, noDownload } from '../core/tasks/saving/saving-host.fixture.ts';
import { isMadeGood } from '../core/tasks/store/made-good.ts';
import { storedTask } from '../core/tasks/store/stored-task.fixture.ts';
import type { OutfitParameters } from './outfit-models.ts';
import { outfitComputer, unknownRequest } from './outfit-page.fixture.ts';
import type { TwoRoadSetup } from './workspace/two-road-view.ts';

interface Page<Form> {
  start: () => void;
  stop: () => void;
  form: () => Form;
  readPending: () => readonly StoredGenerationTask[];
  readTasks: () => void;
  chooseOutputDir: (folder: string) => void;
}

interface Picture {
  request: StoredGenerationTask;
  hasFailed: boolean;
}

/** A request when it leaves, with what the seller had arranged. */
export interface Order<Form> {
  request: StoredGenerationTask;
  form: Form;
}

const inOrder = {
  points: Number.POSITIVE_INFINITY,
  isConnected: true,
  /** False: requests leave, and get lost on their way. */
  isReached: true,
  losesReplies: false,
  onOrder: (_request: StoredGenerationTask): void => undefined,
};

/** What goes wrong during a press. */
export type Trouble = Partial<typeof inOrder>;

/** Presses the main button and checks what comes of it. Of so many pictures `keptBack` says how many aren't paid for. */
type Press = (trouble?: Trouble, keptBack?: (count: number) => number) => Promise<void>;

type Hand = readonly [often: number, what: string, act: () => unknown];

/**
 * A page in random hands, and a service that counts what it charges. `open` gives the page after a start of the program,
 * `thingOf` the same text for pictures that are the same to the seller. Nothing ever comes of what `isRefused` holds for.
 */
export async function randomShop<Form extends { settings: OutfitParameters }, Own extends Page<Form>>(
  random: () => number,
  open: (setup: TwoRoadSetup) => Own & Page<Form>,
  thingOf: (order: Order<Form>) => string,
  isRefused = (_request: StoredGenerationTask) => false,
) {
  const computer = outfitComputer();
  const { answers, tasks } = computer;
  const charged: Picture[] = [];
  /** By request, in their order. */
  const ordered = new Map<string, Order<Form>>();
  const service = { ...inOrder };
  let isDiskFull = false;
  /** From then on pictures may move with the seller. */
  let wasDiskFull = false;
  let isLineBad = false;
  let page = open(computer.setup());
  const below = (count: number) => Math.floor(random() * count);
  const oneOf = <Item>(items: readonly Item[]): Item | undefined => items[below(items.length)];

  function order(id: string, reply: unknown): unknown {
    // No answer comes in no time, and what was ordered after a failure is told by that.
    void computer.pass(1);
    const request = page.readPending().find((one) => one.id === id);
    if (request) {
      ordered.set(id, { request, form: page.form() });
      service.onOrder(request);
    }
    if (!service.isConnected) throw transportError('network_error', { neverLeft: true });
    if (!service.isReached) throw transportError('network_error');
    if (service.points === 0) throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
    service.points -= 1;
    if (request) charged.push({ request, hasFailed: false });
    if (service.losesReplies) throw transportError('network_error');
    return reply;
  }
  const chargedFor = (id: string) => charged.find(({ request }) => request.id === id);
  const completed = new Set<string>();
  /** Each picture takes its own time, and some come to nothing. What is there once stays. */
  function stateOf(id: string): 'running' | 'completed' | 'failed' {
    if (completed.has(id)) return 'completed';
    if (random() < 0.6) return 'running';
    const picture = chargedFor(id);
    if (picture && (isRefused(picture.request) || random() < 0.1)) {
      picture.hasFailed = true;
      return 'failed';
    }
    completed.add(id);
    return 'completed';
  }
  const { queryOlder, lookUpOlder } = answers;
  Object.assign(answers, {
    submit: (id: string) => order(id, taskReply(id, 'running')),
    submitOlder: (id: string) => order(id, computer.reply(id, 'processing')),
    query: (id: string) => taskReply(id, stateOf(id)),
    queryOlder(id: string) {
      const state = stateOf(id);
      return state === 'completed' ? queryOlder(id) : computer.reply(id, state === 'failed' ? state : 'processing');
    },
    lookup: (id: string) => lookupAnswer(id, chargedFor(id) ? 'accepted' : 'not_found'),
    lookUpOlder: (id: string) => (chargedFor(id) ? lookUpOlder(id) : unknownRequest),
    save() {
      if (isDiskFull) return fullDisk;
      return isLineBad && random() < 0.5 ? noDownload : '';
    },
  });

  async function start(): Promise<void> {
    page.stop();
    computer.signInAgain();
    page = open(computer.setup());
    page.start();
    await computer.pass(0);
  }
  await start();

  const closedIds = new Set<string>();
  function closeCard(mayClose: (task: StoredGenerationTask) => boolean): boolean {
    const list = tasks.loadGenerationTasks();
    const closed = oneOf(list.filter((task) => !isMadeGood(task) && mayClose(task)));
    if (closed) closedIds.add(closed.id);
    tasks.writeGenerationTasks(list.filter((task) => task !== closed));
    return closed !== undefined;
  }

  /** Failures whose cards were left out as made good, with the requests that have done so. */
  const hidden = new Map<string, string>();
  /**
   * Nothing that is paid for, or may still be sent, is among them. For each a picture was ordered since that is as good: it is
   * there, under way, or shows its own failure.
   */
  function checkHidden(story: readonly string[]): void {
    const listed = tasks.loadGenerationTasks();
    const now = listed.filter(isMadeGood);
    const open = new Set(page.readPending().map(({ id }) => id));
    const shown = new Set([...open, ...listed.map(({ id }) => id), ...closedIds, ...goneIds()]);
    const places = [...ordered.keys()];
    const isMade = (id: string) => chargedFor(id)?.hasFailed === false;
    const isRight = ({ id, madeGoodBy = '' }: StoredGenerationTask): boolean => {
      const [wanted, other] = [ordered.get(id), ordered.get(madeGoodBy)];
      const isLater = places.indexOf(madeGoodBy) > places.indexOf(id);
      const isAnswered = isMade(madeGoodBy) || shown.has(madeGoodBy);
      const isSame = wanted && other && thingOf(wanted) === thingOf(other);
      return !open.has(id) && !isMade(id) && isLater && isAnswered && isSame === true;
    };
    for (const { id, madeGoodBy = '' } of now) hidden.set(id, madeGoodBy);
    expect(
      now.filter((task) => !isRight(task)),
      story.join('\n'),
    ).toEqual([]);
    // Each makes good one.
    expect(new Set(hidden.values()).size, story.join('\n')).toBe(hidden.size);
  }

  /** Whatever he has chosen since, each picture belongs into the folder that it was ordered for. */
  function checkFolders(story: readonly string[]): void {
    const paid = tasks.loadGenerationTasks().filter(({ id }) => chargedFor(id));
    const folders = paid.map(({ id, outputDir }) => [id, outputDir]);
    const expected = paid.map(({ id }) => [id, chargedFor(id)?.request.outputDir]);
    if (!wasDiskFull) expect(folders, story.join('\n')).toEqual(expected);
  }

  function fillOrClearDisk(): void {
    isDiskFull = !isDiskFull;
    wasDiskFull = true;
  }

  /** Cards that the list of tasks has dropped for want of room. */
  const goneIds = () => new Set(tasks.droppedGenerationTasks().map(({ id }) => id));
  async function workElsewhere(): Promise<void> {
    const updatedAt = new Date(computer.setup().parts.clock.now()).toISOString();
    const others = Array.from({ length: 120 }, (_, place) =>
      storedTask({ id: `${updatedAt} ${place}`, updatedAt, status: '已完成' }),
    );
    tasks.upsertGenerationTasks(others);
    page.readTasks();
    await computer.pass(1_000);
  }

  /** Gives what was charged meanwhile. */
  async function during(work: () => Promise<unknown>, trouble: Trouble = {}): Promise<StoredGenerationTask[]> {
    const before = charged.length;
    Object.assign(service, trouble);
    await computer.passWhile(work());
    Object.assign(service, inOrder);
    return charged.slice(before).map(({ request }) => request);
  }

  /** Another one of the same press waits for its turn while this leaves, and its card is closed. */
  function closeWaiting({ generationBatchId: batch }: StoredGenerationTask): boolean {
    const waiting = page.readPending().filter((request) => isUnsent(request) && request.generationBatchId === batch);
    return closeCard(({ id }) => waiting.some((request) => request.id === id));
  }

  async function pressAndClose(press: Press): Promise<void> {
    let hasClosed = false;
    const onOrder = (request: StoredGenerationTask) => {
      hasClosed ||= closeWaiting(request);
    };
    await press({ onOrder }, () => Number(hasClosed));
  }

  /** The program dies when the first request has left. */
  async function pressAndDie(press: Press): Promise<void> {
    await press({ onOrder: () => page.stop() }, () => Number.NaN);
    await start();
  }

  const thingsOf = (requests: readonly StoredGenerationTask[]): string[] =>
    requests.map(({ id }) => thingOf(ordered.get(id) as Order<Form>));

  return {
    computer,
    charged,
    hidden,
    thingsOf,
    /** What the seller has, or is getting. */
    ownPictures: () => charged.flatMap(({ request, hasFailed }) => (hasFailed ? [] : request)),
    /** Nobody knows whether the service has them. */
    hasLost: () => page.readPending().some((request) => !request.taskId && mayHaveLeft(request)),
    below,
    oneOf,
    page: () => page,
    during,

    /** Does forty things in any order: those that are given, and what a seller does on every page. */
    async sell(press: Press, story: string[], own: readonly Hand[]): Promise<void> {
      const hands: readonly Hand[] = [
        ...own,
        [8, 'presses', () => press()],
        [2, 'presses and closes a card', () => pressAndClose(press)],
        [2, 'presses with two points', () => press({ points: 2 }, (count) => Math.max(count - 2, 0))],
        [1, 'presses without a connection', () => press({ isConnected: false }, (count) => count)],
        [1, 'presses and gets no replies', () => press({ losesReplies: true })],
        [1, 'presses, and nothing arrives', () => press({ isReached: false }, (count) => count)],
        [2, 'presses, and the program dies', () => pressAndDie(press)],
        [4, 'closes a card', () => closeCard(({ status = '', taskId }) => isTaskDone(status) || !taskId)],
        [1, 'fills or clears the disk', fillOrClearDisk],
        [2, 'gets a bad line, or a good one', () => (isLineBad = !isLineBad)],
        [3, 'chooses a folder', () => page.chooseOutputDir(oneOf(['D:\\红裙', 'D:\\蓝裤', 'E:\\上架']) ?? '')],
        [2, 'starts the program anew', start],
        [1, 'makes much on other pages', workElsewhere],
        [6, 'waits', () => computer.pass(60_000)],
        [1, 'waits half an hour', () => computer.pass(30 * 60_000)],
      ];
      const steps = hands.flatMap((hand) => Array<Hand>(hand[0]).fill(hand));
      for (let step = 0; step < 40; step += 1) {
        const [, what = '', act] = oneOf(steps) ?? [];
        story.push(what);
        await act?.();
        await computer.pass(0);
        checkHidden(story);
        checkFolders(story);
      }
      // Otherwise the next seller's choice of folder would move what this one has left.
      page.stop();
    },
  };
}
