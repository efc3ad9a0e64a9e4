/*
 * Checks that the ratio and photos a seller chose for a picture outlast leaving the canvas,
 * changing the market and a failing line, and that he pays for the picture he saw. Each start
 * opens a canvas with one image card over a line that holds requests until the test lets them go.
 * Orders are therefore begun without waiting, the line is moved on, and the service's charges are
 * compared with the composer. Single cases come first, then a seeded random seller. The variables
 * below are shared and set anew by each start, so runs must follow one another.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CanvasNode } from '../../pages/canvas/document/canvas-records.ts';
import type { uploadCanvasMedia } from '../../pages/canvas/media/canvas-upload.ts';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import type { BusinessMode } from '../../pages/core/base/business-mode.ts';
import { numbersOf } from '../../pages/core/tasks/numbers.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { type CanvasComputer, canvasComputer, cardOf, directClient, generate, noticeOf } from './canvas-computer.ts';
import { stoppedClock as clock, type Loss, slowLine } from './slow-line.ts';
import { fileNamed } from './uploads-on-call.ts';

let service: Service;
let client: ApiClient;
let computer: CanvasComputer;
let line: ReturnType<typeof slowLine>;
let lossOf: (method: string) => Loss;
let canvas: CanvasWorkspace;
let picture: string;

beforeAll(async () => {
  service = await startService();
  service.state.taskMs = 0;
  service.state.account(1001).image = 1_000_000_000;
  client = await directClient(service);
  // Just these two timers are replaced, after the service has started; the other clock functions
  // stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterAll(async () => {
  vi.useRealTimers();
  await service.stop();
});

/** Takes as long as a request. */
const upload: typeof uploadCanvasMedia = async (_client, { name }, isCurrent) => {
  // Goes over the slow line, so that an upload can be held up there. The url ends in the file
  // name, by which photosOf and paid tell the photos apart.
  await line.client.listTemplates();
  if (!isCurrent()) throw new Error('The canvas was left');
  return { url: `https://cdn.example/${name}`, assetId: name };
};

/**
 * Gives the workspace at once, while its first requests are still on the way; open waits until
 * they are through.
 */
const beginToOpen = (market?: BusinessMode, canvasId?: string) =>
  computer.beginToOpen(line.client, { clock, upload }, market, canvasId);

async function open(market?: BusinessMode): Promise<CanvasWorkspace> {
  const opened = beginToOpen(market);
  await line.letAllGo();
  return opened;
}

async function startComputer(): Promise<void> {
  // Those of earlier sellers would slow him down.
  const { canvases, tasks, charges } = service.state.records;
  // Empties the lists in place, so the service goes on with the same arrays.
  for (const list of [canvases, tasks, charges]) list?.splice(0);
  lossOf = () => undefined;
  // Looks lossOf up at each request, so a test can replace it while the line is in use.
  line = slowLine(client, (method) => lossOf(method));
  computer = await canvasComputer(service, undefined, client);
  canvas = await open();
  // Not awaited, because its request is let through only by the next line.
  void canvas.addNode('image', { x: 0, y: 0 });
  await line.letAllGo();
  picture = canvas.document.getState().nodes[0]?.id ?? '';
}
beforeEach(startComputer);

/** What the composer shows: the ratio, and the photos that wait in it. */
function chosenIn(at: CanvasWorkspace, card: string) {
  // Images that the document lists as linked to the card are left out, so a photo counts here only
  // while it waits in the composer.
  const { payload, images } = at.draftOf(cardOf(at, card));
  const linked = at.document.getState().linkedReferenceImageIds[card] ?? [];
  return { ratio: payload.ratio, photos: images.filter(({ id }) => !linked.includes(id)).map((one) => one.fileName) };
}

function choose(at: CanvasWorkspace, card: string, ratio: string): void {
  const { payload, images } = at.draftOf(cardOf(at, card));
  at.setDraft(card, { payload: { ...payload, ratio }, images });
}

