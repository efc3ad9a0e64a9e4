/*
 * Checks what the page takes for made already when the seller is about to press again: which texts
 * are still due, and how many products of the next press exist. Each test opens a page from the
 * fixture, steers the service's replies through `page.answers`, and orders audios or films. It
 * then compares what the page announces with what was really sent. The helpers order the earlier
 * products first, since the counts mean something only once those are there.
 */
import { expect, test } from 'vitest';
import { countOwn } from '../core/tasks/store/own-things.ts';
import { draftsOf, lostReply, presenterPage, refusal, settled } from './presenter-page.fixture.ts';

const cup = ['杯一', '杯二', '杯三'];

/** Above the button: how many of the texts of the next press are spoken already. */
const countOf = ({
  things,
  own,
}: ReturnType<Awaited<ReturnType<ReturnType<typeof presenterPage>['open']>>['ownFilms']>) => countOwn(own, things);

/** The cup is voiced; now the service has written a text for a shoe. */
async function pageWithShoe() {
  const page = presenterPage();
  const work = await page.open();
  work.change({ drafts: draftsOf(...cup) });
  await work.submitAudioBatch();
  await settled();
  work.change({ drafts: draftsOf('鞋', ...cup) });
  // A function and not a list, because the tests ask again after each change of voice, speed or
  // drafts.
  const due = () => work.audiosDue().map(({ text }) => text);
  return { page, work, due };
}

test('a new text is voiced alone, also in another voice, and then the list only by whoever reads what it costs', async () => {
  const { page, work, due } = await pageWithShoe();
  work.change({ voiceId: 'v2' });
  // The cup's texts were voiced in another voice, and still only the shoe is due. The count is 0
  // because the shoe, the one text of this press, has no audio yet.
  expect([due(), countOf(work.ownAudios())]).toEqual([['鞋'], 0]);
  page.answers.status = 'running';
  await work.submitAudioBatch();
  // Holds the texts of both presses: three from the setup, then the shoe alone.
  expect(page.sentTexts()).toEqual([...cup, '鞋']);
  expect(work.view.getState().notice?.text).toBe('已提交 1 个音频生成任务，3 个上次已提交。');
  // That of the shoe is still being made.
  expect([due(), countOf(work.ownAudios())]).toEqual([cup, 3]);
  // With nothing new left, this press voices the list again. The shoe is left out while its audio
  // is being made, so three orders leave and not four.
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual([...cup, '鞋', ...cup]);
});

test('while nobody knows what became of the order for a new text, the others are left alone in any voice', async () => {
  const { page, work, due } = await pageWithShoe();
  work.change({ voiceId: 'v2' });
  page.answers.reply = async () => Promise.reject(lostReply());
  await work.submitAudioBatch();
  // Replies arrive again from here on, so what follows is due to the lost order alone and not to a
  // connection that still fails.
  page.answers.reply = async () => undefined;
  expect([due(), countOf(work.ownAudios())]).toEqual([[], 0]);
  // Sends nothing: the record still ends with the one order for the shoe whose reply was lost.
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual([...cup, '鞋']);
  // Whoever gives it up orders it with another setting.
  work.change({ speed: 1.2 });
  expect(due()).toEqual(['鞋']);
});

test('what a press pays for is said until its last order has left', async () => {
  const { page, work, due } = await pageWithShoe();
  const read: unknown[] = [];
  // Runs once for each order and notes what is due at that moment; `void` makes the reply
  // `undefined`.
  page.answers.reply = async () => void read.push(due());
  await work.submitAudioBatch();
  await work.submitAudioBatch();
  const again = ['鞋', ...cup];
  // One entry from the first press and four from the second. The list stays at four texts through
  // all four orders instead of shrinking with each one that leaves.
  expect(read).toEqual([['鞋'], again, again, again, again]);
});

test('a text without a usable audio is due alone, and what the list has twice is voiced once', async () => {
  const { page, work, due } = await pageWithShoe();
  work.change({ drafts: draftsOf(...cup), voiceId: 'v2' });
  const [first = {}] = work.view.getState().audios;
  await work.hideAudioRecord(first);
  // Once its audio is removed, the text is due by itself, although the voice has changed for the
  // other two as well.
  expect([due(), countOf(work.ownAudios())]).toEqual([[first.script_text], 0]);
  page.answers.refuse = () => {
    throw refusal(402);
  };
  await work.submitAudioBatch();
  // A refused order made nothing, so the same text is still due.
  expect(due()).toEqual([first.script_text]);
  work.change({ drafts: draftsOf('杯一', '杯一') });
  // The list holds 杯一 twice, yet one text is due and one earlier audio is counted.
  expect([due(), countOf(work.ownAudios())]).toEqual([['杯一'], 1]);
});

/** The film of the cup is there; now that of the shoe is due, too. `isLater`: the program has been started anew since. */
async function pageWithFilm({ isLater = false, status = 'succeeded' } = {}) {
  const page = presenterPage();
  const first = await page.open();
  first.change({ drafts: draftsOf('杯', '鞋') });
  await first.submitAudioBatch();
  await settled();
  const tick = (work: typeof first, ...texts: string[]) => {
    // Audios are ticked by task id, so the texts are looked up among the listed audios first. A
    // text without an audio there ticks nothing.
    const ticked = work.view.getState().audios.filter(({ script_text: text }) => texts.includes(String(text)));
    work.selectAudios(ticked.map(({ task_id: id }) => String(id)));
  };
  const portrait = (name: string) => ({ portrait: { url: `https://up.example/${name}`, name }, isAuthorized: true });
  // Set only after the audios have settled, so that it applies to the film and not to them.
  page.answers.status = status;
  first.change(portrait('我'));
  tick(first, '杯');
  await first.submitVideoBatch();
  await settled();
  // Opening the same `page` again gives a new `work` beside the tasks that were ordered through
  // the first.
  const work = isLater ? await page.open() : first;
  await settled();
  await work.queryUnfinished();
  work.change(portrait('我'));
  tick(work, '杯', '鞋');
  return { page, work, changePortrait: () => work.change(portrait('模特')), tick: tick.bind(undefined, work) };
}

