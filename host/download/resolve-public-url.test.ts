import { expect, test } from 'vitest';
import { assertPublicHttpUrl, type Lookup, resolvePublicHttpUrl } from './resolve-public-url.ts';

const answers: Record<string, { address: string; family: number }[]> = {
  'both.example': [
    { address: 'not-an-ip', family: 4 },
    { address: '2400:cb00::1', family: 6 },
    { address: '8.8.8.8', family: 4 },
  ],
  'half-private.example': [
    { address: '8.8.8.8', family: 4 },
    { address: '10.0.0.1', family: 4 },
  ],
  'vpn.example': [
    { address: 'fdfe:dcba:9876::7', family: 6 },
    { address: '198.18.0.7', family: 4 },
  ],
  'vpn-and-private.example': [
    { address: '198.18.0.7', family: 4 },
    { address: '10.0.0.1', family: 4 },
  ],
  'private-ipv6.example': [
    { address: 'fdfe:dcba:9876::7', family: 6 },
    { address: '8.8.8.8', family: 4 },
  ],
  'nothing.example': [],
  'wrong-family.example': [{ address: '8.8.8.8', family: 6 }],
};
const lookup: Lookup = async (name) => {
  const found = answers[name];
  if (!found) throw new Error('ENOTFOUND');
  return found;
};

test.each([
  ['no address', '资源地址格式不正确'],
  ['ftp://both.example/a', '只支持公开 http/https 链接'],
  ['http://both.example/a', '资源地址必须使用 HTTPS，不能降级到 HTTP'],
  ['https://user:secret@both.example/', '链接不能包含账号或密码'],
  ['https://LOCALHOST/', '不支持本机或内网链接'],
  ['https://a.localhost/', '不支持本机或内网链接'],
  ['https://127.0.0.1/', '不支持本机或内网链接'],
  ['https://2130706433/', '不支持本机或内网链接'],
  ['https://[::ffff:7f00:1]/', '不支持本机或内网链接'],
  ['https://half-private.example/', '不支持本机或内网链接'],
  ['https://vpn-and-private.example/', '不支持本机或内网链接'],
  ['https://private-ipv6.example/', '不支持本机或内网链接'],
  ['https://198.18.0.7/', '不支持本机或内网链接'],
  ['https://nothing.example/', '无法验证资源地址，请稍后重试'],
  ['https://wrong-family.example/', '无法验证资源地址，请稍后重试'],
  ['https://unknown.example/', '无法验证资源地址，请稍后重试'],
])('%s is refused: %s', async (address, message) => {
  await expect(resolvePublicHttpUrl(address, { httpsOnly: true, lookup })).rejects.toMatchObject({
    name: 'PublicHttpPolicyError',
    message,
  });
});

test('a public address is pinned to the first usable answer', async () => {
  expect(await resolvePublicHttpUrl('https://both.example/a', { lookup })).toMatchObject({
    ip: '2400:cb00::1',
    family: 6,
  });
  expect(await resolvePublicHttpUrl('http://8.8.8.8/a', { lookup })).toMatchObject({ ip: '8.8.8.8', family: 4 });
  expect((await assertPublicHttpUrl('https://both.example/a?b', lookup)).href).toBe('https://both.example/a?b');
});

test('behind a VPN program with addresses of its own, names are reached over HTTPS alone', async () => {
  expect(await resolvePublicHttpUrl('https://vpn.example/', { lookup })).toMatchObject({ ip: '198.18.0.7', family: 4 });
  await expect(resolvePublicHttpUrl('http://vpn.example/', { lookup })).rejects.toThrow('不支持本机或内网链接');
});