function addPhoto(at: CanvasWorkspace, card: string, name: string): void {
  at.select(card);
  at.addReferenceImages([fileNamed(name)]);
}

/**
 * Takes the last part of each address. A card without an address gives an empty text, which
 * becomes an empty list and so drops out.
 */
const photosOf = (cards: readonly CanvasNode[]) =>
  cards.flatMap(
    ({ current_payload: payload }) =>
      String(payload?.download_url ?? '')
        .split('/')
        .at(-1) || [],
  );

/** What each picture was made from, by its instruction. */
const paid = () =>
  computer.charges().map(({ taskId }) => {
    // There is one entry for each charge, so a picture paid twice shows twice. A photo sent twice
    // stays twice in its list, too; sorting only makes the order of sending irrelevant.
    const { body, outputs } = service.state.records.tasks.find(({ id }) => id === taskId) ?? {};
    const { width = 0, height = 0 } = outputs?.[0] ?? {};
    const references = (body?.references ?? []) as (string | null)[];
    const photos = references.flatMap((address) => address?.split('/').at(-1) ?? []).toSorted();
    return [body?.prompt, { ratio: width / height, photos }] as const;
  });

async function generateNow(at = canvas): Promise<void> {
  void generate(at, picture);
  await line.letAllGo();
}

async function returnToCanvas(): Promise<void> {
  // Leaves first and moves the line after that, so late answers meet a canvas that is already
  // left. From then on the variable holds a new workspace.
  computer.leave(canvas);
  await line.letAllGo();
  canvas = await open();
}

test('whoever looks at another canvas in between pays for the picture that he chose', async () => {
  choose(canvas, picture, '3:4');
  addPhoto(canvas, picture, 'shoe.png');
  await returnToCanvas();
  expect(chosenIn(canvas, picture)).toEqual({ ratio: '3:4', photos: ['shoe.png'] });
  await generateNow();
  expect(paid()).toEqual([['放在晨光里', { ratio: 3 / 4, photos: ['shoe.png'] }]]);
});

test('what was chosen for a card that was still being made is there, too, in both markets', async () => {
  void canvas.duplicateNode(picture);
  // This id is read before the answer to the copy's making has come. After the return it is read
  // again, as it may differ by then.
  const copy = canvas.document.getState().nodes.at(-1)?.id ?? '';
  choose(canvas, copy, '3:4');
  await returnToCanvas();
  picture = canvas.document.getState().nodes.at(-1)?.id ?? '';
  const there = await open('crossBorder');
  expect([canvas, there].map((at) => chosenIn(at, picture).ratio)).toEqual(['3:4', '3:4']);
});

test('whoever signs in again finds nothing of what was chosen before', async () => {
  choose(canvas, picture, '3:4');
  addPhoto(canvas, picture, 'shoe.png');
  computer.endProgram();
  canvas = await open();
  expect(chosenIn(canvas, picture)).toEqual({ ratio: '1:1', photos: [] });
});

const settings = { logical_model_key: 'image_ombrix2_5', resolution: '1K', aspect_ratio: '16:9' };

// New settings from elsewhere win over the choice, so 16:9 shows; a new message leaves the chosen
// 3:4 alone. The photo stays in both cases.
test.each([
  ['settings were', settings, '16:9'],
  ['words alone were', { message: '放在木桌上' }, '3:4'],
])('a card whose %s changed elsewhere while the canvas was left shows %j', async (_what, changed, ratio) => {
  choose(canvas, picture, '3:4');
  addPhoto(canvas, picture, 'shoe.png');
  computer.leave(canvas);
  await line.letAllGo();
  // Read once the line is empty, so that the canvas's own last writes are counted. The patch below
  // uses the plain client and doesn't wait on the slow line.
  const revision = service.state.records.canvases?.[0]?.revision ?? 0;
  const mark = { client_op_id: 'elsewhere', expected_revision: revision };
  await client.patchCanvasNode(computer.canvasId, picture, { editor_state: changed, ...mark });
  canvas = await open();
  expect(chosenIn(canvas, picture)).toEqual({ ratio, photos: ['shoe.png'] });
});

