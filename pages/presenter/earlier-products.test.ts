import { expect, test } from 'vitest';
import { draftsOf, lostReply, presenterPage, refusal, settled } from './presenter-page.fixture.ts';

const cup = ['杯一', '杯二', '杯三'];
const madeAgain = (count: number) => `清单中的文案都已配音，再次生成会重做 ${count} 条并重新扣点`;

/** The cup is voiced; now the service has written a text for a shoe. */
async function pageWithShoe() {
  const page = presenterPage();
  const work = await page.open();
  work.change({ drafts: draftsOf(...cup) });
  await work.submitAudioBatch();
  await settled();
  work.change({ drafts: draftsOf('鞋', ...cup) });
  const due = () => work.audiosDue().map(({ text }) => text);
  return { page, work, due };
}

test('a new text is voiced alone, also in another voice, and then the list only by whoever reads what it costs', async () => {
  const { page, work, due } = await pageWithShoe();
  work.change({ voiceId: 'v2' });
  expect([due(), work.audioWarning()]).toEqual([['鞋'], '']);
  page.answers.status = 'running';
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual([...cup, '鞋']);
  expect(work.view.getState().notice?.text).toBe('已提交 1 个音频生成任务，3 个上次已提交。');
  // That of the shoe is still being made.
  expect([due(), work.audioWarning()]).toEqual([cup, madeAgain(3)]);
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual([...cup, '鞋', ...cup]);
  expect(work.audioWarning()).toBe('上一批仍在生成，再次提交会全部重做并重新扣点');
});

test('while nobody knows what became of the order for a new text, the others are left alone in any voice', async () => {
  const { page, work, due } = await pageWithShoe();
  work.change({ voiceId: 'v2' });
  page.answers.reply = async () => Promise.reject(lostReply());
  await work.submitAudioBatch();
  page.answers.reply = async () => undefined;
  expect([due(), work.audioWarning()]).toEqual([[], '']);
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual([...cup, '鞋']);
  // Whoever gives it up orders it with another setting.
  work.change({ speed: 1.2 });
  expect(due()).toEqual(['鞋']);
});

test('what the seller reads of a press stays while its orders leave', async () => {
  const { page, work, due } = await pageWithShoe();
  const read: unknown[] = [];
  page.answers.reply = async () => void read.push([due(), work.audioWarning()]);
  await work.submitAudioBatch();
  await work.submitAudioBatch();
  const again = [['鞋', ...cup], madeAgain(4)];
  expect(read).toEqual([[['鞋'], ''], again, again, again, again]);
});

test('a text without a usable audio is due alone, and the list of a single text is voiced again without a word', async () => {
  const { page, work, due } = await pageWithShoe();
  work.change({ drafts: draftsOf(...cup), voiceId: 'v2' });
  const [first = {}] = work.view.getState().audios;
  await work.hideAudioRecord(first);
  expect([due(), work.audioWarning()]).toEqual([[first.script_text], '']);
  page.answers.refuse = () => {
    throw refusal(402);
  };
  await work.submitAudioBatch();
  expect(due()).toEqual([first.script_text]);
  work.change({ drafts: draftsOf('杯一', '杯一') });
  expect([due(), work.audioWarning()]).toEqual([['杯一'], '']);
});

/** The film of the cup is there; now that of the shoe is due, too. `isLater`: the program has been started anew since. */
async function pageWithFilm({ isLater = false, status = 'succeeded' } = {}) {
  const page = presenterPage();
  const first = await page.open();
  first.change({ drafts: draftsOf('杯', '鞋') });
  await first.submitAudioBatch();
  await settled();
  const tick = (work: typeof first, ...texts: string[]) => {
    const ticked = work.view.getState().audios.filter(({ script_text: text }) => texts.includes(String(text)));
    work.selectAudios(ticked.map(({ task_id: id }) => String(id)));
  };
  const portrait = (name: string) => ({ portrait: { url: `https://up.example/${name}`, name }, isAuthorized: true });
  page.answers.status = status;
  first.change(portrait('我'));
  tick(first, '杯');
  await first.submitVideoBatch();
  await settled();
  const work = isLater ? await page.open() : first;
  await settled();
  await work.queryUnfinished();
  work.change(portrait('我'));
  tick(work, '杯', '鞋');
  return { page, work, changePortrait: () => work.change(portrait('模特')), tick: tick.bind(undefined, work) };
}

const someMade = '其中已生成的会重做并重新扣点';

test.each([{}, { status: 'running' }, { isLater: true }])(
  'with another person the seller reads that the film of the cup is made again beside that of the shoe (%o)',
  async (way) => {
    const { page, work, changePortrait, tick } = await pageWithFilm(way);
    if (!way.isLater) expect(work.videoWarning()).toBe('');
    changePortrait();
    expect(work.videoWarning()).toBe(someMade);
    tick('杯');
    expect(work.videoWarning()).toBe('');
    tick('杯', '鞋');
    const read: string[] = [];
    page.answers.reply = async () => void read.push(work.videoWarning());
    await work.submitVideoBatch();
    expect(read).toEqual([someMade, someMade]);
  },
);

