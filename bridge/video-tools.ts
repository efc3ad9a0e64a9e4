import { operation } from './operation.ts';

export interface SavedMediaReply {
  ok: boolean;
  canceled: boolean;
  path: string;
  error?: string;
}

export interface HiddenWatermarkBatchReply {
  ok: boolean;
  canceled: boolean;
  /** The batch's own folder. */
  path: string;
  savedCount: number;
  results: { clientRequestId: string; index: number; path: string; ok: boolean; error: string }[];
  failures: string[];
}

export interface LocalWatermarkReply {
  ok: boolean;
  status: string;
  fileName: string;
  filePath: string;
  outputDir: string;
  title: string;
  sourcePlatform: string;
  error?: string;
}

export const videoToolOperations = {
  saveRemoteMedia: operation<
    [request: { url: string; fileName: string; outputDir?: string; headers?: Record<string, string> }],
    SavedMediaReply
  >('save-remote-media'),
  saveHiddenWatermarkBatch: operation<
    [request: { items: { resultUrl: string; index: number; clientRequestId: string }[] }],
    HiddenWatermarkBatchReply
  >('save-hidden-watermark-batch'),
  saveVideoToolResult: operation<
    [request: { url: string; kind: 'video' | 'voice' | 'background'; fileName: string }],
    SavedMediaReply
  >('save-video-tool-result'),
  localWatermarkRemove: operation<[request: { sourceUrl: string; outputDir?: string }], LocalWatermarkReply>(
    'local-watermark-remove',
  ),
};
