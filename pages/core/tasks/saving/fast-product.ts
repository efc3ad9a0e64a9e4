import type { Fields } from '../../base/read-first.ts';
import { recordText, responseRecord, standardDataRecord } from '../../base/reply-readers.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';

/**
 * The fast product mode asks for several pictures at once, where the others ask for one collage to cut. Cutting its
 * pictures would ruin them.
 */

/** What the service calls it. */
const fastWorkspace = 'product_main_fast';

export function nestedRecord(value: unknown, key: string): Fields {
  return responseRecord(responseRecord(value)[key]);
}

function isGptFastPayload(reply: unknown): boolean {
  const data = standardDataRecord(reply);
  const request = nestedRecord(data, 'request');
  const params = nestedRecord(request, 'params');
  const isNamed = (key: string, value: string) => (recordText(params, [key]) || recordText(request, [key])) === value;
  return (
    [request, data].some((source) => [source.workspace, source.task_type].includes(fastWorkspace)) ||
    isNamed('selected_client_model', 'image_gpt_fast') ||
    isNamed('product_main_gpt_mode', 'fast') ||
    isNamed('client_result_flow', 'direct_multi_output')
  );
}

export function isStoredProductGptFastTask(task: StoredGenerationTask, reply?: unknown): boolean {
  const { page, workspace, selectedClientModel, clientResultFlow } = task;
  if (page !== 'product' && !(page === 'batch' && workspace.includes('主图'))) return false;
  return (
    workspace === fastWorkspace ||
    selectedClientModel === 'image_gpt_fast' ||
    clientResultFlow === 'direct_multi_output' ||
    isGptFastPayload(reply)
  );
}
