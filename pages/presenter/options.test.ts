/*
 * Checks how loosely shaped replies become what the page offers: switches, voices, emotions,
 * prices, preview clips and the words for an error. Most tests hand a plain object to a reader and
 * compare the result. The last one opens a page and lets two readings of the options overlap.
 */
import { expect, test } from 'vitest';
import { Refusal } from '../core/base/refusal.ts';
import { ApiRequestError } from '../core/base/request-errors.ts';
import { availabilityOf } from './availability.ts';
import { optionsErrorText, presenterErrorText } from './error-text.ts';
import { readPresenterOptions } from './options.ts';
import { presenterPage, timeUp } from './presenter-page.fixture.ts';
import { audioEstimateText, presenterBillingRules } from './prices.ts';
import { groupPresenterVoices, languageOptions, voiceDescription } from './voice-groups.ts';
import { parseVoicePreviewManifest, previewAddress } from './voice-previews.ts';
import { emotionsOfVoice } from './voices.ts';

/**
 * Goes through the whole reader, so finding the list under its name in the reply is tested along
 * with the parsing.
 */
const voices = (list: object[]) => readPresenterOptions({ voice_list: list }).voices;
const everyVoice = { search: '', language: '', gender: '' };

test('a service that closes inside its data says why, and only a true opens videos', () => {
  // The inner false wins over the outer true, and the message beside it becomes the reason for
  // both refusals.
  const closed = readPresenterOptions({ enabled: true, data: { enabled: false, message: '系统升级中' } });
  const { refusals, mayWriteScripts } = availabilityOf(closed, true);
  expect([mayWriteScripts, refusals.script(), refusals.audio()]).toEqual([false, '系统升级中', '系统升级中']);
  // The text 'true' fails the strict comparison. The other switches work the other way round and
  // are on unless they are false.
  expect(readPresenterOptions({ video_generation_enabled: 'true' }).makesVideos).toBe(false);
  expect(availabilityOf(undefined, false).refusals.script()).toBe('请先登录后使用数字人口播。');
});

test('voices stand in the first group that takes them', () => {
  // The voice with a sort_order goes before the one without, although it comes later in the reply,
  // and the case of the gender doesn't matter. The disabled voice and the one without an id appear
  // in no group.
  const list = voices([
    { id: 'late', name: '乙', gender: 'male', language: 'zh-CN' },
    { id: 'early', name: '丙', gender: 'MALE', language: 'zh-CN', sort_order: 5 },
    { id: 'cantonese', name: '少女音色', language: 'zh-HK', language_name: '中文 (粤语)' },
    { id: 'off', enabled: false },
    { id: 'emma', language: 'en', language_name: '英文（美国）', style: 'Calm' },
    { name: 'without an id' },
  ]);
  const groups = groupPresenterVoices(list, everyVoice).map((group) => [group.title, group.voices.map(({ id }) => id)]);
  expect(groups).toEqual([
    ['推荐口播', ['cantonese']],
    ['男声', ['early', 'late']],
    ['更多语言', ['emma']],
  ]);
  // The search ignores case and outer spaces and also looks at the style, which is where 'Calm'
  // stands.
  expect(groupPresenterVoices(list, { ...everyVoice, search: ' CALM ' })).toHaveLength(1);
  expect(languageOptions(list).map(({ label }) => label)).toEqual(['中文普通话', '粤语', '英文美国']);
  expect(list.map(voiceDescription)).toContain('Calm · 英文美国');
});

test('emotions come as words or records, and some voices know only a few', () => {
  // The blank entry is dropped: the expected list has one element, and a list of another length
  // wouldn't match.
  expect(readPresenterOptions({ emotions: ['开心', ' '] }).emotions).toMatchObject([{ id: '开心', enabled: true }]);
  const { emotions } = readPresenterOptions({
    emotion_list: [{ id: 'a' }, { id: 'b', voice_ids: 'v2，v3' }, { id: 'c', enabled: false }],
  });
  // The voice names all three, but b belongs to v2 and v3 by its own list, which is split at a
  // full-width comma, and c is disabled. Both sides have to agree, so a remains.
  const [voice] = voices([{ id: 'v1', supported_emotions: ['a', 'b', 'c'] }]);
  expect(emotionsOfVoice(emotions, voice).map(({ id }) => id)).toEqual(['a']);
});

