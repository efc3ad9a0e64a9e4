/*
 * Connects the video and project operations of the bridge to the functions that carry them out.
 * Each handler drops the caller and hands the request on as it came, with the platform beside it.
 * No download, lookup or program runner is passed along from here.
 */
import { projectOperations } from '../../bridge/projects.ts';
import { videoToolOperations } from '../../bridge/video-tools.ts';
import type { Host } from '../host.ts';
import { saveDirectorProject } from './director-project.ts';
import { localWatermarkRemove } from './local-watermark-remove.ts';
import { mergeDirectorVideos } from './merge-videos.ts';
import { saveRemoteMedia } from './save-remote-media.ts';
import { saveVideoToolResult } from './save-tool-result.ts';
import { saveHiddenWatermarkBatch } from './save-watermark-batch.ts';

/** Films on their way to the seller's disk, and the folders of the director desk. */
export function registerVideo({ platform, settings, serve }: Host): void {
  // Keeps scheme, host and port and drops any path. An address that can't be parsed throws here,
  // before the first operation is served.
  const serviceOrigin = new URL(settings.cloudApiBaseUrl).origin;
  serve(videoToolOperations.saveRemoteMedia, (_caller, request) =>
    saveRemoteMedia(request, { platform, serviceOrigin }),
  );
  serve(videoToolOperations.saveVideoToolResult, (_caller, request) => saveVideoToolResult(request, { platform }));
  serve(videoToolOperations.saveHiddenWatermarkBatch, (_caller, request) =>
    saveHiddenWatermarkBatch(request, { platform }),
  );
  serve(videoToolOperations.localWatermarkRemove, (_caller, request) => localWatermarkRemove(request, { platform }));
  // This one takes the platform itself, not an object around it.
  serve(projectOperations.saveDirectorProject, (_caller, request) => saveDirectorProject(request, platform));
  serve(projectOperations.mergeDirectorVideos, (_caller, request) => mergeDirectorVideos(request, { platform }));
}
