// npm start: installs and builds what is missing, then opens the program. Its arguments are the program's.
import { spawn } from 'node:child_process';
import { build } from './builds.mjs';
import { installBrowser, installPackages } from './set-up.mjs';
import { exitCode, projectFolder } from './tools.mjs';

installPackages();
installBrowser();
if (!(await build())) process.exit(1);

const { env } = process;
const hasScreen = process.platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
if (!hasScreen) console.log('There is no screen here, so the program runs without a window. Ctrl+C ends it.');

// Who names no address of the cloud service works with its stand-in, which runs in this process.
const service = env.PLRN_API_BASE_URL ? undefined : await import('../dist/service/main.js');
const routing = service ? ['--import', new URL('../dist/service/route-connections.js', import.meta.url).href] : [];

const program = spawn(process.execPath, [...routing, 'dist/host/chromium.js', ...process.argv.slice(2)], {
  cwd: projectFolder,
  env: { ...env, ...service?.environment, ...(hasScreen ? {} : { PLRN_HEADLESS: '1' }) },
  stdio: 'inherit',
});
// Whoever ends this process alone means the program.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill(signal));
process.exit(await exitCode(program));
