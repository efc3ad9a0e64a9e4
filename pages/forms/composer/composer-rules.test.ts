/*
 * Checks the rules of the composer as plain functions, without rendering anything: how images are
 * named and ordered, how the prompt follows those names, and what is made of picked files and of
 * the label for points. Several tests share `three`, in which a is 商品图1, b is 参考图1 and c is 商品图2.
 * Its names are made by `labelReferenceImages`, so a change there shows in the tests of prompts as
 * well.
 */
import { expect, test } from 'vitest';
import { pictureAccept } from '../images/picked-pictures.ts';
import { checkPickedFiles } from './add-images.ts';
import { type ComposerImage, externalComposerImages, labelReferenceImages, moveItemById } from './composer-image.ts';
import { pointsPhrase } from './points-phrase.ts';
import { insertTokenAt, normalizePromptText } from './prompt-text.ts';
import { promptTokenSegments, rewriteImageReferenceTokens } from './reference-tokens.ts';

/**
 * Label and token stay empty until `labelReferenceImages` fills them, so an image straight from
 * here has no name yet.
 */
const image = (id: string, role = 'product'): ComposerImage => ({
  id,
  role,
  url: '',
  fileName: `${id}.png`,
  label: '',
  insertedToken: '',
});
const three = labelReferenceImages([image('a'), image('b', 'reference'), image('c')]);

test('images are numbered within their role', () => {
  expect(three.map(({ label }) => label)).toEqual(['商品图1', '参考图1', '商品图2']);
  // An unknown role takes the prefix 参考图 and shares its count with `reference`, so no two images
  // get the same name.
  const strange = labelReferenceImages([image('a', 'reference'), image('b', 'unheard-of')]);
  expect(strange.map(({ label }) => label)).toEqual(['参考图1', '参考图2']);
});

// Without a, its token goes and c moves up from 商品图2 to 商品图1, in the short form too. A swap must
// happen in one go: replacing one name after the other would make both the same. `$&` has to stay
// text and not act as a replacement pattern, and [商品图3] names no image.
test.each([
  ['removed', 'b,c', '让[参考图:商品图1]配[商品图2]', '让配[商品图1]'],
  ['swapped', 'c,b,a', '[参考图:商品图1][参考图:商品图2][商品图1]', '[参考图:商品图2][参考图:商品图1][商品图2]'],
  ['untouched', 'a,b,c', '[商品图3] $& [参考图1]', '[商品图3] $& [参考图1]'],
])('names in the prompt follow images that are %s', (_what, ids, prompt, expected) => {
  const next = labelReferenceImages(ids.split(',').map((id) => image(id, id === 'b' ? 'reference' : 'product')));
  expect(rewriteImageReferenceTokens(prompt, three, next)).toBe(expected);
});

// Tokens built from an empty label would be [] and [参考图:], which a seller may have typed.
test('images that had no name yet leave the brackets of the seller alone', () => {
  expect(rewriteImageReferenceTokens('尺寸[]与[参考图:]', [image('a')], three)).toBe('尺寸[]与[参考图:]');
});

test('a prompt falls into texts and the tokens of its images', () => {
  const segments = promptTokenSegments('把[商品图2]放到[参考图:参考图1]上[商品图9]', three);
  // Images are listed by id, texts as they are. [商品图9] belongs to no image, so it stays part of
  // the text around it.
  expect(segments.map(({ text, image: cited }) => (cited ? cited.id : text))).toEqual([
    '把',
    'c',
    '放到',
    'b',
    '上[商品图9]',
  ]);
});

// Spaces are added only where nothing separates the token yet: an existing space isn't doubled,
// and a line break behind it is enough. The range from 2 to 3 replaces the "@". A start of 9 in a
// text of two characters puts the token at the end.
test.each([
  ['白底', 2, 2, '白底 T'],
  ['ab', 1, 1, 'a T b'],
  ['', 0, 0, 'T'],
  ['白底@', 2, 3, '白底 T'],
  ['a \nb', 2, 2, 'a T\nb'],
  ['ab', 9, 1, 'ab T'],
])('a token put into %j from %i to %i', (text, start, end, expected) => {
  expect(insertTokenAt(text, 'T', start, end)).toBe(expected);
});

test('a prompt is cut by characters, and many empty lines become two', () => {
  expect(normalizePromptText(`一\u00a0二${'\n'.repeat(6)}三`)).toBe('一 二\n\n\n三');
  // Each 👕 takes two 16-bit units, so a cut by `length` would keep only 2500 of them.
  expect(normalizePromptText('👕'.repeat(5001))).toBe('👕'.repeat(5000));
});

test('an image moves to the place of another one', () => {
  const order = (id: string, target: string) =>
    moveItemById(three, id, target)
      .map((moved) => moved.id)
      .join('');
  // The moved image takes the place that the other one had before the move. An unknown target
  // leaves the order alone.
  expect([order('a', 'c'), order('c', 'a'), order('a', 'x')]).toEqual(['bca', 'cab', 'abc']);
});

// The label is taken from the token, then from the file name, then from the position, which makes
// the third image 参考图3. The position also ends each id, so equal origins still give different ids.
test('images of the page get what they lack', () => {
  expect(
    externalComposerImages([
      { insertedToken: '[参考图:参考图3]', asset_id: 'n1' },
      { fileName: '鞋.png', url: 'x' },
      {},
    ]),
  ).toMatchObject([
    { id: 'external-n1-1', label: '参考图3', fileName: '参考图3', url: '', role: 'reference', asset_id: 'n1' },
    { id: 'external-鞋.png-2', label: '鞋.png', insertedToken: '[参考图:鞋.png]', url: 'x' },
    { id: 'external-参考图3-3', label: '参考图3' },
  ]);
});

// The limit holds for all files or none: 8 images and 2 files add nothing. A wrong type only drops
// its own file.
test.each([
  ['one more fits', ['a.png'], 8, 1, ''],
  ['two are too many, so none is added', ['a.png', 'b.png'], 8, 0, '最多上传 9 张参考图，本次未添加，请减少图片数量。'],
  ['nothing fits', ['a.png'], 9, 0, '最多上传 9 张参考图。'],
  ['a GIF is left out', ['a.png', 'b.gif'], 0, 1, '仅支持 JPG、JPEG、PNG、WEBP 图片。'],
])('picked files: %s', (_what, names, imageCount, added, notice) => {
  // The type is what follows the first two characters, so the names here must be one letter and a
  // dot.
  const files = names.map((name) => new File([], name, { type: `image/${name.slice(2).toUpperCase()}` }));
  const rules = { maxImages: 9, accept: pictureAccept, hasOwnTypes: false };
  const checked = checkPickedFiles(files, imageCount, rules);
  expect([checked.accepted.length, checked.notice]).toEqual([added, notice]);
});

// The price of a single image wins over the total, and 预计 is dropped in front of an amount.
// Without an amount the notice about the service stays whole, while a label that only waits gives
// nothing.
test.each([
  ['单张 0.50 点，预计 2.00 点', '0.50 点'],
  ['预计 1.50 点/张，最终以服务端为准', '1.50 点/张，最终以服务端为准'],
  ['预计扣点以服务端为准', '预计扣点以服务端为准'],
  ['等待估算', ''],
])('beside the button %j reads %j', (label, phrase) => {
  expect(pointsPhrase(label)).toBe(phrase);
});
