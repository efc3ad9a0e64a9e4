/*
 * Sets up two measurements, each pairing the program's own work with a bare counterpart. The first
 * drives the outfit page in the launched program: the photos are replaced before a run, then
 * grouping is timed against the pose library alone in the same page. The second needs no browser.
 * It runs in this process on a journal kept in a Map, and compares request updates with plain
 * reads and writes of the same entry. The detector and the photos must be in place before the
 * first measurement runs.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';
import { createNotice } from '../../pages/core/tasks/notice.ts';
import { createOutfitJournal } from '../../pages/outfit/older-road/journal.ts';
import { createOutfitLegacyRun } from '../../pages/outfit/older-road/run.ts';
import { outfitComputer } from '../../pages/outfit/outfit-page.fixture.ts';
import { buildOutfitTaskRecord } from '../../pages/outfit/outfit-task.ts';
import { outfitPair } from '../../pages/outfit/pairs.ts';
import { startService } from '../../service/service.ts';
import { OutfitPage } from '../../tests/outfit/outfit-page.ts';
import { launchProgram } from '../../tests/program/launch.ts';

const photoCount = 20;
const steps = 20;

/** A batch of clothes: how its models are recognised, and what a step costs while a hundred requests are open. */
export async function prepare() {
  const folder = await mkdtemp(path.join(tmpdir(), 'photos-'));
  const photos = Array.from({ length: photoCount }, (_, index) => path.join(folder, `${index}.jpg`));
  for (const [index, photo] of photos.entries()) {
    // The width grows by one pixel per photo, from 1500 to 1519, so no two files hold the same
    // picture.
    const size = { width: 1500 + index, height: 3000, fit: 'contain', background: '#fff' };
    // JPEG has no transparency, so the figure is laid on white before it is resized and padded.
    await sharp('tests/outfit/figure.png').flatten({ background: '#fff' }).resize(size).toFile(photo);
  }
  const service = await startService({ samples: 'service/samples' });
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const outfit = new OutfitPage(program);
  const { page } = outfit;
  await outfit.open();
  await outfit.add('衣服', ['bag-blush.jpg']);
  await page.getByText('优先避开重复姿势').click();
  // The detector hangs on the window of the page opened above, so loading the page anew would lose
  // it.
  await putDetectorIntoPage(page);

  const addModels = async () => {
    const crosses = page.getByRole('button', { name: /^移除模特 / });
    // Each removal shortens the list, so the count is asked again and the first cross is taken
    // until none is left. The dispatched event skips the checks for visibility that an ordinary
    // click would wait for.
    while ((await crosses.count()) > 0) await crosses.first().dispatchEvent('click');
    await page.getByLabel('本地批量添加模特').setInputFiles(photos);
    await page.getByText('素材已保存在本地').waitFor();
  };
  const group = async () => {
    await page.getByRole('button', { name: '重新分配' }).click();
    // A timeout of 0 lifts the time limit, so slow grouping is measured instead of ending in an
    // error.
    await page.getByText('已分配1张').waitFor({ timeout: 0 });
  };
  // Read once up front, so that the disk has no part in the bare time. Base64 is used because
  // arguments to the page must be serialisable.
  const pictures = await Promise.all(photos.map((photo) => readFile(photo, 'base64')));
  const detectOnly = () => page.evaluate((list) => window.detectAll(list), pictures);

  const { note, writeAndRead } = openJournal();
  return {
    measurements: [
      { name: `${photoCount} photos grouped by pose`, before: addModels, own: group, bare: detectOnly },
      { name: `${steps} steps beside 100 open requests`, own: note, bare: writeAndRead },
    ],
    async cleanUp() {
      await program.closeWindow();
      await service.stop();
      // The folder goes last, when the program that was given its photos has been closed.
      await rm(folder, { recursive: true });
    },
  };
}

