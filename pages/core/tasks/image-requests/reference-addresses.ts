import { Refusal } from '../../base/refusal.ts';
import { hasControl, isStrictHttpsAddress } from '../../contracts/web-address.ts';

/** Pictures that a request names by their address: whether the service may and still can fetch them. */

export class PoseGenerationImageExpiredError extends Error {
  constructor() {
    super('图片已过期，请重新准备后生成');
    this.name = 'PoseGenerationImageExpiredError';
  }
}

export function isUsableReferenceUrl(address: unknown): address is string {
  if (!isStrictHttpsAddress(address) || hasControl(address)) return false;
  const path = decodedPath(new URL(address).pathname);
  return path !== undefined && !/(?:^|\/)dwen\/pose(?:\/|$)/i.test(path);
}

/** The service's own pose assets stay private, also when their path is encoded more than once. */
function decodedPath(path: string): string | undefined {
  let decoded = path;
  try {
    for (let pass = 0; pass < 3; pass += 1) {
      const next = decodeURIComponent(decoded);
      if (next === decoded) break;
      decoded = next;
    }
    return decoded;
  } catch {
    return undefined;
  }
}

export function assertUsableReferenceUrl(address: unknown): asserts address is string {
  if (!isUsableReferenceUrl(address)) throw new Refusal('参考图片无法使用，请重新准备后生成');
}

/** When a signed address of the object storage stops working, in milliseconds; undefined when it doesn't say. */
function signedUrlExpiresAt(address: URL): number | undefined {
  const query = new Map([...address.searchParams].map(([name, value]) => [name.toLowerCase(), value]));
  const expires = query.get('expires') ?? '';
  if (query.has('signature') && /^\d{1,13}$/.test(expires)) return Number(expires) * 1000;
  for (const prefix of ['x-oss', 'x-amz']) {
    const seconds = query.get(`${prefix}-expires`) ?? '';
    const date = /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/.exec(query.get(`${prefix}-date`) ?? '');
    if (!query.has(`${prefix}-signature`) || !/^\d{1,8}$/.test(seconds) || !date) continue;
    const [year = 0, month = 0, day, hour, minute, second] = date.slice(1).map(Number);
    return Date.UTC(year, month - 1, day, hour, minute, second) + Number(seconds) * 1000;
  }
  return undefined;
}

export function assertReferenceUrlsFresh(addresses: readonly unknown[], now = Date.now()): void {
  for (const address of addresses) {
    assertUsableReferenceUrl(address);
    const expiresAt = signedUrlExpiresAt(new URL(address));
    if (expiresAt !== undefined && expiresAt <= now) throw new PoseGenerationImageExpiredError();
  }
}
