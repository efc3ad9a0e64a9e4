/*
 * Orders audios, films and texts through the presenter page and checks that none is paid for twice
 * by mistake. An order is written to the journal, sent, and taken out again once its outcome is
 * known; the tests break this path at different points and then press again. An answer from refuse
 * means that no task was made, while a failing reply leaves a task behind that the page hasn't
 * heard of. Such an order stays barred until a search finds its task. What left is read from
 * page.sent, what is still open from page.journal().
 */
import { expect, test, vi } from 'vitest';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { Fields } from '../core/base/read-first.ts';
import { draftsOf, lostReply, presenterPage, refusal, settled, timeUp } from './presenter-page.fixture.ts';
import { newestFirst } from './tasks/task-record.ts';

/**
 * The search wants a signal for giving up; this one doesn't fire.
 */
const never = new AbortController().signal;
const confirming = '音频任务正在后台确认，其他文案仍可继续提交。';
/**
 * Strikes once, and only at the request with the given text. An Error is thrown, while a record is
 * handed back as the reply, which covers a refusal that arrives with the status of a success.
 */
const failOnce = (text: string, answer: Error | Fields) => {
  let isLeft = true;
  return (body: Fields) => {
    if (body.script_text !== text || !isLeft) return undefined;
    isLeft = false;
    if (answer instanceof Error) throw answer;
    return answer;
  };
};

test('the record of a request lies in the journal when it leaves, and its signature never changes', async () => {
  const page = presenterPage({ emotion_list: ['happy'] });
  const work = await page.open();
  let written: unknown;
  // The journal has to be read here, while the request is on its way. After the batch it is empty
  // again and would prove nothing.
  page.answers.refuse = () => {
    written = page.journal();
  };
  work.change({ script: ' 你好 ', speed: 0.8 });
  await work.submitAudioBatch();
  // The signature is compared letter by letter, with the order of its keys. It is how a stored
  // order is recognised after a restart, so another spelling would let the same order leave twice.
  // It is built from the trimmed text and holds no request id, which differs with every press.
  expect(written).toEqual([
    {
      kind: 'tts',
      clientRequestId: expect.stringMatching(/^dh-tts-\d{13}-[a-z\d]{8}$/),
      signature:
        '{"kind":"tts","audioTaskId":"","body":{"script_text":"你好","voice_id":"v1","speed":0.8,"volume":1,"emotion_id":"happy"}}',
      body: page.sent[0],
      createdAt: expect.any(Number),
    },
  ]);
  expect(page.journal()).toEqual([]);
  expect(work.view.getState().notice).toEqual({ text: '已提交 1 个音频生成任务。', tone: 'success' });
});

test('a lost reply bars the same text until its task is found, also after a restart', async () => {
  const page = presenterPage();
  const first = await page.open();
  // The service has made the task; only its reply is lost. That is why the search further down can
  // find it.
  page.answers.reply = async () => Promise.reject(lostReply());
  first.change({ script: '甲' });
  await first.submitAudioBatch();
  expect(first.view.getState().notice?.tone).toBe('busy');

  page.answers.reply = async () => undefined;
  // A second opening over the same storage stands for the restart, so the bar on 甲 can come only
  // from what was stored. Of the two requests, 甲 left from the first page and 乙 from this one.
  const later = await page.open();
  later.change({ drafts: draftsOf('甲', '乙') });
  await later.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙']);
  expect(later.view.getState().notice?.text).toBe('已提交 1 个音频生成任务，1 个原任务仍在查询。');

  await later.recoverDigitalHumanPending(never);
  expect(page.journal()).toEqual([]);
  await settled();
  expect(
    later.view
      .getState()
      .audios.map(({ script_text: text }) => text)
      .toSorted(),
  ).toEqual(['乙', '甲']);
  // The task that was found counts as the 甲 of this batch, so the press completes the batch and
  // sends nothing.
  await later.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙']);
});

test('the batch goes on once the sweep has found the task of a reply that doesn’t come', async () => {
  const page = presenterPage();
  const work = await page.open();
  // The reply for 甲 never settles. If the batch waited for it alone, 乙 would not leave and the
  // test would hang at the await of the batch.
  page.answers.reply = (body) => (body.script_text === '甲' ? new Promise(() => undefined) : Promise.resolve());
  work.change({ drafts: draftsOf('甲', '乙') });
  const batch = work.submitAudioBatch();
  await settled();
  await work.recoverDigitalHumanPending(never);
  await batch;
  expect(page.sentTexts()).toEqual(['甲', '乙']);
  expect(work.view.getState().audios).toHaveLength(2);
});

