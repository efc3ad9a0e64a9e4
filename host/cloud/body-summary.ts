import { secretName } from '../../bridge/mask-secrets.ts';
import { bytesOf } from '../bridge/read-arguments.ts';
import { maskText } from '../text/mask-text.ts';

const secretFields = ['password', 'code', 'verification_token', 'access_token', 'token', 'captcha_token'];
const wordsName = /prompt|requirement|description|caption|text/i;
const mediaName = /url|image|video|audio|file|asset|base64/i;

/** What the log may know of a request body: which fields it had and how large they were, but no secret and no prompt. */
export function summarizeRequestBody(body: unknown, binary: boolean): unknown {
  if (typeof body !== 'string') {
    const size = bytesOf(body)?.length;
    return size ? { binary: true, size } : null;
  }
  if (!body) return null;
  if (binary) return { binary: true, size: Buffer.byteLength(body) };
  try {
    const fields: unknown = JSON.parse(body);
    if (fields !== null) return summarizeFields(fields);
  } catch {}
  return maskText(body);
}

const summarizeFields = (fields: unknown) =>
  Object.fromEntries(Object.entries(fields as object).map(([name, value]) => summarizeField(name, value)));

/** The first rule that fits decides: a field named after both text and image is summarised as a text. */
function summarizeField(name: string, value: unknown): [string, unknown] {
  if (secretFields.includes(name) || secretName.test(name)) return [name, '<redacted>'];
  if (wordsName.test(name)) return [`${name}_len`, typeof value === 'string' ? value.length : 0];
  if (mediaName.test(name)) return [`${name}_count`, Array.isArray(value) ? value.length : 0];
  if (name === 'params') return ['params_keys', isObject(value) ? Object.keys(value) : []];
  return [name, summarizeValue(value)];
}

function summarizeValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(summarizeValue);
  if (typeof value === 'string') return maskText(value);
  return isObject(value) ? summarizeFields(value) : value;
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;
