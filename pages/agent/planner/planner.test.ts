/*
 * Checks runs of pictures, the request and action of a turn, and the planner in a rehearsal. The
 * run tests use studio, a context with a stubbed service and saving, so they see what was sent and
 * saved without a network or real pauses. The rehearsal tests open whole planners on storage in
 * memory; opening a second one on the same storage stands for a restart.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { type AccountScopeSnapshot, beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { ResultsToSave } from '../../core/tasks/saving/save-results.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { type AgentImageAction, type AgentImageRun, newAgentConversation } from '../conversation.ts';
import { recoverAgentImageRun, startAgentImageRun } from './image-run.ts';
import { createAgentPlanner } from './planner.ts';
import type { PlannerParts } from './planner-base.ts';
import type { AgentRunContext } from './run-context.ts';
import { buildAgentTurnRequest, parseAgentImageAction } from './turn-request.ts';

/**
 * The user id 7 comes back in the lookup test, as the number that the older route passes to the
 * service.
 */
const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };
/**
 * Three pictures by default, so the tests can tell one shared request from three single ones. Each
 * test overrides only the fields it is about.
 */
const action: AgentImageAction = {
  kind: 'generate_image',
  prompt: '春季',
  asset_ids: [],
  count: 3,
  model: 'image_nanoBanana2',
  resolution: '1K',
  ratio: '3:4',
};
const pictures = (count: number) => Array.from({ length: count }, (_, index) => `https://media.example/${index}.png`);

let account: AccountScopeSnapshot;
// A new scope before each test, since one test switches the account and would leave the next with
// an outdated snapshot.
beforeEach(() => {
  account = beginAccountScope(session);
});

/** A run on a service whose answers the test decides. */
function studio(answers: Partial<Record<keyof ApiClient, (...args: never[]) => unknown>> = {}) {
  // sent holds the request bodies, saved the results handed over for saving, and stored the latest
  // record of each task by id.
  const sent: Fields[] = [];
  const saved: ResultsToSave[] = [];
  const stored = new Map<string, StoredGenerationTask>();
  const submitGeneration = async (body: Fields, onBody: (body: Fields) => void) => {
    // onBody is awaited before the body counts as sent, so the check below sees the records as
    // they are at that moment. If it fails, sendRequest catches the error, and it shows up as a
    // run that is not completed.
    await onBody(body);
    // What has left is written down already.
    expect([...stored.values()].find(({ status }) => status === '提交中')).toBeDefined();
    sent.push(body);
    return { task_id: `task-${sent.length}`, status: 1 };
  };
  // The default answer is finished at once, with three pictures and 3 points, so one query is
  // enough to complete the run.
  const queryTask = async () => ({ status: 2, charged_points: 3, result_urls: pictures(3) });
  // Answers are spread last and so replace the stubs of the same name. pause returns without
  // waiting, which lets the polling loop run through in no time.
  const context: AgentRunContext = {
    apiClient: { submitGeneration, queryTask, ...answers } as unknown as ApiClient,
    session,
    account,
    businessMode: 'domestic',
    outputDir: 'D:\\out',
    clock: { now: () => 0, pause: async () => {} },
    // Map.set returns the map, so this is always true and each store counts as successful.
    store: (task) => Boolean(stored.set(task.id, task)),
    save: async (results) => {
      saved.push(results);
      const outcome = { savedPaths: ['x'], failures: [], savedCount: 1, expectedCount: 1, complete: true };
      return { ...outcome, failureMessage: '', previewImages: results.images };
    },
    keepPreviews: () => {},
    isCurrent: () => true,
    onUpdate: () => {},
  };
  // The fixed run id makes the request ids predictable: run-1, run-2 and so on.
  const start = (changes: Partial<AgentImageAction> = {}) =>
    startAgentImageRun({ ...action, ...changes }, [], context, 'run', 'conversation');
  return { sent, saved, context, start };
}

const tasksOf = ({ tasks }: AgentImageRun) => tasks.map(({ status, chargedPoints }) => [status, chargedPoints]);

