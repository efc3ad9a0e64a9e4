/*
 * Plays sellers who do random things on the canvas while replies are held back, and compares what
 * was paid for with records that the test keeps itself. The first part models card contents, lines
 * and undo steps, and notes at a press what the picture should be made from. The second part lists
 * scripts, instructions and photos and looks for losses at the end. Sellers follow one another on
 * one service, whose records are emptied in between; a seed picks the actions of a seller and
 * names him in a failure.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import { numbersOf } from '../../pages/core/tasks/numbers.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { type CanvasComputer, canvasComputer, directClient, generate } from './canvas-computer.ts';
import { stoppedClock as clock, slowLine } from './slow-line.ts';
import { fileNamed, uploadsOnCall } from './uploads-on-call.ts';

let service: Service;
let client: ApiClient;

beforeAll(async () => {
  service = await startService();
  service.state.taskMs = 0;
  service.state.account(1001).video = 1_000_000_000;
  service.state.account(1001).image = 1_000_000_000;
  client = await directClient(service);
  // No card can be deleted.
  service.faults.order({ path: '/nodes/', method: 'DELETE', kind: 'refuse', status: 500, body: {}, times: 1e9 });
});
afterAll(async () => {
  // The last seller leaves setTimeout faked; a stop that waited for a timeout would hang under it.
  vi.useRealTimers();
  await service.stop();
});

async function newSeller(): Promise<CanvasComputer> {
  vi.useRealTimers();
  // Those of earlier ones would slow him down.
  const { canvases, tasks, charges } = service.state.records;
  // Emptied in place, because the service holds these same arrays; new ones under these local
  // names would change nothing there.
  for (const list of [canvases, tasks, charges]) list?.splice(0);
  return canvasComputer(service, undefined, client);
}

async function pressAndWorkOn(seed: number): Promise<void> {
  const computer = await newSeller();
  const earlier = await computer.open();
  const add = async (type: 'markdown' | 'image') => (await earlier.addNode(type, { x: 0, y: 0 }))?.id ?? '';
  const texts = [await add('markdown'), await add('markdown')];
  const photos = [await add('image'), await add('image')];
  const picture = await add('image');
  // Matches the starting values of `contents` below: photo cards hold 0.png, text cards nothing.
  for (const photo of photos) await earlier.writeNodePayload(photo, { download_url: 'https://cdn.example/0.png' });

  // Nothing happens by time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const line = slowLine(computer.client);
  const uploads = uploadsOnCall();
  const canvas = await line.open(computer.open(line.client, { upload: uploads.upload, clock }));

  const random = numbersOf(seed);
  // Relies on numbers from 0 up to but not including 1: with four items, 0.8 gives index 3. An
  // empty list gives undefined in spite of the cast.
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  /** What the seller has put into the cards, by their ids, and which of them feed the picture. */
  const contents = new Map([...texts.map((id) => [id, '']), ...photos.map((id) => [id, '0.png'])] as [
    string,
    string,
  ][]);
  // Replaced by a new array at a change, not altered in place, because the undo and redo lists
  // hold on to the earlier ones.
  let feeding: readonly string[] = [];
  let undoable: (readonly string[])[] = [];
  let redoable: (readonly string[])[] = [];
  function takeSnapshot(): void {
    canvas.takeUndoSnapshot();
    // The newest 50 states are kept; with the 51st the oldest drops out. A fresh step also ends
    // what could be redone.
    undoable = [...undoable, feeding].slice(-50);
    redoable = [];
  }
  let deletions = 0;
  const uploading = new Set<string>();
  const shown = new Map<string, string[]>();
  let step = 0;

  const hands = {
    type() {
      const [card, text] = [oneOf(texts), `字${step}`];
      // Noted at once, though the save may still be on its way: a press has to pay for what the
      // card shows. The step number makes a stale text recognisable.
      contents.set(card, text);
      void canvas.saveCardText(card, text);
    },
    choose() {
      const [card, name] = [oneOf(photos), `${step}.png`];
      contents.set(card, name);
      // Stays here until `arrive` draws it. A press while a feeding card still shows such a photo
      // is expected to pay nothing.
      uploading.add(name);
      void canvas.uploadIntoNode(card, [fileNamed(name)]);
    },
    async arrive() {
      const name = oneOf([...uploading]);
      // With nothing under way the name is undefined, delete returns false and the step does
      // nothing.
      if (uploading.delete(name)) await uploads.arrive(name);
    },
    join() {
      const card = oneOf([...texts, ...photos]);
      const edge = canvas.document.getState().edges.find(({ source_node_id: id }) => id === card);
      // A line that is still being drawn or taken away can't be clicked.
      if (Boolean(edge) !== feeding.includes(card)) return;
      // Taken before the change, so that undo leads back to the state without it, on the board as
      // in the model.
      takeSnapshot();
      feeding = edge ? feeding.filter((id) => id !== card) : [...feeding, card];
      void (edge ? canvas.removeEdge(edge.id) : canvas.addEdge(card, picture));
    },
    instruct() {
      // Meant for a later film. Slipping into an order already pressed, it would make the first
      // line of that prompt 下次7, say, instead of the step, and the comparison would fail.
      canvas.setNodePrompt(picture, `下次${step}`);
      void canvas.savePrompts();
    },
    undo() {
      // An empty array is still a state, as before the first line was drawn; undefined means that
      // nothing is left to undo. `contents` stays, since undo isn't expected to take back texts or
      // photos.
      const before = undoable.pop();
      if (before) redoable.push(feeding);
      feeding = before ?? feeding;
      void canvas.undoCanvas();
    },
    redo() {
      const after = redoable.pop();
      if (after) undoable.push(feeding);
      feeding = after ?? feeding;
      void canvas.redoCanvas();
    },
    deleteInVain() {
      takeSnapshot();
      deletions += 1;
      void canvas.removeNode(oneOf([...texts, ...photos, picture])).then(() => {
        deletions -= 1;
      });
    },
    run() {
      // Whoever has just deleted one of the cards has to press again.
      if (deletions > 0) return;
      // Read before generate changes the board. With 字4 and 0.png feeding the picture at step 9,
      // the entry is 9 with [0.png, 字4]; empty cards drop out. While the picture is busy or a
      // feeding photo is uploading there is no entry, so a charge for that press would fail the
      // test.
      const { nodeById, submittingNodeIds } = canvas.document.getState();
      const isBusy = submittingNodeIds.has(picture) || Boolean(nodeById.get(picture)?.active_run);
      const fed = feeding.map((id) => contents.get(id) ?? '').filter((content) => content !== '');
      if (!isBusy && !fed.some((content) => uploading.has(content))) shown.set(`${step}`, fed.toSorted());
      void generate(canvas, picture, `${step}`);
    },
  };

  for (step = 1; step <= 300; step += 1) {
    // Of these hands `arrive` alone returns a promise. The others go on in the background, so that
    // the next step meets unfinished work.
    await oneOf(Object.values(hands))();
    await line.settle();
    // Lets zero to four replies through: 3.4 gives three rounds, at 3.4, 2.4 and 1.4, and a number
    // up to 1 gives none.
    for (let replies = random() * 5; replies > 1; replies -= 1) await line.letGo();
  }
  await line.letAllGo();

  const paid = computer.charges().map(({ taskId }): [string, string[]] => {
    const { prompt, references } = service.state.records.tasks.find(({ id }) => id === taskId)?.body ?? {};
    // The first line of a paid prompt is the step of its press, the others are card texts.
    // Pictures shrink to their file names and null references fall away. Both sides are sorted, as
    // the order isn't compared.
    const [press = '', ...written] = String(prompt).split('\n');
    const pictures = (references as (string | null)[]).flatMap((address) => address?.split('/').at(-1) ?? []);
    return [press, [...written, ...pictures].toSorted()];
  });
  expect(new Map(paid), `Seller ${seed}`).toEqual(shown);
}

