/*
 * Runs a hundred paid requests through the page's workflow and the host's saving code in one
 * process, without a browser. Requests, queries and downloads go to a local service through one
 * fetch, and some of them fail on purpose. Service and workflow share a clock that the test's own
 * loop moves on, so long waits between attempts cost little real time. The run is over when the
 * workflow has nothing pending, and then charges and files must both number exactly one hundred.
 */
import fs, { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as realPause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { saveGeneratedImages } from '../../host/images/save-generated-images.ts';
import { createApiClient } from '../../pages/core/api/client/create-client.ts';
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';
import type { LoginSession } from '../../pages/core/base/login-session.ts';
import { createImageRecoveryLedger } from '../../pages/core/tasks/image-requests/ledger.ts';
import { posterRequests, posterWorkflow } from '../../pages/core/tasks/image-requests/poster-requests.fixture.ts';
import { createImageWorkflow } from '../../pages/core/tasks/image-requests/workflow-controller.ts';
import { saveResultsForPreview } from '../../pages/core/tasks/saving/save-results.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import { createTaskStore } from '../../pages/core/tasks/store/task-store.ts';
import { startService } from '../../service/service.ts';
import { serviceFetch } from '../service-client/service-fetch.ts';

test('a hundred pictures, with every 20th reply lost and every 20th query failing', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'hundred-'));
  const service = await startService({ folder: path.join(folder, 'service') });
  const fetch = serviceFetch(service);
  // Nineteen submissions pass before each lost reply, so the 20th, the 40th and so on are hit.
  // Those requests have reached the service, and sending them as new ones would show as extra
  // charges.
  service.faults.order({ path: 'generation-v2/submit', kind: 'drop-reply', skip: 19, times: 99 });
  service.faults.order({ path: 'generation-v2/tasks', kind: 'refuse', status: 502, body: {}, skip: 19, times: 99 });

  const client = createApiClient({ network: { fetch } });
  // This first client has no token and serves just for the login. The workflow gets the second
  // one, which carries the token of the session.
  const session = (await client.login({ username: 'demo', password: 'pelorin', device_id: 'd' })) as LoginSession;
  const account = beginAccountScope(session);
  const apiClient = createApiClient({ accessToken: session.access_token, network: { fetch } });
  const options = posterWorkflow(apiClient, session);
  // One clock for both sides. It moves on while there is nothing else to do.
  const waiting = new Set<{ until: number; go: () => void }>();
  const clock = {
    now: () => service.clock.now(),
    // No timer is set: the promise resolves only when `passSecond` finds its time has come.
    pause: (ms: number) => new Promise<void>((go) => waiting.add({ until: clock.now() + ms, go })),
  };
  // Moves the clock by a second and wakes every pause that is due. A pause of 2,500 ms ends by the
  // third call at the latest. Deleting from a Set while looping over it is allowed, and the woken
  // code runs after the loop, so its new pauses wait for a later call.
  const passSecond = () => {
    service.clock.advance(1000);
    for (const pause of waiting) {
      if (pause.until > clock.now()) continue;
      waiting.delete(pause);
      pause.go();
    }
  };
  const download = async (address: string, file: string) => {
    const bytes = Buffer.from(await (await fetch(address)).arrayBuffer());
    await writeFile(file, bytes);
    return { contentType: 'image/png', bytes };
  };
  const platform = { folder: () => folder };
  const storage = memoryStorage();
  const ledger = createImageRecoveryLedger(storage);
  const workflow = createImageWorkflow({
    account,
    settings: options,
    options: () => options,
    parts: {
      ledger,
      tasks: createTaskStore({ storage, now: clock.now, announce: () => {} }),
      clock,
      // Joins the page's half of saving directly to the host's half, with real files and the
      // download above.
      save: (results) =>
        saveResultsForPreview(results, {
          saveGeneratedImages: (request) => saveGeneratedImages(platform, request, { files: fs, download }),
        }),
      canSave: () => true,
      keepPreviews: () => {},
      announceQuotaChange: () => {},
    },
  });
  workflow.start();
  const pictures = path.join(folder, 'pictures');
  // Awaited before the loop, which would end at once if nothing were pending yet.
  await workflow.operations.beginQuote(async () => posterRequests(100, pictures));
  while (workflow.view().pending.length > 0) {
    passSecond();
    // `passSecond` is synchronous, so without this real wait the loop would never let network
    // replies and file writes through.
    await realPause(10);
  }
  expect(service.state.records.charges).toHaveLength(100);
  // Hidden names are not filtered out here, so a leftover of an unfinished write would break the
  // count too.
  expect(await readdir(pictures)).toHaveLength(100);
  // The workflow stops first so that it doesn't call a stopped service, and the folder goes last
  // because the service keeps its data in it.
  workflow.stop();
  await service.stop();
  await rm(folder, { recursive: true });
});
