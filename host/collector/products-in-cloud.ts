import {
  type HotProductBatchRecord,
  type HotProductRecord,
  type HotProductStore,
  productsOf,
} from './product-store.ts';
import type { HotCollectorSessionSnapshot } from './session.ts';

type Session = Pick<HotCollectorSessionSnapshot, 'generation'>;

/**
 * The sign-in for which the cloud has taken a product. It lasts as long as the program runs: a retry sends all of a batch,
 * and so settles what was open before.
 */
const takenFor = new Map<string, number>();

/** A library that was damaged counts its products from 1 again. */
const nameOf = ({ batch_id, id }: HotProductRecord) => `${batch_id} ${id}`;

export function noteInCloud(products: readonly HotProductRecord[], { generation }: Session): void {
  for (const product of products) takenFor.set(nameOf(product), generation);
}

/** The same for products of a batch that are known by their links. */
export function noteLinksInCloud(
  store: HotProductStore,
  batch: Pick<HotProductBatchRecord, 'batch_id'>,
  links: readonly string[],
  session: Session,
): void {
  const taken = new Set(links.map((link) => link.toLowerCase()));
  const products = productsOf(store, batch).filter(({ product_url }) => taken.has(product_url.toLowerCase()));
  noteInCloud(products, session);
}

/** A batch may come in several deliveries, also at the same time, and one that failed must go on showing that it waits. */
export const isWholeInCloud = (store: HotProductStore, batch: HotProductBatchRecord, { generation }: Session) =>
  productsOf(store, batch).every((product) => takenFor.get(nameOf(product)) === generation);
