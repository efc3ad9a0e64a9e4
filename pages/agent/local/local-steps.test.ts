/*
 * Checks the work done on this computer for the agent: the journal that claims, executes and
 * reports a step, the search in the library and the cutting of a clip. The journal tests go
 * through computer(), whose `heard` notes claims and reports in order, so that a test can compare
 * all that the service was told. The store is plain memory, which lets a test read a journal
 * entry, copy it to another id or limit its room. The search and clip tests pass their steps in as
 * functions and replace one at a time.
 */
import { describe, expect, test } from 'vitest';
import { recordedClient } from '../../core/api/client/recorded-client.fixture.ts';
import { beginAccountScope, currentAccountScope } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { type AgentRuntimeParts, createRuntimeState } from '../runtime/runtime-state.ts';
import { executeLocalRun } from './execute-local-run.ts';
import { deadlineOf, type LocalRunContext, runClaimedLocalRun } from './run-journal.ts';
import { searchAssetsForAgent } from './search-assets.ts';
import { trimVideoForAgent } from './trim-video.ts';

/**
 * Lies ahead of the clock so that the deadline check in execute() lets the default claim through.
 */
const inAnHour = new Date(Date.now() + 3_600_000).toISOString();

/** A service that notes what it hears, and a computer whose page store outlives the page. */
function computer(claim: Fields = {}) {
  const storage = memoryStorage();
  const heard: unknown[] = [];
  const run = (changes: Partial<LocalRunContext> = {}, runId = 'r') =>
    runClaimedLocalRun(runId, {
      scope: 'actor-7',
      deviceId: 'd',
      storage,
      isCurrent: () => true,
      claim: async () => {
        heard.push('claim');
        // The given fields come last, so a test can replace a single one, such as the deadline.
        return { turn_id: 't', claim_token: 'c', deadline_at: inAnHour, skill: 's', args: { a: 1 }, ...claim };
      },
      complete: async (_runId, body) => {
        heard.push(body);
        return { ok: true };
      },
      execute: async (skill, args) => ({ skill, args }),
      // Runs the task at once without a lock, so what keeps two calls apart here is the map of
      // running steps in the journal module.
      exclusive: (_name, task) => task(),
      ...changes,
    });
  // Repeats the key that the journal builds from scope and run id. A missing entry reads as null.
  const journal = (runId = 'r') => JSON.parse(storage.getItem(`plrn-agent-local-v1:actor-7:${runId}`) ?? 'null');
  return { storage, heard, run, journal };
}

const fails = () => Promise.reject(new Error('没有网络'));
/**
 * Stands for work that was under way when the program was killed: it neither resolves nor rejects.
 */
const never = () => new Promise<never>(() => {});

