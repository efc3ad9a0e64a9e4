/*
 * Checks that the page keeps the seller's words and orders what it says it will. Most of the tests
 * follow a text from the field into the list of drafts and on to the orders, where corrections,
 * lost replies and refusals could lose or repeat it. The last ones look at the voice in use, the
 * check of a photo and the reasons given when no text comes back. The fixture plays the service:
 * `page.answers` sets its replies, and `page.sent` keeps what it was asked.
 */
import { expect, test } from 'vitest';
import { draftsOf, lostReply, presenterPage, refusal, settled } from './presenter-page.fixture.ts';

/**
 * Its controller is dropped at once, so nothing can abort this signal.
 */
const never = new AbortController().signal;

/** The page after the service has written texts for the seller, of which the first is in the field. */
async function pageWithWritten(count = 1) {
  const page = presenterPage();
  const work = await page.open();
  work.change({ productName: '杯子', sellingPoints: '轻', scriptCount: count });
  await work.generatePresenterScripts();
  // Forgets the requests made so far, so that the tests see only their own. The array is emptied
  // in place because the fixture holds the same one.
  page.sent.length = 0;
  const listed = () => work.view.getState().drafts.map(({ text }) => text);
  return { page, work, listed };
}

test('what the seller makes of a written text is voiced in its place, and an empty field gives the earlier words back', async () => {
  const { page, work, listed } = await pageWithWritten(2);
  work.change({ script: ' 只要¥89 ' });
  // The correction takes the place of 文案 1, without the blanks around it, and doesn't become a
  // third text.
  expect(listed()).toEqual(['只要¥89', '文案 2']);
  work.change({ script: ' ' });
  expect(listed()).toEqual(['文案 1', '文案 2']);
  work.change({ script: '只要¥89' });
  await work.submitAudioBatch();
  expect(page.sentTexts()).toEqual(['只要¥89', '文案 2']);
  work.change({ script: '只要¥79' });
  work.change({ script: '' });
  // An empty field gives back the words that were voiced last, 只要¥89, and no longer 文案 1.
  expect(listed()).toEqual(['只要¥89', '文案 2']);
});

test.each([
  ['another text is written', '文案 1'],
  ['it is rewritten', '文案 1'],
  ['an earlier film is made again', '以前的'],
])('a corrected text stays in the list when %s', async (way, field) => {
  const { work, listed } = await pageWithWritten();
  work.change({ script: '只要¥89' });
  if (way === 'another text is written') await work.generatePresenterScripts();
  else if (way === 'it is rewritten') await work.rewritePresenterScript();
  else
    await work.refillFromHistory({ task_id: 'dhv_9', script: '以前的', avatar_image_url: 'https://a', voice_id: 'v1' });
  expect(work.view.getState().script).toBe(field);
  expect(listed()).toContain('只要¥89');
  // Typing goes on in the text that now stands in the field. It must not write over the corrected
  // one, which was in the field before.
  work.change({ script: '下一条' });
  expect(listed()).toContain('只要¥89');
});

test('what is added to the list stays as it is, and the text that it was made of does, too', async () => {
  const { work, listed } = await pageWithWritten();
  work.change({ script: '只要¥89' });
  work.addCurrentScriptToDrafts();
  work.change({ script: '下一条' });
  // Adding puts the corrected text first as an entry of its own, and 文案 1 returns to the place
  // where the correction stood.
  expect(listed()).toEqual(['只要¥89', '文案 1']);
});

test('once the list is voiced, a new text is voiced alone, also while nobody knows what became of the last order', async () => {
  const page = presenterPage();
  const work = await page.open();
  work.change({ drafts: draftsOf('甲', '乙'), script: '丙' });
  await work.submitAudioBatch();
  // 丙 stands in the field but isn't sent, because the list still has texts without an audio.
  expect(page.sentTexts()).toEqual(['甲', '乙']);
  page.answers.reply = async () => Promise.reject(lostReply());
  await work.submitAudioBatch();
  page.answers.reply = async () => undefined;
  work.change({ script: '丁' });
  await work.submitAudioBatch();
  // With nothing new in it, a press makes the same again.
  await work.submitAudioBatch();
  // 丙 was sent once and its reply was lost. Neither later press repeats it: the first sends the
  // new 丁, and the second sends 丁 again.
  expect(page.sentTexts()).toEqual(['甲', '乙', '丙', '丁', '丁']);
});

test('what the seller reads before a press speaks of what it orders', async () => {
  const page = presenterPage();
  const work = await page.open();
  const due = () => work.audiosDue().map(({ text }) => text);
  work.change({ drafts: draftsOf('甲') });
  await work.submitAudioBatch();
  work.change({ drafts: draftsOf('乙', '甲'), script: '丙' });
  // 甲 has its audio, so 乙 alone is due, and the page says that the text in the field isn't part of
  // the press.
  expect([due(), work.leftOutText()]).toEqual([['乙'], '将为文案清单中的 1 条文案配音，不含当前文案']);
  page.answers.reply = async () => Promise.reject(lostReply());
  await work.submitAudioBatch();
  // The order for 乙 is in doubt and is passed over, so it is the turn of the field and nothing is
  // left out any more.
  expect([due(), work.leftOutText()]).toEqual([['丙'], '']);
  work.change({ script: '' });
  // Nobody knows what became of it, so a press orders nothing.
  expect(due()).toEqual([]);
  // Spoils what is stored about the order in doubt. 乙 is due again with no call on `work` in
  // between.
  page.storage.setItem('plrn.digitalHuman.pending.account-7', 'cut');
  expect(due()).toEqual(['乙']);
});

