/*
 * Turns whatever a failed save has thrown into the answer for that one item. A code is settled
 * first; the sentence shown to the user then follows from that code and, where it says too little,
 * from the stage the save had reached.
 */
import type { SaveItemResult, SaveStage } from '../../bridge/images.ts';
import { errorMessage, missingFile } from '../text/error-text.ts';

const ownCodes = ['asset_too_large', 'download_timeout', 'unsupported_asset'];

/** What the page learns of an item that was not saved. */
export function saveFailure(index: number, stage: SaveStage, error: unknown): SaveItemResult {
  const errorCode = codeOf(error, stage);
  return {
    index,
    ok: false,
    path: '',
    error: `第 ${index + 1} 个结果：${reasonFor(errorCode, stage)}`,
    errorCode,
    stage,
  };
}

function codeOf(error: unknown, stage: SaveStage): string {
  const code = String((error as { code?: unknown } | null)?.code ?? '');
  // ENOSPC, HTTP_404 and the three own codes pass as they are. With anything else the message
  // decides, and last the stage, as in `download_failed`.
  if (/^[A-Z][A-Z0-9_]{1,31}$/.test(code) || ownCodes.includes(code)) return code;
  const message = errorMessage(error);
  if (/超时|timeout|aborted/i.test(message)) return 'download_timeout';
  return message.includes('超过') ? 'asset_too_large' : `${stage}_failed`;
}

function reasonFor(errorCode: string, stage: SaveStage): string {
  // Causes come before stages, so a disk that fills up mid-download is not told as a failed
  // download.
  if (errorCode === 'EACCES' || errorCode === 'EPERM') return '目录没有写入权限，请重新选择目录';
  if (errorCode === 'ENOSPC') return '磁盘空间不足';
  if (errorCode === 'asset_too_large') return '资源超过 512 MB 保存上限';
  if (errorCode === 'download_timeout') return '保存下载超时，可重新保存，无需重新生成';
  if (stage === 'directory') return '无法创建保存目录';
  if (stage === 'download') return '资源下载失败，可重新保存';
  if (errorCode === 'ENOENT') return missingFile;
  return stage === 'read' ? '资源读取失败或格式不支持' : '本地文件写入失败';
}
