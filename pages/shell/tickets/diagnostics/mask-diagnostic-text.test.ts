/*
 * Pins down what the masking hides and what it leaves readable. Each row gives a name, a text and
 * the exact result, so a change to the text around a secret fails as well.
 */
import { expect, test } from 'vitest';
import { sanitizeTicketDiagnosticText } from './mask-diagnostic-text.ts';

// In running text the value ends at a comma, blank or brace: of `a"b}c` only `a"b` is hidden and
// `}c` stays. "status_code: 502" is masked there because its name ends in "code", while in JSON a
// quote stands between name and colon, so the same rule doesn't match and 502 stays.
test.each([
  ['a bearer header', 'Authorization: bearer  aB.9-_x ok', 'Authorization: Bearer <redacted> ok'],
  ['tokens of the service', 'pa_Abc.9-_x, pk_1', 'pa_<redacted>, pk_<redacted>'],
  ['a field in running text', 'new_password = a"b}c, next', 'new_password=<redacted>}c, next'],
  ['a status beside a name like "code"', 'status_code: 502', 'status_code=<redacted>'],
  ['a prompt in JSON', '{"Prompt" : "a \\"red, blue\\" mug\\\\","n":1}', '{"prompt":"<redacted>","n":1}'],
  [
    'secrets in JSON, but not what support needs',
    '{"Password":"a, b\\"}","access_token": "t","code":"123456","error_code":"E7","status_code":502}',
    '{"Password":"<redacted>","access_token": "<redacted>","code":"<redacted>","error_code":"E7","status_code":502}',
  ],
  [
    'JSON inside JSON',
    '{"detail":"{\\"new_password\\":\\"x y\\"}"}',
    '{"detail":"{\\"new_password\\":\\"<redacted>\\"}"}',
  ],
  ['an escaped address', String.raw`{"a":"https:\/\/a.b\/c?x=1\u0026Signature=s","n":1}`, '{"a":"<url>","n":1}'],
  [
    'an address without a slash',
    String.raw`{"a":"https:\u002f\u002fa.b\u002fc?Signature=s","n":1}`,
    '{"a":"<url>","n":1}',
  ],
  ['addresses up to the Chinese mark', '见 HTTPS://a.b/c?sig=1，再看"http://d"。', '见 <url>，再看"<url>"。'],
  [
    'the signed right to an upload, but not why a picture was refused',
    '{"OSSAccessKeyId":"k","policy":"p","x-amz-signature":"s","content_policy":"nudity"}',
    '{"OSSAccessKeyId":"<redacted>","policy":"<redacted>","x-amz-signature":"<redacted>","content_policy":"nudity"}',
  ],
  ['a value that was cut off', ' {"password":"ab', '{"password":"<redacted>'],
])('masks %s', (_name, text, masked) => {
  expect(sanitizeTicketDiagnosticText(text)).toBe(masked);
});
