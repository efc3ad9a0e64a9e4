/*
 * Plays 200 seeded sellers, each taking 30 random actions from `hands` on a line that delays and
 * loses messages. Every step is logged in `story`, which becomes the message of a failed check,
 * and is followed by a random number of released replies. `cards` keeps what was typed last and
 * `presses` the texts that a run may be paid for; once the line is empty, they are compared with
 * the fields and with the service's records. The actions share `canvas`, `market`, `storage` and
 * `lossRate`, so each step is awaited before the next.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { isLocalNode } from '../../pages/canvas/document/canvas-records.ts';
import { nodeDocumentText } from '../../pages/canvas/document/node-reading.ts';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { type ApiClient, createApiClient } from '../../pages/core/api/client/create-client.ts';
import type { BusinessMode } from '../../pages/core/base/business-mode.ts';
import { numbersOf } from '../../pages/core/tasks/numbers.fixture.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { signedInClient } from '../service-client/signed-in-client.ts';
import { canvasComputer } from './canvas-computer.ts';
import { type Loss, slowLine, stoppedClock } from './slow-line.ts';

let service: Service;
let client: ApiClient;

beforeAll(async () => {
  service = await startService();
  service.state.account(1001).video = 1_000_000_000;
  service.state.account(1001).image = 1_000_000_000;
  await signedInClient(service);
  // Signing in is done for the session that it leaves in the records: its token goes to a client
  // whose requests `service.answer` handles directly, without a network.
  const accessToken = service.state.records.sessions.at(-1)?.token ?? '';
  const fetch = (...request: ConstructorParameters<typeof Request>) => service.answer(new Request(...request));
  client = createApiClient({ accessToken, network: { fetch } });
  // Just these two are faked. No timeout fires by itself, while setImmediate, on which the slow
  // line's `settle` rests, stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterAll(async () => {
  vi.useRealTimers();
  await service.stop();
});

const steps = 30;
const runMs = 20_000;
const settings = { durationSeconds: 5, aspectRatio: '16:9', resolution: '1080p', generateAudio: false };
/**
 * Global, so that `replace` takes out every script and `match` lists them all, of which `order`
 * uses the last.
 */
const scriptNames = /脚本\d+。/g;

const onOneLine = (text: string) => text.replaceAll('\n', '');
/** What the seller has typed of a text in which a script may stand. */
const ownWords = (text: string) => onOneLine(text.replace(scriptNames, ''));

interface Card {
  id: string;
  /** What was typed into its field last. */
  last: string;
}

/**
 * One seller, always the same for a seed, on a slow line that loses requests and replies. He works in both markets of two
 * computers, and leaves one of them only when all that he has typed there could be saved.
 */
