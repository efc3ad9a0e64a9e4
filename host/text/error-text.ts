import { maskText } from './mask-text.ts';

/** The error's own message; empty when it carries none. */
export function errorMessage(error: unknown): string {
  const message = (error as { message?: unknown } | null | undefined)?.message;
  return typeof message === 'string' ? message : '';
}

/** The message as it may be logged or handed to the page. */
export const maskedError = (error: unknown, otherwise: string): string => maskText(errorMessage(error)) || otherwise;

export const missingFile = '文件不存在，可能已被移动或删除';
const noPermission = '没有权限访问文件，或文件正被其他程序使用';
const noConnection = '网络连接失败，请检查网络后重试';

/** What the system reports most often. Its own messages are English and hold paths and addresses. */
const systemMessages = new Map([
  ['ENOENT', missingFile],
  ['EACCES', noPermission],
  ['EPERM', noPermission],
  ['EBUSY', '文件正被其他程序使用，请关闭后重试'],
  ['ENOSPC', '磁盘空间不足'],
  ['ECONNRESET', noConnection],
  ['ECONNREFUSED', noConnection],
  ['ETIMEDOUT', noConnection],
  ['ENETUNREACH', noConnection],
  ['EHOSTUNREACH', noConnection],
]);

/** The message for the seller, who reads Chinese: our own, or what else is known of the failure. */
export function sellerMessage(error: unknown, otherwise: string): string {
  const message = errorMessage(error);
  const known = systemMessages.get((error as { code?: string } | undefined)?.code ?? '');
  return known ?? (/^\p{Script=Han}/u.test(message) ? message : otherwise);
}

export const maskedSellerMessage = (error: unknown, otherwise: string): string =>
  maskText(sellerMessage(error, otherwise));
