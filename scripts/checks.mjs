/*
 * Defines the checks as objects with a name and a `run`, which resolves with `ok` and, for tests,
 * the counts of passed and failed ones. runChecks takes a list of them, runs one after the other
 * and adds up what they report. The tools tell success by their exit code, while the counts come
 * from a report file that the test runner writes.
 */
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { projectFolder, runNode, runTool } from './tools.mjs';

/** Each folder with settings of its own, and the bridge with those of the project. */
const typedFolders = ['.', ...readdirSync(projectFolder), 'host/platform/chromium/page'].filter((folder) =>
  existsSync(path.join(projectFolder, folder, 'tsconfig.json')),
);

export const types = {
  name: 'types',
  // The folders are checked side by side, and a failure in one doesn't keep the others from
  // reporting.
  run: async () => {
    const codes = await Promise.all(typedFolders.map((folder) => runTool('tsc', ['--project', folder])));
    return { ok: codes.every((code) => code === 0) };
  },
};

export const lint = {
  name: 'lint',
  run: async () => {
    const codes = await Promise.all([
      runTool('biome', ['check']),
      runNode(['scripts/check-classes.mjs']),
      runNode(['scripts/check-imports.mjs']),
    ]);
    return { ok: codes.every((code) => code === 0) };
  },
};

export const unitTests = { name: 'unit tests', run: () => runTests('node') };
export const pageTests = { name: 'page tests', run: () => runTests('page') };
export const programTests = { name: 'program tests', run: () => runTests('program') };

/**
 * The old report is removed first, or a run that breaks off before writing would be credited with
 * the counts of the last one.
 */
async function runTests(project) {
  const report = path.join(projectFolder, 'test-results', `${project}.json`);
  rmSync(report, { force: true });
  const reporters = ['--reporter=minimal', '--reporter=json', `--outputFile.json=${report}`];
  const env = { ...process.env, PATIENT_TESTS: '1' };
  const code = await runTool('vitest', ['run', '--project', project, ...reporters], { env });
  return { ok: code === 0, ...countsIn(report) };
}

/**
 * Without a report both counts are zero. runChecks still counts one failure then, if the exit code
 * was not 0.
 */
function countsIn(report) {
  if (!existsSync(report)) return { passed: 0, failed: 0 };
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
  return { passed: numPassedTests, failed: numFailedTests };
}

/** Runs all checks, also after one has failed, and ends with a summary and the exit code. */
export async function runChecks(checks) {
  const lines = [];
  const total = { passed: 0, failed: 0 };
  for (const { name, run } of checks) {
    console.log(`\n── ${name}`);
    // Checks without counts get zeros here. A failed type check therefore adds 1 to the total, and
    // a test run with three failures adds 3.
    const { ok, passed = 0, failed = 0 } = await run();
    total.passed += passed;
    // What fails without a test of its own, as the types do, counts as one.
    total.failed += ok ? failed : Math.max(failed, 1);
    if (!ok) process.exitCode = 1;
    lines.push(`${name.padEnd(15)}${ok ? 'ok' : 'FAILED'}${passed + failed ? `  ${counted({ passed, failed })}` : ''}`);
  }
  console.log(`\n${lines.join('\n')}\n\n${counted(total)}`);
}

/**
 * Declared below its use, which works because runChecks is called only after this module has been
 * evaluated.
 */
const counted = ({ passed, failed }) => `${passed} passed, ${failed} failed`;
