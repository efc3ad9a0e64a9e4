import { refuseUnless } from '../refuse-unless.ts';
import { foldKey, isPlainRequestObject } from '../walk-request.ts';
import { isCleanHttpAddress, isLocalMaterial } from '../web-address.ts';

const materialKey = /^(?:firstframe|lastframe|image|video|audio|reference|url)/;

/** Stops a video request that names material on this machine, or an address that shows credentials. */
export function assertNoLocalVideoRefs(request: unknown): void {
  assertUploaded(request, false);
}

/** Everything beneath an entry that names material is material too. */
function assertUploaded(value: unknown, isMaterial: boolean): void {
  if (Array.isArray(value)) {
    for (const element of value) assertUploaded(element, isMaterial);
  } else if (isPlainRequestObject(value)) {
    for (const [key, entry] of Object.entries(value))
      assertUploaded(entry, isMaterial || materialKey.test(foldKey(key)));
  } else if (isMaterial && typeof value === 'string') {
    refuseUnless(!isLocalMaterial(value), '视频素材必须先上传并使用服务端引用，不能提交本地路径或内联数据');
    const isAddress = /^https?:/i.test(value.trim());
    refuseUnless(!isAddress || isCleanHttpAddress(value), '视频素材地址不能包含凭证或非法字符');
  }
}
