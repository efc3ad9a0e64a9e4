import { createHash } from 'node:crypto';
import { copyFileSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { projectFolder, runTool } from './tools.mjs';

/** Whoever builds may be a test runner, which has a mode of its own. */
const env = { ...process.env, NODE_ENV: 'production' };

const parts = [
  {
    name: 'pages',
    sources: ['bridge', 'pages', 'resources/pages', 'vite.config.ts', 'package-lock.json'],
    build: () => runTool('vite', ['build', '--logLevel', 'warn'], { env }),
  },
  {
    name: 'host',
    sources: ['bridge', 'host', 'service', 'rolldown.config.mjs', 'package-lock.json'],
    build: () => runTool('rolldown', ['--config', 'rolldown.config.mjs'], { output: 'ignore' }),
  },
  { name: 'pose runtimes', sources: ['scripts/builds.mjs', 'package-lock.json'], build: copyPoseRuntimes },
];

/** Both ask for these files by their address or path, so they can't be bundled. */
const poseRuntimes = {
  ort: ['onnxruntime-web/dist', 'ort-wasm-simd-threaded.mjs', 'ort-wasm-simd-threaded.wasm'],
  detector: ['@mediapipe/tasks-vision/wasm', 'vision_wasm_internal.js', 'vision_wasm_internal.wasm'],
};

/** Builds into dist/ what has changed since the last time. False when something could not be built. */
export async function build() {
  const built = await Promise.all(parts.map(buildPart));
  return built.every(Boolean);
}

async function buildPart({ name, sources, build }) {
  const stamp = path.join(projectFolder, 'dist', `.${name}-sources`);
  const fingerprint = fingerprintOf(sources);
  if (read(stamp) === fingerprint) return true;
  console.log(`Building the ${name} …`);
  if ((await build()) !== 0) {
    console.error(`The ${name} could not be built.`);
    return false;
  }
  mkdirSync(path.dirname(stamp), { recursive: true });
  writeFileSync(stamp, fingerprint);
  return true;
}

async function copyPoseRuntimes() {
  for (const [name, [from, ...files]] of Object.entries(poseRuntimes)) {
    const folder = path.join(projectFolder, 'resources/pose', name);
    mkdirSync(folder, { recursive: true });
    for (const file of files)
      copyFileSync(path.join(projectFolder, 'node_modules', from, file), path.join(folder, file));
  }
  return 0;
}

/** Changes with every file of the sources, tests aside, and with the service address that is built into the pages. */
function fingerprintOf(sources) {
  const hash = createHash('sha256').update(process.env.PLRN_API_BASE_URL ?? '');
  for (const file of sources.flatMap(filesIn)) {
    const { size, mtimeMs } = statSync(path.join(projectFolder, file));
    hash.update(`${file} ${size} ${mtimeMs}\n`);
  }
  return hash.digest('hex');
}

function filesIn(source) {
  if (!statSync(path.join(projectFolder, source)).isDirectory()) return [source];
  return readdirSync(path.join(projectFolder, source), { withFileTypes: true })
    .filter(({ name }) => !/\.test\.tsx?$/.test(name))
    .flatMap((entry) => (entry.isDirectory() ? filesIn(`${source}/${entry.name}`) : `${source}/${entry.name}`));
}

function read(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
