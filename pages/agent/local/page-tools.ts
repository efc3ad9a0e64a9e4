import { desktopBridge } from '../../core/base/desktop.ts';
import { libraryAssetAsFile, listLibraryAssets } from '../../forms/assets/library-bridge.ts';
import type { LocalTool } from './local-tool.ts';
import { searchAssetsForAgent } from './search-assets.ts';

/** The steps that this computer can do, by the name that the service has for them. */
export const pageTools: Readonly<Record<string, LocalTool>> = {
  asset_search: (args, { check, upload }) =>
    searchAssetsForAgent(args, {
      list: desktopBridge()?.listLocalAssets && (async (filter) => (await listLibraryAssets(filter)).items),
      read: libraryAssetAsFile,
      upload,
      check,
    }),
};
