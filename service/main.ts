import path from 'node:path';
import { startControlPage } from './control-page/control-page.ts';
import { startService } from './service.ts';

// The service for use by hand: `npm start` imports it, built into dist/service/, and starts the program in its
// environment. Accounts, tasks and results are remembered until their folder is deleted.
const project = path.join(import.meta.dirname, '../..');

const service = await startService({
  folder: path.join(project, 'data/service'),
  samples: path.join(project, 'service/samples'),
});
const control = await startControlPage(service);

const { environment: forNode, browserFlags } = service.connection;
const ownFlags: string[] = JSON.parse(process.env.PLRN_BROWSER_FLAGS || '[]');
export const environment = { ...forNode, PLRN_BROWSER_FLAGS: JSON.stringify([...browserFlags, ...ownFlags]) };

console.log('The cloud service is played by this machine. Sign in as "demo" with the password "pelorin".');
console.log(`Points, charges and faults on order: ${control.address}`);
