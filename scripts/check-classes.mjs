// A misspelt class name is silent: the element just has no style. This compares the names that the pages use with
// those that their style sheets define, both ways.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

const files = readdirSync('pages', { recursive: true }).map((file) => path.join('pages', file));
const faults = [];

/** The class names of each style sheet, and those of them that some component uses. */
const defined = new Map(files.filter((file) => file.endsWith('.css')).map((file) => [file, classNames(file)]));
const used = new Map([...defined.keys()].map((sheet) => [sheet, new Set()]));
const plain = new Set(
  [...defined].filter(([sheet]) => !sheet.endsWith('.module.css')).flatMap(([, names]) => [...names]),
);

for (const file of files.filter((file) => file.endsWith('.tsx'))) {
  const code = readFileSync(file, 'utf8');
  for (const [, variable, address] of code.matchAll(/import (\w+) from '(\.[^']+\.module\.css)'/g)) {
    const sheet = path.join(path.dirname(file), address);
    // A computed name may be any of them.
    if (code.includes(`${variable}[`)) used.set(sheet, defined.get(sheet));
    for (const [, name] of code.matchAll(new RegExp(`(?<![\\w.])${variable}\\.(\\w+)`, 'g'))) {
      if (defined.get(sheet)?.has(name)) used.get(sheet).add(name);
      else faults.push(`${file}: ${variable}.${name} is not in ${sheet}`);
    }
  }
  for (const [, names] of code.matchAll(/className="([^"]+)"/g)) {
    for (const name of names.split(/\s+/)) {
      if (!plain.has(name)) faults.push(`${file}: no style sheet defines the plain class "${name}"`);
    }
  }
}

for (const [sheet, names] of defined) {
  if (!sheet.endsWith('.module.css')) continue;
  for (const name of names) if (!used.get(sheet).has(name)) faults.push(`${sheet}: nothing uses .${name}`);
}

function classNames(sheet) {
  const css = readFileSync(sheet, 'utf8').replaceAll(/\/\*[\s\S]*?\*\/|"[^"]*"|'[^']*'|url\([^)]*\)/g, '');
  return new Set(Array.from(css.matchAll(/\.([A-Za-z_][\w-]*)/g), ([, name]) => name));
}

for (const fault of faults) console.error(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
