/*
 * Plays a seller who adds his own photo to a film card, presses generate and goes on working, then
 * checks what the service's records say the film was made from. The client talks through a slow
 * line, so a test can let replies go one by one, lose some, and put a change between two requests.
 * The upload hangs until arrive is called. What was made and what feeds the film is read from the
 * service, while the photos still in the composer and the notice are read from the canvas. All of
 * this hangs on module variables that openCanvas sets anew, so the tests have to run one after
 * another.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { mediaKeyOf, nodeDocumentText } from '../../pages/canvas/document/node-reading.ts';
import { picturesMissing } from '../../pages/canvas/workspace/script-settings.ts';
import type { CanvasDraftImage, CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import { numbersOf } from '../../pages/core/tasks/numbers.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { type CanvasComputer, canvasComputer, cardOf, directClient, generate, noticeOf } from './canvas-computer.ts';
import { stoppedClock as clock, type Loss, slowLine } from './slow-line.ts';
import { fileNamed } from './uploads-on-call.ts';

let service: Service;
let client: ApiClient;
let computer: CanvasComputer;
let line: ReturnType<typeof slowLine>;
let canvas: CanvasWorkspace;
/** The seller's own photo comes to the service. */
let arrive: () => void;
/** A text feeds the film. */
let film: string;
let text: string;
let otherText: string;
let photo: string;
let note: string;
/** Feeds nothing and is fed by nothing. */
let picture: string;
/** What the line loses of the replies to come. */
let lossOf: (method: string) => Loss;

beforeAll(async () => {
  service = await startService();
  service.state.taskMs = 0;
  // All tests and all played sellers order from this one account, so the balance has to outlast
  // hundreds of films.
  service.state.account(1001).video = 1_000_000_000;
  service.state.account(1001).image = 1_000_000_000;
  client = await directClient(service);
  // Just these two are faked. Date, setInterval and setImmediate stay real, so whatever relies on
  // them goes on while timeouts stand still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterAll(async () => {
  // Comes before the stop, so that a timeout set while the service shuts down can still fire.
  vi.useRealTimers();
  await service.stop();
});

/**
 * Builds the start of a test: six cards, of which one text feeds the film. It is also called in
 * the middle of tests that need a fresh canvas per round, so whatever a test changes in the shared
 * variables has to be set again here.
 */
async function openCanvas(): Promise<void> {
  // Those of earlier sellers would slow it down.
  const { canvases, tasks, charges } = service.state.records;
  // Emptied in place, because the service goes on using the same arrays.
  for (const list of [canvases, tasks, charges]) list?.splice(0);
  lossOf = () => undefined;
  // Looks lossOf up at the moment of the call. Handing over lossOf itself would fix the line to
  // the function of this moment, and later assignments in the tests would do nothing.
  line = slowLine(client, (method) => lossOf(method));
  computer = await canvasComputer(service, undefined, client);
  // One promise for all uploads of this canvas: they wait until arrive is called, and uploads
  // begun after that go through at once.
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const upload = async (_client: unknown, { name }: File) => {
    await arrival;
    return { url: addressOf(name), assetId: name };
  };
  canvas = await line.open(computer.open(line.client, { upload, clock }));
  // Collected without awaiting, since the replies are held until letAllGo; awaiting the first card
  // here would hang.
  const adding = (['video', 'markdown', 'markdown', 'image', 'markdown', 'image'] as const).map((type, place) =>
    canvas.addNode(type, { x: place * 500, y: 0 }),
  );
  await line.letAllGo();
  // Promise.all keeps the order of the types above, so the names match by position. A card that
  // could not be added becomes an empty id.
  [film = '', text = '', otherText = '', photo = '', note = '', picture = ''] = (await Promise.all(adding)).map(
    (node) => node?.id,
  );
  void canvas.saveCardText(text, '红色杯子');
  // The photo has a picture but no line to the film, so it feeds nothing until a test joins it.
  void canvas.writeNodePayload(photo, { download_url: addressOf('board.png') });
  void canvas.addEdge(text, film);
  await line.letAllGo();
}
beforeEach(openCanvas);

