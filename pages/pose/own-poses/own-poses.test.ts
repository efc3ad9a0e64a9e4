/*
 * Tests the receipt checks, the mannequin controller and the drawing of poses without a network.
 * The tables lay a small change over a valid receipt and say whether it still passes. The
 * controller runs on memory storage, with a clock that the tests move by hand and with lookups
 * that return fixed replies.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { mannequinCondition, type ReadyPose } from '../assets/pose-condition.ts';
import { checkConfirmationReceipt, checkPreparationReceipt } from './mannequin-receipts.ts';
import { createPoseMannequinController } from './mannequin-records.ts';
import { prepareMannequin } from './prepare-mannequin.ts';
import { checkDepthConfirmReceipt } from './reference-confirm.ts';
import { pickSmartPoseSources } from './smart-sources.ts';

/**
 * Lower-case UUIDs, as the controller demands. `id` stands for the preparation request and `other`
 * mostly for the confirmation.
 */
const id = '00000000-0000-4000-8000-00000000000a';
const other = '00000000-0000-4000-8000-00000000000b';
/**
 * Valid as it stands for `id` and 'a1', so a refused row fails because of its change.
 */
const preparation = {
  ...mannequinCondition,
  status: 'ready',
  preparationId: 'pmp_1',
  clientRequestId: id,
  referenceAssetId: 'a1',
  chargedPoints: '0.00',
  conditionAssetId: 'c1',
};
/**
 * Overrides the request id, because a confirmation answers its own request while the preparation
 * id stays.
 */
const confirmation = {
  ...preparation,
  clientRequestId: other,
  conditionReceiptId: 'pm_1',
  cached: false,
  chargedPoints: '0.50',
};
/**
 * Turns a throw into false. It doesn't tell which rule refused the receipt.
 */
const passes = (check: () => void) => {
  try {
    check();
    return true;
  } catch {
    return false;
  }
};

// An undefined value in a row overwrites the valid one, so the asset counts as missing. That
// passes at "processing" and fails at "ready".
it.each([
  [{}, true],
  [{ status: 'processing', conditionAssetId: undefined }, true],
  [{ conditionAssetId: undefined }, false],
  [{ chargedPoints: '0' }, false],
  [{ preparationId: 'p1' }, false],
  [{ referenceAssetId: 'a2' }, false],
])('a preparation receipt with %j: %s', (change, isValid) => {
  expect(passes(() => checkPreparationReceipt({ ...preparation, ...change }, id, 'a1'))).toBe(isValid);
});

// The row with only `cached: true` keeps the charge of '0.50' from the valid receipt, which a
// cached pose can't have.
it.each([
  [{}, true],
  [{ cached: true, chargedPoints: '0.00' }, true],
  [{ cached: true }, false],
  [{ chargedPoints: '0.40' }, false],
  [{ conditionReceiptId: 'x' }, false],
])('a confirmation receipt with %j: %s', (change, isValid) => {
  expect(passes(() => checkConfirmationReceipt({ ...confirmation, ...change }, other, 'pmp_1', 'a1'))).toBe(isValid);
});

// The last two rows belong together: another reference is refused for a new receipt, but accepted
// for a cached one without a charge.
it.each([
  [{}, true],
  [{ chargedPoints: '0.5' }, false],
  [{ referenceAssetId: 'x' }, false],
  [{ referenceAssetId: 'x', cached: true, chargedPoints: '0.00' }, true],
])('a depth receipt with %j: %s', (change, isValid) => {
  const receipt = {
    status: 'ready',
    receiptId: 'r',
    cached: false,
    referenceAssetId: 'a1',
    depthAssetId: 'd1',
    chargedPoints: '0.50',
    refundedPoints: '0.00',
    ...change,
  };
  expect(passes(() => checkDepthConfirmReceipt(receipt, 'a1', 'd1'))).toBe(isValid);
});