describe('a step on this computer', () => {
  test('is done and reported once', async () => {
    const { heard, run, journal } = computer();
    // The second call gets the promise of the first, so there is one claim and one report. The
    // later run() finds the phase 'sent' and answers from the journal without calling the service.
    await Promise.all([run(), run()]);
    const result = { skill: 's', args: { a: 1 } };
    expect(heard).toEqual(['claim', { device_id: 'd', claim_token: 'c', status: 'succeeded', result }]);
    expect(await run()).toEqual({ turn_id: 't', status: 'succeeded' });
    expect(heard).toHaveLength(2);
    // The claim token and the result are gone once the report has arrived; the turn and the status
    // are enough to answer a repeated call.
    expect(journal()).toEqual({ phase: 'sent', claim: { turn_id: 't' }, body: { status: 'succeeded' } });
  });

  test('is reported with the same words until the report has arrived', async () => {
    const { heard, run } = computer();
    const reports: unknown[] = [];
    const complete = (_runId: string, body: Fields) => {
      reports.push(body);
      return fails();
    };
    await expect(run({ complete })).rejects.toThrow('没有网络');
    // The journal stands at 'ready' after the lost report, so this run skips execution, which
    // would fail, and sends the stored body again.
    await run({ execute: fails });
    expect(heard).toEqual(['claim', reports[0]]);
  });

  test('may be claimed again when the claim got no answer', async () => {
    const { storage, heard, run } = computer();
    await expect(run({ claim: fails })).rejects.toThrow('没有网络');
    // A new step writes 'claiming' before it asks. When the claim fails, that entry must go, or
    // the next run would take the step for one that was cut off.
    expect([...storage.texts.keys()]).toEqual([]);
    await run();
    expect(heard).toEqual(['claim', expect.objectContaining({ status: 'succeeded' })]);
  });

  test.each([
    ['before its claim was answered', { claim: never }],
    ['while it ran', { execute: never }],
  ])('that was cut off %s is uncertain, and not repeated', async (_when, cut) => {
    const { storage, heard, run } = computer();
    // The promise of a cut-off run stays in the module's map of running steps. Under the id 'r'
    // the next run() would be handed that promise and wait forever.
    const runId = crypto.randomUUID();
    void run(cut, runId);
    // Lets the waiting promise callbacks run first, so that the journal has got as far as
    // 'claiming' or 'executing'.
    await new Promise((resolve) => setImmediate(resolve));
    // Another start of the program: nothing of the old one runs any more.
    storage.texts.set('plrn-agent-local-v1:actor-7:r', storage.texts.get(`plrn-agent-local-v1:actor-7:${runId}`) ?? '');
    // Both cases hear one claim. A journal at 'claiming' holds no token, so the step is claimed
    // now; one at 'executing' has kept its claim from the first run. Neither executes anything.
    await run({ execute: () => expect.unreachable() });
    const error = { code: 'local_execution_uncertain', message: '上次本地执行中断，结果未确认，请重新发起' };
    expect(heard).toEqual(['claim', { device_id: 'd', claim_token: 'c', status: 'failed', error }]);
  });

  // 'soon' parses to NaN, which is not later than now, so it counts as expired like the past date.
  // The last row keeps the valid deadline and fails with the message of the error thrown by
  // execute.
  test.each([
    [{ deadline_at: '2020-01-01T00:00:00' }, '本地任务已过期，请重新发起'],
    [{ deadline_at: 'soon' }, '本地任务已过期，请重新发起'],
    [{}, '没有网络'],
  ])('fails with its reason: %j', async (claim, message) => {
    const { heard, run } = computer(claim);
    await run({ execute: fails });
    expect(heard[1]).toMatchObject({ status: 'failed', error: { code: 'local_execution_failed', message } });
  });

  test('ends with the account and writes nothing more', async () => {
    const { run, journal } = computer();
    let isCurrent = true;
    const execute = async () => {
      isCurrent = false;
      return {};
    };
    await expect(run({ isCurrent: () => isCurrent, execute })).rejects.toThrow('登录状态已改变，本地任务已停止');
    // The check after execution throws before 'ready' is written, so a later run for this account
    // would report the step as uncertain.
    expect(journal().phase).toBe('executing');
  });

  test('leaves little behind: the page store holds all paid requests too', async () => {
    const { storage, run } = computer();
    // Each result holds 300,000 characters of prompts. Twenty steps may leave fewer than 10,000 in
    // keys and values together, about 500 a step.
    const prepared = { items: Array.from({ length: 100 }, (_, index) => ({ index, prompt: '换'.repeat(3000) })) };
    for (let index = 0; index < 20; index += 1) await run({ execute: async () => prepared }, crypto.randomUUID());
    expect([...storage.texts].flat().join('').length).toBeLessThan(10_000);
  });

  test('is left alone when its id or that of its turn is endless, and leaves nothing behind', async () => {
    const storage = memoryStorage();
    const { client, requests } = recordedClient([200, { turn_id: 'x'.repeat(129) }]);
    const session: LoginSession = { access_token: 'own', actor_user_id: 7 };
    beginAccountScope(session);
    const parts = { storage, localTools: {}, exclusive: (_name, task) => task() } as Partial<AgentRuntimeParts>;
    const owner = { apiClient: client, session, account: currentAccountScope() };
    const state = createRuntimeState(owner, parts as AgentRuntimeParts);
    state.pages = 1;
    // One character over the limit of 128 returns before the claim, so neither a request nor a
    // device id is noted.
    await executeLocalRun(state, 'c', 'x'.repeat(129));
    expect([requests.length, storage.texts.size]).toEqual([0, 0]);
    // This id just fits, so the claim is sent. Its answer names a turn of 129 characters, which is
    // refused inside the claim, and the 'claiming' entry is removed again.
    await executeLocalRun(state, 'c', 'x'.repeat(128));
    expect(requests.map(({ call }) => call.replace(/x+/, 'r'))).toEqual(['POST /client/agent/runs/r/claim']);
    // The device id was stored for the claim and stays, hence the filter by the prefix of the
    // journal.
    expect([...storage.texts.keys()].filter((key) => key.startsWith('plrn-agent-local'))).toEqual([]);
  });

  test('that is done is reported as done, also when there is no room to note its outcome', async () => {
    const { storage, heard, run, journal } = computer();
    // The 'ready' entry with its 3000 characters doesn't fit, and that failed write is passed
    // over. The report goes out from memory, and the short 'sent' entry fits again.
    storage.room = 1000;
    await run({ execute: async () => ({ prompt: '换'.repeat(3000) }) });
    expect(heard[1]).toMatchObject({ status: 'succeeded' });
    expect(journal().phase).toBe('sent');
  });

  test('has its time in UTC where no zone is given', () => {
    // All three texts name this moment: the first gets a Z appended, and 20:00 at +08:00 is 12:00
    // in UTC.
    const noon = Date.UTC(2026, 0, 1, 12);
    for (const text of ['2026-01-01T12:00:00', '2026-01-01T12:00:00Z', '2026-01-01T20:00:00+08:00']) {
      expect(deadlineOf({ deadline_at: text })).toBe(noon);
    }
  });
});

