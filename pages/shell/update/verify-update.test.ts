/*
 * Checks verifyUpdatePackage with a fake host in place of the desktop bridge. The fake notes each
 * request and answers with a fixed reply, so a test can compare both the result and what was
 * asked, also that nothing was.
 */
import { expect, test } from 'vitest';
import type { UpdatePackageReply, UpdatePackageRequest } from '../../../bridge/cloud.ts';
import { verifyUpdatePackage } from './verify-update.ts';

/**
 * 64 hex digits, as many as a SHA-256 has; slice(1) below leaves 63, which counts as no digest.
 */
const sha256 = 'ab'.repeat(32);
const verified = { ok: true, path: 'C:\\a.exe', actualSha256: sha256, size: 5 } as UpdatePackageReply;

function host(reply: Partial<UpdatePackageReply> = verified) {
  const requests: UpdatePackageRequest[] = [];
  const download = async (request: UpdatePackageRequest) => {
    requests.push(request);
    return reply as UpdatePackageReply;
  };
  return { requests, download };
}

test('hands the host what the service announced', async () => {
  const { requests, download } = host();
  const version = {
    sha256: ` ${sha256.toUpperCase()} `,
    download_url: ' https://a.example/v2/%E5%AE%89%20a.exe?x=1 ',
    size: '5',
  };
  expect(await verifyUpdatePackage(version, download)).toEqual({ ok: true, path: 'C:\\a.exe', sha256, size: 5 });
  // Neither size nor name is sent here: -1 isn't above 0, and a lone %E5 is no complete UTF-8
  // sequence, so decoding it throws. Of the two spellings of the address, downloadUrl wins.
  await verifyUpdatePackage(
    { sha256, downloadUrl: 'https://a.example/%E5', download_url: 'other', size: -1 },
    download,
  );
  expect(requests).toEqual([
    { url: 'https://a.example/v2/%E5%AE%89%20a.exe?x=1', sha256, size: 5, fileName: '安 a.exe' },
    { url: 'https://a.example/%E5', sha256 },
  ]);
});

test.each([
  [
    { sha256: sha256.slice(1), downloadUrl: 'https://a.example/' },
    'no-hash',
    '服务端未下发安装包校验值，无法验证更新包。',
  ],
  [{ sha256 }, 'verify-failed', '服务端未下发安装包下载地址。'],
])('asks nobody without digest or address', async (version, reason, message) => {
  const { requests, download } = host();
  expect(await verifyUpdatePackage(version, download)).toEqual({ ok: false, reason, message });
  expect(requests).toEqual([]);
});

test('tells why there is no installer', async () => {
  const version = { sha256, downloadUrl: 'https://a.example/a.exe' };
  // Without a second argument the default looks for the desktop bridge, and there is none in this
  // test.
  expect(await verifyUpdatePackage(version)).toMatchObject({
    reason: 'no-bridge',
    message: '当前客户端不支持安装包校验。',
  });
  const refused = await verifyUpdatePackage(version, host({ ok: false, message: '安装包大小与下发值不一致' }).download);
  expect(refused).toEqual({ ok: false, reason: 'verify-failed', message: '安装包大小与下发值不一致' });
  // ok with an empty path counts as a failure; as the host gave no message, the fixed text stands
  // in.
  expect(await verifyUpdatePackage(version, host({ ok: true, path: '' }).download)).toMatchObject({
    message: '安装包校验未通过，已停止安装。',
  });
});
