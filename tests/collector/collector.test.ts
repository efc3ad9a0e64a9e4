/*
 * Plays a seller's work through the launched program, a started service and a Chromium that
 * carries an extension. Deliveries go from the extension's page over a local port into the
 * program, which keeps them in a JSON file under its home and uploads them to the service, where
 * the tests inspect `service.state` and order faults. The browser is shared by the tests, while
 * service and port are new for each one. `launch` and `knock` read these shared variables, so they
 * work only after the hooks have run. An answer of the seller is queued before the step that asks
 * for it.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { LibraryPage } from './library-page.ts';
import { freePort, openSellerBrowser, type SellerBrowser } from './seller-browser.ts';

/**
 * For polls that wait on uploads, sorting or a revoked pairing; the default of `expect.poll` is
 * one second.
 */
const patiently = { timeout: 200_000 };

let folder: string;
let browser: SellerBrowser;
let service: Service;
let port: number;

beforeAll(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'plrn-browser-'));
  browser = await openSellerBrowser(folder);
});
afterAll(async () => {
  await browser.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
});
beforeEach(async () => {
  service = await startService();
  port = await freePort();
});
afterEach(() => service.stop());

/**
 * Given the `home` of an earlier run, the program starts on the files that run left behind.
 * Without it the key is left out entirely.
 */
async function launch(home?: string) {
  // Pairs 8792 with the free port of this test, the same one that `knock` addresses.
  const environment = { PLRN_PORTS: JSON.stringify({ 8792: port }) };
  const program = await launchProgram({ service, environment, ...(home && { home }) });
  const storeFile = path.join(program.home, 'app-data/Pelorin-dev/hot_products_local_v1.json');
  // Reads the file anew on each call, so it shows what is on the disk now, even after the program
  // has crashed.
  const stored = () => JSON.parse(readFileSync(storeFile, 'utf8'));
  return { program, library: new LibraryPage(program), stored };
}

interface Answer {
  status: number;
  reply: Record<string, unknown>;
}

/** Asks as the extension does. */
const knock = (name: string, body?: unknown): Promise<Answer> =>
  browser.extension.evaluate(
    async ({ address, body }) => {
      const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
      // Without a body this is a GET; any body, even `{}`, makes it a POST with JSON.
      const response = await fetch(address, body === undefined ? {} : request);
      // A reply that can't be had or isn't JSON rejects the whole call, which the wait for
      // 'refused' below relies on.
      return { status: response.status, reply: await response.json() };
    },
    { address: `http://127.0.0.1:${port}/hot-collector/bridge/${name}`, body },
  );

/**
 * Ranks start at 1 while titles count from 0: of 451 products the last is '帆布鞋 450' with rank 451.
 * Product 0 has a title that a spreadsheet would take for a formula.
 */
const products = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    product_url: `https://shop.example/${index}`,
    title: index === 0 ? '=1+1' : `帆布鞋 ${index}`,
    rank: index + 1,
    category_path: index % 2 ? '鞋靴' : '家居',
    rank_type: '商品榜',
    image_url: 'https://media.pelorin.example/products/shoe-amber.jpg',
  }));

