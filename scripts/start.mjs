// npm start: installs and builds what is missing, then opens the program. Its arguments are the program's.
import { spawn } from 'node:child_process';
import { build } from './build.mjs';
import { installBrowser, installPackages } from './set-up.mjs';
import { exitCode, projectFolder } from './tools.mjs';

installPackages();
installBrowser();
await build();

const { env } = process;
const hasScreen = process.platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
if (!hasScreen) console.log('There is no screen here, so the program runs without a window. Ctrl+C ends it.');

const program = spawn(process.execPath, ['dist/host/chromium.js', ...process.argv.slice(2)], {
  cwd: projectFolder,
  env: { ...env, ...(hasScreen ? {} : { PLRN_HEADLESS: '1' }) },
  stdio: 'inherit',
});
process.exitCode = await exitCode(program);
