/*
 * Turns a loosely written request into the one body shape that is submitted, after holding it
 * against the capability that the service reports. The capability is parsed first, because the
 * model, ratios, resolutions and media limits are all read from the parsed view. The first check
 * that fails ends the run, so their order decides which message appears when several things are
 * wrong.
 */
import { businessModeWireName } from '../../../base/business-mode.ts';
import type { Fields } from '../../../base/read-first.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { httpsMediaUrl } from '../../web-address.ts';
import { trimmedText } from '../capability/read-record.ts';
import { parseOmniCapability } from './capability.ts';
import { capabilityRequiredFields, type OmniMediaKind } from './field-groups.ts';

export interface OmniRequest {
  model: string;
  business_mode: 'domestic' | 'crossBorder' | 'cross';
  workspace?: 'video';
  output_count?: 1;
  client_request_id: string;
  prompt: string;
  duration: 10 | '10';
  aspect_ratio?: string;
  aspectRatio?: string;
  resolution: string;
  /** One address, or a list of at most one. */
  images?: string | readonly string[];
  video?: string | readonly string[];
}

export interface OmniRequestBody {
  model: string;
  business_mode: 'domestic' | 'cross';
  workspace: 'video';
  output_count: 1;
  client_request_id: string;
  prompt: string;
  duration: 10;
  aspect_ratio: string;
  resolution: '720p';
  images?: string;
  video?: string;
}

const mediaLabels: Record<OmniMediaKind, string> = { images: '参考图片', video: '参考视频' };

/** Builds the body to submit, or throws the text or code of the first fault. */
export function buildOmniRequest(request: OmniRequest, capability: unknown): OmniRequestBody {
  const view = parseOmniCapability(capability);
  refuseUnless(view !== null, '服务端未返回可用的 OMNI 能力');
  // The second argument is evaluated even when the check passes, so a null reason needs a
  // fallback; that empty text is never the one thrown.
  refuseUnless(view.disabledReason === null, view.disabledReason ?? '');
  refuseUnless(request.model === view.model, 'OMNI 模型与服务端能力不匹配');
  refuseUnless(['domestic', 'crossBorder', 'cross'].includes(request.business_mode), 'business_mode_invalid');
  refuseUnless(request.workspace === undefined || request.workspace === 'video', 'workspace_invalid');
  refuseUnless(request.output_count === undefined || request.output_count === 1, 'output_count_invalid');
  const requestId = trimmedText(request.client_request_id);
  refuseUnless(requestId !== '', 'client_request_id_required');
  const prompt = trimmedText(request.prompt);
  refuseUnless(prompt !== '', '请填写 OMNI 提示词');
  // The number 10 and the text "10" both pass; the body carries the number either way.
  refuseUnless(request.duration === 10 || trimmedText(request.duration) === '10', 'OMNI 时长仅支持 10 秒');
  const ratio = chosenRatio(request);
  refuseUnless(typeof ratio === 'string' && view.options.ratios.includes(ratio), 'OMNI 画面比例不受支持');
  // Lowered before the lookup, so "720P" matches a listed "720p".
  const resolution = trimmedText(request.resolution).toLowerCase();
  refuseUnless(view.options.resolutions.includes(resolution), 'OMNI 分辨率仅支持 720p');
  const image = singleHttpsMediaUrl(request.images, 'images');
  const video = singleHttpsMediaUrl(request.video, 'video');
  refuseUnless(!image || view.maxImages > 0, '当前 OMNI 能力不支持参考图片');
  refuseUnless(!video || view.supportsVideoInput, '当前 OMNI 能力不支持参考视频');
  const required = capabilityRequiredFields(capability as Fields);
  refuseUnless(image !== undefined || !required.includes('images'), '请添加 OMNI 必需的参考图片');
  refuseUnless(video !== undefined || !required.includes('video'), '请添加 OMNI 必需的参考视频');
  // A medium that wasn't given adds no key at all, rather than a key holding undefined.
  return {
    model: view.model,
    business_mode: businessModeWireName(request.business_mode),
    workspace: 'video',
    output_count: 1,
    client_request_id: requestId,
    prompt,
    duration: 10,
    aspect_ratio: ratio,
    resolution: '720p',
    ...(image && { images: image }),
    ...(video && { video }),
  };
}

function chosenRatio({ aspect_ratio, aspectRatio }: OmniRequest): unknown {
  // Both spellings may be present if they agree: "16:9" twice passes, "16:9" with "9:16" is
  // refused. A null beside a ratio counts as a conflict too, since only undefined means absent
  // here.
  const conflicting = aspect_ratio !== undefined && aspectRatio !== undefined && aspect_ratio !== aspectRatio;
  refuseUnless(!conflicting, 'OMNI 画面比例参数冲突');
  return aspect_ratio ?? aspectRatio;
}

/** The address as it was written; nothing when none is given. */
export function singleHttpsMediaUrl(value: unknown, kind: OmniMediaKind): string | undefined {
  // Brings every form to a list: undefined, null and [] give no address, "a" and ["a"] give one.
  // An empty string still counts as an address, so it is refused below instead of being taken for
  // absent.
  const addresses = [value ?? []].flat();
  if (addresses.length === 0) return undefined;
  refuseUnless(addresses.length === 1, `${mediaLabels[kind]}最多支持 1 个`);
  const address = httpsMediaUrl(addresses[0]);
  refuseUnless(address !== undefined, `${mediaLabels[kind]}必须使用有效的 HTTPS URL`);
  return address;
}
