import { mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { localCollectorRoutes } from '../../host/collector/local-routes.ts';
import { openProductLibrary } from '../../host/collector/product-store.ts';
import { syncHotProductsFromCloudToLocal } from '../../host/collector/pull-batches.ts';
import { saveLocalHotProductBatch } from '../../host/collector/save-batch.ts';
import { createCollectorSession } from '../../host/collector/session.ts';
import { createHotCollectorClient } from '../../pages/collector/collector-client.ts';
import { readAllBatches } from '../../pages/collector/read-products.ts';

/**
 * A delivery is stored by writing the whole library: beside it stands the writing of the same file alone. Beside the
 * reading of all lists stands that of the newest 50.
 */
export async function prepare() {
  const folder = path.resolve('dist/bench/collector');
  await mkdir(folder, { recursive: true });
  const session = createCollectorSession(new Set());
  session.handOver('token');
  const library = openProductLibrary(folder, session);
  const deliver = (name, count) =>
    saveLocalHotProductBatch({ library, session }, { client_batch_id: name, products: products(name, count) });
  // The folder outlasts a run of the benchmark, so the store is emptied first. Otherwise the
  // products of earlier runs would add to the 50,000.
  await library.changeHotProductStore(undefined, () => [
    { nextBatchId: 1, nextProductId: 1, batches: [], products: [] },
    undefined,
  ]);
  await deliver('library', 50_000);
  // Read before any measured delivery, so the bare write keeps this size while the library grows.
  const bytes = await readFile(path.join(folder, 'hot_products_local_v1.json'));
  const { batches } = await library.readHotProductStore();
  // Copies of the one real batch that differ in their id alone, which stands last to replace the
  // copied one.
  const lists = Array.from({ length: 3_000 }, (_, id) => ({ ...batches[0], id }));
  const collector = { library: { readHotProductStore: async () => ({ batches: lists }) } };
  globalThis.window = { pelorin: { hotCollectorLocalRequest: localCollectorRoutes(collector, 'http://127.0.0.1') } };
  const client = createHotCollectorClient('', 'token', true);
  let count = 0;
  return {
    measurements: [
      {
        name: `450 products into 50,000 (${Math.round(bytes.length / 1e6)} MB)`,
        // A new name for each run gives its products new addresses, so they are additions and not
        // repeats.
        own: () => deliver(`delivery ${++count}`, 450),
        // `flush` has the data forced to the disk before the write counts as done.
        bare: (other) => writeFile(path.join(other, 'store.json'), bytes, { flush: true }),
      },
      {
        name: '100 batches of the cloud beside them',
        // The cloud gives the same answers in every run, unlike the deliveries above.
        own: () => syncHotProductsFromCloudToLocal({ library, session, requestCloudJson: cloud }, {}),
        bare: (other) => writeFile(path.join(other, 'store.json'), bytes, { flush: true }),
      },
      {
        name: 'the page reads 3,000 lists',
        own: () => readAllBatches(client, {}),
        bare: () => client.listBatches({}),
      },
    ],
    cleanUp: () => {},
  };
}

/** Each of its batches has a product. */
async function cloud(address) {
  // The base lets a relative address be parsed too. With `batch_id=cloud 7` the answer is one
  // product, whose id is 'cloud 7-0'. Without a batch id it is the list of all 100 batches.
  const id = new URL(address, 'https://cloud.example').searchParams.get('batch_id');
  const batches = Array.from({ length: 100 }, (_, index) => ({ id: `cloud ${index}` }));
  return { ok: true, status: 200, payload: { items: id ? products(id, 1) : batches, total: id ? 1 : batches.length } };
}

/**
 * The name keeps the addresses of different batches apart: 'library' with a count of 2 gives
 * library-0 and library-1, at ranks 1 and 2.
 */
const products = (name, count) =>
  Array.from({ length: count }, (_, index) => ({
    product_url: `https://shop.example/item/detail?id=${name}-${index}&origin=rank`,
    title: '复古红帆布鞋女2026春季新款百搭透气小白鞋厚底增高学生休闲板鞋',
    image_url: `https://pictures.example/products/large/${index}.jpeg?from=rank`,
    rank: index + 1,
    shop_name: '晴川鞋履旗舰店',
    price_range: '50-100元',
    gmv_range: '100万-250万',
    sales_range: '1万-2.5万',
    conversion_rate: '5%-10%',
    category_path: '鞋靴/女鞋/帆布鞋',
    filter_snapshot: { time: '近7天', list: '商品榜', category: '女鞋', price: '不限' },
  }));
