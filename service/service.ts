/*
 * Puts the service together and serves it over HTTPS. The clock, the state and the faults are made
 * once and reach the routes through one shared context, so a change made through the returned
 * object is seen by the handlers. Requests are parted by host name: the media and storage hosts
 * have handlers of their own, and everything else goes to the app. The promise resolves only when
 * the server is listening, so a caller can connect at once.
 */
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { serve } from '@hono/node-server';
import { createApp, type ServiceContext } from './app.ts';
import { makeCertificate } from './certificate.ts';
import { Clock } from './clock.ts';
import { connectionTo, type ServiceConnection } from './connection.ts';
import { Faults } from './faults.ts';
import { poseStorage } from './pose/pose-storage.ts';
import { accountRoutes } from './routes/account.ts';
import { agentRoutes } from './routes/agent.ts';
import { type AnnouncedVersion, applicationRoutes } from './routes/application.ts';
import { canvasRoutes } from './routes/canvas.ts';
import { contentRoutes } from './routes/content.ts';
import { digitalHumanRoutes } from './routes/digital-human.ts';
import { ecommerceSetRoutes } from './routes/ecommerce-set.ts';
import { generationV2Routes } from './routes/generation-v2.ts';
import { hotProductRoutes } from './routes/hot-products.ts';
import { legacyGenerationRoutes } from './routes/legacy-generation.ts';
import { mannequinRoutes } from './routes/mannequin.ts';
import { mediaRoutes } from './routes/media.ts';
import { noticeRoutes } from './routes/notices.ts';
import { poseRoutes } from './routes/pose.ts';
import { poseLibraryRoutes } from './routes/pose-library.ts';
import { rechargeRoutes } from './routes/recharge.ts';
import { templateRoutes } from './routes/templates.ts';
import { uploadRoutes } from './routes/uploads.ts';
import { videoScriptRoutes } from './routes/video-scripts.ts';
import { videoToolRoutes } from './routes/video-tools.ts';
import { videoRoutes } from './routes/videos.ts';
import { ServiceState } from './state.ts';

const apiHost = 'api.pelorin.example';
export const mediaHost = 'media.pelorin.example';
const storageHost = 'pelorin-private.storage.pelorin.example';
/**
 * The certificate and the connection are both made from this list. A new host has to be added
 * here, and also to the map of handlers if the app is not to answer it.
 */
const hosts = [apiHost, mediaHost, storageHost];

export interface Service {
  port: number;
  state: ServiceState;
  clock: Clock;
  faults: Faults;
  /** What the program needs to reach this service under its real names. */
  connection: ServiceConnection;
  /** Without a network between: for tests that ask many thousand times. */
  answer(request: Request): Promise<Response>;
  announce(version: AnnouncedVersion | null): void;
  stop(): Promise<void>;
}

/** Starts the stand-in of the cloud service: in this process, on a free port of this machine. */
export async function startService(
  options: { folder?: string; port?: number; samples?: string } = {},
): Promise<Service> {
  const clock = new Clock();
  // The state is opened before the certificate is made, because the certificate needs its folder.
  const state = await ServiceState.open(clock, options.folder);
  const faults = new Faults();
  const certificate = makeCertificate(state.folder, hosts);
  const context: ServiceContext = {
    state,
    faults,
    apiAddress: `https://${apiHost}`,
    mediaAddress: `https://${mediaHost}`,
    storageAddress: `https://${storageHost}`,
  };
  let version: AnnouncedVersion | null = null;

  const app = createApp(context);
  // Hono tries handlers in the order in which they were registered, so the order of these calls
  // counts wherever two paths overlap.
  accountRoutes(app, context);
  // The version is passed as a function, so the routes see what was announced later. Passed as a
  // value, it would stay null.
  applicationRoutes(app, context, () => version);
  uploadRoutes(app, context);
  noticeRoutes(app, context);
  rechargeRoutes(app, context);
  templateRoutes(app, context);
  hotProductRoutes(app, context);
  generationV2Routes(app, context);
  legacyGenerationRoutes(app, context);
  videoRoutes(app, context);
  videoScriptRoutes(app, context);
  agentRoutes(app, context);
  contentRoutes(app, context);
  canvasRoutes(app, context);
  poseRoutes(app, context);
  poseLibraryRoutes(app, context);
  mannequinRoutes(app, context);
  ecommerceSetRoutes(app, context);
  // Without an option, the samples are those in the folder beside this module.
  const samples = options.samples ?? path.join(fileURLToPath(new URL('.', import.meta.url)), 'samples');
  digitalHumanRoutes(app, context, samples);
  videoToolRoutes(app, context, samples);
  const byHost = new Map([
    [mediaHost, mediaRoutes(context, samples)],
    [storageHost, poseStorage(context, samples)],
  ]);

  const server = serve({
    // The hostname of an address leaves out the port, so the lookup works whichever port was
    // chosen. The API host has no entry and falls through to the app, as does an unknown name.
    fetch: (request, env) => (byHost.get(new URL(request.url).hostname) ?? app).fetch(request, env),
    createServer,
    serverOptions: { key: certificate.key, cert: certificate.cert },
    hostname: '127.0.0.1',
    port: options.port ?? 0,
  });
  // Whichever event comes first settles the start. A port that is already taken rejects it instead
  // of leaving the caller waiting.
  await new Promise<void>((ready, failed) => {
    server.once('listening', ready);
    server.once('error', failed);
  });
  // Port 0 lets the system choose, so the real number can be read only after the server listens.
  const { port } = server.address() as AddressInfo;
  return {
    port,
    state,
    clock,
    faults,
    connection: connectionTo(hosts, port, certificate),
    // Goes straight to the app and skips the parting by host, so a request for the media or
    // storage host is not answered by its own handler here.
    answer: async (request) => app.fetch(request),
    announce(next) {
      version = next;
    },
    stop: () =>
      new Promise<void>((stopped) => {
        faults.clear();
        state.close();
        // Closing takes no new connections and calls back once the open ones have ended.
        server.close(() => stopped());
        // Connections that clients keep open would delay that callback, so they are cut at once.
        // The type of the server also allows kinds without this method, hence the test.
        if ('closeAllConnections' in server) server.closeAllConnections();
      }),
  };
}
