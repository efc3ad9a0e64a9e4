/*
 * Checks the plain functions behind the copy pages without rendering anything: reading lists and
 * replies, wording failures, joining a text for the clipboard, and building the request for a
 * script. Most cases feed in a reply in one of the shapes the readers accept and compare the
 * outcome, and the request tests record what a stub client was given.
 */
import { expect, test, vi } from 'vitest';
import { allImageModelOptions } from '../../core/contracts/image-models/catalogue.ts';
import { writeAgentStorage } from '../conversation.ts';
import { contentPlatformOptions, defaultContentDraft } from './content-draft.ts';
import { contentAgentResultText, parseContentAgentReply, requestContentPackage } from './content-package.ts';
import { copyGenerationErrorText } from './copy-runtime.ts';
import { hashtagList, scalarTextList, trimmedTextList } from './copy-texts.ts';
import { parseSocialCopyReply, socialCopyFullText } from './social-copy-reply.ts';
import { outcomeOf } from './use-content-agent.ts';

// Each row holds a value, then what scalarTextList and trimmedTextList make of it. They differ on
// a single value, which only the first accepts, and on 0, which the first keeps as '0' and the
// second drops as empty.
test.each([
  [' 标题 ', ['标题'], []],
  [7, ['7'], []],
  [{ a: 1 }, [], []],
  [
    [' a ', '', 0, null, 3],
    ['a', '0', '3'],
    ['a', '3'],
  ],
])('the texts of %j', (value, scalars, trimmed) => {
  expect([scalarTextList(value), trimmedTextList(value)]).toEqual([scalars, trimmed]);
});

test('topics get their mark once', () => {
  expect(hashtagList([' #通勤 ', '针织'])).toEqual(['#通勤', '#针织']);
});

test('a refusal for lack of points keeps the words of the service', () => {
  expect(copyGenerationErrorText(new Error('主账号余额不足，请先充值'))).toBe('主账号余额不足，请先充值');
});

test('models stand in the order of their versions', () => {
  const versions = allImageModelOptions.map(({ label }) => label.replace('Ombrix', ''));
  expect(versions).toEqual(['2.0', '2.1', '2.5', '3.0', '3.1', '3.5']);
});

test('a full store stops the conversation', () => {
  const full = {
    getItem: () => null,
    setItem() {
      throw new DOMException('full', 'QuotaExceededError');
    },
  };
  expect(() => writeAgentStorage(full, 'key', [])).toThrow('对话保存失败，请释放本地空间后重试；本次操作未继续提交');
});

/**
 * Mixes snake_case and camelCase names, and gives the risk warning as one text instead of a list.
 */
const said = { title_options: ['标题'], body: '正文', topics: ['通勤', '#针织'], riskWarnings: '核对' };

test('the copy of a post is read wherever it stands, and copied as a whole', () => {
  // The charge stands at the top and the estimate inside `data`; both have to be found.
  const reply = { success: true, task_id: 't', charged_points: 1.5, data: { ...said, estimated_points: 2 } };
  const result = parseSocialCopyReply(reply);
  expect(result).toMatchObject({ taskId: 't', chargedPoints: '1.5', estimatedPoints: '2', riskWarnings: ['核对'] });
  // The changed body shows that the copied text follows the seller's edit. There are no picture
  // texts here, so their section is missing, and 通勤 gains the mark that #针织 already has.
  expect(socialCopyFullText({ ...result, body: '改过' }, true)).toBe(
    '抖音图文文案\n\n标题建议：\n标题\n\n正文文案：\n改过\n\n话题标签：\n#通勤 #针织\n\n风险提示：\n核对',
  );
});

test.each([
  [{ success: false, message: '' }, '文案生成失败'],
  [{ success: false, msg: '内容不合规', data: said }, '内容不合规'],
  [{ status: 'FAILED', reason: '稍后再试' }, '稍后再试'],
])('%j is a failure', (reply, message) => {
  expect(() => parseSocialCopyReply(reply)).toThrow(message);
});

test('a reply that says it failed and still brings copy is a result', () => {
  // A failed status throws only when the reply is empty; here the body saves it. An explicit
  // `success: false` would throw all the same, as 内容不合规 shows above.
  expect(parseSocialCopyReply({ status: 'failed', body: '正文' }).body).toBe('正文');
});

test('a script is read under the names that the service has for it', () => {
  const result = parseContentAgentReply({ data: { titles: [], script: '开场', tags: ['a', 'b'] } });
  expect(result).toMatchObject({ status: 'completed', chargedPoints: '0' });
  // The empty list of titles leaves no heading behind.
  expect(contentAgentResultText(result)).toBe('正文/脚本文案：\n开场\n\n话题：a b');
});

test.each([
  [{}, '内容已生成', false],
  [{ message: '文案已完成' }, '文案已完成', false],
  [{ success: false }, '文案生成失败', true],
  [{ success: false, message: '内容生成中断' }, '内容生成中断', true],
])('%j is told as "%s"', (reply, message, hasFailed) => {
  // Words from the service win over the page's own, in success and in failure.
  expect(outcomeOf(parseContentAgentReply(reply))).toEqual({ message, hasFailed });
});

test('what is asked for goes out with its lines of context', async () => {
  const sent: object[] = [];
  // `push` returns the new length, so the stub's reply is a bare number; only what was sent
  // matters here.
  const client = { generateContentPackage: async (form: object) => sent.push(form) };
  const draft = { ...defaultContentDraft, category: '女装', platform: 'taobao', requirement: '真实' };
  await requestContentPackage(client, draft);
  // An emptied duration drops its line, and the material brief goes between the requirement and
  // the platform.
  await requestContentPackage(client, { ...draft, durationSeconds: '', materialBrief: '红裙' });
  expect(sent).toMatchObject([
    { platform: 'douyin', content_type: 'xiaohongshu_note', usage_scene: '真实\n目标平台：淘宝/天猫\n目标时长：30秒' },
    { usage_scene: '真实\n素材说明：红裙\n目标平台：淘宝/天猫' },
  ]);
});

test.each([
  ['小红书', 'xiaohongshu', '目标时长：30秒'],
  ['抖音', 'douyin', '目标时长：30秒'],
  ['通用', 'douyin', '目标平台：通用\n目标时长：30秒'],
])('a text for %s says so where the service has no name for it', async (label, platform, scene) => {
  // Finds the value by the label the seller sees, so the test doesn't depend on how the option is
  // stored.
  const { value = '' } = contentPlatformOptions.find((option) => option.label === label) ?? {};
  const generateContentPackage = vi.fn(async (_form: object) => ({}));
  await requestContentPackage({ generateContentPackage }, { ...defaultContentDraft, platform: value });
  // `lastCall` is the list of arguments, hence the array around the one form.
  expect(generateContentPackage.mock.lastCall).toMatchObject([{ platform, usage_scene: scene }]);
});
