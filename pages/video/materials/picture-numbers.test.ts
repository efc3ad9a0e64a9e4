/*
 * Plays sequences of texts and picture lists through followNumbers, handing what it returns to the
 * next step as the form's state would be. After each step namesOthers says whether a warning is
 * due, so a case checks when a warning comes, stays and goes.
 */
import { expect, test } from 'vitest';
import { followNumbers, namesOthers } from './picture-numbers.ts';

/**
 * Each letter of the second entry is the id of a picture, and its place is its number: in 'bc', b
 * is 1 and c is 2.
 */
type Step = [words: string, pictures: string, warns?: 'warns'];

/**
 * Without a, b moves from 2 to 1, and the text names both numbers. Adding c as the new 2 doesn't
 * end the warning: the mentions keep the numbers of 'ab'.
 */
const exchanged: Step[] = [
  ['图1放在图2上', 'ab'],
  ['图1放在图2上', 'b', 'warns'],
  ['图1放在图2上', 'bc', 'warns'],
];

test.each<[string, Step[]]>([
  ['a better photo comes last', exchanged],
  ['other words change nothing', [...exchanged, ['把 图1 放到参考图２上，慢一点', 'bc', 'warns'], ['', 'bc']]],
  ['the numbers are written anew', [...exchanged, ['图2放在图1上', 'bc']]],
  [
    'they are written one after the other',
    [
      ...exchanged,
      ['图放在图2上', 'bc', 'warns'],
      ['图2放在图2上', 'bc', 'warns'],
      ['图2放在图上', 'bc'],
      ['图2放在图1上', 'bc'],
    ],
  ],
  ['words go with the photo, up to the next number', [...exchanged, ['图2上', 'bc', 'warns']]],
  ['another number is added', [...exchanged, ['图3旁边，图1放在图2上', 'bcd', 'warns']]],
  [
    'the last photo is exchanged',
    [
      ['图1放在图2上', 'ab'],
      ['图1放在图2上', 'a'],
      ['图1放在图2上', 'ac'],
    ],
  ],
  [
    'the words speak of another one',
    [
      ['图1发光', 'abc'],
      ['图1发光', 'ac'],
    ],
  ],
  [
    'the words name its new number',
    [
      ['图2发光', 'abc'],
      ['图2发光', 'ac', 'warns'],
      ['图2发光', 'a'],
    ],
  ],
  [
    'the words count seconds',
    [
      ['每张图3秒', 'abcd'],
      ['每张图3秒', 'acd'],
    ],
  ],
  [
    'the photos came after the words',
    [
      ['图1放在图2上', ''],
      ['图1放在图2上', 'ab'],
      ['图1放在图2上', 'b', 'warns'],
    ],
  ],
  ['the photos are out of sight for a while', [...exchanged, ['图1放在图2上', ''], ['图1放在图2上', 'bc', 'warns']]],
  [
    'the new words know the new numbers',
    [
      ['发光', 'ab'],
      ['发光', 'b'],
      ['图1发光', 'bc'],
    ],
  ],
])('%s', (_, steps) => {
  let known: Parameters<typeof followNumbers>[0] = { text: '', mentions: [], first: {} };
  const said = steps.map(([words, pictures]) => {
    known = followNumbers(known, words, [...pictures]);
    return namesOthers(known, [...pictures]);
  });
  // A step without the third entry has to give false, so a needless warning fails too.
  expect(said).toEqual(steps.map(([, , warns]) => warns !== undefined));
});
