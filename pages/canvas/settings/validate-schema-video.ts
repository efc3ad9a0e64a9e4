/*
 * Checks a video order against what its model describes and builds the fields for the run. The
 * instruction, the connected references, the length and the described fields are checked in that
 * order, each throwing the reason for the seller. The length that lengthOf settles is handed to
 * fieldsOf, so the duration compared with the model's options is the one that is stored. No state
 * is shared between the functions, and the card and the form are only read.
 */
import type { Fields } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isCloudAddress, isFilmNode } from '../document/node-reading.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from './model-routes.ts';
import { canvasExtraFields, fieldKey, isModelField, schemaFields } from './spec-options.ts';

/** Whether a connected card brings a text for the instruction. */
export const hasConnectedText = (nodes: readonly CanvasNode[]) =>
  nodes.some(
    ({ type, current_payload, editor_state }) =>
      type === 'markdown' && [current_payload?.markdown, editor_state?.current_markdown].some(isFilledText),
  );

/**
 * Stricter than the function of the same name in the spec options: text of nothing but spaces
 * counts as empty here.
 */
const isFilledText = (value: unknown) => typeof value === 'string' && value.trim() !== '';

const isLength = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value > 0;

/** Of the first connected video; undefined while it isn't known. */
export function referenceVideoDuration(nodes: readonly CanvasNode[]): number | undefined {
  // Only the first film counts, even if a later one has a length. The attributes are read just
  // when the payload has null or nothing; a 0 in the payload isn't replaced and ends as undefined.
  const payload = nodes.find(isFilmNode)?.current_payload;
  const seconds = payload?.duration_seconds ?? recordOrEmpty(payload?.attributes).duration_seconds;
  return isLength(seconds) ? seconds : undefined;
}

/** For a video model that describes its settings itself. Fails with the reason for the seller. */
export function validateSchemaVideoGeneration(
  node: CanvasNode,
  route: CanvasModelRoute,
  form: CanvasGenerationForm,
  connected: readonly CanvasNode[],
  pendingUploads = 0,
): Fields {
  const prompt = form.prompt.trim();
  if (route.required_fields?.includes('prompt') && !prompt && !hasConnectedText(connected)) {
    throw new Error('请先填写生成指令或连接文字节点');
  }
  checkReferences(route, connected, pendingUploads);
  const seconds = lengthOf(route, form, connected);
  const settings = { ...node.editor_state, logical_model_key: form.model, message: prompt, generate_count: 1 };
  // The fields come last, so they override stored settings of the same name, including those that
  // fieldsOf sets to empty.
  const result = { ...settings, duration_seconds: seconds, ...fieldsOf(route, form, seconds) };
  if (form.count !== 1) throw new Error('当前模型只支持生成一段视频');
  return result;
}

function checkReferences(route: CanvasModelRoute, connected: readonly CanvasNode[], pendingUploads: number): void {
  const { limits, required_fields: required } = route;
  const images = connected.filter(({ type }) => type === 'image');
  const videos = connected.filter(isFilmNode);
  // Uploads under way count towards both the required picture and the limit, but they have no card
  // yet and so skip the address check below.
  const imageCount = images.length + pendingUploads;
  if (required?.includes('image_url') && imageCount === 0) throw new Error('请连接主体参考图');
  if (required?.includes('video_url') && videos.length === 0) throw new Error('请连接动作参考视频');

  const counts = [
    ['参考图', imageCount, limits?.max_reference_images ?? limits?.max_image_count],
    ['参考视频', videos.length, limits?.max_reference_videos ?? limits?.max_video_count],
  ] as const;
  for (const [label, count, most] of counts) {
    // Null or nothing means no limit, while 0 is a real one. With a limit of 2, two connected
    // pictures and one pending upload make 3 and fail.
    if ((most ?? undefined) !== undefined && count > Number(most)) {
      throw new Error(`${label}数量超出限制：最多 ${most} 个`);
    }
  }
  if (![...images, ...videos].every((reference) => isCloudAddress(referenceAddress(reference)))) {
    throw new Error('上游参考素材尚无可用云端地址，请先上传素材');
  }
}

