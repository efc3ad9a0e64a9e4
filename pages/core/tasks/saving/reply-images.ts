import { addressesExcept, httpUrlList } from '../../base/http-url.ts';
import { batchVideoResultUrls, resultUrlsFromResponse } from '../../base/result-addresses.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { makesFilms } from '../page-facts.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { slicedImagesFromResult } from '../slicing/slice-result.ts';
import { isStoredProductGptFastTask } from './fast-product.ts';
import { orderedSlice, sliceSpecForStoredTask } from './stored-task-spec.ts';

/** The results of a finished reply as the seller gets them: cut as the task's record says, else as its page cuts them. */
export async function imagesOfReply(task: StoredGenerationTask, reply: unknown): Promise<ResultImages> {
  const results = ownResults(task, reply);
  const index = ownIndex(task);
  if (index !== undefined) return results.slice(index, index + 1);
  if (makesFilms(task)) return results;
  const spec = sliceSpecForStoredTask(task);
  const isDirect = !orderedSlice(task) && isStoredProductGptFastTask(task, reply);
  return isDirect ? results.slice(0, spec.displayOutputCount) : slicedImagesFromResult({ result_urls: results }, spec);
}

/** The place of the record's image in a task of several; undefined when the record is about all of them. */
export function ownIndex({ page, resultIndex = -1 }: StoredGenerationTask): number | undefined {
  return page === 'multi_image' && Number.isInteger(resultIndex) && resultIndex >= 0 ? resultIndex : undefined;
}

/** As many as one press on 图片生成 can order. More than that isn't fetched, whatever the service lists. */
export const mostOrderedPictures = 10;

/** Without the references of the request, which the service may repeat among the results. */
export function ownResults(task: StoredGenerationTask, reply: unknown): string[] {
  const films = makesFilms(task) ? batchVideoResultUrls(reply) : [];
  const results = films.length > 0 ? films : resultUrlsFromResponse(reply);
  const own = addressesExcept(results, requestReferences(task));
  return task.page === 'multi_image' ? own.slice(0, mostOrderedPictures) : own;
}

/** Whether the reply names the record's image, or any of its images. */
export const hasOwnResult = (task: StoredGenerationTask, reply: unknown): boolean =>
  ownResults(task, reply).length > (ownIndex(task) ?? 0);

/** The pictures that the request was sent with. */
export function requestReferences({ regenerateRequest }: StoredGenerationTask): string[] {
  const { urls, image_urls: pictures } = regenerateRequest?.payload ?? {};
  return [...httpUrlList(urls), ...httpUrlList(pictures)];
}
