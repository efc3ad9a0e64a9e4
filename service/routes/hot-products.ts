/*
 * Keeps the products that an account collects in batches and lets it list, search and delete them.
 * One filter built from the query string serves the batch list, the product list and the clearing,
 * so the query that shows products also names those to delete. Changes are saved before the reply.
 */
import { bodyOf, type Ctx, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import type { CollectedBatch, CollectedProduct } from '../records.ts';

const mostProducts = 450;
/**
 * One millisecond short of 24 hours, so that midnight plus this value still falls before the next
 * day.
 */
const longestDay = 24 * 3_600_000 - 1;

type Matches = (batch: CollectedBatch, product: CollectedProduct) => boolean;

/** The products that a query names; all its conditions count together. */
function matching(query: URLSearchParams, now: number): Matches {
  const [from, to] = timeWindow(query, now);
  const categories = query.getAll('category');
  // A condition that is absent reads as an empty string, which every text includes, so it lets the
  // product through.
  const wanted = (name: string) => query.get(name) ?? '';
  const isFirst = wanted('first_on_list') === 'true';
  return (batch, { fields }) =>
    batch.createdAt >= from &&
    batch.createdAt <= to &&
    [batch.id, batch.clientBatchId, ''].includes(wanted('batch_id')) &&
    (categories.length === 0 || categories.some((category) => text(fields.category_path).includes(category))) &&
    (!wanted('rank_type') || fields.rank_type === wanted('rank_type')) &&
    (!wanted('first_on_list') || Boolean(fields.first_on_list) === isFirst) &&
    text(fields.title).includes(wanted('keyword')) &&
    text(fields.shop_name).includes(wanted('shop_keyword'));
}

/**
 * Both bounds are inclusive and apply to the time of the batch; the named days start at local
 * midnight. The 7d window is today and the six days before it. A custom date that cannot be parsed
 * becomes NaN, with which each comparison is false, so nothing matches.
 */
function timeWindow(query: URLSearchParams, now: number): [from: number, to: number] {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const day = 24 * 3_600_000;
  const date = (name: string, time: string) => Date.parse(`${query.get(name)}T${time}`);
  switch (query.get('time_range')) {
    case 'today':
      return [today, today + longestDay];
    case 'yesterday':
      return [today - day, today - 1];
    case '7d':
      return [today - 6 * day, today + longestDay];
    case '30d':
      return [today - 29 * day, today + longestDay];
    case 'custom':
      return [date('start_date', '00:00:00'), date('end_date', '23:59:59')];
    default:
      return [0, Number.POSITIVE_INFINITY];
  }
}

/** The collected products of an account. */
export function hotProductRoutes(app: Routes, { state }: ServiceContext): void {
  // Looked up at each call, since the delete handlers put a new array in its place.
  const all = () => {
    state.records.collected ??= [];
    return state.records.collected;
  };
  const own = (c: Ctx) => all().filter(({ accountId }) => accountId === c.get('account').id);
  const queryOf = (c: Ctx) => new URL(c.req.url).searchParams;
  const page = <Item>(c: Ctx, items: readonly Item[]) => {
    const limit = Number(c.req.query('limit')) || 50;
    const start = (Number(c.req.query('page') || 1) - 1) * limit;
    return data(c, { items: items.slice(start, start + limit), total: items.length });
  };

  app.post('/client/hot-products/batches', async (c) => {
    const { client_batch_id, products, rank_type, category } = await bodyOf(c);
    const clientBatchId = text(client_batch_id);
    if (!clientBatchId || !Array.isArray(products)) refuse(422, '采集批次格式不正确');
    if (products.length > mostProducts) refuse(413, `单次最多同步 ${mostProducts} 条商品`);
    // Sending a known batch id again extends that batch, which keeps its first time and fields.
    let batch = own(c).find((known) => known.clientBatchId === clientBatchId);
    if (!batch) {
      const createdAt = state.clock.now();
      const fields = { rank_type, category };
      batch = { id: state.id('hpb-'), accountId: c.get('account').id, clientBatchId, createdAt, fields, products: [] };
      all().push(batch);
    }
    // Compares by product_url with what the batch already holds: of 3 products with one stored
    // before, 2 are inserted and 1 is a duplicate.
    const known = new Set(batch.products.map(({ fields }) => fields.product_url));
    const fresh = (products as Record<string, unknown>[]).filter((fields) => !known.has(fields.product_url));
    batch.products.push(...fresh.map((fields) => ({ id: state.id('hp-'), fields })));
    state.save();
    return data(c, {
      batch_id: batch.id,
      inserted_count: fresh.length,
      duplicate_count: products.length - fresh.length,
      skipped_count: 0,
    });
  });

  app.get('/client/hot-products/batches', (c) => {
    const matches = matching(queryOf(c), state.clock.now());
    // One matching product is enough to list a batch, and its product_count still covers the whole
    // batch.
    const batches = own(c).filter((batch) => batch.products.some((product) => matches(batch, product)));
    const rows = batches.map(({ id, clientBatchId, createdAt, fields, products }) => ({
      id,
      client_batch_id: clientBatchId,
      created_at: new Date(createdAt).toISOString(),
      product_count: products.length,
      ...fields,
    }));
    return page(c, rows);
  });

  app.get('/client/hot-products', (c) => {
    const matches = matching(queryOf(c), state.clock.now());
    // The id and batch_id come after the collected fields, so they win over fields of the same
    // name.
    const rows = own(c).flatMap((batch) =>
      batch.products
        .filter((product) => matches(batch, product))
        .map(({ id, fields }) => ({ ...fields, id, batch_id: batch.id })),
    );
    return page(c, rows);
  });

  app.delete('/client/hot-products/batches/:id', (c) => {
    const batch = own(c).find(({ clientBatchId }) => clientBatchId === c.req.param('id'));
    if (!batch) refuse(404, '采集批次不存在');
    // Filters the whole list and not the account's own, which would drop the batches of other
    // accounts.
    state.records.collected = all().filter((one) => one !== batch);
    state.save();
    return data(c, { deleted: true });
  });

  // Without conditions this empties the library of the account. Otherwise a batch of 5 with 2
  // matches keeps 3 and counts 2 products and no batch; a batch counts once nothing is left in it,
  // and the filter below then removes it.
  const clear = (c: Ctx) => {
    const matches = matching(queryOf(c), state.clock.now());
    const deleted = { batches: 0, products: 0 };
    for (const batch of own(c)) {
      const left = batch.products.filter((product) => !matches(batch, product));
      deleted.products += batch.products.length - left.length;
      if (left.length === 0) deleted.batches += 1;
      batch.products = left;
    }
    state.records.collected = all().filter(({ products }) => products.length > 0);
    state.save();
    return data(c, { deleted_batches: deleted.batches, deleted_products: deleted.products });
  };
  app.delete('/client/hot-products', clear);
  // The service takes both for the whole library.
  app.delete('/client/hot-products/', clear);
}