// The last column lists what left over two presses: 甲 and the refused 乙 with the first, 乙 again
// and 丙 with the second. 甲 isn't sent again.
test.each([
  ['is refused', refusal(422), '内容未通过审核。', ['甲', '乙', '乙', '丙']],
  [
    'is more than the points allow',
    refusal(402, '点数不足，请充值后再试'),
    '点数不足，请充值后再试。',
    ['甲', '乙', '乙', '丙'],
  ],
  [
    'is refused inside a reply',
    { code: 402, message: '点数不足，请充值后再试' },
    '点数不足，请充值后再试。',
    ['甲', '乙', '乙', '丙'],
  ],
])('when the second text %s, the next press pays only for what is missing', async (_name, error, text, sent) => {
  const page = presenterPage();
  const work = await page.open();
  page.answers.refuse = failOnce('乙', error);
  work.change({ drafts: draftsOf('甲', '乙', '丙') });
  await work.submitAudioBatch();
  expect(work.view.getState().notice).toEqual({ text, tone: 'danger' });
  // A refusal is a known outcome, so nothing stays in the journal to bar the next try.
  expect(page.journal()).toEqual([]);

  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(sent);
  expect(work.view.getState().notice?.text).toBe('已提交 2 个音频生成任务，1 个上次已提交。');
  // After a whole batch a press means new audios.
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual([...sent, '甲', '乙', '丙']);
});

test('a text that is added to a finished batch is paid for alone, and a part of it is a new order', async () => {
  const page = presenterPage();
  const work = await page.open();
  work.change({ drafts: draftsOf('甲', '乙') });
  await work.submitAudioBatch();
  // The new text stands first, so the finished ones have to be recognised by what they say and not
  // by their place.
  work.change({ drafts: draftsOf('丙', '甲', '乙') });
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙', '丙']);
  expect(work.view.getState().notice?.text).toBe('已提交 1 个音频生成任务，2 个上次已提交。');
  // A list that holds more than the finished batch adds to it; one that holds only a part of it
  // starts afresh, and 甲 is paid for again.
  work.change({ drafts: draftsOf('甲') });
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙', '丙', '甲']);
  // Other settings make other audios.
  work.change({ speed: 1.2, drafts: draftsOf('甲', '乙') });
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙', '丙', '甲', '甲', '乙']);
});

test('a text that stands twice in the list is spoken once with every press', async () => {
  const page = presenterPage();
  const work = await page.open();
  // Three drafts make two requests, since equal texts are merged within a press. The second press
  // finds the batch complete and orders both anew.
  work.change({ drafts: draftsOf('甲', '乙', '甲') });
  for (const sent of [
    ['甲', '乙'],
    ['甲', '乙', '甲', '乙'],
  ]) {
    await work.submitAudioBatch();
    expect(work.view.getState().notice?.text).toBe('已提交 2 个音频生成任务。');
    expect(page.sentTexts()).toEqual(sent);
  }
});

test('a press for which the points don’t suffice pays for nothing that is being made already', async () => {
  const page = presenterPage();
  const work = await page.open();
  page.answers.status = 'running';
  work.change({ drafts: draftsOf('甲', '乙') });
  await work.submitAudioBatch();
  // The first batch is complete, so this press begins a new one. It stops at the refused 甲 and
  // doesn't send 乙; the third press then orders both, which gives five requests.
  page.answers.refuse = failOnce('甲', refusal(402, '点数不足，请充值后再试'));
  await work.submitAudioBatch();
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙', '甲', '甲', '乙']);
});

test('when this computer holds back the second text, the next press doesn’t pay for the first one again', async () => {
  const page = presenterPage();
  const work = await page.open();
  const journal = 'plrn.digitalHuman.pending.account-7';
  // Spoils the journal after 甲 has left. The record of 乙 can then not be written, and without a
  // record it isn't sent.
  page.answers.reply = async () => page.storage.setItem(journal, 'cut');
  work.change({ drafts: draftsOf('甲', '乙') });
  await work.submitAudioBatch();
  page.answers.reply = async () => undefined;
  // The repaired journal is empty and says nothing of 甲, so the page has to know from its own
  // memory that 甲 was ordered.
  page.storage.setItem(journal, '[]');
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙']);
});