describe('pictures of an answer', () => {
  test('that come with one request share its points', async () => {
    const { sent, saved, start } = studio();
    const run = await start();
    // One body for three pictures. toMatchObject also compares the length of the array, so a
    // second request would fail here.
    expect(sent).toMatchObject([{ client_request_id: 'run-1', output_count: 3 }]);
    expect(run).toMatchObject({ state: 'completed', outputDir: 'D:\\out\\Agent-run' });
    // The 3 points of the request are split over its three tasks, which gives 1.00 each.
    expect(tasksOf(run)).toEqual(Array(3).fill(['已完成', '1.00']));
    // Each picture is saved by itself, under a name numbered from 1.
    expect(saved.map(({ images, baseName }) => [images[0], baseName])).toEqual(
      pictures(3).map((url, index) => [url, `run-${index + 1}`]),
    );
  });

  test('are a request each where the model makes only one', async () => {
    // Each request gets one picture here, in line with the output count of 1 that it asks for.
    const { sent, start } = studio({ queryTask: async () => ({ status: 2, result_urls: pictures(1) }) });
    expect((await start({ model: 'image_gpt' })).state).toBe('completed');
    expect(sent.map(({ client_request_id: id, output_count: count }) => [id, count])).toEqual([
      ['run-1', 1],
      ['run-2', 1],
      ['run-3', 1],
    ]);
  });

  test('that the service left out have failed and cost nothing', async () => {
    // Two pictures for three tasks: the last task has none and fails. All tasks are then final but
    // not all saved, so the run is 'failed' and not 'needs_recovery'.
    const { start } = studio({ queryTask: async () => ({ status: 2, result_urls: pictures(2) }) });
    const run = await start();
    expect(run.state).toBe('failed');
    expect(tasksOf(run).at(-1)).toEqual(['生成失败', '0']);
  });

  // Fails after onBody, so the request counts as having left and its tasks become 'unknown'.
  const lost = async (_body: Fields, onBody: (body: Fields) => void) => {
    await onBody({});
    throw new ApiRequestError(0, { code: 'network_error' }, '没有网络');
  };
  // An accepted request gets its task id, is polled with the default answer and completes. A
  // rejected one fails. An unresolved one changes nothing, so the run goes on waiting for
  // recovery.
  test.each([
    [{ kind: 'accepted', taskId: 'task-1', queryPath: '/x' }, 'completed'],
    [{ kind: 'rejected' }, 'failed'],
    [{ kind: 'unresolved' }, 'needs_recovery'],
  ])('whose reply was lost are looked up and never sent again: %j', async (found, state) => {
    const asked: unknown[] = [];
    const lookupOriginalGenerationRequest = async (...request: unknown[]) => {
      asked.push(request);
      return found;
    };
    const { sent, context, start } = studio({ submitGeneration: lost as never, lookupOriginalGenerationRequest });
    const left = await start();
    expect(left).toMatchObject({ state: 'needs_recovery', error: '正在生成' });
    expect((await recoverAgentImageRun(left, context)).state).toBe(state);
    // Exactly one lookup for the whole run, since its three tasks share the request run-1.
    expect(asked).toEqual([['run-1', 7, 'image_nanoBanana2']]);
    expect(sent).toEqual([]);
  });

  test('stop with the account', async () => {
    // The account changes while a query is under way. isCurrent of the context stays true, so the
    // outdated account snapshot is what stops the run. The promise rejects, where an ordinary
    // failure would end as a state of the run.
    const { start } = studio({
      queryTask: async () => {
        beginAccountScope();
        return {};
      },
    });
    await expect(start()).rejects.toThrow('账号或页面已切换，请在原账号恢复任务');
  });
});

describe('what an answer is given', () => {
  const message = (index: number) =>
    ({ id: `${index}`, role: 'user', content: `第${index}条`, createdAt: '', assetIds: [] }) as const;

  test('is the recent messages, and the older ones as its memory', () => {
    // With 21 messages, the 20 latest stay as messages and the one with index 0 moves into the
    // memory, after the fixed instructions.
    const messages = Array.from({ length: 21 }, (_, index) => message(index));
    const request = buildAgentTurnRequest({ ...newAgentConversation(), messages, instructions: '蓝色' }, 'r');
    expect(request.messages).toHaveLength(20);
    expect(request.memory).toBe('用户固定要求：\n蓝色\n\n较早对话原文（后续更正优先）：\n[user] 第0条');
  });

  // Each case breaks one field of an otherwise valid action: a count of 0 or 11, a blank prompt,
  // an asset named twice, an asset that is not in the list, and an unknown model.
  test.each([
    [{ count: 0 }],
    [{ count: 11 }],
    [{ prompt: ' ' }],
    [{ asset_ids: ['a', 'a'] }],
    [{ asset_ids: ['b'] }],
    [{ model: 'other' }],
  ])('an action with %j is refused', (changes) => {
    const assets = [{ id: 'a', name: '', url: '', kind: 'image', role: 'reference' }] as const;
    expect(() => parseAgentImageAction({ ...action, ...changes }, { assets: [...assets] })).toThrow(
      '本次生成要求不完整，请补充说明后再试',
    );
  });
});

describe('a rehearsal', () => {
  const open = (storage = memoryStorage()) => {
    // The answer carries an action, so the empty runs checked below show that a rehearsal does not
    // carry it out.
    const preview = {
      turn: async () => ({ message: '好的', action }),
      upload: async ({ name }: File) => `https://media.example/${name}`,
    };
    // Only the parts that a rehearsal touches are given. The clock has no pause, so code that
    // tried to poll would break here.
    const parts = { storage, runStorage: storage, clock: { now: () => 0 } } as unknown as PlannerParts;
    const planner = createAgentPlanner({ preview }, parts);
    planner.enter();
    return { planner, storage };
  };

  test('keeps its conversation, and its answers start nothing', async () => {
    const { planner, storage } = open();
    await planner.addFile(new File(['x'], '鞋.png', { type: 'image/png' }));
    expect(await planner.send('用这双鞋做一组春季品牌图，背景用有颜色的纸，干净一点')).toBe(true);
    // The second planner knows only what is in storage, so this reads what the first one wrote.
    const again = open(storage).planner.view.getState();
    // The title is the first 22 characters of the text sent, without its last four. The user's
    // message ends with a line that names the added file.
    expect(again.conversations).toMatchObject([
      {
        title: '用这双鞋做一组春季品牌图，背景用有颜色的纸，',
        messages: [{ content: expect.stringMatching(/\n引用素材：鞋\.png（.+）$/) }, { content: '好的' }],
        runs: [],
      },
    ]);
  });

  test('never writes over records that it can’t read', async () => {
    const storage = memoryStorage();
    // Valid JSON but not a list of conversations, under the key that a rehearsal uses.
    storage.setItem('plrn-agent-v1:preview:local-demo', '{"a":1}');
    const { planner } = open(storage);
    expect(planner.view.getState().error).toBe('本地对话记录暂时无法读取，请保留记录后再重试');
    // Loading has failed, so write refuses the new conversation before it reaches storage. The
    // last check confirms that the old text is unchanged.
    expect(await planner.create()).toBe(false);
    expect(planner.view.getState().error).toBe('本地记录读取失败，为保留原记录，暂时不能写入新对话');
    expect(storage.getItem('plrn-agent-v1:preview:local-demo')).toBe('{"a":1}');
  });
});
