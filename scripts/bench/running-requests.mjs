/*
 * Runs the real image workflow with an in-memory store, a made-up service and a clock that moves
 * only when told to. All 110 requests are answered as still running, so they keep asking and their
 * number stays the same. A round moves the clock on by one interval, wakes the requests that are
 * due and ends when all of them are waiting again. The workflow must be started and its requests
 * quoted before the first round.
 */
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';
import { imageService, taskReply } from '../../pages/core/tasks/image-requests/image-service.fixture.ts';
import { createImageRecoveryLedger } from '../../pages/core/tasks/image-requests/ledger.ts';
import { posterRequests, posterWorkflow } from '../../pages/core/tasks/image-requests/poster-requests.fixture.ts';
import { createImageWorkflow } from '../../pages/core/tasks/image-requests/workflow-controller.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import { createTaskStore } from '../../pages/core/tasks/store/task-store.ts';

const requests = 110;
const pollMs = 3_000;

/** What a page does every three seconds while a long batch runs. Bare is one write of the same list of tasks. */
export async function prepare() {
  const session = { access_token: 't', actor_user_id: 7 };
  const account = beginAccountScope(session);
  const service = imageService();
  // No answer is ever final, so a round always finds the same 110 requests at work.
  service.answers.query = (id) => taskReply(id, 'running');
  const options = posterWorkflow(service.api, session);
  const waiting = new Set();
  let time = Date.now();
  const clock = {
    now: () => time,
    // A pause records when it is due and ends only when a round calls go, so no real time is spent
    // waiting.
    pause: (ms) => new Promise((go) => waiting.add({ until: time + ms, go })),
  };
  const storage = memoryStorage();
  const tasks = createTaskStore({ storage, now: clock.now, announce() {} });
  const workflow = createImageWorkflow({
    account,
    settings: options,
    options: () => options,
    parts: {
      ledger: createImageRecoveryLedger(storage),
      tasks,
      clock,
      canSave: () => true,
      keepPreviews() {},
      announceQuotaChange() {},
    },
  });
  /** Resolves once every answer has been dealt with: each request then waits for its next one. */
  async function round() {
    time += pollMs;
    // If the clock moves from 0 to 3,000, the round is over once 110 pauses are due at 6,000.
    // Those can only have been set after the clock moved.
    while ([...waiting].filter(({ until }) => until === time + pollMs).length < requests) {
      for (const pause of waiting) {
        if (pause.until > time) continue;
        // Taken out before it is woken, so no pause is released twice. A Set allows removing the
        // current entry in the middle of a loop.
        waiting.delete(pause);
        pause.go();
      }
      // Gives way to the event loop, so the woken requests can get their answers and set new
      // pauses before the next count.
      await new Promise((resolve) => setImmediate(resolve));
    }
  }
  workflow.start();
  await workflow.operations.beginQuote(async () => posterRequests(requests, '/out'));
  // Half a second of real time lets the batch get under way before the first round is measured.
  await new Promise((resolve) => setTimeout(resolve, 500));
  return {
    measurements: [
      {
        name: `one round of answers about ${requests} running requests`,
        own: round,
        bare: () => tasks.writeGenerationTasks(tasks.loadGenerationTasks()),
      },
    ],
    cleanUp: workflow.stop,
  };
}
