/*
 * Checks how a form's contents become a draft key, and how stored tasks with that key decide
 * whether the draft may be sent again. The tasks here are bare objects that carry only the fields
 * the functions read. The last test compares whole sentences, so a change of wording in the shown
 * texts has to be made here too.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { draftHasSentTask, draftSignature, fileSignature, sentDraftText, tasksOfDraft } from './draft-keys.ts';

test('a file counts by what tells it apart, never by its contents', () => {
  const file = new File(['x'], 'a.png', { type: 'image/png', lastModified: 5 });
  expect(draftSignature(['white', fileSignature(file), fileSignature(undefined)], {})).toBe(
    '["white",["a.png",1,5,"image/png"],null]',
  );
  // Size and time that are missing become null and a missing type becomes an empty string, so the
  // list keeps its four places.
  expect(draftSignature(fileSignature({ name: 'b.png' }), {})).toBe('["b.png",null,null,""]');
});

test('a picture that is pasted once more is known again, and another one isn’t', () => {
  const paste = (bytes: string, lastModified: number) =>
    fileSignature(new File([bytes], 'image.png', { lastModified }));
  // Both files are called image.png, for which the time is left out of the key; name, size and
  // type are equal, so 1 and 2 as times make no difference.
  expect(paste('x', 1)).toEqual(paste('x', 2));
  // The size still counts: two bytes against one give different keys.
  expect(paste('xy', 1)).not.toEqual(paste('x', 1));
});

const draft = (id: string, changes: Partial<StoredGenerationTask> = {}, key = 'k') => ({
  id,
  details: { generationDraftKey: key },
  ...changes,
});

test.each<[what: string, changes: Partial<StoredGenerationTask>, isSent: boolean]>([
  ['never sent', { generationSubmissionState: 'unconfirmed' }, false],
  ['refused because of its price', { generationSubmissionState: 'quote_changed' }, false],
  ['perhaps sent', { generationSubmissionState: 'unknown' }, true],
  ['accepted', { taskId: 't' }, true],
])('a draft whose request was %s is with the service: %s', (_what, changes, isSent) => {
  // The second task was accepted but belongs to another draft, and the third has no details at
  // all; neither may count for 'k'.
  const tasks = [draft('1', changes), draft('2', { taskId: 't' }, 'other'), { details: undefined }];
  expect(draftHasSentTask(tasks, 'k')).toBe(isSent);
  expect(tasksOfDraft(tasks, 'k')).toEqual([tasks[0]]);
});

test('a sent draft says why it is not sent again, also when only its pictures are still to be saved', () => {
  const tasks = [draft('1', { taskId: 't', status: '保存失败' }), draft('2', { taskId: 'u' }, 'other')];
  expect(sentDraftText(tasks, 'k')).toBe('保存图片后可再次生成');
  expect(sentDraftText(tasks, 'other', '白底图任务')).toBe('这份白底图任务正在处理，结果会自动更新');
  expect(sentDraftText(tasks, 'new')).toBe('');
  // Its reply got lost, which nobody may ever find out.
  const lost = draft('3', { generationSubmissionState: 'unknown', createdAt: new Date(0).toISOString() }, 'lost');
  // A request of unknown fate that dates from 1970 also gets the advice on how to submit anew and
  // what that costs.
  expect(sentDraftText([lost], 'lost')).toBe('这份任务正在处理，结果会自动更新。改动任一设置可重新提交，会重新扣点');
  // One request of the same draft that left just now is enough to withhold that advice, although
  // the old one is still in the list.
  const sentLater = { ...lost, id: '4', leftAt: new Date().toISOString() };
  expect(sentDraftText([lost, sentLater], 'lost')).toBe('这份任务正在处理，结果会自动更新');
});