const addressOf = (name: string) => `https://cdn.example/${name}`;
/**
 * The notice that the film's inputs have just changed and nothing was generated. The tests expect
 * it together with an empty paid().
 */
const changed = '使用的素材、文字或连线刚有改动，尚未生成，请确认后再生成';

function addPhoto(): void {
  // Has a file but no address yet, as before an upload. The id is what the tests later pass to
  // removeDraftImage. Setting the draft replaces whatever photos it held.
  const own = { id: 'own', file: fileNamed('own.png'), url: '', fileName: 'own.png' } as CanvasDraftImage;
  canvas.setDraft(film, { ...canvas.draftOf(cardOf(canvas, film)), images: [own] });
}

/** The photos that the composer shows. */
function waiting(): string[] {
  // A draft photo stays in the list of images after it got a card on the board; its id among the
  // linked ones is what hides it from the composer.
  const linkedIds = canvas.document.getState().linkedReferenceImageIds[film] ?? [];
  const { images } = canvas.draftOf(cardOf(canvas, film));
  return images.filter(({ id }) => !linkedIds.includes(id)).map(({ fileName }) => addressOf(fileName));
}

async function generateNow(): Promise<void> {
  // Not awaited, because the run can't end before its replies are let go.
  void generate(canvas, film);
  await line.letAllGo();
}

/**
 * Reads the service's own record afresh at each call, so the checks see what was really saved and
 * not what the canvas shows.
 */
const row = () => service.state.records.canvases?.find(({ id }) => id === computer.canvasId);

/** What the service would make the film from, were it ordered now. */
function feeding(): string[] {
  // Follows the lines into the film back to their cards and takes the text of a card or, if it has
  // none, the address of its picture. Empty cards and lines whose card is gone drop out. At the
  // start of a test this gives just '红色杯子'. Sorted, so that it can be compared with paid().
  const { nodes = [], edges = [] } = row() ?? {};
  return edges
    .filter(({ target_node_id: id }) => id === film)
    .flatMap(({ source_node_id: id }) => nodes.filter((node) => node.id === id))
    .map((node) => nodeDocumentText(node) || String(node.current_payload?.download_url ?? ''))
    .filter((content) => content !== '')
    .toSorted();
}

/** What each film was made from. */
const paid = () =>
  (row()?.runs ?? [])
    .filter(({ nodeId }) => nodeId === film)
    .map(({ taskId }) => {
      // A run whose task isn't in the records has no references, and the flatMap below then throws
      // instead of passing for a film made from nothing.
      const { prompt, references } = service.state.records.tasks.find(({ id }) => id === taskId)?.body ?? {};
      // The first line of the prompt is dropped and the others count as one text each, so a card
      // text in these tests must not contain a line break.
      const [, ...texts] = String(prompt).split('\n');
      // References that are null are left out. Sorting means that the order of the inputs isn't
      // checked.
      return [...texts, ...(references as (string | null)[]).flatMap((address) => address ?? [])].toSorted();
    });

/**
 * Finds the first line that leaves the card, wherever it leads. The empty string for none is
 * falsy, and callers use it to ask whether there is a line.
 */
const edgeFrom = (source: string) =>
  canvas.document.getState().edges.find(({ source_node_id: id }) => id === source)?.id ?? '';

// The expected lists have to be written in sorted order, by character code: board.png before
// own.png, and addresses before Chinese text.
test.each<[does: string, change: () => unknown, next: string[]]>([
  ['writes', () => canvas.saveCardText(text, '蓝色杯子'), [addressOf('own.png'), '蓝色杯子']],
  ['joins', () => canvas.addEdge(photo, film), [addressOf('board.png'), addressOf('own.png'), '红色杯子']],
  ['parts', () => canvas.removeEdge(edgeFrom(text)), [addressOf('own.png')]],
])('what the seller %s while his photo is uploaded is for the next film', async (_does, change, next) => {
  addPhoto();
  void generate(canvas, film);
  // Falls between the press and the arrival of the photo. The press then pays for nothing, and the
  // second press takes the new state.
  void change();
  arrive();
  await line.letAllGo();
  expect([paid(), noticeOf(canvas)]).toEqual([[], changed]);
  await generateNow();
  expect(paid()).toEqual([next]);
});