async function playSeller(seed: number): Promise<void> {
  const random = numbersOf(seed * 7919);
  for (let early = 0; early < 5; early += 1) random();
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  const story = [`Seller ${seed}`];
  // Adds to the newest line of the story, so a step has to push its own line first.
  const tell = (...more: unknown[]) => {
    story[story.length - 1] += ` ${more.map((part) => JSON.stringify(part)).join(' ')}`;
  };

  let lossRate = 0;
  function lossOf(method: string): Loss {
    // At a rate of 0 nothing is lost. The draw comes from the same sequence as the seller's
    // choices, so one request more or less changes what a seed does from there on.
    if (method === 'runCanvasNode' || random() >= lossRate) return undefined;
    const loss = oneOf(['request', 'reply'] as const);
    story.push(`    ${method}: its ${loss} is lost`);
    return loss;
  }
  const line = slowLine(client, lossOf);
  const computer = await canvasComputer(service, undefined, client);
  // One storage for each of the two computers. A page keeps the one it was opened with.
  const storages = [memoryStorage(), memoryStorage()];
  let storage = oneOf(storages);
  let market: BusinessMode = 'domestic';
  /** Of the computer at which he sits. */
  const pages = new Map<BusinessMode, CanvasWorkspace>();

  async function show(): Promise<CanvasWorkspace> {
    const shown = pages.get(market);
    if (shown) {
      // Not awaited, because its reply waits on the line until a later step lets it go, and this
      // step would hang.
      void shown.reload();
      return shown;
    }
    const rateBefore = lossRate;
    // Loss is decided when a request is sent, so with the rate at 0 until the loop below ends, the
    // requests that open the page get through.
    lossRate = 0;
    const store = storage;
    const opened = computer.beginToOpen(line.client, { store: () => store, clock: stoppedClock }, market);
    pages.set(market, opened);
    const isLoaded = () => opened.document.getState().record && opened.document.getState().models;
    await line.settle();
    // Stops as soon as the record and the models are there, so other replies may still be waiting
    // when the seller goes on.
    while (!isLoaded() && (await line.letGo()));
    lossRate = rateBefore;
    return opened;
  }

  let canvas = await show();
  const adding = (['image', 'image', 'video', 'markdown'] as const).map((type, place) =>
    canvas.addNode(type, { x: place * 500, y: 0 }),
  );
  // The cards are made only after their replies are let go, so this has to come before `adding` is
  // awaited.
  await line.letAllGo();
  const [picture = '', other = '', film = '', text = ''] = (await Promise.all(adding)).map((node) => node?.id);
  void canvas.saveCardText(text, '红色杯子');
  void canvas.addEdge(text, picture);
  await line.letAllGo();
  let cards: Card[] = [picture, other, film].map((id) => ({ id, last: '' }));
  /** Those that the page shows: while a reading fails, it lacks what was added elsewhere. */
  const onBoard = () => cards.filter(({ id }) => canvas.nodeOf(id));
  // Both counters only go up, which gives each new piece of text a number of its own and lets a
  // stale one be told from the latest.
  let [words, scripts] = [0, 0];
  const presses: string[] = [];
  /** Undo and scripts draw lines that the board doesn't show yet, or no longer until their second try. */
  let drawing: Promise<unknown> = Promise.resolve();
  function draw(work: Promise<unknown>): void {
    drawing = Promise.all([drawing, work]);
  }

  function type(card: Card): void {
    words += 1;
    const before = canvas.nodePrompt(card.id);
    // With `字2。` in the field and `words` at 3, the choices are `字3。`, `字2。字3。`, a text of several
    // lines that repeats the words of the text card, nothing, or no change.
    card.last = oneOf([`字${words}。`, `${before}字${words}。`, `左边：\n红色杯子\n字${words}。\n`, '', before]);
    tell(cards.indexOf(card), card.last);
    canvas.setNodePrompt(card.id, card.last);
  }

  /** Until the runs under way have ended, as he sees it. */
  function wait(): void {
    // The test sets `taskMs` to the same length, so runs that began before this are over.
    service.clock.advance(runMs);
    for (const { id } of onBoard()) void canvas.recoverGeneration(id);
  }

  /** What is paid for with these texts. A script that stands in the instruction, too, is said once. */
  function order(id: string, prompt: string, texts: readonly string[]): string {
    // One that was saved on another computer counts as typed.
    const script = prompt.match(scriptNames)?.at(-1) ?? '';
    // For the prompt `脚本2。字3。` and the text `脚本2。`, the script is cut from the prompt, which
    // leaves the id, `字3。` and `脚本2。`.
    const isSaidTwice = script !== '' && texts.some((one) => one.includes(script));
    return onOneLine([id, isSaidTwice ? prompt.replace(script, '') : prompt, ...texts].join(''));
  }

  const hands = {
    type: () => type(oneOf(onBoard())),
    // Actions are drawn evenly by name, so a second entry makes typing twice as likely. `runMore`
    // does the same for runs.
    typeMore: () => type(oneOf(onBoard())),
    save: () => void canvas.savePrompts(),
    move() {
      canvas.moveNodes(new Map([[picture, { position: { x: words, y: 0 } }]]));
      void canvas.flushLayout();
    },
    changeModel() {
      const node = canvas.nodeOf(oneOf(onBoard()).id);
      if (!node) return;
      canvas.screen.setState({ modelPicker: { nodeId: node.id, x: 0, y: 0 } });
      void canvas.pickNodeModel(oneOf(canvas.routesOf(node)).key);
    },
    copy() {
      const source = oneOf(onBoard());
      const copying = canvas.duplicateNode(source.id);
      // The copy is on the board before the service has answered, so it is taken from the end of
      // the list and can be typed into at once. Its id is exchanged when the reply comes, and the
      // card is dropped if no copy was made.
      const copy = { id: canvas.document.getState().nodes.at(-1)?.id ?? '', last: canvas.nodePrompt(source.id) };
      tell(cards.indexOf(source));
      cards.push(copy);
      if (random() < 0.5) type(copy);
      void copying.then((made) => {
        if (made) copy.id = made.id;
        else cards = cards.filter((card) => card !== copy);
      });
    },
    applyScript() {
      scripts += 1;
      draw(canvas.placeScript(film, { scriptText: `脚本${scripts}。`, imageRefs: [], settings }));
    },
    run() {
      const card = oneOf(onBoard());
      if (random() < 0.5) type(card);
      const node = canvas.nodeOf(card.id);
      if (!node || canvas.runRefusal(node)) return;
      // Held now, because `canvas` may be another page by the time `drawing` ends.
      const [board, prompt] = [canvas, canvas.nodePrompt(node.id)];
      const textsNow = () => board.upstreamReferenceNodes(node.id).flatMap((one) => nodeDocumentText(one) || []);
      const texts = textsNow();
      // An earlier script that still feeds the film gives way before its turn, or he has read that it can't.
      const newest = texts.filter((one) => !one.startsWith('脚本') || one === `脚本${scripts}。`);
      // Noted before the run is sent. With `scripts` at 2 and the texts `脚本1。` and `脚本2。`, one
      // entry has both and the other has `脚本2。` alone; either may be what is paid for.
      presses.push(order(node.id, prompt, texts), order(node.id, prompt, newest));
      tell(...presses.slice(-2));
      const before = scripts;
      // A script that comes later isn't meant.
      void drawing.then(() => scripts === before && presses.push(order(node.id, prompt, textsNow())));
      canvas.select(node.id);
      void canvas.runSelectedNode();
    },
    runMore: () => hands.run(),
    takeSnapshot: () => canvas.takeUndoSnapshot(),
    undo: () => draw(canvas.undoCanvas()),
    redo: () => draw(canvas.redoCanvas()),
    rename: () => void canvas.rename(`画布${words}`),
    wait,
    loseSome() {
      lossRate = lossRate ? 0 : random();
    },
    async comeBack() {
      // Leaves without emptying the line, so saves may still be under way when the canvas is
      // opened again.
      computer.leave(canvas);
      pages.delete(market);
      canvas = await show();
    },
    async turnToMarket() {
      market = oneOf(['domestic', 'crossBorder']);
      tell(market);
      canvas = await show();
    },
    async changeComputer() {
      // Stays at 0 afterwards, until `loseSome` is drawn again.
      lossRate = 0;
      // A card that runs keeps its instruction.
      await line.letAllGo();
      wait();
      await line.letAllGo();
      for (const page of pages.values()) computer.leave(page);
      pages.clear();
      // The third round: waiting for the runs and leaving the pages can each send more requests,
      // and the other storage knows nothing of what is unsaved here.
      await line.letAllGo();
      storage = oneOf(storages);
      tell(storages.indexOf(storage));
      canvas = await show();
    },
    async restart() {
      computer.endProgram();
      pages.clear();
      // Nobody knows which one the service has made of it.
      cards = cards.filter(({ id }) => !isLocalNode(id));
      // The same storage is used again, so what the program had put there before it ended can be
      // found.
      canvas = await show();
    },
  };

  function expectLastWords(): void {
    // Scripts and line breaks are taken out on both sides, since a script changes the field
    // without the seller having typed it.
    const fields = onBoard().map(({ id }) => ownWords(canvas.nodePrompt(id)));
    expect(fields, `${story.join('\n')}\n`).toEqual(onBoard().map(({ last }) => ownWords(last)));
  }

  for (let step = 1; step <= steps; step += 1) {
    const name = oneOf(Object.keys(hands)) as keyof typeof hands;
    story.push(`${step} ${name}`);
    await hands[name]();
    await line.settle();
    // A draw of 2.6 lets two replies go (2.6, then 1.6), and one of 1 or less lets none go, so
    // replies pile up over several steps.
    for (let replies = random() * 4; replies > 1; replies -= 1) await line.letGo();
    if (random() < 0.2) {
      await line.letAllGo();
      expectLastWords();
    }
  }
  lossRate = 0;
  await line.letAllGo();
  expectLastWords();
  const { runs = [] } = service.state.records.canvases?.find(({ id }) => id === computer.canvasId) ?? {};
  const paid = runs.map(({ taskId, nodeId }) => {
    // Built like the entries of `presses`: node id, then text on one line. A run without a task
    // would read `undefined` and fail the check.
    const { prompt } = service.state.records.tasks.find(({ id }) => id === taskId)?.body ?? {};
    return onOneLine(nodeId + String(prompt));
  });
  const neverShown = paid.filter((one) => !presses.includes(one));
  expect(neverShown, `${story.join('\n')}\n`).toEqual([]);
}

test('the field holds what was typed last, and 生成 pays for what it showed, whatever the line loses', async () => {
  service.state.taskMs = runMs;
  for (let seed = 1; seed <= 200; seed += 1) await playSeller(seed);
});