describe('a preparation', () => {
  let now = 0;
  let storage = memoryStorage();
  // A new storage for each test, so that no record from one blocks a preparation in the next.
  beforeEach(() => {
    now = 1_000_000;
    storage = memoryStorage();
  });
  // `found` is what the service says of the preparation; null means it has none. No confirmation
  // is ever found.
  const controllerWith = (found: unknown = null) =>
    createPoseMannequinController({
      accountScope: 'actor-7',
      storage,
      findPreparation: async () => found,
      findConfirmation: async () => null,
      // Reads the variable at each call, so `now +=` in a test also moves the clock of a
      // controller that already exists.
      now: () => now,
    });
  const request = { clientRequestId: id, referenceAssetId: 'a1' };

  // After 14 of 15 minutes, 60,000 ms are left; one more minute leaves 0. From then on only the
  // automatic way is closed: the seller can still confirm, though just once.
  it('is confirmed by itself for a quarter of an hour', () => {
    const controller = controllerWith();
    controller.beginPreparation(request);
    controller.acceptPreparation(preparation);
    now += 14 * 60_000;
    expect(controller.timeRemaining(id)).toBe(60_000);
    now += 60_000;
    expect(controller.isTimedOut(id)).toBe(true);
    expect(controller.beginAutomaticConfirmation(id, other)).toBeNull();
    expect(controller.beginConfirmation(id, other)).toEqual({ clientRequestId: other, preparationId: 'pmp_1' });
    expect(() => controller.beginConfirmation(id, other)).toThrow('姿势正在处理');
  });

  it('of one picture is under way once', () => {
    const controller = controllerWith();
    controller.beginPreparation(request);
    // The picture is the same and only the request id is new, so the picture alone is enough to
    // refuse it.
    expect(() => controller.beginPreparation({ ...request, clientRequestId: other })).toThrow('该姿势正在处理');
    // `id` ends in a letter, so its upper-case form really differs. The new picture 'a2' rules out
    // the duplicate check as the cause.
    expect(() => controller.beginPreparation({ clientRequestId: id.toUpperCase(), referenceAssetId: 'a2' })).toThrow(
      '人偶准备请求无效',
    );
  });

  it.each([
    ['queued', false],
    ['failed', true],
    ['unknown to the service', true],
  ])('that is %s makes room for another one: %s', async (status, isGone) => {
    // The status with a space isn't one of the service's; it stands for a lookup that finds
    // nothing.
    const controller = controllerWith(status.includes(' ') ? null : { ...preparation, status });
    controller.beginPreparation(request);
    await controller.discardLost('a1');
    expect(controller.find(id) === undefined).toBe(isGone);
  });

  // `prepare` fails, but the controller's lookup finds the request queued. The query then reports
  // it ready, so both statuses are seen and the lost reply isn't an error.
  it('whose reply was lost goes on when the service has it', async () => {
    const statuses: string[] = [];
    const receipt = await prepareMannequin(request, {
      controller: controllerWith({ ...preparation, status: 'queued' }),
      signal: new AbortController().signal,
      prepare: () => Promise.reject(new Error('lost')),
      query: async () => preparation,
      onStatus: (status) => statuses.push(status),
      // Resolves at once, so the test doesn't wait between queries.
      pause: async () => undefined,
    });
    expect([receipt.status, statuses]).toEqual(['ready', ['queued', 'ready']]);
  });
});

describe('poses drawn by the program', () => {
  const pose = (receiptId: string): ReadyPose => ({
    receiptId,
    referenceAssetId: receiptId,
    referencePreviewUrl: '',
    status: 'ready',
    ...mannequinCondition,
  });
  // 't1' is there twice on purpose: three templates, but only two different poses.
  const templates = ['t1', 't2', 't1'].map((templateId) => ({ templateId, ...mannequinCondition }));
  const references = [pose('pm_1'), pose('pm_2')];

  it('are all different', () => {
    const pick = (sourceMode: 'system' | 'mine', random: () => number) =>
      pickSmartPoseSources({ sourceMode, templates, references, count: 2, random });
    // With 0 the first of those left is taken each time; with 0.99 the last, so 'pm_2' comes
    // before 'pm_1'.
    expect(pick('system', () => 0)).toEqual([{ templateId: 't1' }, { templateId: 't2' }]);
    expect(pick('mine', () => 0.99)).toEqual([{ conditionReceiptId: 'pm_2' }, { conditionReceiptId: 'pm_1' }]);
  });

  it('may be too few', () => {
    // Three are asked for, but the repeated 't1' counts once, so the message speaks of 2.
    expect(() => pickSmartPoseSources({ sourceMode: 'system', templates, references, count: 3 })).toThrow(
      '系统姿势可用素材只有 2 张，不足 3 张，请减少张数或切换来源',
    );
  });
});