test('what he writes once the run stands in line is for the next film, and this one is made', async () => {
  addPhoto();
  void generate(canvas, film);
  arrive();
  await line.settle();
  // Lets one reply go at a time until the photo is linked to the film. A change made from here on
  // no longer touches the run, so the old text is expected below although the new one is written
  // before the run is through.
  while (!canvas.document.getState().linkedReferenceImageIds[film]) await line.letGo();
  void canvas.saveCardText(text, '蓝色杯子');
  await line.letAllGo();
  expect(paid()).toEqual([[addressOf('own.png'), '红色杯子']]);
});

/**
 * Stops at the first reply after which the composer no longer shows the photo, with later replies
 * still held. The press and the arrival have to come before it, or the loop doesn't end.
 */
async function untilJoined(): Promise<void> {
  await line.settle();
  while (waiting().length > 0) await line.letGo();
}

test.each<[what: string, work: () => Promise<unknown>]>([
  [
    'that undo has taken back and redo has brought again',
    async () => {
      // Taken before the press, so that undo goes back to a board without the photo's card and the
      // photo returns to the composer.
      canvas.takeUndoSnapshot();
      void generate(canvas, film);
      await untilJoined();
      void canvas.undoCanvas();
      await line.letAllGo();
      expect([paid(), waiting()]).toEqual([[], [addressOf('own.png')]]);
      void canvas.redoCanvas();
    },
  ],
  [
    'whose line was drawn although the answer got lost',
    async () => {
      // Losing just the reply means that the service has drawn the line while the canvas doesn't
      // hear of it.
      lossOf = (method) => (method === 'createCanvasEdge' ? 'reply' : undefined);
      await generateNow();
      lossOf = () => undefined;
    },
  ],
])('a photo %s feeds the film and no longer waits in its composer', async (_what, work) => {
  // pickNodeModel is given no card; the open picker tells it that the film is meant.
  canvas.screen.setState({ modelPicker: { nodeId: film, x: 0, y: 0 } });
  // It takes one photo.
  void canvas.pickNodeModel('video_minimax_h3');
  await line.letAllGo();
  addPhoto();
  arrive();
  await work();
  await line.letAllGo();
  // With a model for one photo, a photo that counted both as a card and as a draft would be one
  // too many at the next press.
  expect([paid(), waiting()]).toEqual([[], []]);
  await generateNow();
  expect(paid()).toEqual([[addressOf('own.png'), '红色杯子']]);
});

test('whoever presses Ctrl+Z as he reads that nothing was ordered finds his photo in the composer', async () => {
  addPhoto();
  canvas.takeUndoSnapshot();
  void generate(canvas, film);
  void canvas.saveCardText(text, '蓝色杯子');
  arrive();
  await line.settle();
  while (waiting().length > 0) {
    // A move without a new position, reported before each reply, so that there are still places to
    // save when the photo leaves the composer.
    canvas.moveNodes(new Map([[note, {}]]));
    await line.letGo();
  }
  // The run waits for the places, and this for the run.
  void canvas.patchNode(note, { title: '备忘' });
  // Stops as soon as the notice shows and undoes right there, while other replies may still be on
  // the line.
  while (noticeOf(canvas) !== changed) await line.letGo();
  void canvas.undoCanvas();
  await line.letAllGo();
  expect([paid(), waiting()]).toEqual([[], [addressOf('own.png')]]);
});