test('an extension is trusted, delivers, and the seller works with what it brought', async () => {
  const { program, library } = await launch();
  await library.signIn();
  // Queued first, because the extension's first request is what raises the question.
  program.seller.willAnswer('信任并配对');
  expect(await knock('status')).toMatchObject({ status: 200, reply: { connected: true, logged_in: true } });
  expect(program.seller.asked).toMatchObject([{ question: { detail: expect.stringContaining(browser.extensionId) } }]);
  expect(await knock('batches', { client_batch_id: 'today', products: products(451) })).toMatchObject({
    status: 200,
    reply: { local_inserted_count: 451, cloud_inserted_count: 451, cloud_sync_status: 'success' },
  });

  await library.open();
  await library.total(451).waitFor();
  await library.page.getByRole('button', { name: '排名' }).click();
  // The highest rank, 451, belongs to product 450, so its coming first shows that the click sorted
  // the ranks downwards.
  await expect.poll(() => library.rows().first().textContent(), patiently).toContain('帆布鞋 450');
  // Matches exactly two titles, '帆布鞋 45' and '帆布鞋 450'; the numbers end at 450.
  await library.page.getByPlaceholder('商品关键词').fill('帆布鞋 45');
  await library.search();
  await library.total(2).waitFor();

  await library.rows().first().getByRole('button', { name: '查看' }).click();
  await library.page.getByRole('complementary', { name: '商品详情' }).getByText('帆布鞋 450').waitFor();
  await library.page.keyboard.press('Escape');
  // Once the details are closed, the focus has to be back on the button that opened them.
  await expect
    .poll(() =>
      library
        .rows()
        .first()
        .getByRole('button', { name: '查看' })
        .evaluate((it) => it === document.activeElement),
    )
    .toBe(true);
  // The first row is still product 450, so one of the two matches is left, and 450 of the 451
  // products.
  await library.rows().first().getByRole('button', { name: '删除' }).click();
  await library.page.getByRole('button', { name: '确认删除' }).click();
  await library.total(1).waitFor();

  await library.page.getByPlaceholder('商品关键词').fill('');
  await library.search();
  await library.total(450).waitFor();
  const file = path.join(program.home, 'hot.csv');
  program.seller.willAnswer(file);
  await library.press('CSV');
  await library.page.getByText('已导出 450 条').waitFor();
  // One header and 450 products make 451 lines, which also means that no line break follows the
  // last one.
  const lines = readFileSync(file, 'utf8').split('\r\n');
  expect([lines.length, lines[0]?.startsWith('\uFEFF"ID","批次ID","排名"')]).toEqual([451, true]);
  // With ranks descending, product 0 comes last. The apostrophe in front keeps its title text
  // instead of a formula.
  expect(lines.at(-1)).toContain(`"'=1+1"`);

  await library.press('清空全部');
  await library.page.getByRole('button', { name: '确认清空' }).click();
  await library.page.getByText('暂无爆款商品数据').waitFor();
  // Clearing has to empty the cloud too, not just the table.
  expect(service.state.records.collected).toEqual([]);
  expect(library.shell.errors).toEqual([]);

  // This answers the question that the key combination on the next line brings up.
  program.seller.willAnswer('撤销全部配对');
  await library.page.keyboard.press('Control+Shift+P');
  await expect
    .poll(() => program.seller.asked.at(-1))
    .toMatchObject({
      question: { detail: `chrome-extension://${browser.extensionId}` },
    });
  // Anew it would have to be trusted first, and the seller closes that question.
  await expect.poll(() => knock('status').catch(() => 'refused'), patiently).toBe('refused');
  await program.closeWindow();
});

test('whatever a web page tries, it is refused and nobody is asked', async () => {
  const { program, library } = await launch();
  await library.signIn();
  program.seller.willAnswer('信任并配对');
  // Pairs the extension, so that exactly one question has been asked before the web page begins.
  await knock('status');
  const door = `127.0.0.1:${port}`;
  const status = '/hot-collector/bridge/status';
  const answers: string[] = [];
  // The page can't read replies from another origin, so their status is noted from outside it.
  browser.site.on('response', (response) => {
    if (response.url().includes(door)) answers.push(`${response.request().method()} ${response.status()}`);
  });
  const outcomes = await browser.site.evaluate(
    async ({ door, status }) => {
      const batches = `http://${door}/hot-collector/bridge/batches`;
      const body = '{"products":[{"product_url":"https://a.example/1"}]}';
      // In this mode the browser sends the text without asking the program beforehand, and the
      // page gets only an opaque reply, even for a 403.
      await fetch(batches, { method: 'POST', mode: 'no-cors', body });
      const frame = document.createElement('iframe');
      // Without `allow-same-origin` the frame has an opaque origin, so its form doesn't post in
      // the name of the shop.
      frame.sandbox.add('allow-forms', 'allow-scripts');
      // As plain text a form sends `name=value`; with the JSON as the name and no value, the body
      // is the JSON followed by `=`.
      frame.srcdoc = `<form method=post enctype=text/plain action="${batches}"><input name='${body}'></form><script>document.forms[0].submit()</script>`;
      document.body.append(frame);
      // The path `//[` can't be resolved as an address, since `[` would be its host. The later
      // requests show that the program goes on answering after it.
      const pictures = [`http://${door}//[`, `http://${door}${status}`].map(
        (src) =>
          new Promise((done) => {
            Object.assign(new Image(), { src, onload: () => done('shown'), onerror: () => done('refused') });
          }),
      );
      // Web sockets aren't held back by the rules for cross-origin reading, so the refusal has to
      // come from the other end.
      const socket = new Promise((done) => {
        const outcomes = { onopen: () => done('open'), onerror: () => done('refused') };
        Object.assign(new WebSocket(`ws://${door}${status}`), outcomes);
      });
      return Promise.all([...pictures, socket]);
    },
    { door, status },
  );
  expect(outcomes).toEqual(['refused', 'refused', 'refused']);
  // The frame shows what its form got; the browser doesn't always report that as a response of the page.
  const formAnswer = () => browser.site.frames().at(-1)?.locator('body').textContent();
  await expect.poll(formAnswer).toContain('origin_not_allowed');
  // Some browsers also report the answers to the pictures, which the page never got.
  expect(new Set(answers.filter((answer) => answer.startsWith('POST')))).toEqual(new Set(['POST 403']));

  // The site's own name now leads to the program.
  const rebound = await browser.site.context().newPage();
  // For the browser this page and the program now share one origin, so nothing but the program's
  // own check can refuse it.
  const greeting = await rebound.goto(`http://shop.example:${port}${status}`);
  expect([greeting?.status(), await greeting?.json()]).toEqual([403, { detail: 'origin_not_allowed' }]);
  const own = await rebound.evaluate(() =>
    fetch('/hot-collector/bridge/batches', { method: 'POST', body: '{}' }).then(({ status }) => status),
  );
  expect(own).toBe(403);
  await rebound.close();

  // Still only the question from pairing the extension.
  expect(program.seller.asked).toHaveLength(1);
  await library.open();
  await library.page.getByText('暂无爆款商品数据').waitFor();
  expect((await knock('status')).status).toBe(200);
  await program.closeWindow();
});

