import { maskTextFields, maskTokens, secretName, type TextField } from '../../bridge/mask-secrets.ts';

const longestMaskedText = 4000;
/** Whatever is masked gets short, but a service may send an endless text. */
const longestReadText = 1_000_000;

/** JSON may write the slashes and marks of an address escaped, several times over. */
const webAddress = /https?:(?:\\*\/|\\+u002f){2}[^\s"'<>\\]*(?:\\+(?:\/|u[\da-f]{4})[^\s"'<>\\]*)*/gi;

/** The text as it may be logged or shown: without tokens, addresses, prompts and passwords, and cut short. */
export function maskText(text: string): string {
  const masked = maskTokens(text.slice(0, longestReadText)).replace(webAddress, '<url>');
  return maskTextFields(masked, openingOfMaskedField).slice(0, longestMaskedText);
}

function openingOfMaskedField({ name, opening, escaped }: TextField): string | undefined {
  if (!escaped) {
    if (['prompt_text', 'user_requirements', 'userrequirements', 'description'].includes(name)) return '"text":"';
    if (['prompt', 'password', 'code', 'verification_token', 'captcha_token'].includes(name)) return `"${name}":"`;
  }
  return name === 'prompt' || secretName.test(name) ? opening : undefined;
}
