/*
 * Builds the collector and connects it to the operations served to the page and to the bridge that
 * answers the extension. The session, the product library and the cloud requests are bundled in
 * one object, so the routes share the same state. Pairing is awaited first, before any operation
 * is served. The bridge is not started here; the caller does that through the returned function.
 */
import { collectorOperations } from '../../bridge/collector.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { httpFetch } from '../cloud/http-client.ts';
import type { Host } from '../host.ts';
import type { MainWindow } from '../platform/platform.ts';
import { createCollectorBridge, hotCollectorBridgeAddress } from './bridge-server.ts';
import { cloudRequests } from './cloud-request.ts';
import type { Collector } from './collector.ts';
import { exportContent, exportDownload } from './export-products.ts';
import { extensionAnswers } from './extension-answers.ts';
import { localCollectorRoutes } from './local-routes.ts';
import { initializeBridgePairing } from './pairing-dialogs.ts';
import { openProductLibrary } from './product-store.ts';
import { createCollectorSession } from './session.ts';

interface RegisteredCollector {
  startHotCollectorBridge(): void;
  /** Deliveries are taken for the account that the window shows as signed in, and for nobody once it is gone. */
  followWindow(window: MainWindow): void;
}

export async function registerCollector({
  platform,
  settings,
  serve,
}: Pick<Host, 'platform' | 'settings' | 'serve'>): Promise<RegisteredCollector> {
  // The pairing, the session and the extension's answers must share this very set. The session
  // looks origins up in it at each check, so a copy would miss later changes.
  const hotCollectorBridgeApprovedOrigins = new Set<string>();
  const hotCollectorPairing = await initializeBridgePairing(platform, hotCollectorBridgeApprovedOrigins);
  const session = createCollectorSession(hotCollectorBridgeApprovedOrigins);
  const collector: Collector = {
    session,
    library: openProductLibrary(platform.folder('userData'), session),
    requestCloudJson: cloudRequests(settings.cloudApiBaseUrl, httpFetch),
  };
  const { startHotCollectorBridge, bridgeState } = createCollectorBridge(
    extensionAnswers(collector, hotCollectorBridgeApprovedOrigins, hotCollectorPairing),
  );
  const handleHotCollectorLocalRequest = localCollectorRoutes(collector, hotCollectorBridgeAddress);

  serve(collectorOperations.setHotCollectorBridgeSession, (_caller, handed) => {
    // Each call raises the session's generation, so even handing over the same token again makes
    // running work stale.
    session.handOver(fieldsOf(handed).accessToken);
    return { ok: true };
  });
  serve(collectorOperations.hotCollectorBridgeStatus, bridgeState);
  serve(collectorOperations.hotCollectorLocalRequest, (_caller, request) => handleHotCollectorLocalRequest(request));
  serve(collectorOperations.hotCollectorExport, (_caller, request) => exportDownload(platform, request));
  serve(collectorOperations.hotCollectorExportContent, (_caller, request) => exportContent(platform, request));

  return {
    startHotCollectorBridge,
    followWindow(window) {
      // An empty token signs out and also invalidates snapshots taken before. If both events fire,
      // the second changes only the generation.
      const signOut = () => session.handOver('');
      window.page.on('gone', signOut);
      window.onClosed(signOut);
    },
  };
}
