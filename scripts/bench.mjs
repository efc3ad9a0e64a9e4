// npm run bench: what our own work costs beside the bare library or file system doing the same, in the same run.
// With names of subjects, or how they begin (npm run bench results): only these.
import { readdirSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { build } from './builds.mjs';
import { installPackages } from './set-up.mjs';
import { projectFolder } from './tools.mjs';

const runs = 5;
const delayResolution = 5;

installPackages();
await build();
const chosen = process.argv.slice(2);
const subjects = readdirSync(path.join(projectFolder, 'scripts/bench'))
  .map((file) => path.parse(file).name)
  .filter((subject) => chosen.length === 0 || chosen.some((name) => subject.startsWith(name)));
const folder = path.join(projectFolder, 'dist/bench');
await bundle();

for (const subject of subjects) {
  const { prepare } = await import(pathToFileURL(path.join(folder, `${subject}.js`)).href);
  const { measurements, cleanUp } = await prepare();
  console.log(
    `\n${subject.padEnd(44)}${['own', 'bare', 'ratio', 'longest wait'].map((head) => head.padStart(13)).join('')}`,
  );
  for (const measurement of measurements) print(measurement.name, await measure(measurement));
  await cleanUp();
}

/** The subjects use the program's sources. They are built into the project, where packages are found. */
async function bundle() {
  const rolldown = await import('rolldown');
  await rolldown.build({
    cwd: projectFolder,
    input: Object.fromEntries(subjects.map((subject) => [subject, `scripts/bench/${subject}.mjs`])),
    platform: 'node',
    external: /^[^./]/,
    logLevel: 'warn',
    output: { dir: folder, format: 'esm', cleanDir: true },
  });
}

/** Both take turns, so that a busy machine slows both. The first turn only warms up. `before` isn't measured. */
async function measure({ before, own, bare }) {
  const delay = monitorEventLoopDelay({ resolution: delayResolution });
  const times = { own: [], bare: [], wait: [] };
  for (let run = 0; run <= runs; run++) {
    times.bare.push(await timed(bare));
    await before?.();
    delay.reset();
    delay.enable();
    // What blocks from the first moment to the last is seen only between two ticks of the monitor.
    await pause(2 * delayResolution);
    times.own.push(await timed(own));
    await pause(2 * delayResolution);
    delay.disable();
    times.wait.push(Math.max(0, delay.max / 1e6 - delayResolution));
  }
  const [ownTime, bareTime, wait] = Object.values(times).map((all) => median(all.slice(1)));
  return { own: ownTime, bare: bareTime, wait };
}

/** Each time in a new folder, so that no run finds the files of another. */
async function timed(work) {
  const folder = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const start = performance.now();
  await work(folder);
  const time = performance.now() - start;
  await rm(folder, { recursive: true });
  return time;
}

function median(values) {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
}

function print(name, { own, bare, wait }) {
  const cells = [`${own.toFixed(0)} ms`, `${bare.toFixed(0)} ms`, (own / bare).toFixed(2), `${wait.toFixed(0)} ms`];
  console.log(name.padEnd(44) + cells.map((cell) => cell.padStart(13)).join(''));
}