test('a press after an audio was removed orders that one alone', async () => {
  const page = presenterPage();
  const work = await page.open();
  work.change({ drafts: draftsOf('甲', '乙', '丙') });
  await work.submitAudioBatch();
  const removed = work.view.getState().audios.find(({ script_text: text }) => text === '乙');
  // Removing 乙 takes it out of the finished batch, which is thereby incomplete. The next press
  // fills that gap alone, and the one after it orders all three again.
  await work.hideAudioRecord(removed ?? {});
  await work.submitAudioBatch();
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙', '丙', '乙', '甲', '乙', '丙']);
});

// With two texts nothing is left over once 乙 is found, so the notice goes. With three, the lost
// reply of 乙 has kept 丙 from leaving, and the notice stays without its busy tone.
test.each([
  ['ends when it is found', ['甲', '乙'], undefined],
  ['stays while others are not sent', ['甲', '乙', '丙'], { text: confirming, tone: 'info' }],
])('the notice about an unconfirmed order %s, whatever else is done', async (_name, texts, atLast) => {
  const page = presenterPage();
  const work = await page.open();
  page.answers.status = 'running';
  page.answers.reply = async ({ script_text: text }) => {
    if (text === '乙') throw lostReply();
  };
  work.change({ drafts: draftsOf(...texts) });
  await work.submitAudioBatch();
  await settled();
  page.answers.status = 'succeeded';
  // This finishes 甲, which is no reason to drop the notice about 乙.
  await work.queryUnfinished();
  expect(work.view.getState().notice?.text).toBe(confirming);
  await work.recoverDigitalHumanPending(never);
  await settled();
  expect(work.view.getState().notice).toEqual(atLast);
});

test('an audio that was removed doesn’t come back with a late reply', async () => {
  const page = presenterPage();
  const work = await page.open();
  page.answers.status = 'running';
  work.change({ script: '甲' });
  await work.submitAudioBatch();
  await settled();
  const [audio = {}] = work.view.getState().audios;
  // The removal falls between the question and its answer, so the answer carries a task that is no
  // longer listed and must not be put back.
  page.answers.query = () => work.hideAudioRecord(audio);
  await work.queryUnfinished();
  expect(work.view.getState().audios).toEqual([]);
});

test('signing out stops the rest, and the last reply still settles its entry', async () => {
  const page = presenterPage();
  const work = await page.open();
  page.answers.reply = async ({ script_text: text }) => {
    // The account ends after 乙 was sent but before its reply is handled. 丙 must not leave any
    // more, while the record of 乙 still has to be removed, or it would bar that text later.
    if (text === '乙') beginAccountScope(null);
  };
  work.change({ drafts: draftsOf('甲', '乙', '丙') });
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲', '乙']);
  expect(page.journal()).toEqual([]);
});

test('written texts are kept when a later one fails, and signing out stops the writing', async () => {
  const page = presenterPage();
  const work = await page.open();
  // A comma inside a price stays when exactly three digits follow, as in ¥1,299. In 1,2000 four
  // follow, so the text is split there. The 150 seconds are cut to 120.
  work.change({ productName: '杯子', sellingPoints: '到手价¥1,299,轻；充电 1,2000 次', scriptCount: 3, seconds: 150 });
  // The request under way is already counted in page.sent, so the third one is refused and two
  // texts remain.
  page.answers.refuse = () => {
    if (page.sent.length === 3) throw refusal(422);
  };
  await work.generatePresenterScripts();
  expect(work.view.getState()).toMatchObject({ script: '文案 1', notice: { tone: 'danger' } });
  expect(work.view.getState().drafts.map(({ text }) => text)).toEqual(['文案 1', '文案 2']);
  expect(page.sent[1]).toMatchObject({
    selling_points: ['到手价¥1,299', '轻', '充电 1', '2000 次'],
    target_duration_seconds: 120,
    user_requirement: '请生成第 2 条不同角度的口播文案，避免和同批其他文案重复。',
  });

  page.answers.refuse = () => {
    beginAccountScope(null);
  };
  await work.generatePresenterScripts();
  // Three requests from before and one from this press: the sign-out during that one keeps the
  // other two back.
  expect(page.sent).toHaveLength(4);
});

