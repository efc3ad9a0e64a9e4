import { isDeviceReplacedText } from '../../core/base/status-words.ts';

/** The service tells an ended sign-in by its text, not by a status. */
const endedTexts = ['登录状态已失效', '请重新登录', '未登录'];

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

export function shouldLogoutForSessionCheck(error: unknown): boolean {
  const message = messageOf(error);
  return isDeviceReplacedText(message) || endedTexts.some((text) => message.includes(text));
}

export function loginExpiredNotice(error: unknown): string {
  return isDeviceReplacedText(messageOf(error))
    ? '账号已在其他设备登录，本设备已下线'
    : '登录状态已失效，请重新登录后重试';
}
