import { execFileSync } from 'node:child_process';

/** What a running program takes, host and browser together, in MB. */
export function memoryOf({ pid }) {
  const sizes = execFileSync('ps', ['-o', 'rss=', '-g', String(pid)], { encoding: 'utf8' });
  return Math.round(sizes.split('\n').reduce((sum, size) => sum + Number(size), 0) / 1024);
}
