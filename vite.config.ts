import { readFileSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/**
 * One attribute that comes in with a text would otherwise run with the rights of the page, which saves and opens files.
 * Workers may load what the program itself serves to them, and may compile WebAssembly.
 */
const contentPolicy: Plugin = {
  name: 'content-policy',
  // The page server writes scripts into the page.
  apply: 'build',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      attrs: {
        'http-equiv': 'Content-Security-Policy',
        content: "script-src 'self' blob: plrn-pose: 'wasm-unsafe-eval'",
      },
      injectTo: 'head-prepend',
    },
  ],
};

const coreFiles = ['ffmpeg-core.js', 'ffmpeg-core.wasm'];
const readCoreFile = (name: string) =>
  readFileSync(new URL(`node_modules/@ffmpeg/core/dist/esm/${name}`, import.meta.url));

/** The pages fetch these by their address. A program without this folder works too, but cuts no films. */
const transcoderCore: Plugin = {
  name: 'transcoder-core',
  generateBundle() {
    for (const name of coreFiles)
      this.emitFile({ type: 'asset', fileName: `ffmpeg/${name}`, source: readCoreFile(name) });
  },
  configureServer({ middlewares }) {
    middlewares.use((request, reply, next) => {
      const name = coreFiles.find((file) => request.url?.endsWith(`/ffmpeg/${file}`));
      if (name) reply.end(readCoreFile(name));
      else next();
    });
  },
};

export default defineConfig({
  root: 'pages',
  // The packaged program loads its pages from files, so every address is relative.
  base: './',
  // Pictures and films that the pages load by their address.
  publicDir: '../resources/pages',
  envPrefix: ['VITE_', 'PLRN_API_BASE_URL'],
  plugins: [react(), contentPolicy, transcoderCore],
  worker: { format: 'es' },
  build: {
    outDir: '../dist/pages',
    emptyOutDir: true,
    target: 'chrome140',
    chunkSizeWarningLimit: 1600,
    rolldownOptions: {
      // The first view gets its small modules in one file: each further one would delay it.
      output: { codeSplitting: { groups: [{ name: 'core', tags: ['$initial'], test: /\/pages\/core\// }] } },
      // Lets each page load only the shared controls that it uses, although all come from one index.
      treeshake: { moduleSideEffects: [{ test: /\/pages\/ui\/.*\.tsx$/, sideEffects: false }] },
    },
  },
});
