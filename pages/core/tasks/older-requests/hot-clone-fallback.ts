import type { ApiClient } from '../../api/client/create-client.ts';
import type { OnBody } from '../../api/client/send.ts';
import { customerMessage } from '../../api/error-texts/customer-message.ts';
import { type Fields, isRecord } from '../../base/read-first.ts';
import { isLostReply } from '../../base/request-errors.ts';
import { taskIdFromResponse } from '../../base/task-replies.ts';
import { nestedRecord } from '../saving/fast-product.ts';

const fastFields = [
  'selected_client_model',
  'hot_clone_gpt_mode',
  'hot_clone_submit_mode',
  'prompt_output_mode',
  'direct_output_count',
  'model_family',
];

const unsupportedPattern = /参数|规则|接口|未通过|不合法|暂不可用|输出张数|HTTP 4(?:00|22)/i;

/**
 * Submits a clone of a best-selling picture. Where the service doesn't know the fast mode, the same request goes out once
 * more in the plain one.
 */
export async function submitHotCloneWithFallback(
  client: Pick<ApiClient, 'submitGeneration'>,
  body: Fields,
  onFallback?: () => void,
  onBody?: OnBody,
): Promise<unknown> {
  try {
    return await client.submitGeneration(body, onBody);
  } catch (error) {
    const params = nestedRecord(body, 'params');
    const isFast = params.task_type === 'hot_clone_image' && params.hot_clone_gpt_mode === 'fast';
    if (!isFast || !isDefiniteRefusal(error) || !unsupportedPattern.test(customerMessage(error))) throw error;
    onFallback?.();
    return client.submitGeneration(plainRequest(body, params), onBody);
  }
}

/** After anything else the service may have taken the request, and a second one would be charged as well. */
function isDefiniteRefusal(error: unknown): boolean {
  if (!isRecord(error) || isLostReply(error) || taskIdFromResponse(error.payload)) return false;
  const status = Number(error.status);
  return status === 200 || (status >= 400 && status < 500);
}

function plainRequest(body: Fields, params: Fields): Fields {
  const kept = Object.entries(params).filter(([name]) => !fastFields.includes(name));
  return {
    ...body,
    model: 'image_gpt',
    output_count: 1,
    params: { ...Object.fromEntries(kept), selected_model: 'image_gpt', client_result_flow: 'single_output' },
  };
}
