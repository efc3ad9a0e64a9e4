// Who may import whom. Within the pages imports go down only, and a feature is used through its index.ts.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

/** The pages from the bottom to the top. Folders that are not named here are features. */
const layers = ['core/base', 'core/contracts', 'core/api', 'core/tasks', 'forms', 'tasks', 'features', 'shell'];
/**
 * The first entry that fits both the file and the package gives the reason, and a package that
 * fits none is allowed.
 */
const libraries = [
  { files: /^host/, refused: /^react/, reason: 'The host knows no pages.' },
  {
    files: /^pages/,
    refused: /^(node:|electron$|sharp$|undici$)/,
    reason: 'Pages reach the host only through the bridge.',
  },
  { files: /^pages\/core\/(base|contracts|api)/, refused: /^(react|@base-ui)/, reason: 'The core knows no screens.' },
];

/**
 * Gives the reason why an import is refused, or undefined when it is allowed.
 */
function faultOf(file, address) {
  if (!address.startsWith('.')) {
    return libraries.find(({ files, refused }) => files.test(file) && refused.test(address))?.reason;
  }
  const target = path.posix.join(path.posix.dirname(file), address);
  const [side] = file.split('/');
  // An import that leaves its own side may lead only to the bridge, and the bridge itself may not
  // leave at all. The slash keeps a folder whose name merely begins like the side from passing.
  if (!target.startsWith(`${side}/`)) {
    return side !== 'bridge' && target.startsWith('bridge/') ? undefined : `The ${side} may not use this folder.`;
  }
  return side === 'pages' ? faultInPages(file.split('/').slice(1), target.split('/').slice(1)) : undefined;
}

/**
 * Both paths come split and without `pages`. For example, `forms` (4) may import `core/api` (2),
 * but not the other way round. Within one folder everything goes, except in `core`, whose
 * subfolders are layers of their own.
 */
function faultInPages(from, to) {
  // The program's entry and the gallery use everything; nobody uses them.
  if (from.length === 1 || from[0] === 'gallery' || (from[0] === to[0] && from[0] !== 'core')) return;
  if (from[0] === 'ui') return 'The shared controls know no screen.';
  if (to[0] === 'ui') return from[0] === 'core' ? 'The core knows no screens.' : undefined;
  const [own, other] = [layerOf(from), layerOf(to)];
  if (other > own || to.length === 1 || to[0] === 'gallery') return 'Imports go down only.';
  // A feature's own files have returned above, so this concerns one feature using another, or
  // `shell`-free folders of the same rank.
  if (own === layers.indexOf('features') && other === own && to[1] !== 'index.ts') return 'Use its index.ts.';
}

function layerOf([folder, subfolder]) {
  const layer = layers.indexOf(folder === 'core' ? `core/${subfolder}` : folder);
  // A folder that isn't listed gives -1, which would rank it below `core/base`, so it is moved to
  // the rank of the features.
  return layer < 0 ? layers.indexOf('features') : layer;
}

for (const side of ['bridge', 'host', 'pages']) {
  for (const name of readdirSync(side, { recursive: true })) {
    if (!/\.tsx?$/.test(name)) continue;
    // Windows gives backslashes, which neither the patterns nor the splitting would recognise.
    const file = `${side}/${name.replaceAll('\\', '/')}`;
    // Finds single-quoted addresses after `from`, in a bare import at the start of a line and in
    // `import()`.
    const imports = readFileSync(file, 'utf8').matchAll(/(?:\bfrom |^import |\bimport\()'([^']+)'/gm);
    for (const [, address] of imports) {
      const fault = faultOf(file, address);
      if (!fault) continue;
      console.error(`${file}: '${address}' — ${fault}`);
      // Only the exit code is set, so the remaining files are still read and reported.
      process.exitCode = 1;
    }
  }
}
