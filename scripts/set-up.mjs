import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { findBrowser } from './browser.mjs';
import { projectFolder } from './tools.mjs';

/** Installs the npm packages when package-lock.json names others than are there. */
export function installPackages() {
  if (packagesAreCurrent()) return;
  console.log('Installing packages …');
  // Through the shell, because npm is a script on Windows.
  const install = 'npm ci --include=dev --no-audit --no-fund --loglevel=error';
  const { status } = spawnSync(install, { cwd: projectFolder, shell: true, stdio: 'inherit' });
  if (status !== 0) stop('The packages could not be installed.');
}

function packagesAreCurrent() {
  const installed = readPackages('node_modules/.package-lock.json');
  if (!installed) return false;
  return Object.entries(readPackages('package-lock.json')).every(([folder, wanted]) => {
    if (folder === '') return true;
    const found = installed[folder];
    // Optional packages are for one system each.
    return found ? found.integrity === wanted.integrity : wanted.optional;
  });
}

function readPackages(lock) {
  const file = path.join(projectFolder, lock);
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : undefined;
}

/** Makes sure that there is a browser that shows Chinese text. Only Debian can be helped to one. */
export function installBrowser() {
  const missing = [];
  if (!findBrowser()) missing.push('chromium');
  if (isDebian() && !output('fc-list', [':lang=zh'])) missing.push('fontconfig', 'fonts-noto-cjk');
  if (missing.length === 0) return;
  if (!isDebian()) {
    stop('No browser was found. Please install Chrome, Edge or Chromium, or name its program in PLRN_CHROMIUM.');
  }
  const install = ['apt-get', 'install', '-y', '--no-install-recommends', ...missing];
  if (process.getuid() !== 0) {
    console.error(`Please run this once, then start again:\n\n  sudo ${install.join(' ')}\n`);
    process.exit(1);
  }
  console.log(`Installing ${missing.join(', ')} …`);
  // A list that can't be renewed may still do. Another installation may hold the lock for a while.
  spawnSync('apt-get', ['update', '-qq']);
  const [command, ...args] = [...install, '-qq', '-o', 'DPkg::Lock::Timeout=300'];
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const { status } = spawnSync(command, args, { env, stdio: ['ignore', 'ignore', 'inherit'] });
  if (status !== 0) stop(`${missing.join(', ')} could not be installed.`);
}

const isDebian = () => existsSync('/etc/debian_version') && existsSync('/usr/bin/apt-get');

const output = (command, args) => spawnSync(command, args, { encoding: 'utf8' }).stdout ?? '';

function stop(reason) {
  console.error(reason);
  process.exit(1);
}
