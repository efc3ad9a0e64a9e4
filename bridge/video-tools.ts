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

const saveFailure = (error: string): SavedMediaReply => ({ ok: false, canceled: false, path: '', error });

export const videoToolOperations = {
  saveRemoteMedia: operation<
    [request: { url: string; fileName: string; outputDir?: string; headers?: Record<string, string> }],
    SavedMediaReply
  >('save-remote-media', { unavailable: saveFailure('保存失败，请稍后重试。') }),
  saveHiddenWatermarkBatch: operation<
    [request: { items: { resultUrl: string; index: number; clientRequestId: string }[] }],
    HiddenWatermarkBatchReply
  >('save-hidden-watermark-batch', {
    unavailable: {
      ok: false,
      canceled: false,
      path: '',
      savedCount: 0,
      results: [],
      failures: ['保存失败，请稍后重试。'],
    },
  }),
  saveVideoToolResult: operation<
    [request: { url: string; kind: 'video' | 'voice' | 'background'; fileName: string }],
    SavedMediaReply
  >('save-video-tool-result', { unavailable: saveFailure('文件保存未完成，请检查网络和保存位置后重试') }),
  localWatermarkRemove: operation<[request: { sourceUrl: string; outputDir?: string }], LocalWatermarkReply>(
    'local-watermark-remove',
    {
      unavailable: {
        ok: false,
        status: 'failed',
        fileName: '',
        filePath: '',
        outputDir: '',
        title: '',
        sourcePlatform: '',
        error: '保存失败，请稍后重试。',
      },
    },
  ),
};
