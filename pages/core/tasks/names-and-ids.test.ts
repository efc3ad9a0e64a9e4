/*
 * Pins down the small helpers that name folders, files and requests and that give out the claim on
 * a task. Names and ids are compared as exact strings. The claim and the account scope live in
 * modules, so one test can leave them behind for the next.
 */
import { expect, test } from 'vitest';
import { beginAccountScope, registeredTaskScope } from '../base/account-scope.ts';
import { fileBaseName, ownFileStamp, safeFolderName, withMediaEnding } from './file-names.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from './poll-claims.ts';
import { makeClientRequestId } from './request-ids.ts';

// The case of 81 characters ends as 79: once the name is cut, the dot may stand last, so trimming
// has to follow the cutting.
test.each([
  ['a/b:c', 'a_b_c'],
  ['   ', '未命名'],
  ['', '未命名'],
  ['...', '未命名'],
  ['夏装 2024. .', '夏装 2024'],
  ['tab\there', 'tab_here'],
  [`${'长'.repeat(79)}.尾`, '长'.repeat(79)],
  ['CON', 'CON'],
])('the folder of "%s" is "%s"', (text, name) => {
  expect(safeFolderName(text)).toBe(name);
});

test('a file without a name before its ending is some material', () => {
  expect(['a.b.png', '.png', 'photo'].map(fileBaseName)).toEqual(['a.b', 'material', 'photo']);
});

test('of a name that the host gets for a picture, nothing but a real ending can be cut off', () => {
  const names = ['保温杯 1.5L', '保温杯', '主图.v2.JPG', '上脚.mp4'];
  expect(names.map(withMediaEnding)).toEqual(['保温杯 1.5L.jpg', '保温杯', '主图.v2.JPG', '上脚.mp4']);
});

test('a request id belongs to the account that pays', () => {
  beginAccountScope({ actor_user_id: 7 });
  const own = makeClientRequestId('poster');
  // An account handed over goes before the signed-in one, and the id 0 gives no scope.
  const given = makeClientRequestId('poster', { actor_user_id: 9 });
  const nobody = makeClientRequestId('poster', { actor_user_id: 0 });
  expect(own).toMatch(/^poster-\d{13}-[0-9a-f]{8}$/);
  expect([own, given, nobody].map(registeredTaskScope)).toEqual(['actor-7', 'actor-9', '']);
});

test('the images of one submission have names of their own, which stay', () => {
  // Month 11 is December, since months count from 0. The image number is added to the hexadecimal
  // part, which wraps: ffffff plus 1 gives 000000, plus 2 gives 000001.
  const id = `multi-image-${new Date(2026, 11, 25, 4, 5, 6, 7).getTime()}-ffffffff`;
  const names = [id, `${id}-1`, `${id}-2`, 'r'].map(ownFileStamp);
  const time = '20261225040506007';
  expect(names).toEqual([`${time}_ffffff`, `${time}_000000`, `${time}_000001`, '']);
});

test('only one loop follows a task', () => {
  expect([acquireBatchPollTask('t1'), acquireBatchPollTask('t1'), acquireBatchPollTask('')]).toEqual([
    true,
    false,
    false,
  ]);
  releaseBatchPollTask('t1');
  expect(acquireBatchPollTask('t1')).toBe(true);
  // Given back, so that no claim outlives the test.
  releaseBatchPollTask('t1');
});
