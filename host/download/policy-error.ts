/** A refusal by the downloader's own rules. It is never retried, and its message is meant for the seller. */
export class PublicHttpPolicyError extends Error {
  readonly code?: 'asset_too_large' | 'download_timeout';

  constructor(message: string, code?: 'asset_too_large' | 'download_timeout') {
    super(message);
    this.name = 'PublicHttpPolicyError';
    if (code) this.code = code;
  }
}

export const wholeMegabytes = (bytes: number): number => Math.floor(bytes / 1024 / 1024);

export const imageTooLarge = (maxBytes: number) =>
  new PublicHttpPolicyError(`图片文件超过 ${wholeMegabytes(maxBytes)} MB，无法保存`, 'asset_too_large');
