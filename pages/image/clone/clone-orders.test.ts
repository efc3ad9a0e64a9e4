/*
 * Checks how clone pictures are divided into product and references, what the wishes text says,
 * when a ratio survives a change of model, and what both request bodies hold. The picture tests
 * build a list with imageOf, pass it to materialsOf and compare file names. The request tests call
 * the body builders directly with ready addresses, so nothing is uploaded.
 */
import { expect, test } from 'vitest';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import { firstChoices, materialsOf, requirementsOf, roleForIndex, withModel } from './clone-choices.ts';
import { newerCloneRequest, olderCloneRequest } from './clone-requests.ts';

/**
 * The name becomes both the id and the file name, so a test can remove a picture by id and
 * recognise it later by its file.
 */
const imageOf = (name: string, role: string): ComposerImage => ({
  ...{ id: name, url: '', fileName: name, label: '', insertedToken: '', role },
  file: new File([], name),
});

test.each([
  ['reference', undefined, ['a']],
  ['reference product reference', 'b', ['a', 'c']],
  // The first one was taken away.
  ['product reference', 'a', ['b']],
  ['reference reference', 'b', ['a']],
])('of %s the product is %s', (roles, product, references) => {
  // Names the pictures a, b, c by position, so a case may hold three roles at most. 'reference
  // product reference' makes b the product and leaves a and c.
  const images = roles.split(' ').map((role, index) => imageOf('abc'.charAt(index), role));
  const materials = materialsOf(images);
  expect([materials.product?.name, materials.references.map(({ name }) => name)]).toEqual([product, references]);
});

test.each([
  ['the product', '+爆款1 +自有1 +爆款2 -自有1 +自有2', '自有2', ['爆款1', '爆款2']],
  ['first the best-seller, then the product', '+爆款1 +自有1 -爆款1 +爆款2 -自有1 +自有2', '自有2', ['爆款2']],
])('the seller exchanges %s', (_, moves, product, references) => {
  let images: ComposerImage[] = [];
  // Replays the moves in order: + adds a picture, - removes one. In the first case two references
  // remain when 自有2 arrives at index 2, so it takes the free product role.
  for (const [, move, name = ''] of moves.matchAll(/([+-])(\S+)/g)) {
    if (move === '+') images.push(imageOf(name, roleForIndex(images.length, images)));
    else images = images.filter(({ id }) => id !== name);
  }
  const materials = materialsOf(images);
  expect([materials.product?.name, materials.references.map(({ name }) => name)]).toEqual([product, references]);
});

test('the boxes say the same to both models', () => {
  const choices = { ...firstChoices, keepPose: false };
  expect(requirementsOf('  ', choices)).toBe('姿势不作强制保留。\n优先保留参考图风格氛围。');
  expect(requirementsOf(' 暖光 ', choices)).toMatch(/^暖光\n/);
});

test('a ratio that the older model lacks goes with the newer one', () => {
  const newer = { ...firstChoices, model: 'image_gpt_2_5' };
  expect(withModel({ ...newer, ratio: '4:5' }, 'image_gpt').ratio).toBe('1:1');
  expect(withModel({ ...newer, ratio: '9:16' }, 'image_gpt').ratio).toBe('9:16');
});

const request = {
  clientRequestId: 'r-1',
  businessMode: 'domestic',
  product: 'https://up.example/p.png',
  reference: 'https://up.example/r.png',
  ratio: '3:4',
  requirements: '优先保留参考图姿势。',
} as const;

test('a clone names both pictures by their roles', () => {
  const { reference, product } = request;
  const roles = { hot_reference: [reference], own_product: [product] };
  // The second of three carries its place; the single clone below must lack that key altogether.
  const older = olderCloneRequest(request, { index: 2, count: 3 });
  expect(older).toMatchObject({ urls: [reference, product], size: '1536x2048', params: { source_index: 2 } });
  expect(older.params).toMatchObject({ reference_roles: roles });
  expect(olderCloneRequest(request, { index: 1, count: 1 }).params).not.toHaveProperty('source_index');

  const newer = newerCloneRequest(request, '1K');
  expect(newer.reference_roles).toEqual({ own_product: [{ url: product }], hot_reference: [{ url: reference }] });
  expect(newer).not.toHaveProperty('prompt');
});