const asset = (id: string, kind = 'image') => ({ id, name: id, kind }) as LibraryAsset;
const picture = (name: string) => new File(['x'], name, { type: 'image/png' });

describe('files of the library', () => {
  const search = (args: Fields, read = async ({ name }: LibraryAsset) => picture(name)) =>
    searchAssetsForAgent(args, {
      // The video stands first to show that it is passed over, and twelve pictures are more than
      // the eight that a search returns at most.
      list: async () => [asset('v', 'video'), ...Array.from({ length: 12 }, (_, index) => asset(`p${index}`))],
      read,
      upload: async (file) => `https://media.example/${file.name}`,
      check: () => {},
    });

  // Fractions are cut off, so 2.9 finds two. Zero, a negative number and a text fall back to
  // eight, and 20 is held down to it.
  test.each([
    [3, 3],
    [2.9, 2],
    [20, 8],
    [0, 8],
    [-1, 8],
    ['x', 8],
  ])('a limit of %s finds %i', async (limit, count) => {
    const { items } = await search({ limit });
    expect(items).toHaveLength(count);
    expect(items[0]).toEqual({
      asset_id: 'p0',
      name: 'p0',
      url: 'https://media.example/p0',
      kind: 'image',
      role: 'reference',
    });
  });

  test('a video among the pictures ends the search', async () => {
    // The library lists a picture, but the file read for it is a video. The whole search fails
    // instead of leaving that one out.
    const video = new File(['x'], 'a.mp4', { type: 'video/mp4' });
    await expect(search({}, async () => video)).rejects.toThrow('素材类型与请求不一致');
  });
});

describe('a clip', () => {
  const source = { asset_id: 'a', kind: 'video', url: 'https://media.example/a.mp4', name: '片.mp4' };
  // From 0 to 300 seconds is still accepted; the refused end of 300.5 below marks the limit.
  const args = { source, asset_id: 'a', start_seconds: 0, end_seconds: 300 };
  const clip = new File(['x'], 'clip-0-300.mp4', { type: 'video/mp4' });
  const trim = (changes: Fields = {}, steps: Partial<Parameters<typeof trimVideoForAgent>[1]> = {}) =>
    trimVideoForAgent(
      { ...args, ...changes },
      {
        signal: new AbortController().signal,
        check: () => {},
        read: async () => clip,
        trim: async () => clip,
        save: async () => ({ id: 'saved', name: '片段' }),
        upload: async () => 'https://media.example/clip.mp4',
        ...steps,
      },
    );

  test('is saved here and brought to the service', async () => {
    expect(await trim()).toEqual({
      items: [
        { asset_id: 'saved', name: '片段', url: 'https://media.example/clip.mp4', kind: 'video', role: 'result' },
      ],
    });
  });

  // Besides the times, the asset id must match that of the source, the address must be https, and
  // a number given as text is not taken.
  test.each([
    [{ end_seconds: 300.5 }],
    [{ start_seconds: -1 }],
    [{ start_seconds: '0' }],
    [{ asset_id: 'b' }],
    [{ source: { ...source, url: 'http://media.example/a.mp4' } }],
  ])('is refused with %j', async (changes) => {
    await expect(trim(changes)).rejects.toThrow('裁剪素材或时间范围无效');
  });

  test('that could not be cut or uploaded is no result', async () => {
    await expect(trim({}, { trim: async () => new File([], 'a.mp4') })).rejects.toThrow('本地裁剪未返回有效视频');
    // Saving comes before uploading, so an empty address leaves the clip on this computer, and the
    // message says so.
    await expect(trim({}, { upload: async () => '' })).rejects.toThrow('视频已经在本地保存，上传未完成');
  });

  test('ends when its turn is stopped', async () => {
    const stop = new AbortController();
    const read = async () => {
      // The read still succeeds after the stop, so it is the signal that must end the step before
      // trim is called.
      stop.abort(new Error('步骤已停止'));
      return clip;
    };
    await expect(trim({}, { signal: stop.signal, read, trim: () => expect.unreachable() })).rejects.toThrow(
      '步骤已停止',
    );
  });
});
