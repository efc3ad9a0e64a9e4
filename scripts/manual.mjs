// npm run manual: takes the pictures of the guide anew, from the running program and the stand-in of the service.
import { build } from './builds.mjs';
import { installBrowser, installPackages } from './set-up.mjs';
import { runNode, runTool } from './tools.mjs';

installPackages();
installBrowser();
if (!(await build())) process.exit(1);

// The program's own sources are needed, so the script is built where packages are found.
const own = ['playwright', 'sharp', 'vitest'].flatMap((name) => ['--external', name]);
const target = ['--platform', 'node', '--format', 'esm', '--dir', 'dist/manual'];
await runTool('rolldown', ['scripts/manual/take-pictures.mjs', ...target, ...own], { output: 'ignore' });
process.exit(await runNode(['dist/manual/take-pictures.js']));
