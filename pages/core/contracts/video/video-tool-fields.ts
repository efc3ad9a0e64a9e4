import { type Fields, isRecord } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { copyRequest, foldKey } from '../walk-request.ts';
import { firstNonEmpty, type VideoCapability } from './capability/read-record.ts';

/** Fields that the service may describe and this program doesn't offer. */
const videoToolHiddenFields = new Map<unknown, readonly string[]>([
  ['video_upscale_hd', ['enhance_mode', 'keep_audio', 'target_fps', 'output_format']],
  ['video_replace_person', ['preserve_action', 'preserve_background', 'body_region']],
]);

/** How much of a video is processed follows from its real length, and so does the price. */
const videoToolCountKeys = [
  'frameloadcap',
  'loadseconds',
  'loadingseconds',
  'runninghubframeloadcap',
  'runninghubloadseconds',
];

function hiddenKeysOf(model: unknown): readonly string[] {
  return (videoToolHiddenFields.get(model) ?? []).map(foldKey);
}

/** The capability without the hidden fields; switched off when the service demands one of them. */
export function filterUnsupportedVideoToolFields<Capability extends VideoCapability | null | undefined>(
  capability: Capability,
): Capability | VideoCapability {
  const hidden = hiddenKeysOf(capability?.model);
  if (!capability || hidden.length === 0) return capability;
  const isHidden = (name: unknown) => typeof name === 'string' && hidden.includes(foldKey(name));
  const { required_fields, field_schema, enum_options, optional_fields } = capability;
  if (Array.isArray(required_fields) && required_fields.some(isHidden)) {
    return {
      ...capability,
      enabled: false,
      available: false,
      disabled_reason: '服务端要求的处理参数尚未受支持，请联系管理员更新能力配置。',
    };
  }
  const offered = (fields: Fields) => Object.fromEntries(Object.entries(fields).filter(([name]) => !isHidden(name)));
  return {
    ...capability,
    ...(isRecord(field_schema) && { field_schema: offered(field_schema) }),
    ...(isRecord(enum_options) && { enum_options: offered(enum_options) }),
    ...(Array.isArray(optional_fields) && { optional_fields: optional_fields.filter((name) => !isHidden(name)) }),
  };
}

/** A copy of the request without hidden fields; throws the customer's text for a field that would set the range. */
export function stripHiddenVideoToolFields(request: Fields): Fields {
  const hidden = hiddenKeysOf(String(firstNonEmpty(request, ['model', 'model_id'])));
  return copyRequest(request, (key) => {
    const folded = foldKey(key);
    if (videoToolCountKeys.includes(folded)) {
      throw new Refusal('视频处理范围由服务端根据真实时长确定，请移除不支持的处理数量参数。');
    }
    return !hidden.includes(folded);
  });
}
