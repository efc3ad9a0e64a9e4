import { Refusal } from '../base/refusal.ts';
import { isPublicHostName } from './public-host-name.ts';

interface AddressRules {
  /** Only https; otherwise http passes too. */
  secure?: true;
  /** What the text itself must look like: the parser drops or turns round what it finds odd. */
  written?: RegExp;
  fragment?: false;
}

const noBlankOrBackslash = /^[^\s\\]+$/;
const httpsWrittenOut = /^https:\/\/[^\s\\]+$/i;

/** The one reading of a web address: absolute, http or https (both imply a host), without user name and password. */
export function parseWebAddress(value: unknown, rules: AddressRules = {}): URL | undefined {
  if (typeof value !== 'string' || (rules.written && !rules.written.test(value))) return undefined;
  if (!URL.canParse(value)) return undefined;
  const url = new URL(value);
  if (url.protocol !== 'https:' && (rules.secure || url.protocol !== 'http:')) return undefined;
  if (url.username || url.password) return undefined;
  return rules.fragment === false && url.hash ? undefined : url;
}

/** An ASCII control character; line breaks and tabs are some. */
export function hasControl(text: string): boolean {
  return Array.from(text).some((character) => character < ' ' || character === '\u007f');
}

export function hasBlankOrControl(text: string): boolean {
  return /\s/.test(text) || hasControl(text);
}

/** The address of an uploaded material or a result of the v2 route, unchanged; throws the customer's text. */
export function assetUrl(value: unknown): string {
  if (typeof value !== 'string' || value === '' || hasBlankOrControl(value)) {
    throw new Refusal('素材必须为已上传的有效 HTTP/HTTPS 地址');
  }
  if (!parseWebAddress(value)) throw new Refusal('素材必须为已上传的无凭据 HTTP/HTTPS 地址');
  return value;
}

/** A result file that a task's receipt names. */
export function isReceiptResultUrl(value: unknown): value is string {
  return parseWebAddress(value, { secure: true, fragment: false }) !== undefined;
}

/** An uploaded picture as the older image requests name it. */
export function isStrictHttpsAddress(value: unknown): value is string {
  return parseWebAddress(value, { secure: true, written: noBlankOrBackslash }) !== undefined;
}

/** An uploaded material as the video requests name it, where a host of any kind will do. */
export function isCleanHttpAddress(value: unknown): value is string {
  return parseWebAddress(value, { written: noBlankOrBackslash }) !== undefined;
}

/** The same on a host that the service can reach from the internet. */
export function isPublicHttpUrl(value: unknown): value is string {
  const url = parseWebAddress(value, { written: noBlankOrBackslash });
  return url !== undefined && isPublicHostName(url.hostname);
}

/** The trimmed text, written out with "https://". */
export function httpsMediaUrl(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : undefined;
  return parseWebAddress(text, { secure: true, written: httpsWrittenOut }) && text;
}

/** The same address in the parser's normal form. */
export function safeHttpsUrl(value: unknown): string | undefined {
  const text = httpsMediaUrl(value);
  return text === undefined ? undefined : new URL(text).href;
}

export function isLocalOrDataPath(text: string): boolean {
  return /^(?:file:|data:|[a-z]:[\\/]|\\\\)/i.test(text);
}

/** Material that lies on this machine or inside the text itself: it has to be uploaded before a request may name it. */
export function isLocalMaterial(text: string): boolean {
  return isLocalOrDataPath(text.trim()) || /^(?:blob:|\/)/i.test(text.trim());
}
