/*
 * Runs the readers of replies, lists, flags and loose columns over small samples and pins where
 * they differ: what counts as filled, whether `data` or the top level is searched first, and what
 * an undecided value gives. The tables put rival values side by side, so a changed search order
 * shows up as a wrong result.
 */
import { expect, test } from 'vitest';
import { firstFlagField, looseBoolean, noticeFlag } from './flags.ts';
import { looseField, looseFlagField, looseNumberField } from './loose-fields.ts';
import {
  historyItemsFromPayload,
  listFromReply,
  notificationItemsFromReply,
  objectRecordsFromPayload,
  subaccountsFromResponse,
  templatesFromReply,
} from './reply-lists.ts';
import {
  firstNonBlankValue,
  firstPresentField,
  firstTextField,
  numericFromResponse,
  recordText,
  stringFromResponse,
} from './reply-readers.ts';

test('each reader has its own idea of a filled field', () => {
  // Puts one record through five readers with the same keys; the expected lists below follow the
  // order of the readers here.
  const read = (record: object) => {
    const keys = ['a', 'b', 'c'];
    return [stringFromResponse, recordText, firstTextField, firstPresentField, firstNonBlankValue].map((reader) =>
      reader(record, keys),
    );
  };
  // The 0 is a hit for readers that take numbers, while `firstTextField` passes over it to x.
  // `firstPresentField` already stops at the blanks in a and trims them to ''.
  expect(read({ a: '  ', b: 0, c: ' x ' })).toEqual(['0', '0', 'x', '', 0]);
  expect(read({ a: '', b: ' y ', c: 1 })).toEqual([' y ', 'y', 'y', 'y', ' y ']);
  // A boolean is neither text nor number, so the first two readers go on to 2 and `firstTextField`
  // finds nothing; the last two accept true.
  expect(read({ a: null, b: true, c: 2 })).toEqual(['2', '2', '', 'true', true]);
  expect(read({ a: null })).toEqual(['', '', '', '', undefined]);
});

test('a number may stand in data or beside it, and none is not 0', () => {
  // The empty text in `data` is no hit, so the search goes on to '3.5' beside it.
  expect(numericFromResponse({ data: { points: '' }, points: '3.5' }, ['points'])).toBe(3.5);
  expect(numericFromResponse({ data: { points: '1' }, points: '3.5' }, ['points'])).toBe(1);
  expect(numericFromResponse({ points: 'many' }, ['points'])).toBeUndefined();
  // `Number('')` would be 0; the reader checks for the empty text first and gives undefined.
  expect(numericFromResponse({}, ['points'])).toBeUndefined();
});

/**
 * Two different records, so that a result tells which of two rival lists was taken.
 */
const [a, b] = [{ id: 'a' }, { id: 'b' }];

test.each([
  ['tickets: the first name wins, data before top', { data: { list: [a] }, tickets: [b], list: [b] }, 'tickets', [b]],
  ['tickets: data before top for one name', { data: { tickets: [a] }, tickets: [b] }, 'tickets', [a]],
  ['tickets: bare list, only records', [a, null, 'x', [b]], 'tickets', [a]],
  ['subaccounts: data is the list', { data: [a], rows: [b] }, 'subaccounts', [a]],
  ['subaccounts: top level when data has none', { data: { total: 1 }, rows: [b] }, 'subaccounts', [b]],
  ['history: never looks into data', { data: { items: [a] }, tasks: [b] }, 'history', [b]],
  ['notices: top before data', { data: { items: [a] }, messages: [b] }, 'notices', [b]],
  ['notices: data', { data: { notices: [a] } }, 'notices', [a]],
  ['templates: data before top', { data: { list: [a] }, templates: [b] }, 'templates', [a]],
  ['collector: named list at the top before data', { data: [a], items: [b] }, 'collector', [b]],
  ['collector: data is the list', { data: [a] }, 'collector', [a]],
  ['collector: list inside data', { data: { items: [a] } }, 'collector', [a]],
  ['collector: nothing', 'gone', 'collector', []],
] as const)('%s', (_title, reply, kind, expected) => {
  // The keys match the third column of the table. Readers that take names are wrapped with fixed
  // ones.
  const readers = {
    tickets: (value: unknown) => objectRecordsFromPayload(value, ['tickets', 'list']),
    subaccounts: subaccountsFromResponse,
    history: historyItemsFromPayload,
    notices: notificationItemsFromReply,
    templates: templatesFromReply,
    collector: (value: unknown) => listFromReply(value, ['items']),
  };
  expect(readers[kind](reply)).toEqual(expected);
});

test.each([
  // value, notice read, switch on (else on), plain flag (else undecided)
  [true, true, true, true],
  [1, false, true, true],
  [0, false, false, false],
  [-1, false, true, false],
  [' READ ', true, true, undefined],
  ['off', false, false, undefined],
  ['No', false, false, false],
  ['y', false, true, true],
  [' ', false, true, undefined],
  [null, false, true, undefined],
])('the flag %j', (value, notice, on, plain) => {
  expect(noticeFlag({ flag: value }, ['flag'])).toBe(notice);
  expect(firstFlagField({ flag: value }, ['flag'], true)).toBe(on);
  // Asked with both fallbacks: an undecided value returns each of them, as [true, false], while a
  // decided one gives the same answer twice.
  expect([looseBoolean(value, true), looseBoolean(value, false)]).toEqual([plain ?? true, plain ?? false]);
});

test('the first flag that says anything decides', () => {
  // The true under `isRead` comes last and must not win over the fields before it.
  expect(noticeFlag({ is_read: 1, read: 'no', isRead: true }, ['is_read', 'read', 'isRead'])).toBe(false);
});

test('columns of a spreadsheet are found under any spelling', () => {
  const row = { 'Batch-ID': ' ', rank_type: 3, 首次上榜: '非首次', total: '' };
  // `Batch-ID` and `batchId` both become `batchid`. Its blank value ends the search, so the 3
  // under `rank_type` isn't reached.
  expect(looseField(row, ['batchId', 'rankType'])).toBe('');
  expect(looseField(row, ['missing', 'Rank Type'])).toBe('3');
  expect(looseFlagField(row, ['首次上榜'])).toBe(false);
  expect(looseFlagField(row, ['rankType'])).toBeNull();
  // The column exists but is empty, which gives the fallback 5 and not 0.
  expect(looseNumberField(row, ['total'], 5)).toBe(5);
});