// The columns are the action, the text before, what is typed while waiting, what the field holds
// in the end and the notice. A new text takes the field only when nothing is lost by it: 清单里的 also
// stands in the list, and a rewrite replaces the very text it was made from. Anything typed
// meanwhile stays.
test.each([
  ['generatePresenterScripts', '自己写的', '', '自己写的', '已生成 1 条文案，放在文案清单中，本次消耗 0.2 点。'],
  ['generatePresenterScripts', '', '边等边写', '边等边写', '已生成 1 条文案，放在文案清单中，本次消耗 0.2 点。'],
  ['generatePresenterScripts', '清单里的', '', '文案 1', '已生成 1 条文案，本次消耗 0.2 点。'],
  ['rewritePresenterScript', '自己写的', '改了一半', '改了一半', '文案已改写，放在文案清单中，本次消耗 0.2 点。'],
  ['rewritePresenterScript', '自己写的', '', '文案 1', '文案已改写，本次消耗 0.2 点。'],
] as const)(
  '%s over "%s", with "%s" typed meanwhile, leaves "%s" in the field',
  async (write, before, meanwhile, left, said) => {
    const page = presenterPage();
    const work = await page.open();
    work.change({ productName: '杯子', sellingPoints: '轻', script: before, drafts: draftsOf('清单里的') });
    page.answers.reply = async () => {
      if (meanwhile) work.change({ script: meanwhile });
    };
    await work[write]();
    expect(work.view.getState()).toMatchObject({ script: left, notice: { text: said } });
    // Wherever the field ends up, the new text goes to the front of the list, so a paid text is
    // kept in each case.
    expect(work.view.getState().drafts.map(({ text }) => text)).toEqual(['文案 1', '清单里的']);
  },
);

test('a text whose reply got lost may have cost points, and its seller reads that', async () => {
  const page = presenterPage();
  const work = await page.open();
  page.answers.reply = async () => Promise.reject(lostReply());
  work.change({ productName: '杯子', sellingPoints: '轻', script: '甲', rewriteInstruction: '短一点' });
  for (const write of [work.generatePresenterScripts, work.rewritePresenterScript]) {
    await write();
    // The request had left, so the notice can't promise that it was free. No text came, so the
    // field keeps its own.
    expect(work.view.getState()).toMatchObject({ script: '甲', notice: { text: '连接中断，本次可能已扣点' } });
  }
});

// A record, a list with an incomplete entry and no JSON at all. Each might stand for an order that
// is still open, so writing over it could let that one be paid for twice.
test.each(['{}', '[{"kind":"tts"}]', 'cut'])('a journal that holds %s is kept, and nothing leaves', async (text) => {
  const page = presenterPage();
  page.storage.setItem('plrn.digitalHuman.pending.account-7', text);
  const work = await page.open();
  work.change({ script: '甲' });
  await work.submitAudioBatch();
  expect(work.view.getState().notice?.text).toBe('本地任务记录需修复，已保留原记录，本次未提交。');
  expect([page.sent, page.storage.getItem('plrn.digitalHuman.pending.account-7')]).toEqual([[], text]);
});

test('on a full disk nothing leaves, and the same text can be ordered once there is room', async () => {
  const page = presenterPage();
  const work = await page.open();
  // The desktop bridge is asked about room before anything is written. The empty journal below
  // shows that the order was stopped ahead of its record, which is why the same text isn't barred
  // afterwards.
  const hasRoomForRecords = vi.fn(async () => false);
  vi.stubGlobal('window', { pelorin: { hasRoomForRecords } });
  work.change({ script: '甲' });
  await work.submitAudioBatch();
  expect(work.view.getState().notice?.text).toContain('磁盘空间不足');
  expect([page.sent, page.journal()]).toEqual([[], []]);
  hasRoomForRecords.mockResolvedValue(true);
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['甲']);
  // The other tests here expect no such window, and no afterEach in this file removes it.
  vi.unstubAllGlobals();
});

test('a full store lets nothing leave', async () => {
  const page = presenterPage();
  const work = await page.open();
  // Here the store itself takes no more, so writing the record fails, and without a record nothing
  // is sent.
  page.storage.room = 0;
  work.change({ script: '甲' });
  await work.submitAudioBatch();
  expect(page.sent).toEqual([]);
});

