/*
 * Compares the desktop program with the bare browser in starting, idle memory, and calls and
 * transfers between page and host. A local server stands at the other end: a request for `/shown`
 * tells that a page runs, and `/echo`, `/take` and `/give` answer the plain requests. Starts and
 * memory use a copy of the program with an empty page, spawned anew each time. The calls share one
 * program that stays open on the server's page.
 */
import { spawn } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { findBrowser } from '../../host/platform/chromium/find-browser.mjs';
import { launchProgram } from '../../tests/program/launch.ts';

const large = 20 * 1024 * 1024;

/** Start, bridge and memory. Bare is an empty page in the same browser, and its plain `fetch` from this machine. */
export async function prepare() {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'bench-desktop-'));
  const server = await startPageServer();
  const app = copyWithEmptyPage(path.join(folder, 'app'), server.address);

  let runs = 0;
  // Numbered folders give every start an unused profile. Nothing is cached from the run before,
  // and the browser can't hand the page over to an instance that still holds the profile.
  const newFolder = () => path.join(folder, String(++runs));
  // Lets a page that is a file reach the server.
  const reach = `--ip-address-space-overrides=${new URL(server.address).host}=public`;
  const startProgram = () => {
    const settings = { PLRN_HEADLESS: '1', PLRN_HOME: newFolder(), PLRN_BROWSER_FLAGS: JSON.stringify([reach]) };
    const env = { ...process.env, ...settings };
    return server.untilShown(spawn(process.execPath, [app.program], { env, stdio: 'ignore' }));
  };
  const startBrowser = () => {
    const flags = ['--headless=new', '--no-first-run', reach, `--user-data-dir=${newFolder()}`, `--app=${app.page}`];
    // Chromium refuses to run as root with its sandbox. On Windows `getuid` doesn't exist, and the
    // flag stays away.
    if (process.getuid?.() === 0) flags.push('--no-sandbox');
    return server.untilShown(spawn(findBrowser(), flags, { stdio: 'ignore' }));
  };
  // The program's browser ends with it.
  const startAndEnd = (start) => async () => void (await start()).kill('SIGKILL');
  if (process.platform === 'linux') {
    // The two are measured in turn, as the server can wait for just one start at a time.
    const [own, bare] = [await memoryOf(startProgram), await memoryOf(startBrowser)];
    console.log(`\nidle memory: ${own} MB, of an empty page in the same browser ${bare} MB`);
  }

  const film = path.join(folder, 'film.mp4');
  // Bytes 5 to 12 carry the type mark of an MP4 file. The 20 MB after them are zeros.
  writeFileSync(film, Buffer.concat([Buffer.from('....ftypisom'), Buffer.alloc(large)]));
  const environment = { PLRN_DEV_SERVER_URL: server.address };
  const { page, closeWindow } = await launchProgram({ environment, entry: 'dist/host/chromium.js' });
  const stored = await page.evaluate(async (file) => {
    // The size is written out again because a function that runs in the page can't see this
    // module's `large`.
    window.bytes = new Uint8Array(20 * 1024 * 1024);
    window.text = 'x'.repeat(1024);
    return (await window.pelorin.importLocalAssets({ paths: [file] })).items[0].id;
  }, film);

  const askServer = () =>
    page.evaluate(async () => {
      for (let call = 0; call < 100; call++) {
        // Each reply is read to its end before the next request, so the 100 round trips add up.
        await (await fetch('/echo', { method: 'POST', body: window.text })).text();
      }
    });

  return {
    measurements: [
      {
        name: 'start until the first script of the page',
        own: startAndEnd(startProgram),
        bare: startAndEnd(startBrowser),
      },
      {
        name: '100 calls with 1 KB each way',
        own: () =>
          page.evaluate(async () => {
            for (let call = 0; call < 100; call++) await window.pelorin.fileUrls([window.text]);
          }),
        bare: askServer,
      },
      {
        name: '100 requests through the host',
        own: () =>
          page.evaluate(async () => {
            // The host has no page to resolve '/echo' against, so it gets the full address.
            const request = { url: new URL('/echo', location).href, method: 'POST', body: window.text };
            for (let call = 0; call < 100; call++) await window.pelorin.apiRequest(request);
          }),
        bare: askServer,
      },
      {
        name: '20 MB to the host',
        // An address that the host refuses once the request is there.
        own: () => page.evaluate(() => window.pelorin.apiRequest({ url: 'none:', binary: true, body: window.bytes })),
        bare: () =>
          page.evaluate(async () => (await fetch('/take', { method: 'POST', body: new Blob([window.bytes]) })).text()),
      },
      {
        name: '20 MB from the host',
        // `void` keeps the 20 MB from being sent on from the page to this process, which would be
        // measured too.
        own: () => page.evaluate(async (id) => void (await window.pelorin.readLocalAssetFile(id)), stored),
        bare: () => page.evaluate(async () => void (await (await fetch('/give')).arrayBuffer())),
      },
    ],
    async cleanUp() {
      await closeWindow();
      server.close();
      // Comes after the window is closed, and retries, as ending processes can hold files for a
      // moment.
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** The built program with a start page that is empty, but for a script that reports that it runs. */
function copyWithEmptyPage(folder, server) {
  // Keeps the layout of the project, so that paths relative to the program still lead to its
  // pages. It also creates `dist`, which the plain `mkdirSync` below relies on.
  cpSync('dist/host', path.join(folder, 'dist/host'), { recursive: true });
  cpSync('package.json', path.join(folder, 'package.json'));
  const page = path.join(folder, 'dist/pages/index.html');
  mkdirSync(path.dirname(page));
  // From a file the server is another origin. `no-cors` lets the request out all the same, and its
  // reply isn't needed.
  writeFileSync(page, `<!doctype html><script>fetch('${server}shown', { mode: 'no-cors' })</script>`);
  return { program: path.join(folder, 'dist/host/chromium.js'), page: pathToFileURL(page).href };
}

/** What the processes share is counted once. */
async function memoryOf(start) {
  // Adds up the memory of the started process and all its descendants, five seconds after its page
  // has come up, and then kills it.
  const program = await start();
  await pause(5_000);
  const parents = new Map();
  // `/proc` also has entries with names, which become NaN and are dropped.
  for (const id of readdirSync('/proc').map(Number).filter(Boolean)) {
    parents.set(id, Number(/^PPid:\s+(\d+)/m.exec(readProcess(id, 'status'))?.[1]));
  }
  // Follows the parents upwards until it meets the program or an id that isn't listed. With 300
  // under 200 under the program 100, all three belong.
  const belongs = (id) => id === program.pid || (parents.has(id) && belongs(parents.get(id)));
  // Pss splits a shared page among its users: with four processes, each is charged a quarter.
  const sizes = [...parents.keys()].filter(belongs).map((id) => /^Pss:\s+(\d+)/m.exec(readProcess(id, 'smaps_rollup')));
  program.kill('SIGKILL');
  // The sizes are in kB, so 204,800 gives 200 MB. A process that couldn't be read adds 0.
  return Math.round(sizes.reduce((sum, size) => sum + Number(size?.[1] ?? 0), 0) / 1024);
}

/**
 * A process may end between the listing and the reading. The empty text then matches no pattern,
 * and the count goes on.
 */
function readProcess(id, file) {
  try {
    return readFileSync(`/proc/${id}/${file}`, 'utf8');
  } catch {
    return '';
  }
}

/** Serves an empty page, and hears when the first script of one runs. */
async function startPageServer() {
  let report = () => {};
  const bytes = Buffer.alloc(large);
  const server = createServer(async (request, response) => {
    if (request.url === '/shown') report();
    const body = [];
    // The body is taken in whole for every path, so that the reply to `/take` comes after all 20
    // MB.
    for await (const piece of request) body.push(piece);
    const replies = { '/echo': Buffer.concat(body), '/give': bytes, '/take': '', '/shown': '' };
    if (!(request.url in replies)) response.setHeader('content-type', 'text/html');
    // An empty reply isn't nullish, so `/take` and `/shown` stay empty. Unlisted paths such as '/'
    // get the page.
    response.end(replies[request.url] ?? '<!doctype html>');
  });
  // Port 0 lets the system choose a free one, which is known once the server listens.
  await new Promise((ready) => server.listen(0, '127.0.0.1', ready));
  return {
    address: `http://127.0.0.1:${server.address().port}/`,
    async untilShown(program) {
      await new Promise((shown) => {
        // Set in the same turn as the spawn, before any request can be handled, so no report is
        // missed. A second wait would replace the first.
        report = shown;
      });
      return program;
    },
    close: () => server.close(),
  };
}
