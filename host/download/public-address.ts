import { isIP } from 'node:net';

export const isWebAddress = ({ protocol }: URL): boolean => protocol === 'http:' || protocol === 'https:';

/** First address and prefix length of each IPv4 range that is private, local, for documentation or for tests. */
const closedRanges = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.0.2.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['198.51.100.0', 24],
  ['203.0.113.0', 24],
  // multicast, reserved and broadcast
  ['224.0.0.0', 3],
] as const;

/** Whether an IP address lies outside the public internet. A name counts as public: it is resolved before it is used. */
export function isPrivateOrLocalIp(address: string): boolean {
  const text = address
    .trim()
    .toLowerCase()
    .replace(/^\[|\]$/g, '');
  if (!text || text.startsWith('::ffff:')) return true;
  if (/^[\d.]+$/.test(text)) return !isIP(text) || closedRanges.some(([first, length]) => within(text, first, length));
  return isIP(text) === 6 && !isPublicIpv6(text);
}

/** VPN programs may answer every name with an address of their own from this range, and lead it on to the real server. */
export const isVpnAddress = (address: string): boolean => isIP(address) === 4 && within(address, '198.18.0.0', 15);

export const isUniqueLocalIpv6 = (address: string): boolean => /^f[cd][\da-f]{2}:/i.test(address);

const numberOf = (ipv4: string) => ipv4.split('.').reduce((sum, part) => sum * 256 + Number(part), 0);

function within(ipv4: string, first: string, prefixLength: number): boolean {
  const size = 2 ** (32 - prefixLength);
  return Math.floor(numberOf(ipv4) / size) === Math.floor(numberOf(first) / size);
}

function isPublicIpv6(address: string): boolean {
  const [first = 0, second = 0] = address.split(':').map((group) => Number.parseInt(group || '0', 16));
  if (first < 0x2000 || first > 0x3fff || first === 0x2002) return false;
  if (first !== 0x2001) return true;
  return !(second === 0 || second === 2 || second === 0xdb8 || (second >= 0x10 && second <= 0x2f));
}
