/*
 * Runs evaluateIsolatedQaStartup against real folders and a real link in a temporary directory.
 * One set of options that passes is the base, and each case overrides just the fields under test,
 * so the outcome follows from that change. The three tables cover the three outcomes: true, false
 * and a throw. The folders are made while the module loads, because the tables already need their
 * paths, and are removed after the last test.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { evaluateIsolatedQaStartup, type IsolatedQaOptions } from './isolated-acceptance.ts';

/**
 * The temporary directory may itself lie behind a link, which realFolder would refuse in every
 * case, so its real path is used.
 */
const appData = realpathSync(mkdtempSync(path.join(os.tmpdir(), 'plrn-Acceptance-')));
const folder = (...parts: string[]) => {
  const made = path.join(appData, ...parts);
  mkdirSync(made, { recursive: true });
  return made;
};
const userData = folder('QA run');
const elsewhere = folder('elsewhere');
const insideOrdinary = folder('Pelorin', 'inner');
symlinkSync(userData, path.join(appData, 'link'), 'junction');
// Exists so that link/below resolves to a real folder and is refused for the link above it, not as
// missing.
folder('QA run', 'below');
afterAll(() => rmSync(appData, { recursive: true }));

const valid: IsolatedQaOptions = {
  isPackaged: true,
  devServerUrl: '',
  envOptIn: undefined,
  argv: ['pelorin.exe', '--plrn-qa-isolated', `--user-data-dir=${userData}`],
  userData,
  sessionData: folder('QA run', 'session'),
  appData,
  appName: 'Pelorin',
};
const launchedWith = (...argv: string[]) => ({ argv: ['pelorin.exe', '--plrn-qa-isolated', ...argv] });
/**
 * Moves the argument, userData and sessionData together; otherwise a mismatch between them could
 * be what throws, and not the folder under test.
 */
const inProfile = (profile: string) => ({
  ...launchedWith(`--user-data-dir=${profile}`),
  userData: profile,
  sessionData: profile,
});

describe('the isolated acceptance start', () => {
  it.each<[string, Partial<IsolatedQaOptions>]>([
    ['the command line', {}],
    ['the setting', { envOptIn: '1', argv: [`--user-data-dir=${userData}`] }],
  ])('runs when requested by %s with a profile of its own', (_how, change) => {
    expect(evaluateIsolatedQaStartup({ ...valid, ...change })).toBe(true);
  });

  // Even an unpackaged build gets false here: without a request the function returns before it
  // looks at the build or the folders.
  it.each([undefined, '', '0'])('is an ordinary start when the setting is %j and no switch is given', (envOptIn) => {
    expect(evaluateIsolatedQaStartup({ ...valid, envOptIn, isPackaged: false, argv: [] })).toBe(false);
  });

  it.each<[string, Partial<IsolatedQaOptions>]>([
    ['an unknown value of the setting', { envOptIn: 'true', argv: [] }],
    ['an unpackaged build', { isPackaged: false }],
    ['a development page server', { devServerUrl: 'http://localhost:5173' }],
    ['no profile', launchedWith()],
    ['two profiles', launchedWith(`--user-data-dir=${userData}`, `--user-data-dir=${userData}`)],
    ['a switch without a value', launchedWith('--user-data-dir', userData)],
    ['an empty profile path', launchedWith('--user-data-dir=')],
    ['a relative path', launchedWith('--user-data-dir=.')],
    ['a missing folder', inProfile(path.join(appData, 'missing'))],
    ['a profile reached through a link', launchedWith(`--user-data-dir=${path.join(appData, 'link')}`)],
    ['a folder below a link', inProfile(path.join(appData, 'link', 'below'))],
    ['a network path', inProfile('\\\\server\\profiles')],
    ['another profile than the one in use', { userData: elsewhere }],
    ['session data outside the profile', { sessionData: elsewhere }],
    ['a profile inside the ordinary one', inProfile(insideOrdinary)],
    ['a profile that holds the ordinary one', inProfile(appData)],
  ])('stops at %s', (_what, change) => {
    expect(() => evaluateIsolatedQaStartup({ ...valid, ...change })).toThrow('QA 隔离启动参数无效；已停止启动');
  });
});