test.each([
  ['voices the earlier text, too, where that is in the list', ['甲'], ['文案 1', '甲']],
  ['voices nothing else where it isn’t', [], ['文案 1']],
])('a press after 改写文案 %s, and the notice says so', async (_name, listed, voiced) => {
  const page = presenterPage();
  const work = await page.open();
  work.change({ drafts: draftsOf(...listed), script: '甲' });
  await work.rewritePresenterScript();
  const { notice } = work.view.getState();
  // The notice has to mention the earlier text exactly when the press would voice it, so both are
  // judged by the same column.
  expect(notice?.text.includes('会一起配音')).toBe(voiced.includes('甲'));
  expect(work.audiosDue().map(({ text }) => text)).toEqual(voiced);
});

test.each([
  ['is taken', undefined, []],
  ['gets lost', lostReply(), []],
  ['is refused', refusal(402), ['dhtts_1']],
])('when an order for audios %s, of the earlier ticks is left what can be meant', async (_name, failure, left) => {
  const page = presenterPage();
  const work = await page.open();
  work.change({ script: '只要¥89' });
  await work.submitAudioBatch();
  await settled();
  work.selectAudios(['dhtts_1']);
  page.answers.status = 'running';
  // A refusal is thrown as the answer to the order, while a lost reply fails only where the reply
  // would come. Only after the refusal is it certain that nothing was ordered, so only then does
  // the earlier tick stay.
  if (failure?.status === 402) {
    page.answers.refuse = () => {
      throw failure;
    };
  } else if (failure) page.answers.reply = async () => Promise.reject(failure);
  work.change({ script: '只要¥79' });
  await work.submitAudioBatch();
  expect(work.view.getState().selectedAudioIds).toEqual(left);
  page.answers.refuse = () => undefined;
  await work.recoverDigitalHumanPending(never);
  // Following up the order afterwards must not change the ticks either.
  expect(work.view.getState().selectedAudioIds).toEqual(left);
});

test('a long list loses only texts that have their audio, the oldest first', async () => {
  const { page, work, listed } = await pageWithWritten(10);
  await work.submitAudioBatch();
  await settled();
  const removed = work.view.getState().audios.find(({ script_text: text }) => text === '文案 9');
  await work.hideAudioRecord(removed ?? {});
  // The list without its ninth entry, 文案 9, whose audio has just been removed. These nine have
  // theirs.
  const written = listed().toSpliced(8, 1);
  page.answers.status = 'running';
  work.change({ script: '还在配音的' });
  work.addCurrentScriptToDrafts();
  await work.submitAudioBatch();
  const silent = ['还在配音的', '文案 9'];

  await work.generatePresenterScripts();
  // Ten new texts and eleven earlier ones make 21, and 20 stay. 文案 10 goes, the last in the list
  // that has its audio; 文案 9 stands near it and stays.
  expect(listed().slice(10)).toEqual(['还在配音的', ...written.slice(0, 8), '文案 9']);
  await work.generatePresenterScripts();
  work.change({ script: '自己写的' });
  work.addCurrentScriptToDrafts();
  // One text of the seller's own, two rounds of ten and the two of `silent` make 23. The list
  // grows past 20 because texts that aren't voiced yet are kept.
  expect(listed()).toHaveLength(23);
  expect(listed().slice(21)).toEqual(silent);
});

test('the first voice that has spoken goes on speaking when the service puts another one before it', async () => {
  const options = { voice_list: [{ voice_id: 'v1' }, { voice_id: 'v2' }] };
  const page = presenterPage(options);
  const work = await page.open();
  work.change({ script: '甲' });
  await work.submitAudioBatch();
  // Changes the object the fixture was given, so the next `loadOptions` finds v0 in first place.
  options.voice_list.unshift({ voice_id: 'v0' });
  await work.loadOptions();
  work.change({ script: '乙' });
  await work.submitAudioBatch();
  expect(page.sent.map(({ voice_id: voice }) => voice)).toEqual(['v1', 'v1']);
});

test.each([
  [{ success: false, message: '未检测到人脸，请重新上传' }, undefined, '未检测到人脸，请重新上传'],
  [{ success: false, passed: false, message: '人脸不清晰' }, { hasPassed: false }, '人脸不清晰'],
])('a photo whose check is answered %j is marked %j', async (reply, portraitCheck, text) => {
  const page = presenterPage();
  const work = await page.open();
  await work.uploadAvatarImage([new File([''], 'a.png', { type: 'image/png' })]);
  page.answers.check = () => reply;
  await work.checkAvatarImage();
  const { portraitCheck: mark, notice } = work.view.getState();
  // Both replies are shown as a failure. Only the one with `passed: false` judges the photo and
  // leaves a mark; the other has no verdict, so the mark stays `undefined`.
  expect([mark, notice]).toEqual([portraitCheck, { text: expect.stringContaining(text), tone: 'danger' }]);
});

test.each([
  [{ success: false, message: '点数不足' }, '点数不足'],
  [{ success: false, script: '', charged_points: 0 }, '服务端未返回'],
  [{ script: '' }, '服务端未返回'],
])('where no text is written because of %j, the seller reads %s', async (reply, reason) => {
  const { page, work } = await pageWithWritten();
  // Returns here instead of throwing, so the object itself is the service's reply.
  page.answers.refuse = () => reply;
  // The methods are called without their object, so they must not depend on `this`.
  for (const write of [work.generatePresenterScripts, work.rewritePresenterScript]) {
    work.change({ rewriteInstruction: '更短' });
    await write();
    // A message from the service reaches the seller. Where there is none, as with an empty script,
    // the page names its own reason.
    expect(work.view.getState().notice?.text).toContain(reason);
  }
});
