import { readdirSync, readFileSync } from 'node:fs';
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
  const asset = (start) => `assets/${built.find((name) => name.startsWith(start) && name.endsWith('.js'))}`;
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
  const restore = async () => {
    const back = page.getByRole('button', { name: '还原' });
    if (await back.isVisible()) await back.click();
  };
  return {
    measurements: [
      { name: 'tidying 200 cards', before: restore, own: run('tidy'), bare: run('layout') },
      { name: 'cutting 2 s out of a film', own: run('cut'), bare: run('transcode') },
    ],
    async cleanUp() {
      const { tidy, layout } = await page.evaluate(() => window.bench.longestWaits());
      // Much beside the bare engine too, which leaves the page alone: the machine is busy.
      console.log(`longest wait of the page while it tidied: ${tidy} ms (beside the bare engine: ${layout} ms)`);
      await program.closeWindow();
      await service.stop();
    },
  };
}

/** Runs in the page. */
async function setUpPage({ film, graph, ...files }) {
  const address = (file) => new URL(file, document.baseURI).href;
  const load = (file) => import(address(file));
  const waits = { tidy: [], layout: [] };

  /** How long the page stood still at most, in the time for drawing the result too. */
  async function watched(name, drawingMs, work) {
    let last = performance.now();
    let longest = 0;
    const timer = setInterval(() => {
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
    });
    await work();
    setTimeout(() => {
      clearInterval(timer);
      waits[name].push(Math.round(longest));
    }, drawingMs);
  }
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
  await transcoder.load({
    classWorkerURL: address(files.transcoderWorker),
    coreURL: address('ffmpeg/ffmpeg-core.js'),
    wasmURL: address('ffmpeg/ffmpeg-core.wasm'),
  });
  const bytes = () => Uint8Array.from(atob(film), (character) => character.charCodeAt(0));
  const codecs = '-c:v libx264 -preset veryfast -crf 20 -pix_fmt yuv420p -c:a aac -movflags +faststart';

  window.bench = {
    longestWaits: () => ({ tidy: Math.max(...waits.tidy.slice(1)), layout: Math.max(...waits.layout.slice(1)) }),
    layout: () => watched('layout', 0, () => engine.layout(structuredClone(graph))),
    tidy: () =>
      watched('tidy', 300, async () => {
        const shown = untilShown('是否保留此次整理结果');
        document.querySelector('[aria-label="自动整理卡片"]').click();
        await shown;
      }),
    cut: () => trimMp4(new File([bytes()], 'film.mp4'), { startSeconds: 1, endSeconds: 3 }).then(() => {}),
    async transcode() {
      await transcoder.writeFile('in.mp4', bytes());
      await transcoder.exec(`-ss 1 -i in.mp4 -t 2 -map 0:v:0 -map 0:a? ${codecs} out.mp4`.split(' '));
      await transcoder.readFile('out.mp4');
    },
  };
}
