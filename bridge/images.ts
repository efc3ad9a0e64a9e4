import { operation } from './operation.ts';

/** How a result collage is cut. Every field may be missing; the host reads each with its own default. */
export interface SliceImageRequest {
  url?: string;
  rows?: number;
  cols?: number;
  displayOutputCount?: number;
  /** "w:h" of every tile; '' leaves the cells whole. */
  tileRatio?: string;
  outputFormat?: string;
  jpegQuality?: number;
  cacheSource?: boolean;
  baseName?: string;
}

/** For a collage. On a phone's hotspot it takes minutes; it is given up when nothing comes any more. */
export const sheetLimits = { timeoutMs: 30 * 60_000, stallMs: 30_000 };

export interface SliceImageResult {
  ok: boolean;
  sourceSize?: { width: number; height: number };
  sourcePath: string;
  sourcePreviewUrl: string;
  /** Paths of the written tiles, in tile order. */
  paths: string[];
  previewUrls: string[];
  timings?: {
    fetch_ms: number;
    decode_ms: number;
    write_ms: number;
    source_cache_ms: number;
    cache_source: boolean;
  };
  error?: string;
}

export interface CachedAssetReply {
  ok: boolean;
  path: string;
  previewUrl: string;
  error?: string;
}

export interface SaveImagesRequest {
  images?: string[];
  outputDir?: string;
  baseName?: string;
  subDirs?: string[];
  imageNumbers?: number[];
  imageBaseNames?: string[];
  /**
   * The save may be the repetition of one that was cut short: names carry no new stamp, and a file that lies under its
   * name with the same content counts as saved.
   */
  onlyOnce?: boolean;
  /** With `onlyOnce`: follows the base name where otherwise a new stamp does. */
  stamp?: string;
}

export type SaveStage = 'directory' | 'read' | 'download' | 'write';

export interface SaveItemResult {
  /** Position in `images`, from 0. */
  index: number;
  ok: boolean;
  path: string;
  error: string;
  errorCode?: string;
  stage?: SaveStage;
}

export interface SaveImagesReply {
  /** One entry for each item; '' for a failed one. */
  savedPaths: string[];
  results: SaveItemResult[];
  failures: string[];
  savedCount: number;
  expectedCount: number;
}

export const imageOperations = {
  sliceGeneratedImage: operation<[request: SliceImageRequest], SliceImageResult>('slice-generated-image'),
  cacheGeneratedAsset: operation<[request: { url: string; baseName?: string }], CachedAssetReply>(
    'cache-generated-asset',
  ),
  saveGeneratedImages: operation<[request: SaveImagesRequest], SaveImagesReply>('save-generated-images'),
  showMediaContextMenu: operation<[request: { asset: string; suggestedName?: string }], void>(
    'show-media-context-menu',
  ),
  fileUrls: operation<[paths: string[]], string[]>('file-urls'),
};
