/*
 * Checks which changes to an order make it another package and which don't. Most cases sign an
 * order twice, with one thing changed, and compare the two signatures. Two tests hold fixed values
 * instead, one for the hashes and one for a whole order, so they also notice a change that would
 * alter both sides of a comparison alike.
 */
import { expect, test } from 'vitest';
import type { PackageOptions } from './package-options.ts';
import { packageRequestSignature, textSignature } from './package-signature.ts';
import { packageStepOrder } from './package-steps.ts';
import { packageOrder } from './package-work.fixture.ts';

// Known values of both hashes.
test.each([
  ['', 'v1:0:811c9dc5:1505'],
  ['a', 'v1:1:e40c292c:2b5c4'],
  ['foobar', 'v1:6:bf9cf968:50aad492'],
])('the signature of "%s" is %s', (text, signature) => {
  expect(textSignature(text)).toBe(signature);
});

const words = {
  mainProductHint: '礼盒装',
  mainSellingPoints: '保温',
  mainCombinedPrompt: '晨光',
  mainSchemePrompts: ['晨光', '', '', ''],
  detailProductHint: '礼盒装',
  detailPrompts: ['晨光', ...Array(8).fill('')],
};

test.each<[modes: Partial<PackageOptions>, sent: (keyof typeof words)[]]>([
  [{}, ['mainProductHint', 'mainSellingPoints', 'detailProductHint']],
  [{ mainPromptMode: 'combined', detailPromptMode: 'manual' }, ['mainCombinedPrompt', 'detailPrompts']],
  [{ mainPromptMode: 'separate', detailPromptMode: 'manual' }, ['mainSchemePrompts', 'detailPrompts']],
])('with %o, only %o make another package', (modes, sent) => {
  // Both steps are on, so their fields are part of the signature. The changes come last and win
  // over the modes.
  const signed = (changes: Partial<PackageOptions>) =>
    packageRequestSignature(
      packageOrder(['杯子'], { steps: ['main_images', 'detail_images'], ...modes, ...changes }),
      'domestic',
    );
  // Each field is changed alone and held against the unchanged order in the same modes. The names
  // come out in the order of words, which the expected lists have to follow.
  const isOther = Object.entries(words).filter(([name, value]) => signed({ [name]: value }) !== signed({}));
  expect(isOther.map(([name]) => name)).toEqual(sent);
});

test('how pictures are followed makes another package only where there are some', () => {
  const signed = (skuReferenceMode: string, references: File[]) => {
    const order = packageOrder(['杯子'], { steps: ['sku_images'], skuReferenceMode });
    // References lie beside the options in an order, and the fixture leaves them empty, so they
    // are added here.
    return packageRequestSignature({ ...order, references }, 'domestic');
  };
  const lamp = new File(['光影'], '光影.jpg');
  expect(signed('lighting', [])).toBe(signed('auto', []));
  expect(signed('lighting', [lamp])).not.toBe(signed('auto', [lamp]));
});

test('words of a step that is off change nothing, blanks of one that is on do', () => {
  // The fixture turns on main pictures alone, so the white product type belongs to a step that is
  // off.
  const signed = (changes: object) => packageRequestSignature(packageOrder(['杯子'], changes), 'domestic');
  expect(signed({ whiteProductType: '杯子' })).toBe(signed({}));
  expect(signed({ mainSellingPoints: ' ' })).not.toBe(signed({}));
});

test('open requests of earlier versions still belong to their package', () => {
  // All four steps are on, so a renamed, moved or added field in any block changes the 762
  // characters or their hashes.
  const order = packageOrder(['杯子'], { steps: [...packageStepOrder], mainSellingPoints: '保温' });
  expect(packageRequestSignature(order, 'domestic')).toBe('v1:762:42c7ab3e:8f1081a4');
});
