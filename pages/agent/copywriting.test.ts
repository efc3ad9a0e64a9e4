/*
 * Pins the text helpers behind the agent's copywriting, the order of its image models and the
 * error thrown when the page store is full.
 */
import { expect, test } from 'vitest';
import { agentImageModelOptions, writeAgentStorage } from './conversation.ts';
import { copyGenerationErrorText } from './copy-runtime.ts';
import { hashtagList, scalarTextList, trimmedTextList } from './copy-texts.ts';

// The two lists differ in two ways. A lone value such as 7 becomes ['7'] in the scalar list but
// gives an empty trimmed list, and a 0 inside an array stays as '0' in the first but is dropped
// from the second.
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
  const versions = agentImageModelOptions.map(({ label }) => label.replace('Ombrix', ''));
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
