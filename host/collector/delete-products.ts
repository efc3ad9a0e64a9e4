/*
 * Deletes a batch, a single product or whatever a query matches, and keeps the item counts of the
 * batches in step. Each deletion happens within one `changeHotProductStore` callback, which
 * returns the next store together with the caller's answer. When nothing is found, the store is
 * returned as it came.
 */
import type { Collector } from './collector.ts';
import { productMatchesLocalQuery } from './list-products.ts';
import { findBatch, type HotProductStore, withBatch } from './product-store.ts';

/** False when there is no such batch. */
export const deleteLocalHotProductBatch = ({ library }: Collector, id: string): Promise<boolean> =>
  library.changeHotProductStore(undefined, (store) => {
    const batch = findBatch(store, id);
    if (!batch) return [store, false];
    const isOther = ({ batch_id }: { batch_id: string }) => batch_id !== batch.batch_id;
    return [{ ...store, batches: store.batches.filter(isOther), products: store.products.filter(isOther) }, true];
  });

/** False when there is no such product. */
export const deleteLocalHotProduct = ({ library }: Collector, id: string): Promise<boolean> =>
  library.changeHotProductStore(undefined, (store) => {
    const deleted = store.products.find((product) => product.id === id);
    if (!deleted) return [store, false];
    const next = { ...store, products: store.products.filter((product) => product.id !== id) };
    const batch = next.batches.find(({ batch_id }) => batch_id === deleted.batch_id);
    // A product whose batch is gone can still be deleted; there is just no count to lower.
    if (!batch) return [next, true];
    // The floor of 0 keeps a stored count that was already too low from turning negative. The
    // batch stays even at 0, unlike in `batchesAfterClear`.
    const inserted_count = Math.max(0, batch.inserted_count - 1);
    const item_count = Math.max(0, batch.item_count - 1);
    return [withBatch(next, { ...batch, inserted_count, item_count }), true];
  });

/** Removes what the query is about and answers how much it was; without any parameter that is everything. */
export const clearLocalHotProducts = ({ library }: Collector, query: URLSearchParams): Promise<number> =>
  library.changeHotProductStore(undefined, (store) => {
    const count = store.products.length;
    // Names are counted, not values: an empty `keyword=` is still a parameter, so it goes on to
    // the matching instead of clearing everything.
    if ([...query.keys()].length === 0) return [{ ...store, batches: [], products: [] }, count];
    const matches = productMatchesLocalQuery(store, query);
    const products = store.products.filter((product) => !matches(product));
    if (products.length === count) return [store, 0];
    return [{ ...store, products, batches: batchesAfterClear(store, products) }, count - products.length];
  });

/** A batch that lost all its products goes with them. One that was empty before stays. */
function batchesAfterClear(before: HotProductStore, products: HotProductStore['products']): HotProductStore['batches'] {
  const had = countByBatch(before.products);
  const has = countByBatch(products);
  return before.batches.flatMap((batch) => {
    const left = has.get(batch.batch_id) ?? 0;
    // With 5 products before and 2 now, both counts become 2; with 3 before and 0 now, the batch
    // is dropped. Equal numbers, 0 and 0 included, leave the batch untouched along with its stored
    // counts.
    if (left === (had.get(batch.batch_id) ?? 0)) return [batch];
    return left > 0 ? [{ ...batch, inserted_count: left, item_count: left }] : [];
  });
}

function countByBatch(products: HotProductStore['products']): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { batch_id } of products) counts.set(batch_id, (counts.get(batch_id) ?? 0) + 1);
  return counts;
}
