import { expect, test } from 'vitest';
import { draftsOf, presenterPage, refusal, settled } from './presenter-page.fixture.ts';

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
