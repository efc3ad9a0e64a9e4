import { afterEach, expect, test, vi } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { isTaskDone } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { assetOf, outfitComputer } from '../outfit-page.fixture.ts';
import { followMadePairs } from './follow-made-pairs.ts';
import { createOutfitWorkspace } from './outfit-workspace.ts';
import { submitButton } from './submit-button.ts';

afterEach(() => vi.restoreAllMocks());

/** The same numbers for the same seller. */
function numbersOf(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

interface Picture {
  id: string;
  /** The piece of clothing and the image model. */
  of: string;
  hasFailed: boolean;
}

const inOrder = { points: Number.POSITIVE_INFINITY, isConnected: true, losesReplies: false, onOrder: () => {} };

/** The page, and a service that counts what it charges. */
async function openShop(random: () => number) {
  const computer = outfitComputer();
  const { answers } = computer;
  const charged: Picture[] = [];
  const shop = { ...inOrder, isDiskFull: false };
  let page = createOutfitWorkspace(computer.setup(), async () => null);
  let stopFollowing = () => {};

  function order(id: string, reply: unknown): unknown {
    shop.onOrder();
    if (!shop.isConnected) throw transportError('network_error', { neverLeft: true });
    if (shop.points === 0) throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
    shop.points -= 1;
    const { details, selectedClientModel } = page.readPending().find((request) => request.id === id) ?? {};
    charged.push({ id, of: `${details?.outfitGarmentId} ${selectedClientModel}`, hasFailed: false });
    if (shop.losesReplies) throw transportError('network_error');
    return reply;
  }
  /** Each picture takes its own time, and some come to nothing. */
  function stateOf(id: string): 'running' | 'completed' | 'failed' {
    if (random() < 0.6) return 'running';
    if (random() < 0.9) return 'completed';
    for (const picture of charged) picture.hasFailed ||= picture.id === id;
    return 'failed';
  }
  const { queryOlder } = answers;
  Object.assign(answers, {
    submit: (id: string) => order(id, taskReply(id, 'running')),
    submitOlder: (id: string) => order(id, computer.reply(id, 'processing')),
    query: (id: string) => taskReply(id, stateOf(id)),
    queryOlder(id: string) {
      const state = stateOf(id);
      return state === 'completed' ? queryOlder(id) : computer.reply(id, state === 'failed' ? state : 'processing');
    },
    lookup: (id: string) => lookupAnswer(id, charged.some((picture) => picture.id === id) ? 'accepted' : 'not_found'),
    save: () => (shop.isDiskFull ? '磁盘空间不足' : ''),
  });

  async function start(): Promise<void> {
    page.stop();
    stopFollowing();
    computer.signInAgain();
    stopFollowing = followMadePairs(computer.storage, computer.tasks);
    page = createOutfitWorkspace(computer.setup(), async () => null);
    page.start();
    await computer.pass(0);
  }
  await start();
  return { computer, shop, charged, page: () => page, start };
}

/** Does forty things in any order, and checks each press. */
async function sell(seed: number): Promise<void> {
  const random = numbersOf(seed);
  vi.spyOn(Math, 'random').mockImplementation(random);
  const { computer, shop, charged, page, start } = await openShop(random);
  const { tasks } = computer;
  const below = (count: number) => Math.floor(random() * count);
  const oneOf = <Item>(items: readonly Item[]): Item | undefined => items[below(items.length)];
  const story: string[] = [`seller ${seed}`];
  const there = (pictures: readonly Picture[], of: string) =>
    pictures.filter((picture) => picture.of === of && !picture.hasFailed).length;
  /** By piece and image model: the pictures beside which the seller has knowingly ordered more. */
  const known = new Map<string, number>();

  function closeCard(mayClose: (task: StoredGenerationTask) => boolean): boolean {
    const list = tasks.loadGenerationTasks();
    const closed = oneOf(list.filter(mayClose));
    tasks.writeGenerationTasks(list.filter((task) => task !== closed));
    return closed !== undefined;
  }

  async function press(trouble: Partial<typeof inOrder> = {}): Promise<{ count: number; paid: number } | undefined> {
    const { count, label, warning } = submitButton(page().form(), page().readPending());
    if (count < 1 || count > 100) return undefined;
    const before = [...charged];
    Object.assign(shop, trouble);
    await computer.passWhile(page().submit());
    Object.assign(shop, inOrder);
    const paid = charged.slice(before.length);
    const { message } = page().view.getState();
    story.push(`${label} ${warning} ${paid.length} ${message}`);
    const { pairs, settings } = page().form();
    const pieces = pairs.map(({ garmentId }) => `${garmentId} ${settings.model}`);
    if (warning && paid.length > 0) for (const of of pieces) known.set(of, there(before, of));
    for (const { of } of paid) {
      const wanted = pieces.filter((piece) => piece === of).length;
      expect(there(charged, of) - (known.get(of) ?? 0), story.join('\n')).toBeLessThanOrEqual(wanted);
    }
    return { count: message ? 0 : count, paid: paid.length };
  }

  /** So many pictures are paid for as the button says, less those that the seller or the service keeps back. */
  async function pressAndCount(trouble?: Partial<typeof inOrder>, keptBack = (_count: number) => 0): Promise<void> {
    const pressed = await press(trouble);
    if (pressed) expect(pressed.paid, story.join('\n')).toBe(pressed.count - keptBack(pressed.count));
  }

  async function pressAndClose(): Promise<void> {
    let hasClosed = false;
    const onOrder = () => {
      const waiting = page().readPending().filter(isUnsent);
      hasClosed ||= closeCard((task) => waiting.some(({ id }) => id === task.id));
    };
    await pressAndCount({ onOrder }, () => Number(hasClosed));
  }

  async function regenerate(): Promise<void> {
    const pair = oneOf(page().form().pairs);
    const before = charged.length;
    if (pair) await computer.passWhile(page().regenerate(pair.id));
    for (const { of } of charged.slice(before)) known.set(of, (known.get(of) ?? 0) + 1);
  }

  function add(kind: 'garment' | 'model'): Promise<void> {
    const asset = assetOf(`${kind}${below(4)}`);
    computer.library.set(asset.id, asset);
    return page().addAssets(kind, [asset]);
  }

  const hands: [often: number, what: string, act: () => unknown][] = [
    [2, 'adds a piece', () => add('garment')],
    [2, 'adds a model', () => add('model')],
    [1, 'removes a piece', () => page().removeMaterial(oneOf(page().form().garments)?.id ?? '')],
    [1, 'removes a model', () => page().removeMaterial(oneOf(page().form().models)?.id ?? '')],
    [2, 'changes a count', () => page().setQuantity(oneOf(page().form().garments)?.id ?? '', below(4))],
    [1, 'changes all counts', () => page().setAllQuantities(below(3) + 1)],
    [2, 'changes the image model', () => page().changeSettings({ model: oneOf(['image_gpt', 'image_gpt_2_5']) ?? '' })],
    [3, 'allocates', () => page().allocatePairs()],
    [8, 'presses', () => pressAndCount()],
    [2, 'presses and closes a card', pressAndClose],
    [2, 'presses with two points', () => pressAndCount({ points: 2 }, (count) => Math.max(count - 2, 0))],
    [1, 'presses without a connection', () => pressAndCount({ isConnected: false }, (count) => count)],
    [1, 'presses and gets no replies', () => pressAndCount({ losesReplies: true })],
    [2, 'presses, and the program dies', () => press({ onOrder: () => page().stop() }).then(start)],
    [2, 'regenerates a picture', regenerate],
    [4, 'closes a card', () => closeCard(({ status = '', taskId }) => isTaskDone(status) || !taskId)],
    [1, 'fills or clears the disk', () => (shop.isDiskFull = !shop.isDiskFull)],
    [2, 'starts the program anew', start],
    [6, 'waits', () => computer.pass(60_000)],
  ];
  const steps = hands.flatMap((hand) => Array<typeof hand>(hand[0]).fill(hand));
  for (const kind of ['garment', 'garment', 'model', 'model'] as const) await add(kind);
  for (let step = 0; step < 40; step += 1) {
    const [, what = '', act] = oneOf(steps) ?? [];
    story.push(what);
    await act?.();
    await computer.pass(0);
  }
}

test('sellers with random hands pay what the button says, and never unread for what they have', async () => {
  for (let seed = 0; seed < 100; seed += 1) await sell(seed);
}, 120_000);
