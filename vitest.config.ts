import { existsSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './scripts/browser.mjs';

const browserFlags = [
  '--disable-gpu',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
];

const browser = findBrowser(existsSync);

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          include: ['{bridge,host,pages,service,scripts}/**/*.test.ts'],
          environment: 'node',
        },
      },
      {
        plugins: [react()],
        // Libraries found only while the tests run would reload the page under them.
        optimizeDeps: { entries: ['pages/**/*.tsx'] },
        test: {
          name: 'page',
          include: ['pages/**/*.test.tsx'],
          browser: {
            enabled: true,
            headless: true,
            // The smallest window of the program; a taller frame would not fit into the browser's own.
            viewport: { width: 1100, height: 720 },
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: browser, args: browserFlags } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'program',
          include: ['tests/**/*.test.ts'],
          environment: 'node',
          fileParallelism: false,
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
});
