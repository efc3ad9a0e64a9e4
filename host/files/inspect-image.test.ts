/*
 * Takes one file through the refusals of `inspectLocalImageFile` in the order of its checks,
 * rewriting the content at each step while the name a.jfif stays.
 */
import { mkdtemp, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { inspectLocalImageFile } from './inspect-image.ts';

test('tells what is wrong with a local image', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'inspect-'));
  const file = path.join(folder, 'a.jfif');
  const inspect = () => inspectLocalImageFile(file, 2_500_000, { requireSafeExtension: true });
  const jpeg = Buffer.from('\xff\xd8\xff', 'latin1');

  await expect(inspectLocalImageFile(folder, 100)).rejects.toThrow('所选内容不是普通文件');
  await writeFile(file, '');
  await expect(inspect()).rejects.toThrow('图片内容为空，无法操作');
  await writeFile(file, 'text');
  await expect(inspect()).rejects.toThrow('该文件不是受支持的图片文件');
  await writeFile(file, 'GIF89a');
  await expect(inspect()).rejects.toThrow('本地文件扩展名与图片格式不匹配，无法打开');
  await writeFile(file, jpeg);
  expect(await inspect()).toEqual({ extension: 'jpg', size: 3 });
  // Lengthens the file with zeros behind the JPEG signature, so the size alone is at fault. The
  // limit of 2,500,000 bytes is about 2.38 MB and is shown rounded down.
  await truncate(file, 2_500_001);
  await expect(inspect()).rejects.toThrow('图片文件超过 2 MB，无法操作');
  await rm(folder, { recursive: true });
});
