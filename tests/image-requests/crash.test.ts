/*
 * Kills the program at chosen moments of a paid request and checks that a restart delivers the
 * picture without paying again. Each test opens its own PosterShop, with its own service and
 * folders, so the tests can run side by side. A crash point sets its fault or task time, presses
 * the button and returns once the wanted state can be seen from outside; the shared test then
 * crashes, restarts and compares charges. The later tests mostly start from a charged request
 * without a reply and then change the page store, the account or the clock.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { until } from '../program/until.ts';
import { PosterShop } from './poster-shop.ts';

/**
 * Waits for exactly one charge, so it suits only the first paid request of a shop.
 */
const untilCharged = (shop: PosterShop) => until(() => shop.charges.length === 1);
const untilStored = (shop: PosterShop, text: string) => until(() => shop.hasStored(text));

/** Presses the button; two seconds after the request arrived the service still holds its reply back. */
async function pressWithoutReply(shop: PosterShop): Promise<void> {
  // The fault has to be in place before the press, or the reply could slip through.
  shop.service.faults.order({ path: 'generation-v2/submit', kind: 'hold-reply' });
  await shop.press();
  await untilCharged(shop);
  await pause(2_000);
}

/** How far the program gets before it dies. */
const crashPoints: Record<string, (shop: PosterShop) => Promise<unknown>> = {
  'before the request is written down': async (shop) => {
    shop.service.faults.order({ path: 'capabilities', kind: 'late', ms: 60_000 });
    await shop.press();
    // The list runs empty when the fault has been taken. The press is then waiting for the
    // capabilities, which stay away for a minute, far longer than the crash needs.
    await until(() => shop.service.faults.list().length === 0);
  },
  'after it was written down and before it leaves': async (shop) => {
    // An answer would end the state that is waited for.
    shop.service.faults.order({ path: 'generation-v2/submit', kind: 'hold-reply' });
    await shop.press();
    await untilStored(shop, '提交中');
  },
  'after it was sent and before the reply': pressWithoutReply,
  'after the reply and before that is written down': async (shop) => {
    await pressWithoutReply(shop);
    // Returns without waiting for any effect, so that the crash follows the reply as closely as
    // possible.
    shop.service.faults.release();
  },
  'while the picture is being made': async (shop) => {
    // With an hour per task the state waited for below cannot pass by unseen. The clock jump at
    // the end makes the picture ready for the restarted program.
    shop.service.state.taskMs = 3_600_000;
    await shop.press();
    await untilStored(shop, '生成中');
    await pause(1_000);
    shop.service.clock.advance(3_600_000);
  },
  'while the picture is being saved': async (shop) => {
    // The late download keeps the finished task in the state before saving for long enough to be
    // caught there.
    shop.service.faults.order({ path: 'media/', kind: 'late', ms: 60_000 });
    await shop.press();
    await untilStored(shop, '待保存结果');
    await pause(1_000);
  },
  'after the picture was saved and before that is written down': async (shop) => {
    await shop.press();
    await until(() => shop.pictures().length === 1);
  },
};

test.concurrent.each(Object.entries(crashPoints))('the program dies %s', async (_, reach) => {
  const shop = await PosterShop.open();
  await shop.start();
  await reach(shop);
  await shop.crash();
  // Counted after the crash, because a request may still arrive up to that moment. The number is 0
  // or 1, depending on the crash point.
  const charged = shop.charges.length;

  await shop.start();
  await shop.untilSettled();
  expect(shop.charges).toHaveLength(charged);
  // Nothing was paid, so there is no picture to recover. A new press must then work as usual and
  // lead to the first charge.
  if (charged === 0) {
    await shop.press();
    await untilCharged(shop);
    await shop.untilSettled();
  }
  await shop.close();
});

const fillStore = (shop: PosterShop) =>
  shop.page.evaluate(() => {
    // Tries 8,388,608 spaces, then half as many, down to 1. A length that no longer fits throws
    // and is skipped, so the entries that do fit close the gap until hardly more than the length
    // of a key is left. The length in the key keeps entries from replacing each other.
    for (let length = 2 ** 23; length >= 1; length /= 2) {
      try {
        localStorage.setItem(`other pages ${length}`, ' '.repeat(length));
      } catch {}
    }
  });

test.concurrent('with a full page store nothing is sent', async () => {
  const shop = await PosterShop.open();
  await shop.start();
  await fillStore(shop);
  await shop.press();
  await until(async () => (await shop.message()).includes('无法完整保存，本次未提交'));
  expect(shop.charges).toEqual([]);
  await shop.close();
});

test.concurrent('a page store that has filled up since the request was sent still takes the picture', async () => {
  const shop = await PosterShop.open();
  await shop.start();
  await pressWithoutReply(shop);
  // Filled only after the request was charged, so its record is already in the store, but later
  // changes to it may find no room.
  await fillStore(shop);
  await pause(2_000);
  await shop.crash();
  await shop.start();
  await shop.untilSettled();
  expect(shop.charges).toHaveLength(1);
  await shop.close();
});

test.concurrent('a damaged ledger bars new requests, and once it is mended the picture comes', async () => {
  const shop = await PosterShop.open();
  await shop.start();
  await pressWithoutReply(shop);
  // Changes the first match in the pending entry and writes it back under the same key, so a
  // second call with the texts swapped undoes the first.
  const replaceInLedger = (texts: { old: string; new: string }) =>
    shop.page.evaluate((text) => {
      const key = Object.keys(localStorage).find((name) => name.startsWith('plrn.image.pending')) ?? '';
      localStorage.setItem(key, (localStorage.getItem(key) ?? '').replace(text.old, text.new));
    }, texts);
  // Taking away the closing quote leaves text that can't be parsed as JSON.
  await replaceInLedger({ old: '"unknown"', new: '"unknown' });
  // The browser writes its page store to the disk with a delay, and a crash before that would lose
  // the damage.
  await shop.untilOnDisk();
  await shop.crash();

  await shop.start();
  await shop.press();
  await until(async () => (await shop.message()).includes('恢复记录无法读取'));
  // Still the one charge from before the crash: the press was turned away.
  expect(shop.charges).toHaveLength(1);
  await replaceInLedger({ old: '"unknown', new: '"unknown"' });
  // The mended entry is read when the page loads again; no restart is needed.
  await shop.page.reload();
  await shop.untilSettled();
  expect(shop.charges).toHaveLength(1);
  await shop.close();
});

test.concurrent('another account works before the first one comes back', async () => {
  const shop = await PosterShop.open();
  await shop.start();
  await pressWithoutReply(shop);
  await shop.crash();

  await shop.start({ account: 'second' });
  await shop.press();
  // This is the second account's picture, as the first account's request is still open. One charge
  // for each account follows from that.
  await until(() => shop.pictures().length === 1);
  expect(shop.charges.map(({ accountId }) => accountId)).toEqual([1001, 2001]);
  await shop.crash();

  await shop.start();
  await shop.untilSettled();
  expect(shop.charges).toHaveLength(2);
  await shop.close();
});

test.concurrent('the computer comes back three days later', async () => {
  const shop = await PosterShop.open();
  await shop.start();
  await pressWithoutReply(shop);
  await shop.crash();
  const ahead = 3 * 24 * 3_600_000;
  // Service and program must jump by the same 259,200,000 ms, or their clocks would disagree by
  // three days.
  shop.service.clock.advance(ahead);
  await shop.start({ ahead });
  await shop.untilSettled();
  expect(shop.charges).toHaveLength(1);
  await shop.close();
});
