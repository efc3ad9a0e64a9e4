/*
 * Keeps the table that turns a skill name into a local tool. Its entries adapt the routines for
 * library, video and outfits to the arguments and context of a LocalTool, handing on the check
 * and, where used, the signal.
 */
import { desktopBridge } from '../../core/base/desktop.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { libraryAssetAsFile, listLibraryAssets, readPublicMediaAsFile } from '../../forms/assets/library-bridge.ts';
import type { LocalTool } from './local-tool.ts';
import { searchAssetsForAgent } from './search-assets.ts';
import { videoTrimTool } from './video-trim-tool.ts';

/** The steps that this computer can do, by the name that the service has for them. */
export const pageTools: Readonly<Record<string, LocalTool>> = {
  // Without a desktop bridge that can list assets, `list` is undefined.
  asset_search: (args, { check, upload }) =>
    searchAssetsForAgent(args, {
      list: desktopBridge()?.listLocalAssets && (async (filter) => (await listLibraryAssets(filter)).items),
      read: libraryAssetAsFile,
      upload,
      check,
    }),

  video_trim: videoTrimTool,

  outfit_prepare: async (args, { runId, session, signal, check }) => {
    // Loaded when the first outfit is planned, and side by side, so the page starts without them.
    const [{ prepareAgentOutfit }, { loadPoseDetection }] = await Promise.all([
      import('./prepare-outfit.ts'),
      import('../../outfit/index.ts'),
    ]);
    return prepareAgentOutfit(args, {
      runId,
      session,
      signal,
      check,
      outputDir: initialOutputDir('outfit_batch', 'domestic'),
      read: readPublicMediaAsFile,
      // Pose detection is fetched only once a photo is to be judged.
      detect: async (photo, stopped) => (await loadPoseDetection())(photo, stopped),
    });
  },
};
