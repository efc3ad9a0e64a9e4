/*
 * Checks the form store of a package and the small helpers beside it: which files are taken, how
 * often a change is told, and how pasted files, products and ratios are named or reset. The forms
 * are real stores fed with one-byte files, so what counts is the name and type of a file.
 */
import { expect, test, vi } from 'vitest';
import { createPackageForm, defaultProductLabel, namedPastedFiles } from './package-form.ts';
import { filesPerProduct, firstPackageOptions, withPackageModel } from './package-options.ts';

const picture = (name: string, type = 'image/png') => new File(['x'], name, { type });

test('every change of the form is told once, and only pictures become products', () => {
  const onChange = vi.fn();
  const form = createPackageForm(onChange);
  expect(form.addProducts([picture('说明.pdf', 'application/pdf')]).taken).toEqual([]);
  expect(onChange).not.toHaveBeenCalled();
  const { leftOut } = form.addProducts([picture('说明.pdf', 'application/pdf'), picture('保温杯.v2.png')]);
  expect(leftOut).toBe('仅支持 JPG、PNG、WEBP 图片，已略过 1 个文件');
  const [product] = form.state.getState().products;
  expect(product?.name).toBe('保温杯.v2');
  form.rename(product?.id ?? '', '杯子');
  expect(form.state.getState().products).toMatchObject([{ name: '杯子' }]);
  // The two calls are the one added picture and the renaming; files that were all refused change
  // nothing and stay silent.
  expect(onChange).toHaveBeenCalledTimes(2);
});

test('three pictures of a style are the most', () => {
  const form = createPackageForm(() => undefined);
  const { leftOut } = form.addReferences(['1', '2', '3', '4'].map((name) => picture(`${name}.png`)));
  expect(leftOut).toBe('超出数量，已略过 1 个文件');
  expect(form.state.getState().references.map(({ name }) => name)).toEqual(['1.png', '2.png', '3.png']);
  // Three are held already, so the room left is 3 - 3 = 0.
  expect(form.addReferences([picture('5.png')]).taken).toEqual([]);
});

test('a pasted screenshot gets a name, a pasted file keeps its own', () => {
  const named = namedPastedFiles([picture('image.png'), picture('', 'image/jpeg'), picture('杯子.png')], 5);
  // The number is the place among all pasted files, and the 5 is the time passed in.
  expect(named.map(({ name }) => name)).toEqual(['pasted-image-5-1.png', 'pasted-image-5-2.jpg', '杯子.png']);
});

test('products are counted in words up to ten', () => {
  // Index 9 is the last with a numeral; index 10 falls back to 10 + 1.
  expect([0, 9, 10].map(defaultProductLabel)).toEqual(['商品一', '商品十', '商品11']);
});

test('the older models go back from ratios that they do not have', () => {
  const wide = { main_images: '16:9', white_bg: '1:1', detail_images: '9:16', sku_images: '21:9' };
  const newer = { ...withPackageModel(firstPackageOptions, 'image_gpt_2_5'), ratios: wide };
  expect(withPackageModel(newer, 'legacy').ratios).toEqual({
    ...wide,
    main_images: '1:1',
    sku_images: '1:1',
  });
  // Four main pictures, one white and nine detail pages; the packs are off in the first options.
  expect(filesPerProduct(newer)).toBe(14);
});
