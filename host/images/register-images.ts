/*
 * Connects the bridge's image operations to the functions that do the work. The cache root is
 * worked out once, at registration, and shared: the folder that the page is told is the same one
 * that slicing and caching are given.
 */
import { folderOperations } from '../../bridge/desktop.ts';
import { imageOperations } from '../../bridge/images.ts';
import type { Host } from '../host.ts';
import { showMediaContextMenu } from './media-menu.ts';
import { cacheGeneratedAsset, defaultCacheRoot } from './result-cache.ts';
import { saveGeneratedImages } from './save-generated-images.ts';
import { sliceGeneratedImage } from './slice-collage.ts';

export function registerImages({ platform, serve }: Host): void {
  const cacheRoot = defaultCacheRoot(platform);
  serve(folderOperations.getDefaultCacheRoot, () => cacheRoot);
  // The request is handed on unread, as `unknown`.
  serve(imageOperations.sliceGeneratedImage, (_caller, request) =>
    sliceGeneratedImage(request, { platform, cacheRoot }),
  );
  serve(imageOperations.cacheGeneratedAsset, (_caller, request) => cacheGeneratedAsset(cacheRoot, request));
  serve(imageOperations.saveGeneratedImages, (_caller, request) => saveGeneratedImages(platform, request));
  serve(imageOperations.showMediaContextMenu, (_caller, request) => showMediaContextMenu(request, { platform }));
}
