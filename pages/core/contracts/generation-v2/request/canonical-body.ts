import { type Fields, isRecord } from '../../../base/read-first.ts';
import { allowedKeys, isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { type GenerationV2Model, isGenerationV2Model } from '../models.ts';
import { imageWorkflowKeys, integer, isChoice, isQuoteFingerprint } from './fields.ts';
import { imageBody } from './image-body.ts';
import { videoBody } from './video-body.ts';

/** A request in the one form in which it is sent. Two requests are the same when their JSON texts are. */
export type GenerationV2Body = Fields & {
  model: GenerationV2Model;
  business_mode: 'domestic' | 'cross';
  workspace: string;
  client_request_id?: string;
  output_count: number;
};

const commonKeys = [
  'model',
  'business_mode',
  'workspace',
  'client_request_id',
  'prompt',
  'output_count',
  'quote_fingerprint',
  'image_refs',
];
const imageKeys = [
  ...commonKeys,
  'aspect_ratio',
  'aspectRatio',
  'resolution',
  'urls',
  'task_type',
  'params',
  ...imageWorkflowKeys,
];
const videoKeys = [...commonKeys, 'duration', 'resolution', 'ratio', 'video_refs', 'audio_refs'];

const imageWorkspaces: readonly string[] = [
  'poster',
  'multi_image',
  'product_main',
  'detail',
  'white_bg',
  'image',
  'buyer_show',
];

const tasksWithoutPrompt: readonly unknown[] = ['sku_image', 'ecommerce_set'];

/**
 * Builds what is sent from what a page has put together, or throws the customer's text of the first broken rule.
 * Building again from a built body gives the same text: the records of paid requests are compared by it.
 */
export function buildGenerationV2Body(payload: unknown, mode: 'quote' | 'submit' = 'submit'): GenerationV2Body {
  refuseUnless(isRecord(payload) && isGenerationV2Model(payload.model), '请选择支持专用接口的图片或视频模型');
  const isImage = payload.model === 'image_gpt_2_5';
  const submits = mode === 'submit';
  allowedKeys(payload, isImage ? imageKeys : videoKeys);
  const { business_mode: businessMode, workspace } = payload;
  refuseUnless(businessMode === 'domestic' || businessMode === 'cross', '业务模式必须为 domestic 或 cross');
  refuseUnless(isChoice(workspace, isImage ? imageWorkspaces : ['video']), '当前模型不支持此工作区');
  const prompt = promptOf(payload);
  const requestId = requestIdOf(payload, submits);
  const fingerprint = isImage ? undefined : quoteFingerprintOf(payload, submits);
  const head: GenerationV2Body = {
    model: payload.model,
    business_mode: businessMode,
    workspace,
    ...(requestId !== undefined && { client_request_id: requestId }),
    ...(prompt !== undefined && { prompt }),
    output_count: outputCountOf(payload, isImage),
    ...(submits && fingerprint !== undefined && { quote_fingerprint: fingerprint }),
  };
  return { ...head, ...(isImage ? imageBody(payload, head.output_count) : videoBody(payload)) };
}

function promptOf({ prompt, task_type: task }: Fields): string | undefined {
  const optional = task === 'hot_clone_image' || tasksWithoutPrompt.includes(task);
  const text = typeof prompt === 'string' ? prompt.trim() : undefined;
  const accepted = optional ? prompt === undefined || text !== undefined : Boolean(text);
  refuseUnless(accepted, '请填写有效生成提示词');
  return tasksWithoutPrompt.includes(task) ? undefined : text;
}

/** The service finds a request again by this very text, so it is sent as it is, blanks included. */
function requestIdOf(payload: Fields, required: boolean): string | undefined {
  if (!required && !isPresent(payload, 'client_request_id')) return undefined;
  const id = payload.client_request_id;
  const accepted = typeof id === 'string' && id.trim() !== '' && id.length <= 120;
  refuseUnless(accepted, 'client_request_id 请求标识必须为 1–120 字符');
  return id;
}

function quoteFingerprintOf(payload: Fields, required: boolean): string | undefined {
  if (!required && !isPresent(payload, 'quote_fingerprint')) return undefined;
  const fingerprint = payload.quote_fingerprint;
  refuseUnless(isQuoteFingerprint(fingerprint), '服务器报价校验尚未完成，请重新点击生成或继续原请求');
  return fingerprint;
}

function outputCountOf(payload: Fields, isImage: boolean): number {
  const whole = !isPresent(payload, 'output_count') || Number.isInteger(payload.output_count);
  refuseUnless(!isImage || whole, '图片输出张数必须为整数');
  return integer(payload.output_count ?? 1, 1, isImage ? 12 : 1, '输出张数');
}
