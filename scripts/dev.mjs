// npm run dev: the program as `npm start` opens it, with pages that change as they are saved.
import { installPackages } from './set-up.mjs';

installPackages();
const { createServer } = await import('vite');
const server = await createServer({ server: { host: '127.0.0.1' } });
await server.listen();
process.env.PLRN_DEV_SERVER_URL = server.resolvedUrls?.local[0];
await import('./start.mjs');
