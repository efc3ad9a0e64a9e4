/*
 * Declares the calls that save a director project, merge its videos and write a product package to
 * a folder.
 */
import { operation } from './operation.ts';

export interface DirectorProjectReply {
  ok: boolean;
  projectDir: string;
  projectJsonPath: string;
  /**
   * Either a list or a map by name, so a reader has to check which one came.
   */
  folders: string[] | Record<string, string>;
  error?: string;
}

export interface MergedVideosReply {
  ok: boolean;
  outputPath: string;
  outputDir: string;
  probes: unknown[];
  error?: string;
}

/**
 * The two package replies know only `ok: true`, so a failure can reach the page only as a
 * rejection. Preparing yields an `outputDir`, which writing requires.
 */
export const projectOperations = {
  saveDirectorProject: operation<
    [request: { rootDir?: string; projectDir?: string; projectName?: string; project: Record<string, unknown> }],
    DirectorProjectReply
  >('save-director-project'),
  mergeDirectorVideos: operation<
    [request: { videos: { path: string }[]; projectDir?: string; outputName?: string }],
    MergedVideosReply
  >('merge-director-videos'),
  productPackagePrepareDirectory: operation<
    [request: { parentDir?: string; folderName?: string }],
    { ok: true; outputDir: string }
  >('product-package-prepare-directory'),
  productPackageWriteFiles: operation<
    [request: { outputDir: string; files: { relativePath: string; content: string }[] }],
    { ok: true; written: string[] }
  >('product-package-write-files'),
};
