import dns from 'node:dns';
import { isIP } from 'node:net';
import { promisify } from 'node:util';
import { throwIfCancelled, withinDownloadDeadline } from './deadline.ts';
import { PublicHttpPolicyError } from './policy-error.ts';
import { isPrivateOrLocalIp, isUniqueLocalIpv6, isVpnAddress, isWebAddress } from './public-address.ts';

/** Answers every address of a name, each with its family. */
export type Lookup = (name: string) => Promise<{ address: string; family: number }[]>;

export const defaultLookup: Lookup = (name) => promisify(dns.lookup)(name, { all: true, verbatim: true });

export interface ResolvedAddress {
  readonly url: URL;
  /** The one IP address to connect to. */
  readonly ip: string;
  readonly family: 4 | 6;
}

interface ResolveOptions {
  httpsOnly?: boolean | undefined;
  signal?: AbortSignal | undefined;
  lookup?: Lookup | undefined;
  /** What a relative address is relative to: the address that redirects. */
  base?: URL | undefined;
}

const refusal = (message: string) => new PublicHttpPolicyError(message);
const notPublic = '不支持本机或内网链接';
const notResolved = '无法验证资源地址，请稍后重试';

/** Finds the address to connect to, and refuses whatever does not lie wholly in the public internet. */
export async function resolvePublicHttpUrl(address: string, options: ResolveOptions = {}): Promise<ResolvedAddress> {
  throwIfCancelled(options.signal);
  if (!URL.canParse(address, options.base?.href)) throw refusal('资源地址格式不正确');
  const url = new URL(address, options.base);
  if (!isWebAddress(url)) throw refusal('只支持公开 http/https 链接');
  if (options.httpsOnly && url.protocol === 'http:') throw refusal('资源地址必须使用 HTTPS，不能降级到 HTTP');
  if (url.username || url.password) throw refusal('链接不能包含账号或密码');

  const host = url.hostname
    .trim()
    .toLowerCase()
    .replace(/^\[|\]$/g, '');
  if (!host || host === 'localhost' || host.endsWith('.localhost')) throw refusal(notPublic);
  const found = isIP(host) ? [{ address: host, family: isIP(host) }] : await lookUp(host, options);
  // A number proves nothing, and neither does HTTP. For a name over HTTPS the certificate tells whose server it is.
  const throughVpn = !isIP(host) && url.protocol === 'https:' && found.some(({ address }) => isVpnAddress(address));
  const addresses = throughVpn ? found.filter(({ address }) => !isUniqueLocalIpv6(address)) : found;
  const isOpen = (address: string) => !isPrivateOrLocalIp(address) || (throughVpn && isVpnAddress(address));
  if (!addresses.every(({ address }) => isOpen(address))) throw refusal(notPublic);
  const target = addresses.find(({ address, family }) => family !== 0 && isIP(address) === family);
  if (!target) throw refusal(notResolved);
  return { url, ip: target.address, family: target.family === 6 ? 6 : 4 };
}

/** The same as a step of a download, which has one deadline for all its steps. */
export const resolverWithin =
  (deadline: number, { signal, ...options }: ResolveOptions) =>
  (address: string, base?: URL): Promise<ResolvedAddress> =>
    withinDownloadDeadline(deadline, signal, (stop) =>
      resolvePublicHttpUrl(address, { ...options, signal: stop, base }),
    );

async function lookUp(host: string, { lookup = defaultLookup, signal }: ResolveOptions) {
  try {
    return await lookup(host);
  } catch {
    throwIfCancelled(signal);
    throw refusal(notResolved);
  }
}

/** A check for callers that fetch by other means. It pins nothing: the name may resolve differently a moment later. */
export async function assertPublicHttpUrl(address: string, lookup?: Lookup): Promise<URL> {
  return (await resolvePublicHttpUrl(address, { lookup })).url;
}
