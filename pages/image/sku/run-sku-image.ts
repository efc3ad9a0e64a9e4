import type { ApiClient } from '../../core/api/client/create-client.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import {
  type OlderTask,
  type OlderTaskOutcome,
  type OlderTaskParts,
  runOlderTask,
} from '../../core/tasks/older-task.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { buildSkuImageRequest, type SkuImageAddresses, type SkuImageChoices } from './sku-request.ts';

interface SkuImageTask extends Omit<OlderTask, 'body' | 'submit'> {
  choices: SkuImageChoices;
  /** Several pack sizes of a product share one upload. */
  addresses: () => Promise<SkuImageAddresses>;
}

/**
 * One pack size on the older road, from its record to its saved picture. The record is made with `newOlderTask`; several
 * sizes run at once, each with a record of its own.
 */
export function runSkuImageTask(
  apiClient: Pick<ApiClient, 'submitGeneration' | 'queryTask'>,
  { choices, addresses, ...rest }: SkuImageTask,
  parts?: OlderTaskParts,
): Promise<OlderTaskOutcome> {
  const { id: clientRequestId, businessMode } = rest.task;
  const body = async () => buildSkuImageRequest({ ...choices, ...(await addresses()), businessMode, clientRequestId });
  return runOlderTask(apiClient, { ...rest, body }, parts);
}

/** Brings the pictures of a pack to the service. */
export async function uploadSkuImages(
  apiClient: Parameters<typeof uploadFiles>[0],
  product: File,
  references: readonly File[],
  upload = uploadFiles,
): Promise<SkuImageAddresses> {
  const [productImageUrl] = await upload(apiClient, [product], 'product');
  refuseUnless(productImageUrl !== undefined, '商品图上传失败，请稍后重试');
  return { productImageUrl, referenceImageUrls: await upload(apiClient, references, 'reference') };
}
