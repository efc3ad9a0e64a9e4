import { readFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { builtInServiceAddress, builtInStorageDomain } from '../../bridge/cloud.ts';
import type { Platform } from '../platform/platform.ts';

/** What is read once when the host loads and holds until the process ends. */
export interface HostSettings {
  /** Address of the development page server; '' when none is set. */
  readonly devServerUrl: string;
  readonly isDev: boolean;
  /** The canvas acceptance edition: a development edition that leaves the system's link handler and local ports alone. */
  readonly isolatedCanvasPreview: boolean;
  readonly clientEditionLabel: string;
  readonly displayAppVersion: string;
  /** Base of the host's own cloud calls, without a trailing slash. */
  readonly cloudApiBaseUrl: string;
  /** Private pictures are read only from buckets of this domain. */
  readonly storageDomain: string;
  /** Whether the main window loads its page from the development page server. */
  readonly usesDevServer: boolean;
  /** Address of the one document that may use the bridge. */
  readonly mainDocument: string;
}

type Program = Pick<Platform, 'packaged' | 'version' | 'appFolder'>;

export function readSettings(program: Program, env: NodeJS.ProcessEnv): HostSettings {
  const devServerUrl = env.PLRN_DEV_SERVER_URL ?? '';
  const isDev = !program.packaged || devServerUrl !== '';
  const isolatedCanvasPreview = isDev && env.PLRN_DEV_PROFILE === 'canvas-20260926';
  const usesDevServer = !program.packaged && devServerUrl !== '';
  return {
    devServerUrl,
    isDev,
    isolatedCanvasPreview,
    clientEditionLabel: isolatedCanvasPreview ? '画布验收版' : isDev ? '开发版' : '正式版',
    displayAppVersion: releaseVersion(program.appFolder) ?? program.version,
    cloudApiBaseUrl: (env.PLRN_API_BASE_URL || builtInServiceAddress).replace(/\/+$/, ''),
    storageDomain: env.PLRN_STORAGE_DOMAIN || builtInStorageDomain,
    usesDevServer,
    mainDocument: usesDevServer
      ? devServerUrl
      : pathToFileURL(path.join(program.appFolder, 'dist/pages/index.html')).href,
  };
}

function releaseVersion(appFolder: string): string | undefined {
  try {
    const record: unknown = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8'));
    const version = (record as { releaseVersion?: unknown }).releaseVersion;
    return typeof version === 'string' && version ? version : undefined;
  } catch {
    return undefined;
  }
}
