import { lstat, readFile, realpath } from 'node:fs/promises';
import path from 'node:path';
import type { Platform } from '../platform/platform.ts';

/** What the detector of body landmarks asks for, with the type under which each file is served. */
const detectorFiles = new Map([
  ['pose_landmarker_full.task', 'application/octet-stream'],
  ['vision_wasm_internal.js', 'text/javascript'],
  ['vision_wasm_internal.wasm', 'application/wasm'],
]);

/** Holds the depth model, the folder `ort` with the files of its runtime, and the folder `detector`. */
export const poseFolder = ({ packaged, resourcesFolder, appFolder }: Platform): string =>
  packaged ? path.join(resourcesFolder, 'pose') : path.join(appFolder, 'resources/pose');

const detectorFolder = (folder: string) => path.join(folder, 'detector');

/** The file that a request may read. Nothing in its address is decoded, so no other spelling names a file. */
function resolvePoseResource(method: string, address: string, folder: string): string {
  const name = [...detectorFiles.keys()].find((file) => address === `plrn-pose://runtime/${file}`);
  if (method !== 'GET' || !name) throw new Error('POSE_RESOURCE_DENIED');
  return path.join(detectorFolder(folder), name);
}

const anyPage = { 'access-control-allow-origin': '*' };

/** Serves the detector's files to the pages and their workers. */
export function registerPoseResourceProtocol(platform: Platform): void {
  const folder = poseFolder(platform);
  platform.serve('plrn-pose', async ({ method, url }) => {
    try {
      const file = resolvePoseResource(method, url, folder);
      await refuseLinks(file, detectorFolder(folder));
      const type = detectorFiles.get(path.basename(file)) ?? '';
      const headers = { ...anyPage, 'content-type': type, 'cache-control': 'no-store' };
      return new Response(await readFile(file), { headers });
    } catch {
      return new Response('not found', { status: 404, headers: anyPage });
    }
  });
}

async function refuseLinks(file: string, folder: string): Promise<void> {
  const [target, home, entry] = await Promise.all([realpath(file), realpath(folder), lstat(file)]);
  if (!target.startsWith(home + path.sep) || !entry.isFile()) throw new Error('POSE_RESOURCE_DENIED');
}