/**
 * Brings a page to the point where one press orders films: the audios are made and ticked, a
 * portrait is there and its use is confirmed. The newest audio stands first, so after 甲 and 乙 the
 * films are ordered as 乙, 甲.
 */
async function pageWithAudios(...texts: string[]) {
  const page = presenterPage();
  const work = await page.open();
  work.change({ drafts: draftsOf(...texts) });
  await work.submitAudioBatch();
  await settled();
  work.selectAudios(work.view.getState().audios.map(({ task_id: id }) => String(id)));
  // Some computers know no type for it.
  await work.uploadAvatarImage([new File([''], 'me.webp')]);
  work.change({ isAuthorized: true });
  // Forgets the requests for the audios, so the tests count only those for films.
  page.sent.length = 0;
  return { page, work };
}

test('a video is made from each ticked audio, once', async () => {
  const { page, work } = await pageWithAudios('甲', '乙');
  await work.submitVideoBatch();
  // Object.keys keeps the order in which the keys were set, so an added, renamed or moved key
  // shows up here.
  expect(Object.keys(page.sent[0] ?? {})).toEqual([
    'client_request_id',
    'script',
    'script_text',
    'voice_id',
    'speed',
    'volume',
    'avatar_image_url',
    'aspect_ratio',
    'subtitle_enabled',
    'subtitle_style',
    'authorization_confirmed',
  ]);
  expect(page.sentTexts()).toEqual(['乙', '甲']);
  await settled();
  const { videos, notice } = work.view.getState();
  expect(notice).toEqual({ text: '已提交 2 个视频合成任务。', tone: 'success' });
  expect(videos.map(({ status }) => status)).toEqual(['succeeded', 'succeeded']);
});

test('films of one press keep their places while they are made', async () => {
  const { page, work } = await pageWithAudios('甲', '乙', '丙');
  page.answers.status = 'running';
  await work.submitVideoBatch();
  const places = () => newestFirst(work.view.getState().videos).map(({ script_text: text }) => text);
  // The places right after the press are the measure. A query that changed what newestFirst sorts
  // by would make the cards jump while the seller is watching.
  const atFirst = places();
  await work.queryUnfinished();
  expect(places()).toEqual(atFirst);
});

test('an audio that is ticked besides those of a finished batch is paid for alone, and the others are named', async () => {
  const { page, work } = await pageWithAudios('甲', '乙');
  const audios = work.view.getState().selectedAudioIds;
  // Only 乙, the first in the list, is ordered here. The second press has both ticked and sends 甲
  // alone.
  work.selectAudios(audios.slice(0, 1));
  await work.submitVideoBatch();
  work.selectAudios(audios);
  await work.submitVideoBatch();
  expect(page.sentTexts()).toEqual(['乙', '甲']);
  expect(work.view.getState().notice?.text).toBe('已提交 1 个视频合成任务，1 个上次已提交。');
});

test('a film that was refused shows as such until the same is ordered anew, and no longer', async () => {
  const { page, work } = await pageWithAudios('甲', '乙', '丙');
  const states = () => newestFirst(work.view.getState().videos).map(({ script, status }) => `${script} ${status}`);
  const noPoints = () => failOnce('乙', refusal(402, '点数不足，请充值后再试'));
  page.answers.refuse = noPoints();
  await work.submitVideoBatch();
  await settled();
  // 丙 is made, 乙 is refused and ends the batch, so 甲 was not sent and has no card.
  expect(states()).toEqual(['乙 failed', '丙 succeeded']);
  page.answers.refuse = noPoints();
  await work.submitVideoBatch();
  // The second refusal takes the place of the first one, so 乙 has one failed card and not two.
  expect(states()).toEqual(['乙 failed', '丙 succeeded']);
  // Another ratio makes another order, so the new film of 乙 stands beside the failed card instead
  // of replacing it.
  work.change({ ratio: '1:1' });
  work.selectAudios(work.view.getState().selectedAudioIds.slice(1, 2));
  await work.submitVideoBatch();
  await settled();
  expect(states()).toEqual(['乙 succeeded', '乙 failed', '丙 succeeded']);
});

