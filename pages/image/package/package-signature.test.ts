import { expect, test } from 'vitest';
import { packageRequestSignature, textSignature } from './package-signature.ts';
import { packageOrder } from './package-work.fixture.ts';

// Known values of both hashes.
test.each([
  ['', 'v1:0:811c9dc5:1505'],
  ['a', 'v1:1:e40c292c:2b5c4'],
  ['foobar', 'v1:6:bf9cf968:50aad492'],
])('the signature of "%s" is %s', (text, signature) => {
  expect(textSignature(text)).toBe(signature);
});

test('words of a step that is off change nothing, blanks of one that is on do', () => {
  const order = packageOrder(['杯子']);
  const signed = (changes: object) =>
    packageRequestSignature({ ...order, options: { ...order.options, ...changes } }, 'domestic');
  expect(signed({ whiteProductType: '杯子' })).toBe(signed({}));
  expect(signed({ mainSellingPoints: ' ' })).not.toBe(signed({}));
});
