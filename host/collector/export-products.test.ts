/*
 * Checks both ways of saving an export against a desktop whose save dialog is replaced. `desk`
 * answers that dialog with the very path it is offered, or with an empty string for a cancel, and
 * records the base name. The tests compare the offered names and then read the written file back.
 * The successful download gets its bytes from a function passed in, so no network is needed.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { TestDesktop } from '../desktop.fixture.ts';
import type { PickOptions } from '../platform/platform.ts';
import { exportContent, exportDownload } from './export-products.ts';

/** The seller takes the name that he is offered, or cancels. */
function desk(cancels = false) {
  const desktop = new TestDesktop();
  const offered: string[] = [];
  desktop.pickSave = (async ({ path: file = '' }: PickOptions) => {
    offered.push(path.basename(file));
    return cancels ? '' : file;
  }) as typeof desktop.pickSave;
  return { desktop, offered };
}

// An unknown format falls back to csv, an ending that already fits is recognised in either case,
// and a slash in the name becomes an underscore.
test.each([
  [{ format: 'csv', fileName: 'a:b' }, 'a_b.csv'],
  [{ format: 'csv', fileName: 'Hot.CSV' }, 'Hot.CSV'],
  [{ format: 'json' }, 'hot-products.json'],
  [{ format: 'exe', fileName: '../x' }, '.._x.csv'],
])('the content of %j is offered as %s', async (request, name) => {
  const { desktop, offered } = desk();
  const reply = await exportContent(desktop, { ...request, content: '爆款' });
  expect(offered).toEqual([name]);
  expect(readFileSync(reply.path, 'utf8')).toBe('爆款');
});

test('a cancelled dialog leaves no file; a folder that is gone is named to the seller', async () => {
  expect(await exportContent(desk(true).desktop, { content: 'x' })).toEqual({ ok: false, canceled: true, path: '' });
  const { desktop } = desk();
  // The path from the dialog is used as it is, so a missing folder only shows when the file is
  // written.
  desktop.pickSave = (async () => '/nowhere/at/all.csv') as unknown as typeof desktop.pickSave;
  await expect(exportContent(desktop, { content: 'x' })).rejects.toThrow('文件不存在');
});

// The three fail in turn as no URL at all, for the protocol and for the path; the empty `offered`
// shows that this happens before the dialog opens.
test.each(['nothing', 'file:///client/hot-products/export', 'https://a.example/other/export.csv'])(
  'no export is downloaded from %s',
  async (url) => {
    const { desktop, offered } = desk();
    await expect(exportDownload(desktop, { url })).rejects.toThrow();
    expect(offered).toEqual([]);
  },
);

test('an export of the service is saved under its own type', async () => {
  const { desktop, offered } = desk();
  const url = 'https://a.example/client/hot-products/export.xlsx?x=1';
  const fetched = { bytes: Buffer.from('sheet'), contentType: '', status: 200, statusText: '' };
  const reply = await exportDownload(desktop, { url }, async () => fetched);
  expect([offered, readFileSync(reply.path, 'utf8')]).toEqual([['hot-products.xlsx'], 'sheet']);
  // With an empty `statusText` the message is built from the number.
  const refused = Object.assign(new Error('download failed 403'), { status: 403, statusText: '' });
  await expect(exportDownload(desktop, { url }, () => Promise.reject(refused))).rejects.toThrow('导出失败 403');
});
