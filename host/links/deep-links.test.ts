/*
 * Feeds links to the three deep-link readers in turn and checks the first event found, or that
 * none accepts the link.
 */
import { expect, it } from 'vitest';
import { navigatePageFromUrl, passwordSuccessFromUrl, registerSuccessFromUrl } from './deep-links.ts';

// A phone is trimmed, and of a repeated parameter the first counts. Register links need a phone;
// password links need a scene and may leave the phone empty.
it.each([
  ['plrn://account/register-success?phone=%20138%20&phone=2', { phone: '138' }],
  ['plrn://account/register-success?phone=%20', undefined],
  ['plrn://account/register-success/?phone=1', undefined],
  ['plrn://Account/register-success?phone=1', undefined],
  ['https://account/register-success?phone=1', undefined],
  ['plrn://account/password-success?scene=change_password&phone=1', { scene: 'change_password', phone: '1' }],
  ['plrn://account/password-success?scene=reset_password', { scene: 'reset_password', phone: '' }],
  ['plrn://account/password-success?phone=1', undefined],
  ['plrn://navigate?page=history', { page: 'history' }],
  ['plrn://navigate/x?page=a&page=b', { page: 'a' }],
  ['plrn://navigate', undefined],
  ['plrn://', undefined],
  ['', undefined],
])('reads the link %j', (link, event) => {
  expect(registerSuccessFromUrl(link) ?? passwordSuccessFromUrl(link) ?? navigatePageFromUrl(link)).toEqual(event);
});
