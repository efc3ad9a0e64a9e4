/*
 * Checks how typed text becomes an absolute address and which values go into account page links.
 * Expected addresses are built from `apiBaseUrl`, so the tests hold for whichever service the
 * build is set to.
 */
import { expect, test } from 'vitest';
import { apiBaseUrl } from './client-constants.ts';
import { buildAccountPageUrl, normalizeExternalUrl, openExternalLink, phoneParam } from './external-links.ts';

test.each([
  [' /help ', `${apiBaseUrl}/help`],
  ['  ', ''],
  ['HTTPS://Shop.example/a b', 'https://shop.example/a%20b'],
  ['mailto:help@shop.example', 'mailto:help@shop.example'],
  ['https://', ''],
])('the address "%s" becomes "%s"', (text, address) => {
  expect(normalizeExternalUrl(text)).toBe(address);
});

test('a text that is no address is refused', async () => {
  await expect(openExternalLink(' ')).rejects.toThrow('链接地址无效');
});

test('account pages carry only what was typed', () => {
  const query = { phone: ' 13800000000 ', name: '  ', from: undefined };
  // The blank name and the undefined field leave no empty parameters behind.
  expect(buildAccountPageUrl('/account/register/page', query)).toBe(
    `${apiBaseUrl}/account/register/page?phone=13800000000`,
  );
});

// Only six or more plain digits pass, so the leading "+" rules out the last one.
test.each([
  [' 13800000000 ', '13800000000'],
  ['12345', ''],
  ['+8613800000000', ''],
])('"%s" gives the phone number "%s"', (text, phone) => {
  expect(phoneParam(text)).toBe(phone);
});
