/*
 * Binds the cloud operations that pages can call to the functions that carry them out, supplying
 * the platform and the real network clients. Arguments from a page pass through `fieldsOf` or
 * `readOutfitEvent` before they are used.
 */
import { cloudOperations } from '../../bridge/cloud.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import type { Host } from '../host.ts';
import { downloadBinary } from './binary-download.ts';
import { appendApiDebug } from './debug-log.ts';
import { latestCompletedTaskId, readApiDiagnosticLog, readOutfitEvent } from './diagnostics.ts';
import { httpFetch } from './http-client.ts';
import { hasRoomForRecords } from './record-space.ts';
import { performApiRequest } from './request-proxy.ts';

export function registerCloud({ platform, serve, accountOf }: Host): void {
  serve(cloudOperations.apiRequest, ({ page }, request) => {
    // Taken when the request comes in, so that `isWanted` can compare later: once the page has
    // another account or none, the request is unwanted. One that began without an account stays
    // wanted.
    const account = accountOf(page);
    const isWanted = () => !account || accountOf(page) === account;
    return performApiRequest(fieldsOf(request), platform, httpFetch, isWanted);
  });
  serve(cloudOperations.hasRoomForRecords, () => hasRoomForRecords(platform));
  serve(cloudOperations.downloadBinary, (_caller, request) =>
    downloadBinary(fieldsOf(request), platform, fetchPublicHttpAsset),
  );
  serve(cloudOperations.diagnosticLog, () => readApiDiagnosticLog(platform));
  serve(cloudOperations.latestCompletedTask, () => latestCompletedTaskId(platform));
  serve(cloudOperations.outfitDiagnosticEvent, async (_caller, event) => {
    const valid = readOutfitEvent(event);
    // Only the checked fields are written; an invalid event is dropped without an error to the
    // page.
    if (valid) await appendApiDebug(platform, { event: 'outfit', ...valid });
  });
}