test.each<[does: string, work: () => void, feeding: string[]]>([
  ['leaves both', () => {}, [addressOf('better.png'), addressOf('own.png'), '红色杯子']],
  ['takes it out', () => canvas.removeDraftImage(film, 'own'), [addressOf('better.png'), '红色杯子']],
])('a photo that got another picture on the board waits in the composer again: who %s', async (_does, work, next) => {
  addPhoto();
  arrive();
  // The service refuses the line of the photo's card once. The card itself is there but isn't
  // joined, so the film isn't made.
  service.faults.order({ path: '/edges', method: 'POST', kind: 'refuse', status: 500, body: {} });
  await generateNow();
  // The newest card is the one that the photo got.
  const card = canvas.document.getState().nodes.at(-1)?.id ?? '';
  void canvas.addEdge(card, film);
  // The upload of the second file doesn't wait, because arrive has been called. Once the card
  // shows the other picture it no longer stands for the photo, which therefore has to be shown in
  // the composer again.
  void canvas.uploadIntoNode(card, [fileNamed('better.png')]);
  await line.letAllGo();
  expect(waiting()).toEqual([addressOf('own.png')]);
  work();
  await line.letAllGo();
  await generateNow();
  expect(paid()).toEqual([next]);
});

test('whoever turns to the other market while his photo is uploaded gets his film', async () => {
  addPhoto();
  void generate(canvas, film);
  const there = await line.open(computer.open(line.client, { clock }, 'crossBorder'));
  // Selecting and saving the layout makes the second canvas write while the first still waits for
  // its photo; the run must survive that.
  there.select(note);
  void there.flushLayout();
  await line.letAllGo();
  arrive();
  await line.letAllGo();
  expect(paid()).toEqual([[addressOf('own.png'), '红色杯子']]);
});

test.each<[how: string, lostMethod?: string]>([
  ['on a good line'],
  ['also when the answer to the line of its card gets lost', 'createCanvasEdge'],
  ['also when the answer to the removal of that gets lost', 'deleteCanvasEdge'],
])(
  'whoever takes his photo out while its tag shows pays for the next film only, made without it, %s',
  async (_how, lostMethod) => {
    // Tries the removal at each possible moment: after no reply, after one, after two and so on,
    // with a fresh canvas per round. The loop ends when the photo has left the composer before the
    // removal, since its tag can't be clicked any more.
    for (let replies = 0; ; replies += 1) {
      await openCanvas();
      lossOf = (method) => (method === lostMethod ? 'reply' : undefined);
      addPhoto();
      void generate(canvas, film);
      arrive();
      await line.settle();
      for (let left = replies; left > 0; left -= 1) await line.letGo();
      if (waiting().length === 0) break;
      canvas.removeDraftImage(film, 'own');
      await line.letAllGo();
      // The number of replies stands on both sides so that a failure tells in which round it
      // happened. The service must also have lost the photo's line, not just the canvas.
      expect([replies, paid(), noticeOf(canvas), feeding()]).toEqual([replies, [], changed, ['红色杯子']]);
      await generateNow();
      expect([replies, paid()]).toEqual([replies, [['红色杯子']]]);
    }
  },
);

test.each<[does: string, lostFirst: string, work: () => void, next: string[]]>([
  ['waits', 'createCanvasEdge', () => {}, [addressOf('own.png'), '红色杯子']],
  ['takes his photo out', 'createCanvasEdge', () => canvas.removeDraftImage(film, 'own'), ['红色杯子']],
  ['takes his photo out', 'deleteCanvasEdge', () => canvas.removeDraftImage(film, 'own'), ['红色杯子']],
])('whoever %s when the connection breaks at %s gets his film with the next press', async (_does, lost, work, next) => {
  let isBroken = false;
  // Breaks at the first call of the given method and stays broken. With deleteCanvasEdge, the line
  // of the card is still drawn normally, then the removal and most of what follows doesn't get
  // through. With createCanvasEdge, the line reaches the service and its answer is lost.
  lossOf = (method) => {
    isBroken ||= method === lost;
    return isBroken ? (method === 'createCanvasEdge' ? 'reply' : 'request') : undefined;
  };
  addPhoto();
  void generate(canvas, film);
  arrive();
  // Watches the service's record and not the canvas, as the canvas may never learn of this line.
  await line.settle();
  // The line of its card is being drawn.
  while (!row()?.edges.some(({ edge_type: type }) => type === 'reference')) await line.letGo();
  work();
  await line.letAllGo();
  expect(paid()).toEqual([]);
  lossOf = () => undefined;
  await generateNow();
  expect([paid(), noticeOf(canvas)]).toEqual([[next], '']);
});

