import { type Fields, readFirstText } from '../../base/read-first.ts';
import { refuseUnless } from '../refuse-unless.ts';

/** Names the model in every field that a server of any age reads, and the model as the page chose it. */
export function withModelIdentity(parameters: Fields, modelId: string): Fields {
  if (!modelId) return { ...parameters };
  const clientModel = modelId === 'image_gpt' && choseFastGpt(parameters) ? 'image_gpt_fast' : modelId;
  return {
    ...parameters,
    model: modelId,
    model_id: modelId,
    model_family: modelFamily(modelId),
    client_model: clientModel,
    selected_model: modelId,
    selected_client_model: clientModel,
  };
}

function choseFastGpt(parameters: Fields): boolean {
  return (
    readFirstText(parameters, ['selected_client_model', 'client_model']) === 'image_gpt_fast' &&
    (parameters.product_main_gpt_mode === 'fast' ||
      String(parameters.product_main_submit_mode).includes('fast') ||
      parameters.client_result_flow === 'direct_multi_output')
  );
}

function modelFamily(modelId: string): string {
  if (modelId === 'image_gpt_2_5') return 'gpt25';
  return modelId === 'image_gpt' ? 'gpt' : 'nano';
}

/** The models that the older route knows by more than one name; '' for any other. */
export function legacyImageModelId(value: unknown): string {
  const id = String(value ?? '').trim();
  if (['image_gpt', 'image_nanoBanana2', 'image_gpt_2_5'].includes(id)) return id;
  return ['gpt-image-2', 'gpt2.0', 'gpt2'].includes(id.toLowerCase()) ? 'image_gpt' : '';
}

export function refuseGpt25OnLegacyRoute(request: Fields): void {
  const ids = [request.model, request.model_id].map((id) => String(id).trim().toLowerCase());
  refuseUnless(!ids.includes('image_gpt_2_5'), 'Ombrix3.5 必须使用已验证的专用图片生成接口');
}
