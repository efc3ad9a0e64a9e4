import type { RequestCloudJson } from './cloud-request.ts';
import type { ProductLibrary } from './product-store.ts';
import type { CollectorSession } from './session.ts';

/** What all work of the collector shares. */
export interface Collector {
  readonly session: CollectorSession;
  readonly library: ProductLibrary;
  readonly requestCloudJson: RequestCloudJson;
}
