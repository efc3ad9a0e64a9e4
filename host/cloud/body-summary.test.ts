/*
 * Checks what the log keeps of a request body. The table feeds one body per row to
 * `summarizeRequestBody` as text that isn't binary, and a separate test covers the binary flag,
 * which bypasses JSON parsing.
 */
import { expect, test } from 'vitest';
import { summarizeRequestBody } from './body-summary.ts';

// Some rows pin the order of the rules: `text_image` fits both the word and the media pattern, the
// word rule comes first, and its value 1 is no string, hence `text_image_len: 0`. A list is keyed
// by index, and the number 5 has no entries, which gives `{}`.
test.each<[string, unknown, unknown]>([
  ['nothing', undefined, null],
  ['an empty text', '', null],
  ['bytes', new Uint8Array(5), { binary: true, size: 5 }],
  [
    'a sign-in',
    '{"username":"a","password":"p","device_id":"d"}',
    { username: 'a', password: '<redacted>', device_id: 'd' },
  ],
  [
    'words and pictures',
    '{"prompt":"twelve chars","image_urls":["a","b","c"],"text_image":1}',
    { prompt_len: 12, image_urls_count: 3, text_image_len: 0 },
  ],
  ['parameters', '{"params":{"a":1,"b":2},"n":1}', { params_keys: ['a', 'b'], n: 1 }],
  [
    'what lies deeper',
    '{"user":{"new_password":"p","items":[{"prompt":"abc"},7]}}',
    { user: { new_password: '<redacted>', items: [{ prompt_len: 3 }, 7] } },
  ],
  [
    'JSON in a text',
    JSON.stringify({ payload: JSON.stringify({ password: 'p', n: 1 }), notes: ['Bearer abc'] }),
    { payload: '{"password":"<redacted>","n":1}', notes: ['Bearer <redacted>'] },
  ],
  [
    'the signed right to an upload',
    '{"fields":{"policy":"p","accessKeyId":"k","content_policy":"strict"}}',
    { fields: { policy: '<redacted>', accessKeyId: '<redacted>', content_policy: 'strict' } },
  ],
  ['a list', '[{"code":"1"},2]', { 0: { code: '<redacted>' }, 1: 2 }],
  ['a number', '5', {}],
  ['no JSON', 'see https://a.example/?sig=1', 'see <url>'],
])('summarises %s', (_name, body, summary) => {
  expect(summarizeRequestBody(body, false)).toEqual(summary);
});

test('a text sent as bytes is measured in bytes', () => {
  // The character is one UTF-16 unit but three bytes in UTF-8, so `length` would give 1 here.
  expect(summarizeRequestBody('图', true)).toEqual({ binary: true, size: 3 });
});
