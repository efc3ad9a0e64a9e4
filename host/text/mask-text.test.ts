/*
 * Checks maskText on whole strings, so a case fails both when a secret stays and when the text
 * around it changes unexpectedly. The table goes by kind of secret, and the two tests after it
 * cover nested JSON and the length limit.
 */
import { expect, test } from 'vitest';
import { maskText } from './mask-text.ts';

// Openings differ by field: prompt, password and code are rewritten in lower case without spaces,
// and wishes become text, while other secret names keep their opening, as the space after
// access_token shows. A numeric code such as 200 stays.
test.each([
  ['a bearer header', 'authorization: bearer   abc.DEF_1-2, x', 'authorization: Bearer <redacted>, x'],
  ['a token of the service', 'got pa_Abc.9-_x and pk_1', 'got pa_<redacted> and pk_<redacted>'],
  ['addresses', `see https://a.b/c?sig=1 'http://x' "https://y"`, `see <url> '<url>' "<url>"`],
  [
    'addresses that are escaped as JSON may be',
    String.raw`{"a":"https:\/\/a.b\/c?x=1\u0026Signature=s","b":"{\"c\":\"http:\\\/\\\/d\\u0026sig=s\",\"e\":1}"}`,
    String.raw`{"a":"<url>","b":"{\"c\":\"<url>\",\"e\":1}"}`,
  ],
  [
    'addresses without a slash',
    String.raw`{"a":"https:\u002F\u002Fa.b\u002Fc?Signature=s","n":1}`,
    '{"a":"<url>","n":1}',
  ],
  ['a prompt', '{"Prompt" : "a \\"red\\" mug \\\\","n":1}', '{"prompt":"<redacted>","n":1}'],
  ['wishes', '{"userRequirements": "x","description":"y"}', '{"text":"<redacted>","text":"<redacted>"}'],
  [
    'sign-in fields',
    '{"Password":"p","CODE" :"1","code":200}',
    '{"password":"<redacted>","code":"<redacted>","code":200}',
  ],
  [
    'any field named like a secret',
    '{"access_token": "x","newPassword":"","n":"y"}',
    '{"access_token": "<redacted>","newPassword":"<redacted>","n":"y"}',
  ],
  [
    'what is masked already',
    '{"refresh_token":"pa_abc","cookie":"a=pa_abc"}',
    '{"refresh_token":"pa_<redacted>","cookie":"<redacted>"}',
  ],
  [
    'the signed right to an upload, but not why a picture was refused',
    '{"OSSAccessKeyId":"k","policy":"p","x-amz-signature":"s","content_policy":"nudity"}',
    '{"OSSAccessKeyId":"<redacted>","policy":"<redacted>","x-amz-signature":"<redacted>","content_policy":"nudity"}',
  ],
  ['a value that was cut off', '{"password":"abc', '{"password":"<redacted>'],
])('masks %s', (_name, text, masked) => {
  expect(maskText(text)).toBe(masked);
});

// The secret values hold quotes and backslashes, and size must survive behind them, so the end of
// a value has to be found at the right depth of escaping.
test('masks JSON that was stored as a text, at any depth', () => {
  const reply = JSON.stringify({ prompt: 'say "hi"\n\\', api_secret: 's"\\"', size: 'a' });
  const expected = JSON.stringify({ prompt: '<redacted>', api_secret: '<redacted>', size: 'a' });
  expect(maskText(JSON.stringify({ reply }))).toBe(JSON.stringify({ reply: expected }));
  expect(maskText(JSON.stringify({ a: JSON.stringify({ reply }) }))).toBe(
    JSON.stringify({ a: JSON.stringify({ reply: expected }) }),
  );
});

test('masks first and cuts then', () => {
  // 3995 characters and the five of the address mark make exactly 4000. Cutting first would leave
  // a bare https, which the address pattern does not match.
  const text = maskText(`${'x'.repeat(3995)}https://secret.example/long ${'y'.repeat(5000)}`);
  expect(text).toBe(`${'x'.repeat(3995)}<url>`);
});