test('a photo that is taken out stays out when redo brings its card back', async () => {
  // The snapshot is older than the photo. Undo takes the card off the board, the seller then takes
  // the photo out of the composer, and redo must bring back the card without feeding the film from
  // it.
  canvas.takeUndoSnapshot();
  addPhoto();
  arrive();
  void generate(canvas, film);
  await untilJoined();
  void canvas.undoCanvas();
  await line.letAllGo();
  canvas.removeDraftImage(film, 'own');
  void canvas.redoCanvas();
  await line.letAllGo();
  expect(canvas.document.getState().nodes.map(({ title }) => title)).toContain('图片节点');
  await generateNow();
  expect(paid()).toEqual([['红色杯子']]);
});

test.each<[lost: Loss]>([['request'], ['reply']])(
  'a line that the seller draws from the card of a photo that he had taken out stays, also when the %s of the first one got lost',
  async (lost) => {
    let isBroken = false;
    // From the first attempt to draw a line on, all calls are lost in the given way. With
    // 'request' the service has no line from the card, with 'reply' it has one that the canvas
    // doesn't know.
    lossOf = (method) => {
      isBroken ||= method === 'createCanvasEdge';
      return isBroken ? lost : undefined;
    };
    addPhoto();
    arrive();
    await generateNow();
    const card = canvas.document.getState().nodes.at(-1)?.id ?? '';
    // The removal can't reach the service, so it is still owed when the connection returns. It
    // must not hit the line that the seller then draws himself.
    lossOf = () => 'request';
    canvas.removeDraftImage(film, 'own');
    await line.letAllGo();
    lossOf = () => undefined;
    // Marks the state before the seller's own line, so that the undo at the end takes back that
    // line and nothing earlier.
    canvas.takeUndoSnapshot();
    void canvas.addEdge(card, film);
    await line.letAllGo();
    expect(feeding()).toEqual([addressOf('own.png'), '红色杯子']);
    await generateNow();
    expect(paid()).toEqual([[addressOf('own.png'), '红色杯子']]);
    void canvas.undoCanvas();
    await line.letAllGo();
    expect(feeding()).toEqual(['红色杯子']);
  },
);

test('whoever takes his photo out while the connection is broken can add it again, also for a model that takes one', async () => {
  canvas.screen.setState({ modelPicker: { nodeId: film, x: 0, y: 0 } });
  void canvas.pickNodeModel('video_minimax_h3');
  // addReferenceImages below is given no card and goes by the selection.
  canvas.select(film);
  await line.letAllGo();
  addPhoto();
  arrive();
  let isBroken = false;
  // The loss is taken before the flag changes. The first createCanvasEdge therefore loses its
  // reply, and all calls after it lose their request; calls before it go through.
  lossOf = (method) => {
    const loss = isBroken ? 'request' : undefined;
    isBroken ||= method === 'createCanvasEdge';
    return isBroken ? (loss ?? 'reply') : undefined;
  };
  await generateNow();
  canvas.removeDraftImage(film, 'own');
  await line.letAllGo();
  lossOf = () => undefined;
  // Reads the canvas again over the good line, so that the photo is added to what the service
  // really holds.
  void canvas.reload();
  await line.letAllGo();
  canvas.addReferenceImages([fileNamed('own.png')]);
  // Exactly one entry: a trace of the removed photo would fill the single place of this model.
  expect(waiting()).toEqual([addressOf('own.png')]);
  await generateNow();
  expect([paid(), noticeOf(canvas)]).toEqual([[[addressOf('own.png'), '红色杯子']], '']);
});

