import { expect, test } from 'vitest';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { numbersOf } from '../../core/tasks/numbers.fixture.ts';
import { canContinue, generationBlocker } from './button-rules.ts';
import { designerPage, materialOf } from './designer.fixture.ts';
import { isSending } from './designer-state.ts';
import { remakeWarning } from './remake-warning.ts';
import { setDraftKey } from './set-request.ts';

/** Pictures by what was asked for, and how far they are. */
type Pictures = ReadonlyMap<string, 'running' | 'made'>;

interface Press {
  /** What the seller has read before it, and what he had by then. */
  read: string;
  had: Pictures;
  /** Of a set. Whoever has all of it wants new pictures. */
  isWhole: boolean;
  /** How far the same was that it has charged. */
  paid: { picture: string; before: 'running' | 'made' | undefined }[];
}

/** Does whatever comes to mind. Gives the presses that have made again, unread, what was there. */
async function randomSeller(seed: number, model: string) {
  const random = numbersOf(seed);
  const oneOf = <Value>(...values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value;
  const page = designerPage();
  const did: string[] = [];
  const presses: Press[] = [];
  const asked = new Map<string, string>();
  /** By request: what was there when it was ordered. It may leave with a later press. */
  const firstHad = new Map<string, Pictures>();
  const had = new Map<string, 'running' | 'made'>();
  let points = 30;

  function pictureOf(id: string): string {
    const { regenerateRequest } = page.tasks.loadGenerationTasks().find((task) => task.id === id) ?? {};
    const { prompt, aspect_ratio: ratio, image_refs: refs } = recordOrEmpty(regenerateRequest?.payload);
    return [prompt, ratio, ...(JSON.stringify(refs).match(/asset-[a-z]+/g) ?? [])].join();
  }
  function take(id: string): void {
    if (random() < 0.25) throw transportError('network_error', { neverLeft: true });
    if (points === 0) throw new ApiRequestError(402, {}, '点数不足');
    points -= 1;
    const picture = pictureOf(id);
    asked.set(id, picture);
    const press = presses.at(-1);
    press?.paid.push({ picture, before: firstHad.get(id)?.has(picture) ? undefined : press.had.get(picture) });
    if (!had.has(picture)) had.set(picture, 'running');
  }
  const ends = new Map<string, 'completed' | 'failed'>();
  function endOf(id: string) {
    if (!ends.has(id) && random() < 0.5) return 'running';
    const end = ends.get(id) ?? oneOf('completed', 'completed', 'completed', 'failed');
    ends.set(id, end);
    const picture = asked.get(id) ?? '';
    if (end === 'completed') had.set(picture, 'made');
    else if (had.get(picture) === 'running') had.delete(picture);
    return end;
  }
  Object.assign(page.answers, {
    submit(id: string) {
      take(id);
      return taskReply(id, 'running');
    },
    query: (id: string) => taskReply(id, endOf(id)),
    lookup: (id: string) => lookupAnswer(id, asked.has(id) ? 'accepted' : 'not_found'),
    submitOlder({ client_request_id: id }: { client_request_id: string }) {
      take(id);
      return { task_id: id, status: 'processing' };
    },
    queryOlder: (id: string) => ({ status: endOf(id), result_urls: [`https://media.example/${id}.png`] }),
  });

  let work = page.open();
  let starts = 0;
  /** With every start of the program the service has another name for it. */
  const photo = (name: string, role = 'product') => ({
    ...materialOf(name, role),
    asset_id: `asset-${name}-${starts}`,
  });
  const state = () => work.view.getState();
  const write = (index: number) => work.updateSetItem(index, `第 ${index} 屏，${oneOf('晨光', '黄昏')}`);
  const begin = async () => {
    await page.pass(1);
    work.changeSetModel(model);
    work.updateMaterials(() => [photo('cup')]);
  };
  async function press(read: string, go: () => Promise<void>, isWhole = false): Promise<void> {
    const before = new Map(had);
    presses.push({ read, had: before, isWhole, paid: [] });
    void go();
    await page.pass(2);
    for (const { id } of page.tasks.loadGenerationTasks()) if (!firstHad.has(id)) firstHad.set(id, before);
  }
  /** Each brings the page back to what was on it before an earlier press. */
  const drafts: (() => void)[] = [];
  async function order(): Promise<void> {
    for (const { index, prompt } of state().rows) if (!prompt) write(index);
    const { count, ratio, rows } = state();
    drafts.push(() => {
      work.changeSetCount(count);
      work.changeChoice({ ratio });
      for (const { index, prompt } of rows) work.updateSetItem(index, prompt);
    });
    const draftKey = setDraftKey(state(), work.ownerKey);
    if (generationBlocker(state(), draftKey)) return;
    const isWhole = !canContinue(state(), draftKey);
    await press(remakeWarning(state(), draftKey, work.lastOrders), work.startSetGeneration, isWhole);
  }
  const acts = {
    order,
    'order again': order,
    'order once more': order,
    wait: () => page.pass(20),
    type: () => write(1 + Math.floor(random() * state().count)),
    'change the number': () => work.changeSetCount(oneOf(2, 3, 4)),
    'change the ratio': () => work.changeChoice({ ratio: oneOf('1:1', '3:4') }),
    'change the photos': () => {
      const photos = oneOf([photo('cup')], [photo('lamp')], [photo('cup'), photo('room', 'scene')]);
      work.updateMaterials(() => photos);
    },
    'change back': () => drafts.length > 0 && oneOf(...drafts)(),
    'make one anew': () => press('重新生成', () => work.regenerateSetImage(oneOf(1, 2))),
    'send the rest': () => press('', work.sendUnsent),
    'buy points': () => {
      points = Math.floor(random() * 10);
    },
    async restart() {
      page.leave(work);
      starts += 1;
      work = page.open();
      await begin();
    },
  };
  await begin();
  while (did.length < 25) {
    const [name, act] = oneOf(...Object.entries(acts));
    did.push(name);
    // Nobody presses anything while pictures leave.
    while (isSending(state()) && name !== 'restart') await page.pass(5);
    await act();
  }
  page.leave(work);

  const isUnread = ({ read, isWhole, paid }: Press) =>
    !read && paid.some(({ before }) => before) && !(isWhole && paid.every(({ before }) => before === 'made'));
  const unread = presses.filter(isUnread);
  return unread.length > 0 ? [{ seed, did: did.join(), unread }] : [];
}

test.each(['image_gpt_2_5', 'image_gpt'])('no seller with %s pays again, unread, for what is there', async (model) => {
  for (let seed = 1; seed <= 100; seed += 1) expect(await randomSeller(seed, model)).toEqual([]);
});
