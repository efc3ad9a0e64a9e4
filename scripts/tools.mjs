import { spawn } from 'node:child_process';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const projectFolder = path.join(fileURLToPath(new URL('.', import.meta.url)), '..');

const tools = {
  biome: '@biomejs/biome/bin/biome',
  rolldown: 'rolldown/bin/cli.mjs',
  tsc: 'typescript/bin/tsc',
  vite: 'vite/bin/vite.js',
  vitest: 'vitest/vitest.mjs',
};

/** Runs the command of an installed package and gives its exit code. The same on every system: no shell is involved. */
export const runTool = (name, args, options) => runNode([path.join('node_modules', tools[name]), ...args], options);

export function runNode(args, { output = 'inherit', env = process.env } = {}) {
  return exitCode(spawn(process.execPath, args, { cwd: projectFolder, env, stdio: ['inherit', output, 'inherit'] }));
}

export function exitCode(child) {
  return new Promise((resolve, reject) => {
    child.on('error', reject);
    child.on('exit', (code) => resolve(code ?? 1));
  });
}
