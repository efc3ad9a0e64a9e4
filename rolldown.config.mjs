import { defineConfig } from 'rolldown';

/**
 * Programs of the host, each with what its desktop puts into the page beside it. Everything is bundled but the desktop's
 * own modules and packages with native code.
 * @type {(programs: Record<string, string>, folder: string) => (import('rolldown').BuildOptions)[]}
 */
export const hostPrograms = (programs, folder) => {
  const common = { external: ['electron', 'sharp'], logLevel: 'warn' };
  return [
    {
      ...common,
      platform: 'node',
      input: programs,
      output: { dir: folder, format: 'esm', chunkFileNames: '[name].js', sourcemap: true },
    },
    // Electron runs the scripts of sandboxed pages only as one CommonJS file.
    {
      ...common,
      platform: 'node',
      input: 'host/platform/electron/preload.ts',
      output: { file: `${folder}/preload.cjs`, format: 'cjs' },
    },
    // Chromium gets the text of this one.
    {
      ...common,
      platform: 'browser',
      input: 'host/platform/chromium/page/page-script.ts',
      output: { file: `${folder}/page-script.js`, format: 'iife', name: 'pageScript', minify: true },
    },
  ];
};

export default defineConfig([
  ...hostPrograms(
    {
      chromium: 'host/platform/chromium/entry.ts',
      electron: 'host/platform/electron/entry.ts',
      'slice-worker': 'host/images/slice-worker.ts',
      'depth-worker': 'host/pose/depth-worker.ts',
    },
    'dist/host',
  ),
  {
    platform: 'node',
    external: ['sharp'],
    input: ['service/main.ts', 'service/route-connections.ts'],
    output: { dir: 'dist/service', format: 'esm' },
  },
]);
