import { serviceTokenPrefixes } from '../../bridge/cloud.ts';

const longestMaskedText = 4000;
const redacted = '<redacted>';
const serviceToken = new RegExp(`(${serviceTokenPrefixes.join('|')})[A-Za-z0-9._-]+`, 'g');

/** A field with such a name holds a secret, however deep it lies. */
export const secretName = /token|password|secret|authorization|cookie|credential/i;

/** The text as it may be logged or shown: without tokens, addresses, prompts and passwords, and cut short. */
export function maskText(text: string): string {
  const masked = text
    .replace(/Bearer\s+[A-Za-z0-9._-]+/gi, `Bearer ${redacted}`)
    .replace(serviceToken, `$1${redacted}`)
    .replace(/https?:\/\/[^\s"'<>\\]*/g, '<url>');
  return maskTextFields(masked).slice(0, longestMaskedText);
}

/** Name and opening quote of a JSON field with a text value. JSON inside a JSON text has its quotes escaped. */
const textField = /(\\{0,15})"([^"\\]+)\1"\s*:\s*\1"/g;

function maskTextFields(text: string): string {
  let masked = '';
  let copied = 0;
  textField.lastIndex = 0;
  for (let field = textField.exec(text); field; field = textField.exec(text)) {
    const [opening, backslashes = '', name = ''] = field;
    const start = textField.lastIndex;
    const maskedOpening = openingOfMaskedField(name, opening, backslashes !== '');
    if (!maskedOpening) continue;
    const end = endOfValue(text, start, backslashes.length);
    if (!alreadyMasked.test(text.slice(start, end))) {
      masked += text.slice(copied, field.index) + maskedOpening + redacted;
      copied = end;
    }
    textField.lastIndex = end + backslashes.length + 1;
  }
  return masked + text.slice(copied);
}

const alreadyMasked = /^(?:Bearer |[a-z]{2}_)?<(?:redacted|url)>$/;

/** What stands before the masked value; undefined for a field that stays as it is. */
function openingOfMaskedField(name: string, opening: string, escaped: boolean): string | undefined {
  const key = name.toLowerCase();
  if (!escaped) {
    if (['prompt_text', 'user_requirements', 'userrequirements', 'description'].includes(key)) return '"text":"';
    if (['prompt', 'password', 'code', 'verification_token', 'captcha_token'].includes(key)) return `"${key}":"`;
  }
  return key === 'prompt' || secretName.test(key) ? opening : undefined;
}

/**
 * Where the value ends, before the backslashes of its closing quote. A quote that belongs to the value has been escaped
 * once more than the closing one: each level of JSON doubles the backslashes and adds one. A text that was cut off ends
 * inside the value.
 */
function endOfValue(text: string, start: number, escapeLength: number): number {
  for (let quote = text.indexOf('"', start); quote >= 0; quote = text.indexOf('"', quote + 1)) {
    let first = quote;
    while (first > start && text[first - 1] === '\\') first--;
    const ownBackslashes = (quote - first - escapeLength) / (escapeLength + 1);
    if (ownBackslashes >= 0 && ownBackslashes % 2 === 0) return quote - escapeLength;
  }
  return text.length;
}