/** The bare library, with one detector for all photos. */
async function putDetectorIntoPage(page) {
  const library = await readFile('node_modules/@mediapipe/tasks-vision/vision_bundle.mjs', 'utf8');
  // This function runs in the browser and sees nothing of this module, so the library's source
  // comes in as an argument.
  await page.evaluate(async (text) => {
    // A blob address lets the page import or load a script of which it has only the text.
    const addressOf = (content) => URL.createObjectURL(new Blob([content], { type: 'text/javascript' }));
    const { PoseLandmarker } = await import(addressOf(text));
    const runtime = 'plrn-pose://runtime';
    const loader = await (await fetch(`${runtime}/vision_wasm_internal.js`)).text();
    // Each call creates and closes a detector of its own, so the start of the library counts in
    // every bare run.
    window.detectAll = async (pictures) => {
      const files = { wasmLoaderPath: addressOf(loader), wasmBinaryPath: `${runtime}/vision_wasm_internal.wasm` };
      const detector = await PoseLandmarker.createFromOptions(files, {
        baseOptions: { modelAssetPath: `${runtime}/pose_landmarker_full.task`, delegate: 'CPU' },
        numPoses: 2,
      });
      for (const picture of pictures) {
        // Fetching a data address leaves the decoding of base64 to the browser.
        const photo = await (await fetch(`data:image/jpeg;base64,${picture}`)).blob();
        detector.detect(await createImageBitmap(photo));
      }
      // Closing frees the detector's memory, which would otherwise pile up from run to run.
      detector.close();
    };
  }, library);
}

/**
 * Fills a run with 100 requests, r0 to r99, through a journal on its own small store. The two
 * functions returned share that store, so the bare one handles an entry as large as the one the
 * run itself writes.
 */
function openJournal() {
  const computer = outfitComputer();
  const { session } = computer.page;
  const account = beginAccountScope(session);
  // As the page store does, this one keeps a copy of what it is given.
  const texts = new Map();
  const storage = {
    getItem: (key) => texts.get(key) ?? null,
    // The Map alone would keep only a reference to the string, and the cost of copying would be
    // missing. UTF-16 brings back each code unit unchanged.
    setItem: (key, text) => texts.set(key, Buffer.from(text, 'utf16le').toString('utf16le')),
  };
  const setup = computer.setup();
  // The fixture's parts stay as they are except for the journal, which has to write to the store
  // above.
  const parts = { ...setup.parts, journal: createOutfitJournal(storage) };
  const notice = createNotice(parts.tasks);
  const options = () => ({ session, draftRevisionRef: { current: 0 }, notice });
  const run = createOutfitLegacyRun({ ...setup, account, page: 'outfit_batch', options, parts });
  run.begin();
  run.add(
    Array.from({ length: 100 }, (_, index) =>
      buildOutfitTaskRecord({
        id: `r${index}`,
        batchId: 'b',
        pair: outfitPair(`g${index}`, 'm'),
        garment: { id: `g${index}`, name: '衣服' },
        model: { id: 'm', name: '模特' },
        garmentUrl: 'https://up.example/g.png',
        modelUrl: 'https://up.example/m.png',
        businessMode: 'domestic',
        session,
        settings: { model: 'image_nanoBanana2', resolution: '1K', ratio: '3:4', requirements: '' },
        outputDir: '/out',
      }),
    ),
  );
  // The key can be looked up only after the requests are added, since the store starts out empty.
  const key = [...texts.keys()].find((name) => name.includes('pending'));
  let round = 0;
  return {
    async note() {
      // The number goes into the message, so each round changes the text of the requests and none
      // repeats the last one.
      round += 1;
      // Only r0 to r19 are updated. The other 80 stay open and make up the rest of what the
      // journal holds.
      for (let step = 0; step < steps; step += 1)
        run.updateOutfitLegacyRequest(`r${step}`, 'query_retry', { message: `第 ${round} 次查询` });
    },
    async writeAndRead() {
      for (let step = 0; step < steps; step += 1) {
        const text = storage.getItem(key);
        storage.setItem(key, text);
        // Reading back and comparing makes sure that the copy arrived whole.
        if (storage.getItem(key) !== text) throw new Error('The store holds something else.');
      }
    },
  };
}
