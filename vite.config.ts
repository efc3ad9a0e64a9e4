import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  root: 'pages',
  // The packaged program loads its pages from files, so every address is relative.
  base: './',
  // Pictures and films that the pages load by their address.
  publicDir: '../resources/pages',
  envPrefix: ['VITE_', 'PLRN_API_BASE_URL'],
  plugins: [react()],
  worker: { format: 'es' },
  build: {
    outDir: '../dist/pages',
    emptyOutDir: true,
    target: 'chrome140',
    chunkSizeWarningLimit: 1600,
    rolldownOptions: {
      // Lets each page load only the shared controls that it uses, although all come from one index.
      treeshake: { moduleSideEffects: [{ test: /\/pages\/ui\/.*\.tsx$/, sideEffects: false }] },
    },
  },
});