/** What the service reads of a card that feeds a video. */
const referenceAddress = ({ current_payload: payload }: CanvasNode) =>
  payload?.download_url || payload?.video_url || payload?.image_url || payload?.url || payload?.preview_url;

function lengthOf(route: CanvasModelRoute, form: CanvasGenerationForm, connected: readonly CanvasNode[]): number {
  // When the length follows the reference, the duration in the form is ignored.
  const followsReference = route.duration_source === 'reference_video';
  const seconds = followsReference ? referenceVideoDuration(connected) : form.params.duration_seconds;
  if (!isLength(seconds)) {
    throw new Error(followsReference ? '参考视频缺少有效真实时长，请重新上传素材' : '视频时长必须是有效正数');
  }
  const { min, max, fixed } = recordOrEmpty(route.limits?.duration_seconds);
  // Both ends are included, and a missing end leaves that side open. With min 3 and max 10, 10
  // passes and 10.5 fails; a fixed length of 5 then lets only 5 through.
  const isWithin = seconds >= Number(min ?? 0) && seconds <= Number(max ?? Number.POSITIVE_INFINITY);
  if (!isWithin || ((fixed ?? undefined) !== undefined && seconds !== Number(fixed))) {
    throw new Error('视频时长超出当前模型范围');
  }
  return seconds;
}

/** The service takes them from the instruction, the length and the connected cards. */
const unstoredFields = ['prompt', 'duration', 'duration_seconds', 'image_url', 'video_url', 'urls'];
/**
 * Two spellings of one setting end under one stored name, where the rest of the canvas settings
 * keep it.
 */
const storedNames: Record<string, string> = { aspectRatio: 'aspect_ratio', size: 'resolution' };

function fieldsOf(route: CanvasModelRoute, form: CanvasGenerationForm, seconds: number): Fields {
  const extraFields = canvasExtraFields(route);
  // These start values clear what the card had stored when the model doesn't describe the setting
  // or it has no value.
  const settings: Fields = { resolution: '', aspect_ratio: '', generate_audio: undefined };
  const params: Fields = {};
  const videoFields: Fields = {};
  const chosen: Fields = {
    duration: seconds,
    duration_seconds: seconds,
    aspect_ratio: form.ratio,
    aspectRatio: form.ratio,
    resolution: form.resolution,
    size: form.resolution,
  };
  for (const name of schemaFields(route)) {
    const schema = route.field_schema?.[name];
    // The form's own controls win over params. A prefixed name is looked up without its prefix:
    // params.style reads form.params.style.
    const given = name in chosen ? chosen[name] : form.params[fieldKey(name)];
    // Only null, nothing and empty text give way to the default; false and 0 are real choices and
    // stay.
    const value = (given ?? '') === '' ? schema?.default : given;
    if ((value ?? '') === '') {
      // Only a required model field fails for being empty; other empty fields are left out of the
      // result.
      const isMissing = isModelField(name) && route.required_fields?.includes(name);
      if (isMissing) throw new Error(`缺少模型必填字段：${name}`);
      continue;
    }
    const allowed = route.enum_options?.[name];
    if (allowed && !allowed.includes(value)) throw new Error(`当前模型不支持所选规格：${name}`);
    if (schema?.type === 'boolean' && typeof value !== 'boolean') throw new Error(`${name} 必须是布尔值`);
    if (isModelField(name)) params[fieldKey(name)] = value;
    else if (!unstoredFields.includes(name)) {
      // A size of 720p is stored as resolution and goes no further, since size has its own
      // control. An extra field such as generate_audio is stored in settings and again in
      // video_fields, there under the model's own name.
      settings[storedNames[name] ?? name] = value;
      if (extraFields.includes(name)) videoFields[name] = value;
    }
  }
  return { ...settings, params, video_fields: videoFields };
}