test('after a restart the seller reads that the film is still being made, and nothing once it is there', async () => {
  const { work, tick } = await pageWithFilm({ isLater: true });
  tick('杯');
  const { videos } = work.view.getState();
  work.view.setState({ videos: videos.map((film) => ({ ...film, status: 'running' })) });
  expect(work.videoWarning()).toBe('上一批仍在生成，再次提交会全部重做并重新扣点');
  work.view.setState({ videos });
  expect(work.videoWarning()).toBe('');
});

test('after a restart the seller reads also of the first film of a busy day that it is made again', async () => {
  const page = presenterPage();
  const first = await page.open();
  const texts = Array.from({ length: 30 }, (_, place) => `杯 ${place}`);
  const portrait = { portrait: { url: 'https://up.example/me', name: '我' }, isAuthorized: true };
  first.change({ drafts: draftsOf(...texts), ...portrait });
  await first.submitAudioBatch();
  await settled();
  for (const audio of page.tasks) audio.status = 'succeeded';
  await first.refreshAudioHistory();
  first.selectAudios(page.tasks.map(({ task_id: id }) => String(id)));
  await first.submitVideoBatch();
  for (const film of page.tasks) film.status = 'succeeded';

  const work = await page.open();
  work.change({ script: '鞋', ...portrait });
  await work.submitAudioBatch();
  await settled();
  // That of the last audio was ordered first.
  work.selectAudios(['dhtts_30', 'dhtts_61']);
  expect(work.videoWarning()).toBe(someMade);
});

/** An audio, or the film of an earlier one, is ordered twice. */
async function pageWithTwo(isFilm: boolean, restartAfter: number) {
  const page = presenterPage();
  let work = await page.open();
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
  page.answers.status = 'running';
  for (const count of [1, 2]) {
    await (isFilm ? work.submitVideoBatch() : work.submitAudioBatch());
    if (count === restartAfter) work = await page.open();
    await fill();
  }
  return { page, work };
}

test.each([
  ['audio', 'later', 'succeeded', 0],
  ['audio', 'later', 'failed', 0],
  ['audio', 'earlier', 'succeeded', 0],
  ['audio', 'later', 'succeeded', 1],
  ['film', 'later', 'succeeded', 0],
  ['film', 'later', 'failed', 0],
  ['film', 'later', 'succeeded', 1],
  ['film', 'earlier', 'succeeded', 2],
])(
  'of the same %s ordered twice the %s has %s first, and the seller reads that the other is still being made (restart after %i)',
  async (kind, first, status, restartAfter) => {
    const isFilm = kind === 'film';
    const { page, work } = await pageWithTwo(isFilm, restartAfter);
    const says = () => (isFilm ? work.videoWarning() : work.audioWarning());
    const [later = {}, earlier = {}] = page.tasks;
    const read = [says()];
    for (const task of first === 'later' ? [later, earlier] : [earlier, later]) {
      Object.assign(task, { status }, status === 'failed' && { result: {} });
      await (isFilm ? work.reloadVideos() : work.refreshAudioHistory());
      read.push(says());
    }
    const warning = '上一批仍在生成，再次提交会全部重做并重新扣点';
    expect(read).toEqual([warning, warning, '']);
  },
);

test('neither a deleted film counts as made, nor that of an earlier audio of the same text', async () => {
  const { work, changePortrait, tick } = await pageWithFilm();
  changePortrait();
  const [film = {}] = work.view.getState().videos;
  work.change({ drafts: draftsOf('杯') });
  await work.submitAudioBatch();
  await settled();
  const [newest = {}, ...others] = work.view.getState().audios;
  const shoe = others.find(({ script_text: text }) => text === '鞋') ?? {};
  work.selectAudios([newest, shoe].map(({ task_id: id }) => String(id)));
  expect(work.videoWarning()).toBe('');
  tick('杯', '鞋');
  expect(work.videoWarning()).toBe(someMade);
  await work.hideHistoryRecord(film);
  expect(work.videoWarning()).toBe('');
});

test('a film that is made again from the history is named beside one that is new', async () => {
  const { page, work, tick } = await pageWithFilm();
  const film = { ...work.view.getState().videos[0], aspect_ratio: '9:16' };
  await work.refillFromHistory(film);
  tick('杯', '鞋');
  work.change({ isAuthorized: true });
  expect(work.videoWarning()).toBe(someMade);
  const before = page.sent.length;
  await work.submitVideoBatch();
  expect(page.sent).toHaveLength(before + 2);
});

test('while a film is made again from the history, nothing is said of others that are ticked and left alone', async () => {
  const { page, work, tick } = await pageWithFilm();
  page.answers.status = 'running';
  await work.submitVideoBatch();
  await settled();
  await work.refillFromHistory({ ...work.view.getState().videos[1], aspect_ratio: '9:16' });
  tick('杯', '鞋');
  work.change({ isAuthorized: true });
  expect(work.videoWarning()).toBe('');
  await work.submitVideoBatch();
  expect(page.sentTexts()).toEqual(['杯', '鞋', '杯', '鞋', '杯']);
});