test('a price of null is none, and each text is billed in whole units', () => {
  const rules = presenterBillingRules({ tts_points_per_unit: null, script_points_per_task: '0.3' });
  // Null gives 0, a number written as text is read as a number, and a missing field takes its
  // usual value.
  expect(rules).toMatchObject({ ttsPointsPerUnit: 0, scriptGeneratePoints: 0.3, ttsCharsPerUnit: 200 });
  const usual = presenterBillingRules(undefined);
  // With 200 characters to a unit, 201 take two units and the short text one: three units at 0.5
  // points each. Counted together, the 202 characters would fill only two units.
  expect(audioEstimateText(['字'.repeat(201), ' 短 '], usual)).toBe('当前约 1.5 点');
  expect(audioEstimateText([' '], usual)).toBe('填写文案后显示预估');
});

test('clips lie in their folder and nowhere else', () => {
  // A leading backslash is taken as a place inside the folder and a path that already names the
  // folder isn't prefixed again. Climbing out or naming another host gives no address.
  const files = { a: '\\a.mp3', b: '../b.mp3', c: 'https://c.example/c.mp3', d: 'digital-human/voice-previews/d.mp3' };
  const previews = parseVoicePreviewManifest({ voices: Object.entries(files).map(([id, file]) => ({ id, file })) });
  expect(Object.keys(files).map((id) => previewAddress(previews, id))).toEqual([
    'digital-human/voice-previews/a.mp3',
    undefined,
    undefined,
    'digital-human/voice-previews/d.mp3',
  ]);
});

const failure = (status: number, message: string) => new ApiRequestError(status, {}, message);
// The second column is what an action shows, the third what the opening page shows. Technical
// words give way to the fallback, while readable ones such as those of the 422 are kept for an
// action but not for the opening.
test.each([
  [failure(0, '服务器连接失败，请稍后重试'), '服务器连接失败，请稍后重试', '服务器连接失败，请稍后重试'],
  [failure(502, '生成服务暂时不可用，请稍后重试'), '生成服务暂时不可用，请稍后重试', '生成服务暂时不可用，请稍后重试'],
  [failure(503, 'processor_not_configured'), '未开通', '数字人口播服务暂未开通，请联系管理员配置。'],
  [
    failure(401, '登录状态已失效，请重新登录后重试'),
    '登录状态已失效，请重新登录后重试',
    '登录状态已失效，请重新登录后重试',
  ],
  [failure(400, 'upstream voice id missing'), '未开通', '数字人口播服务暂未开通，请联系管理员配置。'],
  [new Refusal('图片无法读取：坏图.jpg'), '图片无法读取：坏图.jpg', '数字人口播服务暂未开通，请联系管理员配置。'],
  [failure(422, '文案包含敏感词。'), '文案包含敏感词。', '数字人口播服务暂未开通，请联系管理员配置。'],
])('%s reads as "%s", and as "%s" when the page can’t open', (error, text, whenLoading) => {
  expect([presenterErrorText(error, '未开通'), optionsErrorText(error)]).toEqual([text, whenLoading]);
});

test('a reading that fails late takes nothing from a newer one', async () => {
  const work = await presenterPage().open();
  const { getDigitalHumanOptions } = work.apiClient;
  let fail = (_error: Error) => {};
  // Keeps the first reading open until the test calls fail, so that it can end after the newer
  // one.
  work.apiClient.getDigitalHumanOptions = () => new Promise((_, reject) => (fail = reject));
  const older = work.loadOptions();
  // The real method has to be back before the second reading starts, or that one would hang as
  // well.
  work.apiClient.getDigitalHumanOptions = getDigitalHumanOptions;
  await work.loadOptions();
  fail(timeUp());
  await older;
  expect(work.view.getState()).toMatchObject({ options: { makesVideos: true }, optionsError: '' });
});
