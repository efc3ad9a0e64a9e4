/*
 * Runs an HTTP server on the loopback address, passes its requests to the handler it was given,
 * and reports how the server is doing. Start-up failures arrive later as events, so they are kept
 * in a shared variable and show up when `bridgeState` is next called.
 */
import { createServer, type RequestListener, type Server } from 'node:http';
import type { CollectorBridgeState } from '../../bridge/collector.ts';

const hotCollectorBridgeHost = '127.0.0.1';
const hotCollectorBridgePort = 8792;
export const hotCollectorBridgeAddress = `http://${hotCollectorBridgeHost}:${hotCollectorBridgePort}`;

interface CollectorBridge {
  /** Starts the server, once in a run. */
  startHotCollectorBridge(): void;
  bridgeState(): CollectorBridgeState;
}

/** The server for the browser extension. Only this machine reaches it. */
export function createCollectorBridge(answer: RequestListener): CollectorBridge {
  let hotCollectorBridgeServer: Server | undefined;
  let hotCollectorBridgeError = '';

  return {
    startHotCollectorBridge() {
      // The variable is filled before the port is open, so a second call during start-up ends here
      // too.
      if (hotCollectorBridgeServer) return;
      const server = createServer(answer);
      hotCollectorBridgeServer = server;
      // Without a listener, Node throws an 'error' event as an uncaught exception, so a port in
      // use would end the process.
      server.on('error', (error: NodeJS.ErrnoException) => {
        hotCollectorBridgeError =
          error.code === 'EADDRINUSE'
            ? `端口 ${hotCollectorBridgePort} 已被占用，爆款采集插件桥接启动失败`
            : error.message || '爆款采集插件桥接启动失败';
      });
      server.listen(hotCollectorBridgePort, hotCollectorBridgeHost, () => {
        hotCollectorBridgeError = '';
      });
    },
    bridgeState: () => ({
      running: hotCollectorBridgeServer?.listening ?? false,
      host: hotCollectorBridgeHost,
      port: hotCollectorBridgePort,
      address: hotCollectorBridgeAddress,
      error: hotCollectorBridgeError,
    }),
  };
}
