/*
 * Checks which words a card takes from a task: the photo first, then the prompt, with empty ones
 * left out.
 */
import { expect, test } from 'vitest';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { orderWords } from './order-words.ts';

/**
 * The prompt of a request goes before the one in the details.
 */
const sent = (prompt: string) => ({ regenerateRequest: { submitMethod: 'generation', payload: { prompt } } }) as const;
const photo = { details: { photo: '保温杯.jpg' } };

// An empty prompt in the request isn't replaced by another, as the default applies to undefined
// alone. 'white' isn't among the pages listed in orderWords, so even its photo goes unsaid.
test.each([
  ['as ordered', { ...photo, ...sent('放在晨光里') }, ['保温杯.jpg', '放在晨光里']],
  ['that names its photos', sent('把 [参考图:商品图1] 放在 [参考图:场景参考1] 里'), ['把 商品图1 放在 场景参考1 里']],
  [
    'whose photo is still being uploaded',
    { details: { ...photo.details, prompt: '把 [参考图:商品图1] 放在晨光里' } },
    ['保温杯.jpg', '把 商品图1 放在晨光里'],
  ],
  ['of an earlier version, in mid-upload', photo, ['保温杯.jpg']],
  ['that needs no prompt', { page: 'motion_transfer', ...photo, ...sent('') }, ['保温杯.jpg']],
  ['of a page that writes the prompt itself', { page: 'white', ...photo, ...sent('纯白背景') }, []],
])('a card says of a task %s: %j', (_what, task, words) => {
  expect(orderWords(storedTask(task))).toEqual(words);
});
