/*
 * Times a batch of 20 photos with 3 templates until its 60 tasks have reached the service, and
 * beside it the same traffic from a plain script in the page. Both count as sent when the
 * service's task records have grown by 60. One full batch runs during preparation, because
 * `sendBare` takes the body of the last task and the token of the last session from those records.
 * Between runs, `endLast` brings the earlier tasks to their end.
 */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';
import { BatchPage, samples, saveTemplates } from '../../tests/sets/batch-page.ts';

const photoCount = 20;
/**
 * One line for each photo with each of the three templates saved below, so 3 × 20 = 60. With fewer
 * templates or photos the count is never reached, and `untilSent` waits on.
 */
const lineCount = 3 * photoCount;
const hour = 3_600_000;

/** A full batch from the press until its last request has left, beside the same uploads and requests without a page. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  const { state, faults, clock } = service;
  // An hour on the service's clock, which `endLast` moves on by hand, so no task is due while a
  // batch is still leaving.
  state.taskMs = hour;
  saveTemplates(service, '影棚', '居家', '户外');
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const batch = new BatchPage(program);
  const { page } = batch;
  await batch.signIn();
  await batch.open();
  const photos = readdirSync(samples)
    .filter((name) => name.endsWith('.jpg'))
    .slice(0, photoCount);
  await batch.addPhotos(...photos);
  const files = photos.map((name) => readFileSync(path.join(samples, name)).toString('base64'));

  const untilSent = async (before) => {
    while (state.records.tasks.length < before + lineCount) await pause(1);
  };
  const press = async () => {
    // Counted before the press, as tasks may arrive before it returns.
    const before = state.records.tasks.length;
    await batch.press('开始批量生成');
    await untilSent(before);
  };
  /** The list of tasks has room for one such batch. */
  const endLast = async () => {
    clock.advance(hour);
    // The notice that all of them have ended.
    await batch.press('知道了');
    // Covers the 60 tasks of the next batch, so it has to be ordered before that one is sent.
    faults.order({ paid: true, kind: 'outcome', outcome: 'failed', times: lineCount });
  };
  const sendBare = async () => {
    const before = state.records.tasks.length;
    await page.evaluate(sendAll, {
      files,
      body: state.records.tasks.at(-1).body,
      token: state.records.sessions.at(-1).token,
      copies: lineCount / photoCount,
    });
    await untilSent(before);
  };

  // No `endLast` comes before the first batch, so its outcomes are ordered here.
  faults.order({ paid: true, kind: 'outcome', outcome: 'failed', times: lineCount });
  await press();
  return {
    measurements: [{ name: `${lineCount} lines until the last has left`, before: endLast, own: press, bare: sendBare }],
    async cleanUp() {
      faults.clear();
      await program.closeWindow();
      await service.stop();
    },
  };
}

/** Runs in the page. */
async function sendAll({ files, body, token, copies }) {
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
  const post = async (route, fields) => {
    const url = `https://api.pelorin.example/client/${route}`;
    const reply = await window.pelorin.apiRequest({ method: 'POST', url, headers, body: JSON.stringify(fields) });
    return JSON.parse(reply.body).data;
  };
  const type = 'image/jpeg';
  const sendPhoto = async (text, place) => {
    // `atob` gives one character for each byte, and its code is the byte: 'A' becomes 65.
    const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
    const file = { filename: `${place}.jpg`, contentType: type, size: bytes.length, kind: 'product' };
    const { uploadUrl: url, objectKey } = await post('upload/prepare', file);
    const put = { url, method: 'PUT', headers: { 'Content-Type': type }, body: bytes, binary: true };
    await window.pelorin.apiRequest(put);
    await post('upload/complete', { objectKey });
    // Copies made in the same moment can share a time, so place and copy number keep the ids
    // apart. The id stands after the spread to replace that of the sample.
    const order = (copy) => ({ ...body, client_request_id: `bare-${performance.now()}-${place}-${copy}` });
    await Promise.all(Array.from({ length: copies }, (_, copy) => post('generation/detail/submit', order(copy))));
  };
  // Photos go side by side, but within one the upload is prepared, sent and completed in turn
  // before its three orders leave together.
  await Promise.all(files.map(sendPhoto));
}
