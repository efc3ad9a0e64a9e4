/*
 * Answers the page's requests for products and batches out of the local library, in the shape of
 * HTTP replies. The returned handler unpacks the request and resolves its path against `address`;
 * `answer` then picks the first branch that fits method and path and hands the work to the list,
 * delete and sync functions. Whatever throws in there becomes a 500 with a masked message, and a
 * path that no branch takes becomes a 404.
 */
import type { LocalCollectorReply } from '../../bridge/collector.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { maskedSellerMessage } from '../text/error-text.ts';
import type { Collector } from './collector.ts';
import { clearLocalHotProducts, deleteLocalHotProduct, deleteLocalHotProductBatch } from './delete-products.ts';
import { listLocalHotProductBatches, productLists } from './list-products.ts';
import { syncHotProductsFromCloudToLocal } from './pull-batches.ts';
import { retryLocalHotProductCloudSync } from './retry-upload.ts';

const products = '/client/hot-products';
const batches = `${products}/batches`;

/** Answers the page as the cloud's own interface would, from the library of this computer. */
export function localCollectorRoutes(
  collector: Collector,
  address: string,
): (request: unknown) => Promise<LocalCollectorReply> {
  // Taken out of `library` and called on its own, so it must work without `this`.
  const { readHotProductStore } = collector.library;
  // Made once for all requests, because it keeps the latest matches between them.
  const listLocalHotProducts = productLists();

  async function answer(method: string, { pathname, searchParams }: URL, body: unknown): Promise<LocalCollectorReply> {
    const names = pathname.split('/');
    // Counts path parts from the end and decodes after the split, so an encoded slash stays inside
    // its name: in `/client/hot-products/batches/a%2Fb/cloud-sync`, `id(2)` is `a/b`.
    const id = (fromEnd: number) => decodeURIComponent(names.at(-fromEnd) ?? '');
    const isBelow = (path: string) => pathname.startsWith(`${path}/`);

    if (method === 'GET' && pathname === batches) {
      return found(listLocalHotProductBatches(await readHotProductStore(), searchParams));
    }
    if (method === 'GET' && pathname === products) {
      return found(listLocalHotProducts(await readHotProductStore(), searchParams));
    }
    if (method === 'POST' && pathname === `${products}/cloud-to-local-sync`) {
      return found(await syncHotProductsFromCloudToLocal(collector, body));
    }
    if (method === 'POST' && isBelow(batches) && pathname.endsWith('/cloud-sync')) {
      return found(await retryLocalHotProductCloudSync(collector, id(2)));
    }
    // Has to stand before the branch for products: a batch path lies below both, and `batches/new`
    // would otherwise delete by the product id `new`.
    if (method === 'DELETE' && isBelow(batches)) {
      const batch_id = id(1);
      if (!(await deleteLocalHotProductBatch(collector, batch_id))) return missing('采集批次不存在。');
      return found({ deleted: true, batch_id });
    }
    if (method === 'DELETE' && isBelow(products)) {
      const product_id = id(1);
      // An unknown product is no error; the reply is a 200 with `deleted` false.
      return found({ deleted: await deleteLocalHotProduct(collector, product_id), product_id });
    }
    if (method === 'DELETE' && pathname === products) {
      return found({ deleted: await clearLocalHotProducts(collector, searchParams), ok: true });
    }
    // Extensions are paired, so there are no access tokens for them.
    if (method === 'GET' && pathname === '/client/hot-collector/plugin-tokens') return found({ total: 0, items: [] });
    return missing('local_hot_collector_not_found');
  }

  return async function handleHotCollectorLocalRequest(request) {
    const { method, path, body } = fieldsOf(request);
    const target = new URL(String(path ?? '/'), address);
    try {
      // The `await` is needed: without it a rejected answer would leave this `try` before `catch`
      // could turn it into a reply.
      return await answer(String(method || 'GET').toUpperCase(), target, body);
    } catch (error) {
      const detail = maskedSellerMessage(error, 'local_hot_collector_error');
      return reply(500, 'local-hot-collector-error', { detail });
    }
  };
}

/**
 * The body is handed over as JSON text, and `ok` is true for 200 alone.
 */
const reply = (status: number, statusText: string, body: unknown): LocalCollectorReply => ({
  ok: status === 200,
  status,
  statusText,
  body: JSON.stringify(body),
});

const found = (body: unknown) => reply(200, 'OK', body);
const missing = (detail: string) => reply(404, 'not-found', { detail });