test('whatever is done before and after 生成, it pays for what the board showed at the press', async () => {
  for (let seed = 1; seed <= 5; seed += 1) await pressAndWorkOn(seed);
});

/**
 * The closing 。 keeps 脚本1 from being found in 脚本12.
 */
const scriptNames = /脚本\d+。/g;

async function applyScripts(seed: number): Promise<void> {
  const computer = await newSeller();
  const earlier = await computer.open();
  const [plain, cut] = [
    await earlier.addNode('video', { x: 0, y: 0 }),
    await earlier.addNode('video', { x: 0, y: 900 }),
  ];
  const spec = { action: 'video_trim', params: {}, source_node_id: plain?.id };
  await earlier.patchNode(cut?.id ?? '', { editor_state: { canvas_derivative_spec: spec } });

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const line = slowLine(computer.client);
  const restart = () => line.open(computer.restart(line.client, { clock }));
  let canvas = await restart();
  const random = numbersOf(seed);
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  // Reads the variable at each call, because `leave` and `restart` put another workspace there.
  const cards = () => canvas.document.getState().nodes;
  const oneFilm = () => oneOf(cards().filter(({ type }) => type === 'video')).id;
  /** '' as long as there is none. */
  const oneOfScript = (wanted = ['markdown', 'image']) =>
    oneOf(cards().filter(({ type, editor_state: state }) => wanted.includes(type) && state?.from_script))?.id ?? '';
  const scripts: string[] = [];
  /** With the films for which they were typed. */
  const instructions = new Map<string, string>();
  let [presses, photos] = [0, 0];
  // Own photos are known by their address: `photo` uploads own1.png, own2.png and so on, while
  // scripts bring plain numbers.
  const ownPhotos = (board: CanvasWorkspace, film: string) =>
    board
      .upstreamReferenceNodes(film)
      .filter(({ current_payload: payload }) => String(payload?.download_url).includes('own'))
      .map(({ id }) => id);
  /** Those that a script took from their film. Undo may do so, too. */
  const dropped: string[] = [];
  // `undone` counts the undo and redo steps begun, `undoing` those not yet finished. `apply` needs
  // both to keep photos removed by undo out of `dropped`.
  let [undone, undoing] = [0, 0];
  async function takeBack(step: () => Promise<void>): Promise<void> {
    undone += 1;
    undoing += 1;
    await step();
    undoing -= 1;
  }

  const hands = {
    apply() {
      const scriptText = `脚本${scripts.length}。`;
      scripts.push(scriptText);
      const photo = { placeholder: '商品图1', url: `https://cdn.example/${scripts.length}.png` };
      const settings = { durationSeconds: 5, aspectRatio: '16:9', resolution: '1080p', generateAudio: false };
      // Held fast, because `canvas` may be another one when the script is placed. Photos aren't
      // noted while an undo is running, and the comparison is skipped if one begins in the
      // meantime.
      const [board, film, before] = [canvas, oneFilm(), undone];
      const own = undoing === 0 ? ownPhotos(board, film) : [];
      const placing = board.placeScript(film, { scriptText, imageRefs: random() < 0.5 ? [photo] : [], settings });
      void placing.then(() => {
        const left = ownPhotos(board, film);
        if (undone === before) dropped.push(...own.filter((id) => !left.includes(id)));
      });
    },
    run() {
      canvas.select(oneFilm());
      presses += 1;
      // Two runs count as one press, so the limit on orders at the end also catches a double press
      // that is paid twice.
      for (const _ of 'ab') void canvas.runSelectedNode();
    },
    copy() {
      const id = oneOfScript();
      void canvas.duplicateNode(id);
      const copy = cards().at(-1);
      // Without a script card to copy, the last card is some unrelated one and must not be joined
      // to a film.
      if (id && copy?.type === 'image') void canvas.addEdge(copy.id, oneFilm(), 'reference');
    },
    photo() {
      photos += 1;
      void canvas.uploadIntoNode(oneOfScript(['image']), [fileNamed(`own${photos}.png`)]);
    },
    changeWord() {
      const id = oneOfScript(['markdown']);
      const text = canvas.unsavedText(id)?.text ?? canvas.nodeOf(id)?.current_payload?.text;
      // Added at the end, so that the script can still be found in the card afterwards.
      if (text) void canvas.saveCardText(id, `${text}好`);
    },
    instruct() {
      const [film, words] = [oneFilm(), `字${instructions.size}。`];
      instructions.set(words, film);
      canvas.setNodePrompt(film, `${canvas.nodePrompt(film)}${words}`);
      // About half of the instructions are left unsaved and have to outlast leaving and
      // restarting, too.
      if (random() < 0.5) void canvas.savePrompts();
    },
    async leave() {
      computer.leave(canvas);
      canvas = await line.open(computer.open(line.client, { clock }));
    },
    undo: () => void takeBack(canvas.undoCanvas),
    redo: () => void takeBack(canvas.redoCanvas),
    write: () => void canvas.insertNode('markdown'),
    deleteInVain: () => void canvas.removeNode(oneOf(cards()).id),
    pickModel() {
      canvas.screen.setState({ modelPicker: { nodeId: oneFilm(), x: 0, y: 0 } });
      void canvas.pickNodeModel(oneOf(['video_google_omni', 'video_minimax_h3']));
    },
    async restart() {
      canvas = await restart();
    },
  };

  for (let step = 1; step <= 120; step += 1) {
    await oneOf(Object.values(hands))();
    await line.settle();
    for (let replies = random() * 5; replies > 1; replies -= 1) await line.letGo();
  }
  await line.letAllGo();

  const prompts = computer
    .charges()
    .map(({ taskId }) => String(service.state.records.tasks.find(({ id }) => id === taskId)?.body.prompt));
  // A prompt without a script has no match; its length becomes NaN, which isn't greater than 1.
  expect(
    prompts.filter((prompt) => Number(prompt.match(scriptNames)?.length) > 1),
    `Seller ${seed}`,
  ).toEqual([]);
  expect(prompts.length).toBeLessThanOrEqual(presses);
  expect(dropped, `Seller ${seed}`).toEqual([]);
  // What has no card stands in the next one.
  canvas = await restart();
  void canvas.insertNode('markdown');
  await line.letAllGo();
  // Copies are left out, or a script whose own card is lost would pass because a duplicate has it.
  // Saved and unsaved text both count.
  const texts = cards()
    .filter(({ title }) => !title.endsWith('副本'))
    .map(({ id, current_payload: payload }) => `${payload?.text}${canvas.unsavedText(id)?.text}`);
  expect(
    scripts.filter((script) => !texts.join().includes(script)),
    `Seller ${seed}`,
  ).toEqual([]);
  // An instruction isn't missed if its film is no longer on the board.
  const isGone = ([words, film]: [string, string]) => canvas.nodeOf(film) && !canvas.nodePrompt(film).includes(words);
  expect([...instructions].filter(isGone), `Seller ${seed}`).toEqual([]);
}

test('whatever is done while scripts come onto the board, none is lost, no film is made from two, and each keeps the seller’s own photos', async () => {
  for (let seed = 1; seed <= 5; seed += 1) await applyScripts(seed);
});
