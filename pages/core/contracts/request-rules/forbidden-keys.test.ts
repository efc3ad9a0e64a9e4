/*
 * Checks that stripping removes forbidden keys at every depth, leaves the input and files intact,
 * and spares image tokens only in the variant meant for them.
 */
import { expect, test } from 'vitest';
import { stripForbiddenKeysKeepImageTokens, stripForbiddenRequestKeys } from './forbidden-keys.ts';

test('secrets, prices and routing never leave, at any depth and in any spelling', () => {
  // `secretary` goes because it starts with the prefix "secret", while `token_count` stays: only
  // the whole key "token" is listed and it is no prefix.
  const request = {
    prompt: '白底图',
    model: 'image_gpt',
    token_count: 3,
    商品名称: '水杯',
    params: { apiKey: 'k', 'API-Key': 'k', size: '1:1', nested: [{ Token: 't', keep: null }, 'text', 7] },
    billing_account_balance: 5,
    outputDirectory: 'D:\\out',
    secretary: 'x',
    channel_id: 1,
    estimatedPoints: 4,
  };
  // Taken before the call, to prove that stripping works on a copy.
  const before = structuredClone(request);
  expect(stripForbiddenRequestKeys(request)).toEqual({
    prompt: '白底图',
    model: 'image_gpt',
    token_count: 3,
    商品名称: '水杯',
    params: { size: '1:1', nested: [{ keep: null }, 'text', 7] },
  });
  expect(request).toEqual(before);
});

test('a file stays the file that it is', () => {
  const file = new File(['x'], 'a.png');
  // `toBe` demands the same object, since a file rebuilt key by key would lose its content.
  expect(stripForbiddenRequestKeys({ file }).file).toBe(file);
});

test('image tokens of a set survive, secrets called token do not', () => {
  const tokens = ['@图片3', '@图片10', '@图片0', 'abc', 5].map((token) => ({ token, role: 'product' }));
  expect(stripForbiddenKeysKeepImageTokens({ assets: tokens, Token: '@图片3' })).toEqual({
    assets: [{ token: '@图片3', role: 'product' }, ...Array(4).fill({ role: 'product' })],
  });
});
