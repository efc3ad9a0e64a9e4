import { readFirstText } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { errorHttpStatus } from '../error-texts/search-payload.ts';
import { mergedReplyData } from './reply-fields.ts';

const replyOf = (error: unknown) => (error instanceof ApiRequestError ? mergedReplyData(error.payload) : {});

/** The error's message and what the service said, in lower case. */
function uploadErrorText(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error ?? '');
  const reason = readFirstText(replyOf(error), ['msg', 'message', 'detail', 'reason', 'error']);
  return `${message} ${reason}`.trim().toLowerCase();
}

export function isUnauthorizedError(error: unknown): boolean {
  return errorHttpStatus(error) === 401 || /未登录|登录状态|unauthorized/.test(uploadErrorText(error));
}

/** The service may take the same file as another kind. */
export function isUnsupportedKindError(error: unknown): boolean {
  return /unsupported kind|invalid kind|kind[^a-z]*not (?:allowed|supported)|素材类型不支持/.test(
    uploadErrorText(error),
  );
}

function isReuploadRequiredError(error: unknown): boolean {
  return replyOf(error).error_code === 'UPLOAD_REUPLOAD_REQUIRED';
}

const permanentStatuses = new Set<number | undefined>([400, 403, 409, 413, 415, 422]);
const permanentTexts =
  /unsupported kind|file too large|content type not allowed|格式不支持|文件过大|素材类型不支持|文件内容不匹配/;

/** Another try with the same file would fail in the same way. */
function isPermanentUploadError(error: unknown): boolean {
  return (
    isReuploadRequiredError(error) ||
    permanentStatuses.has(errorHttpStatus(error)) ||
    permanentTexts.test(uploadErrorText(error))
  );
}

export const endsUpload = (error: unknown): boolean => isUnauthorizedError(error) || isPermanentUploadError(error);

/**
 * Any failure of an upload as the error that the seller sees. What speaks against the file itself is a refusal: whoever has
 * sent several adds its name.
 */
export function uploadFailureError(error?: unknown): Error {
  if (isUnauthorizedError(error)) {
    return error instanceof Error ? error : new Refusal('登录状态已失效，请重新登录后重试');
  }
  if (isReuploadRequiredError(error))
    return new Error('素材缺少当前账号的有效上传证明，请重新上传。', { cause: error });
  const objection = objectionToFile(error);
  if (objection) return new Refusal(objection, { cause: error });
  return new Error('素材上传失败，请检查网络后重试', { cause: error });
}

function objectionToFile(error: unknown): string {
  const text = uploadErrorText(error);
  const status = errorHttpStatus(error);
  if (/file too large|文件过大/.test(text) || status === 413) return '素材文件过大，请压缩后重试';
  if (/unsupported kind|素材类型不支持/.test(text)) return '当前素材类型不支持上传';
  const isUnfit = /content type not allowed|格式不支持|文件内容不匹配/.test(text) || status === 415;
  return isUnfit ? '素材格式不支持或文件内容不匹配' : '';
}
