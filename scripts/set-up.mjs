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

/** Makes sure that there is a browser and what it needs. Only Debian can be helped to it. */
export function installBrowser() {
  if (isDebian()) installDebianPackages(missingDebianPackages());
  else if (!findBrowser()) {
    stop('No browser was found. Please install Chrome, Edge or Chromium, or name its program in PLRN_CHROMIUM.');
  }
}

function missingDebianPackages() {
  const missing = [];
  if (!findBrowser()) missing.push('chromium');
  if (!output('fc-list', [':lang=zh'])) missing.push('fontconfig', 'fonts-noto-cjk');
  // It shows the program's dialogs.
  const hasScreen = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (hasScreen && !existsSync('/usr/bin/zenity')) missing.push('zenity');
  return missing;
}

function installDebianPackages(names) {
  if (names.length === 0) return;
  const install = ['install', '-y', '--no-install-recommends', ...names];
  if (process.getuid() !== 0) stop(`Please run this once, then start again:\n\n  sudo apt-get ${install.join(' ')}\n`);
  console.log(`Installing ${names.join(', ')} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const options = { env, stdio: ['ignore', 'ignore', 'inherit'] };
  // The lists may do even if they can't be renewed. Another installation may hold the lock for a while.
  spawnSync('apt-get', ['update', '-qq'], options);
  const { status } = spawnSync('apt-get', [...install, '-o', 'DPkg::Lock::Timeout=300'], options);
  if (status !== 0) stop(`${names.join(', ')} could not be installed.`);
}

const isDebian = () => existsSync('/etc/debian_version') && existsSync('/usr/bin/apt-get');

const output = (command, args) => spawnSync(command, args, { encoding: 'utf8' }).stdout ?? '';

function stop(reason) {
  console.error(reason);
  process.exit(1);
}
