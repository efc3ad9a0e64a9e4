/*
 * Plays a seller whose line, prices and program fail at random, and checks that no request which
 * may have reached the service is sent twice. Time is a clock that the test moves, and luck comes
 * from a seeded generator. Each seed lives through two sessions that end in a crash, then through
 * one with a good line. Storage, ledger and service last over all three, while account scope, task
 * store and workflow are made anew each time.
 */
import { expect, test } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { ApiRequestError, transportError } from '../../base/request-errors.ts';
import { movedClock } from '../moved-clock.fixture.ts';
import { numbersOf } from '../numbers.fixture.ts';
import { die } from '../older-requests/unlucky-seller.fixture.ts';
import { savingHost } from '../saving/saving-host.fixture.ts';
import { pageStore } from '../store/memory-storage.fixture.ts';
import { createTaskStore } from '../store/task-store.ts';
import { imageService, lookupAnswer, taskReply } from './image-service.fixture.ts';
import { createImageRecoveryLedger } from './ledger.ts';
import { isUnsent } from './pending-request.ts';
import { posterRequests, posterWorkflow } from './poster-requests.fixture.ts';
import { createImageWorkflow } from './workflow-controller.ts';

const session = { access_token: 't', actor_user_id: 7 };

/**
 * Orders seven pictures of one form, over a line that breaks in the middle of a press, while prices change and the program
 * dies. The same seed brings the same misfortunes.
 */
function sellerWithBadLine(seed: number) {
  const random = numbersOf(seed);
  const { clock, pass } = movedClock();
  const storage = pageStore();
  const ledger = createImageRecoveryLedger(storage);
  const { api, answers } = imageService();
  let isLineGood = false;
  /** Requests that the service may have, and those that it has and charges for. */
  const mayBeThere = new Set<string>();
  const charged = new Set<string>();
  const faults: string[] = [];

  answers.submit = async (id) => {
    if (mayBeThere.has(id)) faults.push(`${id} was sent again`);
    // One number picks the fate: below 0.2 it never left, below 0.4 the price had changed, below
    // 0.5 it got lost on the way, and from there on it is charged. Of those, below 0.6 the reply
    // is lost and below 0.9 it comes late. A good line counts as 1, an immediate reply.
    const luck = isLineGood ? 1 : random();
    if (luck < 0.2) throw transportError('network_error', { neverLeft: true });
    if (luck < 0.4) throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '');
    mayBeThere.add(id);
    if (luck < 0.5) throw transportError('network_error');
    // Noted before the wait, so a crash during it leaves a request that the service has and the
    // program has no answer for.
    charged.add(id);
    if (luck < 0.9) await clock.pause(random() * 90_000);
    if (luck < 0.6) throw transportError('network_error');
    return taskReply(id, 'running');
  };
  answers.lookup = (id) => {
    if (!isLineGood && random() < 0.3) throw transportError('network_error');
    return lookupAnswer(id, charged.has(id) ? 'accepted' : 'not_found');
  };
  // On the bad line about one query in ten finds the task completed, so many are still running
  // when the program dies.
  answers.query = (id) => taskReply(id, isLineGood || random() < 0.1 ? 'completed' : 'running');

  const open = () => {
    const account = beginAccountScope(session);
    const options = { ...posterWorkflow(api, session), keepsUnsent: true };
    const workflow = createImageWorkflow({
      account,
      settings: options,
      options: () => options,
      parts: {
        ledger,
        tasks: createTaskStore({ storage, now: clock.now, announce: () => {} }),
        clock,
        save: savingHost().save,
        canSave: () => true,
        keepPreviews: () => {},
        announceQuotaChange: () => {},
      },
    });
    workflow.start();
    const pending = () => ledger.readImageRecoveryLedger('domestic', account, options.pendingWorkflow);
    const build = async () => {
      // Building new requests is allowed only when nothing is open; otherwise the press has to
      // take up what is there.
      if (pending().length > 0) faults.push('something new was made beside an open request');
      return posterRequests(7, '/out');
    };
    // Each press names the same draft, as if the form were never changed.
    return { pending, stop: workflow.stop, press: () => workflow.operations.beginQuote(build, { draftKey: 'draft' }) };
  };

  return {
    async live(): Promise<void> {
      const page = open();
      for (let act = 0; act < 3; act += 1) {
        // Not awaited: the next press may come after less than 40 seconds, while a reply can take
        // up to 90, so presses overlap.
        void page.press();
        await pass(random() * 40_000);
      }
      page.stop();
      await die();
    },

    /** The line is good again, and he presses once more. */
    async rest() {
      isLineGood = true;
      const page = open();
      await pass(3_000);
      const isSomethingLeft = page.pending().some(isUnsent);
      // Pressed only if something provably unsent is left. A press without it could rightly order
      // a new batch and blur the result.
      if (isSomethingLeft) await page.press();
      for (let minute = 0; minute < 10; minute += 1) await pass(60_000);
      page.stop();
      // For these the lookup answers 'not_found', yet they may have left, so they have to stay
      // open and not be sent again.
      const lost = [...mayBeThere].filter((id) => !charged.has(id));
      return {
        faults,
        leftOpen: page.pending().map(({ id }) => id),
        lost,
        hadBoth: isSomethingLeft && lost.length > 0,
      };
    },
  };
}

test('over the worst line whatever may have left is never sent again, and one press sends all that never did', async () => {
  let both = 0;
  for (let seed = 1; seed <= 60; seed += 1) {
    const seller = sellerWithBadLine(seed);
    for (let life = 0; life < 2; life += 1) await seller.live();
    const { faults, leftOpen, lost, hadBoth } = await seller.rest();
    // The seed stands on both sides so that a failure shows which one to replay. Open requests
    // must be exactly the lost ones, in whatever order.
    expect({ seed, faults, leftOpen: leftOpen.toSorted() }).toEqual({ seed, faults: [], leftOpen: lost.toSorted() });
    both += Number(hadBoth);
  }
  // Guards the test itself: in more than 10 of the 60 seeds, unsent and lost requests must have
  // lain side by side before the last press.
  expect(both).toBeGreaterThan(10);
});
