/*
 * Drives a real prompt box through a failed sending, further typing and a late withdrawal, then
 * checks the text that is left. `boxWithReturned` does the shared first steps in conversation 'a',
 * and `text` reads the store afresh at every call.
 */
import { expect, test } from 'vitest';
import { createPromptBox } from './prompt-box.ts';

/** A box in which "做一张图" came back, because nobody knew whether it had arrived. */
function boxWithReturned() {
  const box = createPromptBox();
  box.open('a');
  box.write('做一张图');
  // `withdraw` changes nothing without the record that `giveBack` makes here.
  box.giveBack(box.take());
  return { box, text: () => box.store.getState().text };
}

test.each([
  ['that stands there unchanged', ['做一张图'], ''],
  ['with a blank behind it', ['做一张图 '], ''],
  ['that was changed and changed back', ['做一张图片', '做一张图'], ''],
  ['beside other words', ['做一张图\n背景要蓝色'], '背景要蓝色'],
  ['that became another message', ['做一张图，背景要蓝色'], '做一张图，背景要蓝色'],
])('once its turn is found, nobody can pay again for a text %s', (_what, typed, left) => {
  const { box, text } = boxWithReturned();
  for (const words of typed) box.write(words);
  box.withdraw('a', '做一张图');
  expect(text()).toBe(left);
});

test.each([
  ['one after the other', ['做一张图', '做一张图\n背景要蓝色'], ''],
  ['at once, the last one first', ['做一张图\n背景要蓝色', '做一张图'], ''],
  ['but for the longer one', ['做一张图'], '背景要蓝色'],
])('a text that came back twice goes once its turns are found %s', (_how, found, left) => {
  const { box, text } = boxWithReturned();
  box.write('做一张图\n背景要蓝色');
  // This second `take` carries the first returned text along, so `giveBack` records both again,
  // each with its own `sent`.
  box.giveBack(box.take());
  for (const sent of found) box.withdraw('a', sent);
  expect(text()).toBe(left);
});

test('every conversation keeps what was typed for it', () => {
  const { box, text } = boxWithReturned();
  box.open('b');
  expect(text()).toBe('');
  box.write('你好');
  // Conversation 'a' is hidden now, so its stored text must change and not the '你好' on show.
  box.withdraw('a', '做一张图');
  box.open('a');
  expect(text()).toBe('');
  box.open('b');
  expect(text()).toBe('你好');
});
