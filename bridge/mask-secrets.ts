import { serviceTokenPrefixes } from './cloud.ts';

/** Stands in the place of a secret. */
export const redacted = '<redacted>';

const serviceToken = new RegExp(`(${serviceTokenPrefixes.join('|')})[A-Za-z0-9._-]+`, 'g');

/** Masks what is a token by its form, wherever it stands. */
export function maskTokens(text: string): string {
  return text.replace(/Bearer\s+[A-Za-z0-9._-]+/gi, `Bearer ${redacted}`).replace(serviceToken, `$1${redacted}`);
}

/**
 * A field with such a name holds a secret, however deep it lies. With the last three anybody may write to the storage;
 * longer names, such as content_policy, say why a picture was refused.
 */
export const secretName =
  /token|password|secret|authorization|cookie|credential|signature|access[-_]?key[-_]?id|^policy$/i;

/** Name and opening quote of a JSON field with a text value. JSON inside a JSON text has its quotes escaped. */
const textField = /(\\{0,15})"([^"\\]+)\1"\s*:\s*\1"/g;

const alreadyMasked = /^(?:Bearer |[a-z]{2}_)?<(?:redacted|url)>$/;

export interface TextField {
  /** In lower case. */
  name: string;
  /** All that stands before the value, as it was written. */
  opening: string;
  /** It lies in JSON that is itself the text of a field. */
  escaped: boolean;
}

/**
 * Masks the whole values of JSON fields in a text that may hold JSON anywhere. `maskedOpening` gives what then stands
 * before the value; undefined for a field that stays as it is.
 */
export function maskTextFields(text: string, maskedOpening: (field: TextField) => string | undefined): string {
  let masked = '';
  let copied = 0;
  textField.lastIndex = 0;
  for (let field = textField.exec(text); field; field = textField.exec(text)) {
    const [opening, backslashes = '', name = ''] = field;
    const start = textField.lastIndex;
    const newOpening = maskedOpening({ name: name.toLowerCase(), opening, escaped: backslashes !== '' });
    if (!newOpening) continue;
    const end = endOfValue(text, start, backslashes.length);
    if (!alreadyMasked.test(text.slice(start, end))) {
      masked += text.slice(copied, field.index) + newOpening + redacted;
      copied = end;
    }
    textField.lastIndex = end + backslashes.length + 1;
  }
  return masked + text.slice(copied);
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