test.each([{}, { status: 'running' }, { isLater: true }])(
  'with another person the film of the cup counts as there beside that of the shoe (%o)',
  async (way) => {
    const { work, changePortrait, tick } = await pageWithFilm(way);
    // With the same person it is left alone.
    if (!way.isLater) expect(countOf(work.ownFilms())).toBe(0);
    changePortrait();
    expect(countOf(work.ownFilms())).toBe(1);
    // Only ticked audios belong to the next press. Without the cup among them no earlier film is
    // left to count.
    tick('鞋');
    expect(countOf(work.ownFilms())).toBe(0);
  },
);

test('after a restart the first film of a busy day still counts', async () => {
  const page = presenterPage();
  const first = await page.open();
  const texts = Array.from({ length: 30 }, (_, place) => `杯 ${place}`);
  const portrait = { portrait: { url: 'https://up.example/me', name: '我' }, isAuthorized: true };
  first.change({ drafts: draftsOf(...texts), ...portrait });
  await first.submitAudioBatch();
  await settled();
  for (const audio of page.tasks) audio.status = 'succeeded';
  await first.refreshAudioHistory();
  // No film has been ordered yet, so `page.tasks` holds the 30 audios and nothing else.
  first.selectAudios(page.tasks.map(({ task_id: id }) => String(id)));
  await first.submitVideoBatch();
  for (const film of page.tasks) film.status = 'succeeded';

  const work = await page.open();
  work.change({ script: '鞋', ...portrait });
  await work.submitAudioBatch();
  await settled();
  // That of the last audio was ordered first.
  work.selectAudios(['dhtts_30', 'dhtts_61']);
  // Ids run on across both kinds: 30 audios and 30 films make 60, so the shoe's audio is 61. Audio
  // 30 has its film and 61 has none, which gives 1.
  expect(countOf(work.ownFilms())).toBe(1);
});

/** An audio, or the film of an earlier one, is ordered twice. */
async function pageWithTwo(isFilm: boolean, restartAfter: number) {
  const page = presenterPage();
  let work = await page.open();
  // Fills in again what a press or a restart may have cleared, so that the second order is for the
  // same thing as the first.
  const fill = async () => {
    await settled();
    work.change({ script: isFilm ? '杯' : '鞋', portrait: { url: 'https://up.example/me', name: '我' } });
    work.change({ isAuthorized: true });
    work.selectAudios(['dhtts_1']);
  };
  work.change({ script: '杯' });
  await work.submitAudioBatch();
  await fill();
  for (const audio of page.tasks) audio.status = 'succeeded';
  // Both orders that follow stay unfinished until the test itself ends them.
  page.answers.status = 'running';
  for (const count of [1, 2]) {
    await (isFilm ? work.submitVideoBatch() : work.submitAudioBatch());
    // `count` is 1 and then 2, so a `restartAfter` of 0 means no restart.
    if (count === restartAfter) work = await page.open();
    await fill();
  }
  return { page, work };
}

test.each([
  ['audio', 'succeeded', 0, [1, 1, 1]],
  ['audio', 'succeeded', 1, [1, 1, 1]],
  ['film', 'failed', 0, [1, 1, 0]],
  ['film', 'failed', 2, [1, 1, 0]],
])('of the same %s ordered twice, and one after the other %s, the seller has (restart after %i) %j', async (...way) => {
  const [kind, status, restartAfter, counts] = way;
  const isFilm = kind === 'film';
  const { page, work } = await pageWithTwo(isFilm, restartAfter);
  const count = () => countOf(isFilm ? work.ownFilms() : work.ownAudios());
  const seen = [count()];
  for (const task of page.tasks.slice(0, 2)) {
    // A failed task also loses its result. For the others `false` is passed, which `Object.assign`
    // ignores.
    Object.assign(task, { status }, status === 'failed' && { result: {} });
    await (isFilm ? work.reloadVideos() : work.refreshAudioHistory());
    seen.push(count());
  }
  // Two orders for one thing count once. For films: both running gives 1, one failed and one
  // running still 1, both failed 0.
  expect(seen).toEqual(counts);
});

test('a deleted film doesn’t count', async () => {
  const { work, changePortrait } = await pageWithFilm();
  changePortrait();
  expect(countOf(work.ownFilms())).toBe(1);
  await work.hideHistoryRecord(work.view.getState().videos[0] ?? {});
  expect(countOf(work.ownFilms())).toBe(0);
});

test('a film that is made again from the history counts beside one that is new, and others that are left alone don’t', async () => {
  const { page, work, tick } = await pageWithFilm();
  const film = { ...work.view.getState().videos[0], aspect_ratio: '9:16' };
  const again = async () => {
    // Refilling withdraws the consent and ticks only this film's own audio, so both are set again
    // after it.
    await work.refillFromHistory(film);
    tick('杯', '鞋');
    work.change({ isAuthorized: true });
  };
  // The first press sends two orders, the cup's film again and the shoe's first one. In the second
  // the shoe has its film and is left alone, so one order leaves. The count is 1 both times, for
  // the cup.
  for (const count of [2, 1]) {
    await again();
    expect(countOf(work.ownFilms())).toBe(1);
    const before = page.sent.length;
    await work.submitVideoBatch();
    await settled();
    expect(page.sent).toHaveLength(before + count);
  }
});