/** From the answer to the first such request on. Gives what mends it. */
function breakLineAt(broken: string): () => void {
  // The first request of this name loses its reply; from then on every request is lost itself,
  // whatever its name. With createCanvasEdge, the answer about the edge is lost, and a
  // patchCanvasNode after it doesn't arrive. A name that no request has breaks nothing.
  let isBroken = false;
  lossOf = (method) => {
    const loss = isBroken ? 'request' : undefined;
    isBroken ||= method === broken;
    return isBroken ? (loss ?? 'reply') : undefined;
  };
  return () => {
    lossOf = () => undefined;
  };
}

test('what was chosen since 生成 is there again when the connection broke on the way', async () => {
  const mend = breakLineAt('patchCanvasNode');
  await generateNow();
  // Chosen after the line broke, so the service can't have heard of it: the canvas opened below
  // has to get it from the computer.
  choose(canvas, picture, '3:4');
  computer.leave(canvas);
  await line.letAllGo();
  mend();
  canvas = await open();
  expect(chosenIn(canvas, picture).ratio).toBe('3:4');
});

test.each([
  ['', ''],
  [', also when the connection breaks as it is joined to its card', 'createCanvasEdge'],
])('a photo is sent once, whenever the canvas is left on the way to its run%s', async (_how, broken) => {
  // Each round leaves the canvas one reply later than the last, after 0, 1, 2 and so on, until a
  // round finds the order finished before it leaves.
  for (let [replies, isOver] = [0, false]; !isOver; replies += 1) {
    await startComputer();
    const mend = breakLineAt(broken);
    addPhoto(canvas, picture, 'shoe.png');
    void generate(canvas, picture);
    await line.settle();
    for (let left = replies; left > 0; left -= 1) await line.letGo();
    isOver = !canvas.document.getState().submittingNodeIds.has(picture);
    computer.leave(canvas);
    // With a break, what is under way has to fail before the line is mended. Without one it stays
    // on the line and meets the return.
    if (broken) await line.letAllGo();
    mend();
    canvas = await open();
    // His photo may still have been on its way to the board when he came back: then the first press says so.
    for (let presses = 0; presses < 2 && paid().length === 0; presses += 1) await generateNow();
    // One inner list stands for one charge, and one name in it for a photo sent once.
    const photos = paid().map(([, from]) => from.photos);
    expect(photos, `After ${replies} replies: ${noticeOf(canvas)}`).toEqual([['shoe.png']]);
  }
});

test('a photo that lay on the board when the canvas was left goes with its card', async () => {
  const mend = breakLineAt('createCanvasEdge');
  addPhoto(canvas, picture, 'shoe.png');
  await generateNow();
  mend();
  void canvas.reload();
  await line.letAllGo();
  await returnToCanvas();
  // Removes the photo's card from the board. The draft must not bring the photo back, so the run
  // goes without it. The single empty list below also shows that the first press, on the broken
  // line, was not charged.
  void canvas.removeNode(canvas.upstreamReferenceNodes(picture)[0]?.id ?? '');
  await generateNow();
  expect(paid().map(([, from]) => from.photos)).toEqual([[]]);
});

