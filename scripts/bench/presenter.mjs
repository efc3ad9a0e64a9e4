/*
 * Puts finished films into the service, opens them in the program's history and reports the memory
 * used before, during and after. It then measures two films reaching their players against
 * downloading the same two files. The records are made before the program starts, so the page
 * finds them when it loads its history. One click on the history heading opens it and the next
 * closes it, so every step here relies on the state that the step before has left.
 */
import { linkSync, readFileSync, writeFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { ask } from '../../service/ask.ts';
import { mediaHost, startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';
import { memoryOf } from '../program-memory.mjs';

const films = 20;
const megabytes = 30;

/** Films on their way through the host into their players. Bare is the download alone. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  const names = Array.from({ length: films }, (_, index) => filmOf(service, index));
  const { page, closeWindow, process: program } = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  await page.getByLabel('账号').fill('demo');
  await page.getByPlaceholder('密码').fill('pelorin');
  await page.getByRole('button', { name: '登录' }).press('Enter');
  await page.getByRole('button', { name: '使用当前路径' }).click();
  await page.locator('nav [title="数字人口播"]').click();
  const history = page.getByRole('main').getByText('历史记录', { exact: true });
  await page.getByText(`${films} 条`).waitFor();

  // A readyState above 0 means that the player knows the film's length and size, not that all of
  // it has arrived. While the row or its player is missing the comparison is false, and the wait
  // goes on.
  const playing = (id) =>
    page.waitForFunction((film) => document.querySelector(film)?.readyState > 0, `li:has([title="${id}"]) video`);
  const before = memoryOf(program);
  await history.click();
  for (let film = 0; film < films; film++) {
    // The rows are brought into view one at a time, and each film must have reached its player
    // before the next row's turn.
    await page.getByRole('button', { name: '复制文案' }).nth(film).scrollIntoViewIfNeeded();
    await playing(`dhv_${film}`);
  }
  const open = memoryOf(program);
  await history.click();
  // Only what is held counts, not what waits to be cleared away.
  await page.requestGC();
  await pause(3_000);
  console.log(
    `\nmemory of the program with ${films} films of ${megabytes} MB: ${before} MB before, ${open} MB in an open history, ${memoryOf(program)} MB after it was closed`,
  );

  return {
    measurements: [
      {
        name: `two films of ${megabytes} MB into their players`,
        // Closes the history if players are showing, so the click in the measured part opens it.
        // Before the first run it is closed already, and nothing is clicked.
        before: async () => {
          if (await page.locator('main video').count()) await history.click();
        },
        own: async () => {
          await history.click();
          await Promise.all([playing('dhv_0'), playing('dhv_1')]);
        },
        // The names are in order of index, so these are the files of dhv_0 and dhv_1, which the
        // measured part waits for.
        bare: () => Promise.all(names.slice(0, 2).map((name) => ask(service, `https://${mediaHost}/${name}`))),
      },
    ],
    async cleanUp() {
      await closeWindow();
      await service.stop();
    },
  };
}

/** A finished task of the seller's, and its film: the sample, filled up with a part that players skip. */
function filmOf({ state, clock }, index) {
  const id = `dhv_${index}`;
  const file = state.mediaFile(`${id}-0.mp4`);
  if (index > 0) {
    // A hard link gives the film a name of its own without using the disk again. It needs the file
    // of index 0, which is why the films are made in ascending order.
    linkSync(state.mediaFile('dhv_0-0.mp4'), file);
  } else {
    const filling = Buffer.alloc(megabytes * 1024 ** 2);
    // An MP4 box starts with its length in four bytes, header included, and then its four-letter
    // type. Here the length is 30 * 1024 * 1024 = 31457280, and the zeros that follow belong to
    // the box.
    filling.writeUInt32BE(filling.length);
    filling.write('free', 4);
    writeFileSync(file, Buffer.concat([readFileSync('service/samples/presenter.mp4'), filling]));
  }
  // Each film is dated a second further back, so dhv_3 lies three seconds behind the clock.
  const now = clock.now() - index * 1_000;
  state.records.tasks.unshift({
    id,
    route: 'presenter-video',
    clientRequestId: `dh-video-${now}-abcdefgh`,
    accountId: 1001,
    model: 'presenter-video',
    workspace: 'digital_human',
    businessMode: 'domestic',
    body: { script_text: '出门也能喝一杯鲜榨果汁。', client_request_id: `dh-video-${now}-abcdefgh` },
    outputs: [{ width: 720, height: 1280, rows: 1, cols: 1 }],
    film: true,
    points: 0,
    createdAt: now,
    decidedAt: now,
    readyAt: now,
    outcome: 'complete',
  });
  return `${id}-0.mp4`;
}
