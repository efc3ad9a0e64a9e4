/*
 * Times how long the program takes to upload a large video, beside the same upload made by plain
 * requests. A temporary file is given to the file input of the signed-in program, and the records
 * of the service tell when the upload has arrived there. One such upload runs during the
 * preparation, with the memory sampled alongside, so its figures are printed before the
 * measurements are returned.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { ask } from '../../service/ask.ts';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';
import { memoryOf } from '../program-memory.mjs';

const megabytes = 200;

/** A large video on its way to the tools, from the press to the storage. Bare is the upload alone. */
export async function prepare() {
  const folder = mkdtempSync(path.join(tmpdir(), 'bench-film-'));
  const file = path.join(folder, 'film.mp4');
  // The sample stays whole at the front and 209,715,200 zero bytes follow it, so the file is a
  // little over 200 MB.
  const bytes = Buffer.concat([readFileSync('service/samples/film.mp4'), Buffer.alloc(megabytes * 1024 ** 2)]);
  writeFileSync(file, bytes);
  const service = await startService({ samples: 'service/samples' });
  const { page, closeWindow, process: program } = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  await page.getByLabel('账号').fill('demo');
  await page.getByPlaceholder('密码').fill('pelorin');
  await page.getByRole('button', { name: '登录' }).press('Enter');
  await page.getByRole('button', { name: '使用当前路径' }).click();
  await page.locator('nav [title="视频处理"]').click();
  await page.getByLabel('上传视频').waitFor();
  // The newest session is the one of the sign-in above, so this must come after it. The plain
  // requests use its token.
  const { token } = service.state.records.sessions.at(-1);

  // The browser takes the path; a test library would send the file along.
  const browser = await page.context().newCDPSession(page);
  // The nodes are looked up on each call, because their ids hold only for the document as it was
  // last asked for.
  const choose = async () => {
    const { root } = await browser.send('DOM.getDocument');
    const query = { nodeId: root.nodeId, selector: 'aside input[type="file"]' };
    const { nodeId } = await browser.send('DOM.querySelector', query);
    await browser.send('DOM.setFileInputFiles', { files: [file], nodeId });
  };
  const own = async () => {
    // Counted before the file is chosen, or a record added meanwhile would be taken for an old one
    // and the loop would wait for another.
    const uploads = service.state.records.uploads.length;
    await choose();
    while (service.state.records.uploads.length === uploads) await page.waitForTimeout(5);
  };
  const bare = async () => {
    const body = { fileName: 'film.mp4', contentType: 'video/mp4', size: bytes.length, kind: 'video' };
    const { json } = await ask(service, '/client/video/tools/upload/prepare', { token, body });
    await ask(service, json.data.uploadUrl, { method: 'PUT', bytes, type: 'video/mp4' });
  };

  const before = memoryOf(program);
  let highest = before;
  // Samples every 100 ms, so a shorter peak can be missed. Starting from `before`, the highest
  // value can't fall below it.
  const watch = setInterval(() => {
    highest = Math.max(highest, memoryOf(program));
  }, 100);
  await own();
  clearInterval(watch);
  console.log(`\nmemory of the program: ${before} MB before, at most ${highest} MB while ${megabytes} MB are uploaded`);
  return {
    measurements: [{ name: `${megabytes} MB to the video tools`, own, bare }],
    // The folder goes last, when the program that was given its file is closed.
    async cleanUp() {
      await closeWindow();
      await service.stop();
      rmSync(folder, { recursive: true });
    },
  };
}