test('an earlier video is made again from its own audio, whatever else is ticked', async () => {
  const { page, work } = await pageWithAudios('甲', '乙');
  await work.submitVideoBatch();
  await settled();
  const earlier = work.view.getState().videos.find(({ script }) => script === '甲');
  await work.refillFromHistory(earlier ?? {});
  // Taking over an earlier film withdraws the confirmation, so it has to be given again before the
  // press.
  work.change({ isAuthorized: true });
  await work.submitVideoBatch();
  expect(page.sentTexts()).toEqual(['乙', '甲', '甲']);
});

test('an earlier video is made again at the first press, also when another one of its batch was refused', async () => {
  const { page, work } = await pageWithAudios('甲', '乙');
  // The refused 甲 leaves the batch unfinished. The next press would normally pass over 乙 as
  // already ordered, but taking it over from the history asks for a new film.
  page.answers.refuse = failOnce('甲', refusal(402));
  await work.submitVideoBatch();
  await settled();
  const earlier = work.view.getState().videos.find(({ script }) => script === '乙');
  const makeAgain = async () => {
    await work.refillFromHistory(earlier ?? {});
    work.change({ isAuthorized: true });
    await work.submitVideoBatch();
  };
  page.answers.reply = async () => Promise.reject(lostReply());
  await makeAgain();
  const sent = ['乙', '甲', '乙'];
  expect(page.sentTexts()).toEqual(sent);
  // Nobody knows what became of that one.
  await makeAgain();
  // The repeated order lost its reply and may have been paid for, so asking for the same film once
  // more sends nothing.
  expect(page.sentTexts()).toEqual(sent);
});

test('a video whose reply is late is looked up, and a refused one says why', async () => {
  const { page, work } = await pageWithAudios('甲');
  // Unlike a lost reply, a reply that is late makes the page look for the task within the same
  // press, so the journal is already empty afterwards.
  page.answers.reply = async () => Promise.reject(timeUp());
  await work.submitVideoBatch();
  expect(work.view.getState().notice?.text).toBe('视频提交响应超时，已找回 1 个任务并继续查询结果。');
  expect([page.journal(), work.view.getState().videos.length]).toEqual([[], 1]);
  // The film that was found counts as the one ordered, so this press sends nothing.
  await work.submitVideoBatch();
  expect(page.sent).toHaveLength(1);

  page.answers.refuse = () => {
    throw refusal(403, '人物图片不可用于合成');
  };
  // With the old ratio nothing would be sent; the change makes a new order that can be refused.
  work.change({ ratio: '1:1' });
  await work.submitVideoBatch();
  // A refused film still gets a card that shows the failure, but no record in the journal, since
  // its outcome is known.
  expect(work.view.getState().videos[0]).toMatchObject({ status: 'failed', current_step: '提交失败' });
  expect(page.journal()).toEqual([]);
});

test('a late reply ends the batch, and the notice says that the others can still be ordered', async () => {
  const { page, work } = await pageWithAudios('甲', '乙');
  page.answers.reply = async () => Promise.reject(timeUp());
  await work.submitVideoBatch();
  // The film of 甲 was not ordered, although the task of 乙 has been found. The notice therefore
  // adds that the rest can still be sent, and its tone is not that of success.
  expect(page.sent).toHaveLength(1);
  expect(work.view.getState().notice).toEqual({
    text: '视频提交响应超时，已找回 1 个任务并继续查询结果。其他内容仍可继续提交。',
    tone: 'info',
  });
});

test('a request without an answer stays barred, and pressing again is no success', async () => {
  const { page, work } = await pageWithAudios('甲');
  page.answers.reply = async () => Promise.reject(lostReply());
  await work.submitVideoBatch();
  await work.submitVideoBatch();
  expect(page.sent).toHaveLength(1);
  const refused = '没有重复提交：1 个原任务仍在查询。';
  expect(work.view.getState().notice).toEqual({ text: refused, tone: 'info' });
  // Time doesn't lift the bar. After 20 minutes the notice merely adds that a changed setting
  // makes a new order, which costs points again.
  page.time.passed = 20 * 60_000;
  await work.submitVideoBatch();
  expect(page.sent).toHaveLength(1);
  expect(work.view.getState().notice?.text).toBe(`${refused}改动任一设置可重新提交，会重新扣点。`);
  await work.recoverDigitalHumanPending(never);
  expect(work.view.getState().videos.map(({ task_id: id }) => id)).toEqual(['dhv_1']);
  // Else the order would stand beside its video, waiting for ever.
  expect(work.view.getState().currentVideo?.id).toBe('dhv_1');
});

