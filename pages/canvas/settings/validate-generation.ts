/*
 * Turns a card and its form into the fields for a run, or throws the first reason that forbids it.
 * Video models with a field schema branch off to the schema validator; other routes are checked
 * here against the lists that canvasSpecOptions builds for the chosen resolution and count. The
 * checks go from card kind to model, instruction and specification, and each relies on those
 * before it. The card itself isn't changed: the result is a new object.
 */
import type { Fields } from '../../core/base/read-first.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isAudioNode } from '../document/node-reading.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from './model-routes.ts';
import { withoutModelFields } from './normalize-settings.ts';
import { canvasSpecOptions, isSchemaRoute, isUsableRoute, qualitiesOf, workflowImageModel } from './spec-options.ts';
import { hasConnectedText, validateSchemaVideoGeneration } from './validate-schema-video.ts';

/**
 * The settings with which the card will run. Fails with the reason for the seller. `connected` are the cards that feed it,
 * `pendingUploads` counts reference pictures that will be among them.
 */
export function validateCanvasGeneration(
  node: CanvasNode,
  routes: readonly CanvasModelRoute[],
  form: CanvasGenerationForm,
  connected: readonly CanvasNode[],
  pendingUploads = 0,
): Fields {
  if (node.type === 'markdown' || isAudioNode(node)) throw new Error('当前画布尚未接入文本或音频生成');
  const route = routes.find(({ key }) => key === form.model);
  if (!route || !isUsableRoute(node, route)) throw new Error('请选择服务端已启用的模型');
  if (node.type === 'video' && isSchemaRoute(route)) {
    // The schema validator spreads editor_state into its result, so whatever is left in this copy
    // is carried into the run.
    const plain = { ...node, editor_state: withoutModelFields(node, routes) };
    return validateSchemaVideoGeneration(plain, route, form, connected, pendingUploads);
  }
  const prompt = form.prompt.trim();
  if (!prompt && !hasConnectedText(connected)) throw new Error('请先填写生成指令或连接文字节点');

  const options = canvasSpecOptions(node, route, form.resolution, form.count);
  // An empty list of counts isn't caught here but by isOffered. For the workflow image model the
  // ratios hang on the resolution, so one that it doesn't offer leaves no ratios and ends here.
  const isComplete = options.resolutions.length > 0 && options.ratios.length > 0;
  if (!isComplete || (node.type === 'video' && options.durations.length === 0)) {
    throw new Error('服务端未提供完整生成规格，暂不可生成');
  }
  const isOffered =
    options.resolutions.includes(form.resolution) &&
    options.ratios.includes(form.ratio) &&
    options.counts.includes(form.count);
  if (!isOffered) throw new Error('当前模型不支持所选规格，请重新选择');

  // Later keys win: the form overrides what the card had stored, and the empty size stands unless
  // imageSettings brings one.
  return {
    ...node.editor_state,
    message: prompt,
    logical_model_key: form.model,
    aspect_ratio: form.ratio,
    resolution: form.resolution,
    generate_count: form.count,
    size: '',
    ...(node.type === 'image' ? imageSettings(route, form) : videoSettings(route, form, options.durations)),
  };
}

function imageSettings(route: CanvasModelRoute, { resolution, params }: CanvasGenerationForm) {
  const quality = params.quality ?? '';
  if (quality !== '' && !(typeof quality === 'string' && qualitiesOf(route).includes(quality))) {
    throw new Error('当前模型不支持所选图片画质');
  }
  // Spreading false adds nothing, so the workflow model keeps the empty size. An undefined quality
  // still overrides one left in editor_state.
  return { ...(route.key !== workflowImageModel && { size: resolution }), quality: quality || undefined };
}

function videoSettings(
  { request_fields }: CanvasModelRoute,
  { params }: CanvasGenerationForm,
  durations: readonly number[],
) {
  const seconds = params.duration_seconds;
  // The length must be a number from the list: with 5 and 10 offered, 7 and the text "5" both
  // fail.
  if (typeof seconds !== 'number' || !durations.includes(seconds)) throw new Error('请选择服务端允许的视频时长');
  const hasSound = params.generate_audio === true;
  if (hasSound && !request_fields?.includes('generate_audio')) throw new Error('当前模型未开放生成声音');
  return { duration_seconds: seconds, generate_audio: hasSound };
}