test('a press from before a deletion that is refused pays for nothing, and the next one goes', async () => {
  addPhoto();
  void generate(canvas, film);
  // The deletion fails, so the card stays. The earlier press is still void, because at the time
  // the seller wanted the card gone.
  service.faults.order({ path: `/nodes/${film}`, method: 'DELETE', kind: 'refuse', status: 500, body: {} });
  void canvas.removeNode(film);
  await line.letAllGo();
  expect(noticeOf(canvas)).toBe('节点删除失败');
  arrive();
  await line.letAllGo();
  expect([paid(), noticeOf(canvas)]).toEqual([[], '连线或节点的修改未能保存，尚未生成']);
  await generateNow();
  expect(paid()).toEqual([[addressOf('own.png'), '红色杯子']]);
});

test('no seller waits for the upload of a photo that he has taken out', async () => {
  addPhoto();
  // arrive isn't called in this test. The press hangs on the upload until the removal below
  // releases it.
  await generateNow();
  canvas.removeDraftImage(film, 'own');
  await line.letAllGo();
  expect([paid(), noticeOf(canvas)]).toEqual([[], changed]);
  await generateNow();
  expect(paid()).toEqual([['红色杯子']]);
});

test.each<[does: string, takeBack: () => unknown]>([
  ['takes back', () => canvas.undoCanvas()],
  [
    'takes back, and that a reading of the canvas shows again,',
    () => Promise.all([canvas.undoCanvas(), canvas.reload()]),
  ],
  ['deletes', () => canvas.removeNode(film)],
  ['deletes elsewhere', () => line.client.deleteCanvasNode(computer.canvasId, film, row()?.revision ?? 0)],
])('a new card that the seller %s while his photo is uploaded takes neither photo nor run', async (_does, takeBack) => {
  canvas.takeUndoSnapshot();
  // The helpers read film at each call, so from here on they speak of the new card.
  film = (await line.open(canvas.addNode('video', { x: 0, y: 900 })))?.id ?? '';
  addPhoto();
  void generate(canvas, film);
  // Kept as a promise, since its requests need letAllGo to finish; awaiting it here would hang.
  const isDone = takeBack();
  arrive();
  await line.letAllGo();
  await isDone;
  // Looks for the picture on all cards of the canvas, because a card made for the photo of a film
  // that is gone would be left over.
  const photos = row()?.nodes.filter(({ current_payload: payload }) => payload?.download_url === addressOf('own.png'));
  expect([paid(), photos]).toEqual([[], []]);
});

const settings = { durationSeconds: 5, aspectRatio: '16:9', resolution: '1080p', generateAudio: false };