test.each<[does: string, work: (there: CanvasWorkspace) => void, photos: string[][]]>([
  ['orders it once', (there) => void generate(there, picture), [['shoe.png']]],
  [
    'can take its photo out',
    (there) => there.removeDraftImage(picture, there.draftOf(cardOf(there, picture)).images[0]?.id ?? ''),
    [],
  ],
])('whoever turns to the other market while a picture is being ordered %s', async (_does, work, photos) => {
  // His line may be busier by then.
  const slowUpload: typeof upload = async (...given) => {
    // Two letters make two requests, and upload adds a third, so a photo takes three replies in
    // this market.
    for (const _ of 'ab') await line.client.listTemplates();
    return upload(...given);
  };
  const there = await line.open(computer.open(line.client, { clock, upload: slowUpload }, 'crossBorder'));
  await line.letAllGo();
  addPhoto(canvas, picture, 'shoe.png');
  canvas.setNodePrompt(picture, '放在晨光里');
  void generate(canvas, picture);
  await line.settle();
  void there.reload();
  const busy = '处理中，请稍候';
  // Nothing has been let through since the order began, so the other market must know of it
  // without an answer from the service.
  let refusal = there.runRefusal(cardOf(there, picture));
  expect(refusal).toBe(busy);
  // As the button does.
  there.drafts.subscribe(() => {
    // Read again only when the drafts report a change. If they kept silent at the end of the
    // order, the last check would still find the busy text.
    refusal = there.runRefusal(cardOf(there, picture));
  });
  work(there);
  await line.letAllGo();
  expect(paid().map(([, from]) => from.photos)).toEqual(photos);
  // It has left the composer there, too.
  expect(photosOf(there.upstreamReferenceNodes(picture))).toEqual(photos.flat());
  expect(refusal).not.toBe(busy);
});

test.each<[until: string, end: () => unknown]>([
  ['its run has been sent', () => line.letAllGo()],
  ['the canvas is left', () => computer.leave(canvas)],
])('a card that is made of a video waits in the other market only until %s', async (_until, end) => {
  const spec = { action: 'video_frame_capture', params: {}, source_node_id: '' };
  void canvas.patchNode(picture, { editor_state: { canvas_derivative_spec: spec } });
  await line.letAllGo();
  const there = await open('crossBorder');
  canvas.select(picture);
  void canvas.runSelectedNode();
  let refusal = there.runRefusal(cardOf(there, picture));
  expect(refusal).toBe('处理中，请稍候');
  // As the button does.
  there.drafts.subscribe(() => {
    refusal = there.runRefusal(cardOf(there, picture));
  });
  // In the second case no reply is let through, so leaving alone must free the card.
  await end();
  expect(refusal).toBe('');
});

const ratios = ['1:1', '3:4', '16:9'];
const shapeOf = (ratio: string) => {
  const [width = 1, height = 1] = ratio.split(':').map(Number);
  return width / height;
};

interface Card {
  id: string;
  canvasId: string;
  /** What the seller has chosen last, or what the card got elsewhere while he had it open nowhere. Undefined: either will do. */
  ratio: string | undefined;
  /**
   * While this is set, a choice of the seller doesn't settle the ratio, as either side may win.
   */
  isChangedElsewhere: boolean;
  /** Those that he has added and not taken out again. */
  photos: string[];
}

