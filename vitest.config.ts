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

/** These end what hangs. They measure nothing: on a busy machine everything takes many times as long. */
const limits = { testTimeout: 600_000, hookTimeout: 600_000, expect: { poll: { timeout: 200_000 } } };

/** Somebody waits for what is red. The whole program keeps its limits: there an expectation waits for real work. */
const isByHand = !process.env.PATIENT_TESTS;
const shortLimits = isByHand ? { ...limits, expect: { poll: { timeout: 10_000 } } } : limits;

export default defineConfig({
  test: {
    // Read from here only, not from the project with the browser.
    browser: { connectTimeout: limits.testTimeout },
    projects: [
      {
        test: {
          ...shortLimits,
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
          ...shortLimits,
          name: 'page',
          include: ['pages/**/*.test.tsx'],
          browser: {
            enabled: true,
            headless: true,
            // The smallest window of the program; a taller frame would not fit into the browser's own.
            viewport: { width: 1100, height: 720 },
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: browser, args: browserFlags },
              ...(isByHand && { actionTimeout: 10_000 }),
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          ...limits,
          name: 'program',
          include: ['tests/**/*.test.ts'],
          environment: 'node',
          globalSetup: 'tests/set-up.ts',
          // Each program brings a browser of its own.
          maxWorkers: 4,
          maxConcurrency: 3,
        },
      },
    ],
  },
});