/** At work, always the same for a seed, until he presses 生成. */
async function workUntilPress(seed: number) {
  // Plays the same seller twice if called twice: the seed fixes the numbers, and these choose the
  // steps and the replies let go. An additional draw before the press changes the play of all
  // seeds.
  await openCanvas();
  const random = numbersOf(seed * 7919);
  for (let early = 0; early < 5; early += 1) random();
  // With three items, a draw of 0.5 gives floor(1.5), the second one.
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  const story = [`Seller ${seed}`];
  let [step, scripts] = [0, 0];
  let there: CanvasWorkspace | undefined;
  let isAway = false;
  let changesThere = 0;
  /** The page is read again whenever it is shown. */
  function comeBack(): void {
    // Runs before the next step, so that a seller who was in the other market returns to a canvas
    // that is read again.
    if (isAway) void canvas.reload();
    isAway = false;
  }

  const isSubmitting = () => canvas.document.getState().submittingNodeIds.has(film);
  // Steps that leave alone what feeds the film. An edit of the prompt belongs here too, because it
  // is meant for the next film.
  const others = {
    wait: () => {},
    rename: () => void canvas.patchNode(oneOf([text, photo]), { title: `名${step}` }),
    move: () => canvas.moveNodes(new Map([[oneOf([text, photo]), { position: { x: step, y: 0 } }]])),
    save: () => void canvas.flushLayout(),
    readAgain: () => void canvas.reload(),
    pressCard: () => canvas.takeUndoSnapshot(),
    takeNote: () => void canvas.saveCardText(note, `记${step}`),
    instruct: () => canvas.setNodePrompt(film, `下次${step}`),
    runOther: () => void generate(canvas, picture),
    useOtherMarket() {
      there ??= computer.beginToOpen(line.client, { clock }, 'crossBorder');
      void there.reload();
      // Counts the changes there whose answer is still out. The number at the press tells whether
      // one could disturb the run.
      changesThere += 1;
      void there.patchNode(note, { title: `名${step}` }).then(() => {
        changesThere -= 1;
      });
      isAway = true;
    },
  };
  // Steps that can change what feeds the film. Their names decide the labels in the story, so a
  // new step has to go into the right one of the two groups.
  const changes = {
    write: () => void canvas.saveCardText(oneOf([text, otherText]), `字${step}`),
    join() {
      const card = oneOf([text, otherText, photo]);
      canvas.takeUndoSnapshot();
      // Turns the line over: removes it if the card has one and draws it if not.
      void (edgeFrom(card) ? canvas.removeEdge(edgeFrom(card)) : canvas.addEdge(card, film));
    },
    undo: () => void canvas.undoCanvas(),
    redo: () => void canvas.redoCanvas(),
    applyScript() {
      scripts += 1;
      const picture = { placeholder: '商品图1', url: addressOf(`script${scripts}.png`) };
      const imageRefs = random() < 0.5 ? [picture] : [];
      void canvas.placeScript(film, { scriptText: `脚本${scripts}。`, imageRefs, settings });
    },
  };

  async function work(steps: number, hands: Record<string, () => void> = { ...others, ...changes }): Promise<void> {
    // The count may be a fraction: 3.7 makes three steps and 0.5 none.
    for (let left = steps; left >= 1; left -= 1) {
      step += 1;
      const name = oneOf(Object.keys(hands));
      // Changes are marked as made during the submission or after it. playSeller searches for
      // these endings, so the wording matters.
      story.push(`${step} ${name}${name in changes ? (isSubmitting() ? ' meanwhile' : ' afterwards') : ''}`);
      comeBack();
      hands[name]?.();
      await line.settle();
      // Lets none to three replies go: a draw of 0.65 gives 2.6, which makes two.
      for (let replies = random() * 4; replies > 1; replies -= 1) await line.letGo();
    }
  }
  await work(1 + random() * 8);
  comeBack();
  return { random, work, others, changes, story, isChangingThere: changesThere > 0 };
}

