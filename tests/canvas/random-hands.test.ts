import { setImmediate as nextEvents } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import { numbersOf } from '../../pages/core/tasks/numbers.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { canvasComputer, generate } from './canvas-computer.ts';
import { fileNamed, uploadsOnCall } from './uploads-on-call.ts';

let service: Service;

beforeAll(async () => {
  service = await startService();
});
afterAll(async () => {
  vi.useRealTimers();
  await service.stop();
});

/** Requests reach the service at once. Their replies wait until they are let go, one after the other. */
function slowLine(client: ApiClient) {
  const replies: (() => void)[] = [];
  let onTheWay = 0;

  async function ask(request: () => Promise<unknown>): Promise<unknown> {
    onTheWay += 1;
    const reply = await request().finally(() => {
      onTheWay -= 1;
    });
    await new Promise<void>((go) => replies.push(go));
    return reply;
  }

  async function settle(): Promise<void> {
    do await nextEvents();
    while (onTheWay > 0);
  }

  return {
    client: new Proxy(client, {
      get:
        (methods, name: keyof ApiClient) =>
        (...given: unknown[]) =>
          ask(() => (methods[name] as (...given: unknown[]) => Promise<unknown>)(...given)),
    }),
    settle,
    async letGo(): Promise<boolean> {
      const go = replies.shift();
      go?.();
      await settle();
      return go !== undefined;
    },
  };
}

const clock = { now: () => 0, pause: () => new Promise<never>(() => {}) };

test('whatever is done before and after 生成, it pays for what the board showed at the press', async () => {
  service.state.taskMs = 0;
  const computer = await canvasComputer(service);
  const earlier = await computer.open();
  const add = async (type: 'markdown' | 'image') => (await earlier.addNode(type, { x: 0, y: 0 }))?.id ?? '';
  const texts = [await add('markdown'), await add('markdown')];
  const photos = [await add('image'), await add('image')];
  const picture = await add('image');
  for (const photo of photos) await earlier.writeNodePayload(photo, { download_url: 'https://cdn.example/0.png' });

  // Nothing happens by time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const line = slowLine(computer.client);
  const uploads = uploadsOnCall();
  let isOpen = false;
  const opening = computer.open(line.client, { upload: uploads.upload, clock }).finally(() => {
    isOpen = true;
  });
  while (!isOpen) await line.letGo();
  const canvas = await opening;

  const random = numbersOf(46);
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  /** What the seller has put into the cards, by their ids, and which of them feed the picture. */
  const contents = new Map([...texts.map((id) => [id, '']), ...photos.map((id) => [id, '0.png'])] as [
    string,
    string,
  ][]);
  let feeding: readonly string[] = [];
  const undoable: (readonly string[])[] = [];
  const uploading = new Set<string>();
  const shown = new Map<string, string[]>();
  let step = 0;

  const hands = {
    type() {
      const [card, text] = [oneOf(texts), `字${step}`];
      contents.set(card, text);
      void canvas.saveCardText(card, text);
    },
    choose() {
      const [card, name] = [oneOf(photos), `${step}.png`];
      contents.set(card, name);
      uploading.add(name);
      void canvas.uploadIntoNode(card, [fileNamed(name)]);
    },
    async arrive() {
      const name = oneOf([...uploading]);
      if (uploading.delete(name)) await uploads.arrive(name);
    },
    join() {
      const card = oneOf([...texts, ...photos]);
      const edge = canvas.document.getState().edges.find(({ source_node_id: id }) => id === card);
      // A line that is still being drawn or taken away can't be clicked.
      if (Boolean(edge) !== feeding.includes(card)) return;
      canvas.takeUndoSnapshot();
      undoable.push(feeding);
      feeding = edge ? feeding.filter((id) => id !== card) : [...feeding, card];
      void (edge ? canvas.removeEdge(edge.id) : canvas.addEdge(card, picture));
    },
    undo() {
      feeding = undoable.pop() ?? feeding;
      void canvas.undoCanvas();
    },
    run() {
      const { nodeById, submittingNodeIds } = canvas.document.getState();
      const isBusy = submittingNodeIds.has(picture) || Boolean(nodeById.get(picture)?.active_run);
      const fed = feeding.map((id) => contents.get(id) ?? '').filter((content) => content !== '');
      if (!isBusy && !fed.some((content) => uploading.has(content))) shown.set(`${step}`, fed.toSorted());
      void generate(canvas, picture, `${step}`);
    },
  };

  for (step = 1; step <= 300; step += 1) {
    await oneOf(Object.values(hands))();
    await line.settle();
    for (let replies = random() * 5; replies > 1; replies -= 1) await line.letGo();
  }
  while (await line.letGo());

  const paid = computer.charges().map(({ taskId }): [string, string[]] => {
    const { prompt, references } = service.state.records.tasks.find(({ id }) => id === taskId)?.body ?? {};
    const [press = '', ...written] = String(prompt).split('\n');
    const pictures = (references as (string | null)[]).flatMap((address) => address?.split('/').at(-1) ?? []);
    return [press, [...written, ...pictures].toSorted()];
  });
  expect(new Map(paid)).toEqual(shown);
});
