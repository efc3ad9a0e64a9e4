/*
 * Measures tidying a board of 200 cards and cutting two seconds out of a film, each beside a
 * library doing the like without the program's interface. `setUpPage` loads the built engine,
 * cutter and transcoder into the program's page and leaves four functions on `window.bench`, which
 * `run` calls by name. The engine's graph comes from the service's canvas records. At the end
 * `cleanUp` tidies five more times under a trace, prints the middle one of the longest tasks, and
 * then closes program and service.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { startService } from '../../service/service.ts';
import { CanvasPage } from '../../tests/canvas/canvas-page.ts';
import { putLargeCanvas } from '../../tests/canvas/canvas-rows.ts';
import { launchProgram } from '../../tests/program/launch.ts';

/** Room that the program adds around a card. */
const margin = { width: 96, height: 68 };

/** Tidying a board of 200 pictures and cutting a clip, beside layout engine and transcoder alone in the same page. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  putLargeCanvas(service);
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const canvas = new CanvasPage(program);
  const { page } = canvas;
  await canvas.open('两百张商品图');
  await canvas.card('商品图 200').waitFor({ state: 'attached' });

  const { nodes, edges } = service.state.records.canvases[0];
  const built = readdirSync('dist/pages/assets');
  // Just the start of a built file's name is known here. 'worker-' doesn't catch the engine's
  // 'elk-worker.min-', as the match begins at the first letter. If nothing matches, the path ends
  // in 'undefined' and loading fails.
  const asset = (start) => `assets/${built.find((name) => name.startsWith(start) && name.endsWith('.js'))}`;
  // What goes into the page has to be serialized, so the film travels as base64 text.
  await page.evaluate(setUpPage, {
    film: readFileSync('service/samples/film.mp4').toString('base64'),
    engine: asset('elk-api-'),
    engineWorker: asset('elk-worker.min-'),
    cutter: asset('trim-video-'),
    transcoder: asset('esm-'),
    transcoderWorker: asset('worker-'),
    graph: {
      id: 'board',
      children: nodes.map(({ id, size }) => ({
        id,
        width: size.width + margin.width,
        height: size.height + margin.height,
      })),
      edges: edges.map((edge) => ({ id: edge.id, sources: [edge.source_node_id], targets: [edge.target_node_id] })),
    },
  });

  const run = (name) => () => page.evaluate((work) => window.bench[work](), name);
  // Does nothing while the board is untidied, as before the first run. Otherwise it undoes the
  // last tidying, so that the next one starts from the same places.
  const restore = async () => {
    const back = page.getByRole('button', { name: '还原' });
    if (await back.isVisible()) await canvas.shell.press(back);
  };
  return {
    measurements: [
      { name: 'tidying 200 cards', before: restore, own: run('tidy'), bare: run('layout') },
      { name: 'cutting 2 s out of a film', own: run('cut'), bare: run('transcode') },
    ],
    async cleanUp() {
      const tasks = [];
      for (let turn = 0; turn < 5; turn++) {
        await restore();
        tasks.push(await longestTask(page, run('tidy')));
      }
      // The middle of five keeps one slow run from deciding: 41, 38, 90, 44 and 40 give 41.
      // Without the comparison, numbers would be sorted as text, 100 before 38.
      const [, , middle] = tasks.sort((a, b) => a - b);
      console.log(`longest task of the page while it tidies: ${Math.round(middle)} ms`);
      await program.closeWindow();
      await service.stop();
    },
  };
}

/** In time of the processor, as on a busy machine the page also waits for others. */
async function longestTask(page, work) {
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['toplevel'] });
  await work();
  // The result is still being drawn.
  await pause(500);
  const { traceEvents } = JSON.parse(await browser.stopTracing());
  const threadOf = ({ pid, tid }) => `${pid} ${tid}`;
  // The trace names threads in events of their own. These give the main threads of pages, by which
  // the tasks are then picked out.
  const pages = traceEvents.filter(({ args }) => args?.name === 'CrRendererMain').map(threadOf);
  const tasks = traceEvents.filter((event) => event.name.endsWith('RunTask') && pages.includes(threadOf(event)));
  // `tdur` is processor time in microseconds, so 52,300 becomes 52.3 ms. A task without it counts
  // as 0.
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur / 1000));
}

/** Runs in the page. */
async function setUpPage({ film, graph, ...files }) {
  const address = (file) => new URL(file, document.baseURI).href;
  const load = (file) => import(address(file));
  // Looks at the text when elements come or go, not at the moment of the call. It must be called
  // before the click that brings the text, or the change could be missed.
  const untilShown = (text) =>
    new Promise((resolve) => {
      const observer = new MutationObserver(() => {
        if (!document.body.textContent.includes(text)) return;
        observer.disconnect();
        resolve();
      });
      observer.observe(document.body, { childList: true, subtree: true });
    });

  const { default: Engine } = await load(files.engine);
  const engine = new Engine({
    workerUrl: address(files.engineWorker),
    defaultLayoutOptions: {
      'elk.algorithm': 'layered',
      'elk.direction': 'RIGHT',
      'elk.spacing.nodeNode': '88',
      'elk.spacing.edgeNode': '56',
      'elk.layered.spacing.nodeNodeBetweenLayers': '156',
      'elk.separateConnectedComponents': 'true',
      'elk.layered.nodePlacement.strategy': 'NETWORK_SIMPLEX',
    },
  });
  const { trimMp4 } = await load(files.cutter);
  const { FFmpeg } = await load(files.transcoder);
  const transcoder = new FFmpeg();
  // Loaded during set-up, so that starting the transcoder isn't part of a measured run.
  await transcoder.load({
    classWorkerURL: address(files.transcoderWorker),
    coreURL: address('ffmpeg/ffmpeg-core.js'),
    wasmURL: address('ffmpeg/ffmpeg-core.wasm'),
  });
  // Decoded anew for each run, so that none depends on a buffer that an earlier one has given away
  // to a worker.
  const bytes = () => Uint8Array.from(atob(film), (character) => character.charCodeAt(0));
  const codecs = '-c:v libx264 -preset veryfast -crf 20 -pix_fmt yuv420p -c:a aac -movflags +faststart';

  window.bench = {
    // Each run gets its own copy of the graph. The empty `then` drops the result, which would
    // otherwise be serialized on its way out of the page.
    layout: () => engine.layout(structuredClone(graph)).then(() => {}),
    tidy() {
      const shown = untilShown('是否保留此次整理结果');
      document.querySelector('[aria-label="自动整理卡片"]').click();
      return shown;
    },
    cut: () => trimMp4(new File([bytes()], 'film.mp4'), { startSeconds: 1, endSeconds: 3 }).then(() => {}),
    async transcode() {
      await transcoder.writeFile('in.mp4', bytes());
      // Starting at second 1 and taking 2 seconds gives the same stretch as the cut from 1 to 3.
      // The question mark lets a film without sound pass. Splitting at spaces means that no
      // argument may contain one.
      await transcoder.exec(`-ss 1 -i in.mp4 -t 2 -map 0:v:0 -map 0:a? ${codecs} out.mp4`.split(' '));
      await transcoder.readFile('out.mp4');
    },
  };
}