async function playSeller(seed: number): Promise<void> {
  // Whoever does nothing from the press on sees what fed the film.
  await workUntilPress(seed);
  // In the first play all replies are let go without a press, which shows what the film was fed
  // with at that moment.
  await line.letAllGo();
  const fed = feeding();

  const { random, work, others, changes, story, isChangingThere } = await workUntilPress(seed);
  const notices = new Set<string>();
  // A later notice replaces an earlier one, so they are all collected for the check near the end.
  canvas.document.subscribe(({ notice }) => notices.add(notice));
  const before = story.length;
  let own = random() < 0.7 ? [addressOf('own.png')] : [];
  let isTakenOut = false;
  function takeOut(): void {
    // Does nothing once the film is paid for or the photo has left the composer.
    if (paid().length > 0 || waiting().length === 0) return;
    canvas.removeDraftImage(film, 'own');
    [own, isTakenOut] = [[], true];
    story.push('    He has taken his photo out');
  }
  const ownCard = () =>
    row()?.nodes.find((node) => node.current_payload?.download_url === addressOf('own.png'))?.id ?? '';
  function drawLine(): void {
    if (!isTakenOut || !ownCard() || edgeFrom(ownCard())) return;
    canvas.takeUndoSnapshot();
    void canvas.addEdge(ownCard(), film);
    story.push('    He has drawn the line of his photo');
  }
  service.faults.clear();
  // Refuses the deletion of the film up to 99 times, so that the card outlives all vain attempts
  // of this seller.
  service.faults.order({ path: `/nodes/${film}`, method: 'DELETE', kind: 'refuse', status: 500, body: {}, times: 99 });
  const arrival = 'His photo has arrived';
  let hasDeleted = false;
  function deleteInVain(): void {
    canvas.takeUndoSnapshot();
    void canvas.removeNode(film);
    // Counts only while the photo is still being uploaded, when the press has to end without a
    // film.
    hasDeleted ||= own.length > 0 && !story.includes(arrival);
  }
  if (own.length > 0) addPhoto();
  // A double click.
  for (const _ of 'ab') void generate(canvas, film);
  const lossRate = random() < 0.5 ? 0.3 : 0;
  lossOf = (method) => {
    // The answer to the run itself isn't lost here, and other calls lose just their reply, so
    // their work is done at the service.
    if (method === 'runCanvasNode' || random() >= lossRate) return undefined;
    story.push(`    The reply to ${method} is lost`);
    return 'reply';
  };
  // Four in ten sellers leave the inputs alone; the others may also change them, take the photo
  // out or try to delete the film.
  const hands = random() < 0.4 ? others : { ...others, ...changes, takeOut, drawLine, deleteInVain };
  await work(random() * 8, hands);
  arrive();
  story.push(arrival);
  await work(random() * 12, hands);
  lossOf = () => undefined;
  const isRestarting = random() < 0.1;
  if (isRestarting) canvas = await line.open(computer.restart(line.client, { clock }));
  await line.letAllGo();
  const told = `${story.join('\n')}\n${noticeOf(canvas)}\n`;
  const has = (what: string) => story.slice(before).some((one) => one.endsWith(what));
  const hasChanged = has('meanwhile') || has('afterwards');
  const isDisturbed = isChangingThere || has('useOtherMarket') || has('is lost') || has('deleteInVain') || isRestarting;
  // A photo taken out or a deletion before its arrival means no film. Otherwise a film must be the
  // one of the press, and there must be exactly one in spite of the double click. Having none is
  // accepted if a change or a disturbance explains it.
  if (isTakenOut || hasDeleted) expect(paid(), told).toEqual([]);
  else if (paid().length > 0 || !(hasChanged || isDisturbed)) {
    expect(paid(), told).toEqual([[...fed, ...own].toSorted()]);
  }
  // What undo takes off the board after a press comes back with redo only.
  if ((!isTakenOut && (paid().length > 0 || has('afterwards'))) || isRestarting) return;
  void canvas.reload();
  await line.letAllGo();
  const isDrawn = row()?.edges.some(
    ({ source_node_id: id, edge_type: type }) => id === ownCard() && type === 'instruction',
  );
  // A photo taken out is wanted again only if the seller has drawn its line himself.
  const wanted = isTakenOut && isDrawn ? [addressOf('own.png')] : own;
  const ofHis = (sources: readonly string[]) => sources.filter((source) => source === addressOf('own.png'));
  // Board and composer together must hold the photo once at most: twice would use it double, and
  // not at all would lose it.
  expect([...ofHis(feeding()), ...waiting()].toSorted(), told).toEqual(wanted);
  // Whoever has read that a photo of his script is missing puts one into its card.
  const emptyCards = canvas.upstreamReferenceNodes(film).filter((node) => node.type === 'image' && !mediaKeyOf(node));
  if (emptyCards.length > 0) expect([...notices].join('\n'), told).toContain(picturesMissing);
  for (const { id } of emptyCards) void canvas.uploadIntoNode(id, [fileNamed('missing.png')]);
  await line.letAllGo();
  await generateNow();
  // Compares just the seller's own photo, since the other inputs may have changed after the press.
  expect(paid().map(ofHis), `${told}${noticeOf(canvas)}\n`).toEqual([wanted]);
}

test('whoever presses 生成 and works on pays for what fed the film at the press, or for nothing', async () => {
  // A failing check prints the story, which begins with the seed, so playSeller can be called with
  // that number alone.
  for (let seed = 1; seed <= 200; seed += 1) await playSeller(seed);
});