test('an order whose reply names no task waits for the search, which finds it', async () => {
  const { page, work } = await pageWithAudios('甲');
  // The reply arrives in good order but without an id, so the page can't follow the task. The
  // order is treated as open: its record stays and a card waits in its place.
  page.answers.namesTasks = false;
  await work.submitVideoBatch();
  expect(work.view.getState().notice?.tone).toBe('busy');
  expect([page.journal().length, work.view.getState().videos[0]?.current_step]).toEqual([1, '等待服务端接收']);
  await work.recoverDigitalHumanPending(never);
  await settled();
  expect([page.journal(), work.view.getState().notice]).toEqual([[], undefined]);
  // The film that was found replaces the waiting card, so there is one entry and not two.
  expect(work.view.getState().videos).toMatchObject([{ task_id: 'dhv_1', status: 'succeeded' }]);
});

test('no portrait but a picture is taken, and a blank text is not spoken', async () => {
  const page = presenterPage();
  const work = await page.open();
  await work.uploadAvatarImage([new File([''], 'a.wav', { type: 'audio/wav' })]);
  expect(work.view.getState()).toMatchObject({
    portrait: undefined,
    notice: { text: '请上传 JPG、PNG 或 WebP 图片。' },
  });
  // Two pictures for a single place: the first is taken and the other is counted in the notice.
  await work.uploadAvatarImage(['a', 'b'].map((name) => new File([''], `${name}.png`, { type: 'image/png' })));
  expect(work.view.getState()).toMatchObject({
    portrait: { name: 'a.png' },
    notice: { text: '数字人图片已就绪，可进行质检。超出数量，已略过 1 个文件。' },
  });
  // An ideographic space and a line break, which count as blank just like ordinary spaces.
  work.change({ script: '　\n' });
  await work.submitAudioBatch();
  expect(work.view.getState().notice?.text).toBe('请先填写或生成口播文案。');
  work.change({ script: '你好' });
  // A change takes away the notice that asked for it.
  expect(work.view.getState().notice).toBeUndefined();
  expect(page.sent).toEqual([]);
});

test('an earlier video takes the place of a text that stands nowhere else only when the seller agrees', async () => {
  const { page, work } = await pageWithAudios('甲', '乙');
  await work.submitVideoBatch();
  await settled();
  const earlier = work.view.getState().videos.find(({ script }) => script === '甲') ?? {};
  const seller = vi.spyOn(page.answers, 'seller').mockResolvedValue(false);
  work.change({ script: '自己写的', drafts: draftsOf('清单里的') });
  const before = work.view.getState();
  await work.refillFromHistory(earlier);
  // A refusal leaves the whole state as it was, with the field, the ticks and the settings.
  expect(work.view.getState()).toEqual(before);
  seller.mockResolvedValue(true);
  await work.refillFromHistory(earlier);
  expect(work.view.getState()).toMatchObject({ script: '甲', isAuthorized: false });
  expect(seller).toHaveBeenCalledTimes(2);
  // None of these texts would be lost: the field is empty, holds the same text, or holds one that
  // an audio or the list also has. Spaces around it don't matter, and the seller isn't asked a
  // third time.
  for (const script of ['', '甲', ' 乙\n', '清单里的']) {
    work.change({ script });
    await work.refillFromHistory(earlier);
    expect(work.view.getState().script).toBe('甲');
  }
  expect(seller).toHaveBeenCalledTimes(2);
});

// Only a task that is still running costs points after its deletion, so the other two states come
// without a warning.
test.each([
  ['running', '它还在生成，删除后仍会扣点。'],
  ['done', ''],
  ['failed', ''],
])('before an audio or a film that is %s is deleted, the seller reads "%s"', async (status, body) => {
  const page = presenterPage();
  const work = await page.open();
  // The seller declines, so the test looks at the question alone and nothing is deleted.
  const seller = vi.spyOn(page.answers, 'seller').mockResolvedValue(false);
  await work.hideAudioRecord({ task_id: 'dhtts_1', status });
  await work.hideHistoryRecord({ task_id: 'dhv_1', status });
  expect(seller.mock.calls).toMatchObject([
    [{ title: '确定删除这条音频记录吗？', body }],
    [{ title: '确定删除这条任务记录吗？', body }],
  ]);
});