test('a delivery whose second part the cloud refuses waits until it is sent again', async () => {
  const { program, library } = await launch();
  await library.signIn();
  program.seller.willAnswer('信任并配对');
  await knock('status');
  const secondPart = { path: 'hot-products/batches', clientRequestId: '"chunk_index":2' };
  // Only the request whose id contains `"chunk_index":2` meets the fault, so the first part gets
  // through.
  service.faults.order({ ...secondPart, kind: 'refuse', status: 500, body: {} });
  expect((await knock('batches', { client_batch_id: 'b', products: products(900) })).reply.cloud_sync_status).toBe(
    'failed',
  );

  // The first opening finds half of the batch in the cloud.
  await library.open();
  // The table counts all 900, including the part that the cloud lacks.
  await library.total(900).waitFor();
  await library.page.getByText('云端同步：1 个待处理').waitFor();
  await library.page.getByLabel('批次').selectOption({ index: 1 });
  await library.press('重试云端同步');
  await library.page.getByText('云端同步：正常').waitFor();
  // Exactly 900: sending again completes the batch and doesn't store the first part twice.
  expect(service.state.records.collected?.[0]?.products).toHaveLength(900);
  await program.closeWindow();
});

test('signing out ends an upload, and a crash loses no product', async () => {
  const { program, library, stored } = await launch();
  await library.signIn();
  program.seller.willAnswer('信任并配对');
  await knock('status');
  // The service takes in the batch but keeps its reply, which leaves the upload open for as long
  // as the test needs.
  service.faults.order({ path: 'hot-products/batches', method: 'POST', kind: 'hold-reply' });
  // Not awaited here, since no reply can come before the release below.
  const delivery = knock('batches', { client_batch_id: 'a', products: products(10) });
  // The batch must have reached the cloud before the sign-out, or there would be no upload to
  // interrupt.
  await expect.poll(() => service.state.records.collected?.length, patiently).toBe(1);
  await library.shell.signOut();
  service.faults.release();
  expect(await delivery).toMatchObject({ status: 409, reply: { detail: 'session_changed' } });
  // The delivery is refused with 409, yet its products stay in the local file.
  expect(stored().products).toHaveLength(10);
  expect((await knock('batches', {})).status).toBe(401);

  await library.signIn();
  const confirmed: number[] = [];
  const deliver = async (_: unknown, index: number) => {
    const items = [{ product_url: `https://shop.example/crash/${index}` }];
    const { status } = await knock('batches', { client_batch_id: `crash-${index}`, products: items });
    // Noted only after a 200, the program's promise that the product is kept.
    if (status === 200) confirmed.push(index);
  };
  // Settled from the start: those that the crash breaks off fail while it is still being waited for.
  const deliveries = Promise.allSettled(Array.from({ length: 40 }, deliver));
  // At least four are confirmed by now, while others of the 40 may still be under way.
  await expect.poll(() => confirmed.length, patiently).toBeGreaterThan(3);
  await program.crash();
  // Afterwards `confirmed` no longer changes and can be compared with the file.
  await deliveries;
  const links = stored().products.map(({ product_url }: { product_url: string }) => product_url);
  // Unconfirmed products may be in the file as well; only a confirmed one that is absent counts as
  // lost.
  expect(links).toEqual(expect.arrayContaining(confirmed.map((index) => `https://shop.example/crash/${index}`)));
  expect(links).toEqual(expect.arrayContaining(products(10).map(({ product_url }) => product_url)));

  // The extension is still known after the restart.
  const later = await launch(program.home);
  await later.library.signIn();
  expect((await knock('status')).status).toBe(200);
  // An empty list means that the pairing was read from the old home and not asked for again.
  expect(later.program.seller.asked).toEqual([]);
  await later.program.closeWindow();
});