/** One seller, always the same for a seed, who works on two canvases in both markets, on a line that loses requests and replies. */
async function playSeller(seed: number): Promise<void> {
  await startComputer();
  const random = numbersOf(seed * 7919);
  for (let early = 0; early < 5; early += 1) random();
  // An empty list gives undefined in spite of the type; onCard and takeOut allow for that.
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  const story = [`Seller ${seed}`];
  let step = 0;
  let lossRate = 0;
  const isUnlucky = random() < 0.5;
  // Requests to run a card get through in any case. The others are lost by chance while lossRate
  // is above 0.
  lossOf = (method) => {
    if (method === 'runCanvasNode' || random() >= lossRate) return undefined;
    const loss = oneOf(['request', 'reply'] as const);
    story.push(`    ${method}: its ${loss} is lost`);
    return loss;
  };

  const { id: otherId } = (await client.createCanvas({ title: '夏季' })) as { id: string };
  const canvasIds = [computer.canvasId, otherId];
  const rowOf = (canvasId: string) => service.state.records.canvases?.find(({ id }) => id === canvasId);
  const revisionOf = (canvasId: string) => rowOf(canvasId)?.revision ?? 0;
  const cards: Card[] = [];
  const takenOut = new Set<string>();
  // Two cards go on the first canvas and one on the second. The revision is read anew for each,
  // since the card before may have raised it.
  for (const canvasId of [...canvasIds, computer.canvasId]) {
    const mark = { client_op_id: `${cards.length}`, expected_revision: revisionOf(canvasId) };
    const { id } = (await client.createCanvasNode(canvasId, { node_type: 'image', ...mark })) as CanvasNode;
    cards.push({ id, canvasId, ratio: undefined, isChangedElsewhere: false, photos: [] });
  }
  computer.leave(canvas);

  // The service's own node; the page's copy can lag behind it.
  const nodeOf = ({ id, canvasId }: Card) => rowOf(canvasId)?.nodes.find((node) => node.id === id);

  /** By the market. */
  const pages = new Map<BusinessMode, CanvasWorkspace>();
  let market: BusinessMode = 'domestic';
  const page = () => pages.get(market);
  const cardsHere = () => cards.filter(({ id, canvasId }) => page()?.canvasId === canvasId && page()?.nodeOf(id));
  const shown = new Map<string, { ratio: number; photos: string[] }>();

  // Notes what the card shows at the moment of the press, both in the composer and from the board,
  // and sends the step's number as the instruction. By that number a charge finds its note again.
  function press(card: Card): void {
    const at = page();
    if (!at) return;
    const { ratio, photos } = chosenIn(at, card.id);
    const all = [...photos, ...photosOf(at.upstreamReferenceNodes(card.id))].toSorted();
    shown.set(`${step}`, { ratio: shapeOf(ratio), photos: all });
    story.push(`    ${card.id} ${ratio} ${all}`);
    void generate(at, card.id, `${step}`);
  }

  const onCard = (work: (at: CanvasWorkspace, card: Card) => void) => () => {
    const [at, card] = [page(), oneOf(cardsHere())];
    // Before the models are known nothing can be chosen.
    if (at?.document.getState().models && card) work(at, card);
  };
  const hands: Record<string, () => unknown> = {
    open() {
      const at = page();
      if (at) computer.leave(at);
      pages.set(market, beginToOpen(market, oneOf(canvasIds)));
    },
    goToList() {
      const at = page();
      if (at) computer.leave(at);
      pages.delete(market);
    },
    turnToOtherMarket() {
      // The page of the market he turns away from stays open, so one canvas can be open in both at
      // once.
      market = market === 'domestic' ? 'crossBorder' : 'domestic';
      void page()?.reload();
    },
    choose: onCard((at, card) => {
      const ratio = oneOf(ratios);
      const ofCard = (node?: CanvasNode) => node?.editor_state?.aspect_ratio;
      // Until the page has read what was changed elsewhere, that counts as changed since.
      card.isChangedElsewhere &&= ofCard(at.nodeOf(card.id)) !== ofCard(nodeOf(card));
      // If the service has 16:9 and the page still 1:1, the flag stays and no ratio is expected;
      // once both have 16:9, his choice counts.
      card.ratio = card.isChangedElsewhere ? undefined : ratio;
      choose(at, card.id, ratio);
      story.push(`    ${card.id} ${ratio}`);
    }),
    addPhoto: onCard((at, card) => {
      const isBusy = at.document.getState().submittingNodeIds.has(card.id) || at.nodeOf(card.id)?.active_run;
      // A card holds three photos at most. The step in the name keeps them apart.
      if (isBusy || card.photos.length > 2) return;
      card.photos.push(`${step}.png`);
      addPhoto(at, card.id, `${step}.png`);
      story.push(`    ${card.id} ${step}.png`);
    }),
    takeOut: onCard((at, card) => {
      const name = oneOf(chosenIn(at, card.id).photos);
      const image = at.draftOf(cardOf(at, card.id)).images.find(({ fileName }) => fileName === name);
      if (!image) return;
      card.photos = card.photos.filter((other) => other !== name);
      takenOut.add(image.fileName);
      at.removeDraftImage(card.id, image.id);
      story.push(`    ${card.id} ${name}`);
    }),
    run: onCard((_at, card) => press(card)),
    runTwice: onCard((_at, card) => {
      press(card);
      press(card);
    }),
    async changeElsewhere() {
      const card = oneOf(cards);
      const isOpen = [...pages.values()].some(({ canvasId }) => canvasId === card.canvasId);
      // Late writes from a canvas he has left must land first, or they could overwrite the change
      // made here.
      if (!isOpen) await line.letAllGo();
      const node = nodeOf(card);
      // Whoever changes it back has changed nothing.
      if (!node || card.isChangedElsewhere) return;
      card.isChangedElsewhere = true;
      const others = ratios.filter((ratio) => ratio !== node.editor_state?.aspect_ratio);
      const settings = { ...node.editor_state, logical_model_key: 'image_ombrix2_5', aspect_ratio: oneOf(others) };
      // Certain only if the card was open nowhere and the line loses nothing.
      card.ratio = isOpen || isUnlucky ? undefined : settings.aspect_ratio;
      story.push(`    ${card.id} ${settings.aspect_ratio}`);
      const mark = { client_op_id: `elsewhere${step}`, expected_revision: revisionOf(card.canvasId) };
      await client.patchCanvasNode(card.canvasId, card.id, { editor_state: settings, ...mark });
    },
    async deleteElsewhere() {
      const [card] = cards;
      // Needs all three cards, so at most one is ever deleted, and each canvas keeps one to return
      // to.
      if (!card || cards.length < 3 || random() < 0.7) return;
      cards.shift();
      await client.deleteCanvasNode(card.canvasId, card.id, revisionOf(card.canvasId));
    },
    breakLine() {
      // Switches the losses on and off, but only for an unlucky seller: 0, 0.4, 0 again. For the
      // others it stays 0.
      lossRate = lossRate || !isUnlucky ? 0 : 0.4;
    },
    readAgain: () => void page()?.reload(),
  };

  for (step = 1; step <= 60; step += 1) {
    // Names listed again come up more often. Without a page in this market the one thing to do is
    // to open a canvas.
    const name = page() ? oneOf([...Object.keys(hands), 'addPhoto', 'run', 'run', 'readAgain', 'readAgain']) : 'open';
    story.push(`${step} ${name} (${market} ${page()?.canvasId})`);
    await hands[name]?.();
    await line.settle();
    // Lets none to five replies through: 3.4 gives three, at 3.4, 2.4 and 1.4. The rest wait for
    // later steps, so work of several steps overlaps.
    for (let replies = random() * 6; replies > 1; replies -= 1) await line.letGo();
  }
  lossRate = 0;
  await line.letAllGo();
  const told = () => story.join('\n');
  // Each charge must match what the card showed when that step pressed.
  for (const [press, from] of paid()) expect([press, from], told()).toEqual([press, shown.get(String(press))]);

  // He comes back to each of his canvases, and orders what he finds there.
  for (const at of pages.values()) computer.leave(at);
  await line.letAllGo();
  for (const card of cards) {
    step += 1;
    const at = beginToOpen(market, card.canvasId);
    pages.set(market, at);
    await line.letAllGo();
    // Two reloads run side by side, each followed by a recovery, before the card is ordered again.
    for (const _ of 'ab') void at.reload().then(() => at.recoverGeneration(card.id));
    await line.letAllGo();
    story.push(`${step} returns to ${card.id}`);
    press(card);
    await line.letAllGo();
    const [, from] = paid().find(([press]) => press === `${step}`) ?? [];
    // A photo that he has taken out still feeds its card, where he sees it, when its line could not be removed.
    const stays = isUnlucky ? (from?.photos.filter((name) => takenOut.has(name)) ?? []) : [];
    // Without a settled ratio the paid one is compared with itself. A missing charge still fails,
    // as undefined doesn't equal this object.
    const expected = {
      ratio: card.ratio ? shapeOf(card.ratio) : from?.ratio,
      photos: [...card.photos, ...stays].toSorted(),
    };
    expect(from, `${told()}\n${noticeOf(at)}`).toEqual(expected);
    computer.leave(at);
  }
}

test('whatever is done between canvases and markets, 生成 makes what stood on the card, and no choice is lost', async () => {
  for (let seed = 1; seed <= 20; seed += 1) await playSeller(seed);
});
