/*
 * Presses the button of `useMotionButton` against a made-up service and checks which orders reach
 * it and what the seller is told. `motionButton` renders `Probe`, keeps the newest result of the
 * hook and hands out `press`, `says` and `ordered`. An id lands in `ordered` only once `onBody`
 * has accepted the order, so its length counts the orders that really went out. The tests also
 * read the task store, which the hook writes and which outlives a single rendering.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { OnBody } from '../../core/api/client/send.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { parseMotionTransferCapability } from '../../core/contracts/video/motion-transfer/capability.ts';
import { buildMotionTransferRequest } from '../../core/contracts/video/motion-transfer/request-body.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { loadGenerationTasks, upsertGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { orderWords } from '../../tasks/cards/order-words.ts';
import { render } from '../../ui/render.fixture.ts';
import { motionCapability } from './motion-capability.fixture.ts';
import { useMotionButton } from './use-motion-button.ts';

const session = { access_token: 't', actor_user_id: 7 };
// `void` matters: vitest would run a function returned by `beforeEach` as a cleanup.
beforeEach(() => void beginAccountScope(session));

/**
 * With an address already there, such a material needs no upload, so tests that pass `{}` as
 * `uploads` can still place an order.
 */
const uploaded = (kind: 'video' | 'image') => ({ id: kind, kind, name: kind, url: `https://media.example/${kind}` });
const form = {
  capability: motionCapability,
  view: parseMotionTransferCapability(motionCapability),
  draft: {
    video: uploaded('video'),
    seconds: 5,
    references: [{ material: uploaded('image'), startSeconds: 0 }],
    settings: {},
  },
  outputDir: 'D:\\out',
  estimatedPoints: '5',
};

type MotionButton = ReturnType<typeof useMotionButton>;

/**
 * A hook runs only inside a component, so this one shows nothing and passes the result on at each
 * render. `closed: ''` means that nothing keeps the button from ordering.
 */
function Probe({ apiClient, onShown }: { apiClient: ApiClient; onShown: (button: MotionButton) => void }) {
  onShown(
    useMotionButton({ apiClient, session, businessMode: 'domestic', onTaskSettled() {} }, { ...form, closed: '' }),
  );
  return null;
}

/** The button of the page, and a service that answers its orders one after the other. */
async function motionButton(uploads: Fields, ...answers: (() => Promise<unknown>)[]) {
  const ordered: unknown[] = [];
  const apiClient = {
    ...uploads,
    // `onBody` is awaited before the id is noted: a body that `buildMotionTransferRequest` or the
    // hook turns down by throwing leaves `ordered` as it was.
    submitMotionTransfer: async (body: Fields, given: unknown, onBody: OnBody) => {
      await onBody({ ...buildMotionTransferRequest(body, given) });
      ordered.push(body.client_request_id);
      // Each order uses up one answer. With none left the service replies `undefined`, which is
      // enough for tests that look only at what was sent or stored.
      return answers.shift()?.();
    },
    // This never settles, so no query can end a task while a test still expects it to be running.
    queryTask: () => new Promise(() => {}),
  } as unknown as ApiClient;
  // Assigned anew at each render. `says` and `press` look it up when called, so they don't hold on
  // to the state of an older render.
  let button: MotionButton | undefined;
  render(<Probe apiClient={apiClient} onShown={(shown) => (button = shown)} />);
  await expect.poll(() => button).toBeDefined();
  const says = () => button?.notice.message;
  return {
    ordered,
    says,
    // `changes` replaces whole entries of `form`, so a changed `draft` has to be given complete.
    // `offered` is what the service is found to offer when the hook reads it again during the
    // press.
    press: (changes = {}, offered = form) => button?.press({ ...form, ...changes }, async () => offered),
  };
}

test('an order that got no connection is placed by the next press, and then followed', async () => {
  const { ordered, says, press } = await motionButton(
    {},
    () => Promise.reject(transportError('network_error', { neverLeft: true })),
    async () => ({ task_id: 'm1', status: 'queued' }),
  );
  await press();
  await expect.poll(says).toBe('服务器连接失败，请稍后重试');
  await press();
  await expect.poll(() => ordered).toHaveLength(2);
  // The sentence about a running order comes in reply to a press, so the poll presses each time it
  // looks. The last line then shows that none of these presses sent a third order.
  const pressAgain = async () => {
    await press();
    return says();
  };
  await expect.poll(pressAgain).toMatch('正在生成');
  expect(ordered).toHaveLength(2);
});

test('an order that is placed again after a refusal no longer counts as free once its reply is lost', async () => {
  const { ordered, says, press } = await motionButton(
    {},
    () => Promise.reject(new ApiRequestError(402, {}, '点数不足')),
    () => Promise.reject(transportError('network_error')),
  );
  // The id sent as `client_request_id` is also the id of the stored record.
  const record = () => loadGenerationTasks().find(({ id }) => id === ordered[0]);
  await press();
  await expect.poll(says).toMatch('点数不足');
  expect(record()?.chargedPoints).toBe('0');
  await press();
  // The second reply is lost, so nobody knows whether it was charged: the '0' from the refusal has
  // to go, while the id stays the same.
  await expect.poll(() => record()?.status).toBe('等待恢复');
  expect([record()?.chargedPoints, ordered[1]]).toEqual([undefined, ordered[0]]);
});

test('an order that was refused goes out again under its own id, also when the list of tasks has dropped it', async () => {
  const { ordered, says, press } = await motionButton({}, () =>
    Promise.reject(new ApiRequestError(402, {}, '点数不足')),
  );
  await press();
  await expect.poll(says).toMatch('点数不足');
  // A minute ahead, so the 120 finished tasks count as newer than the refused one and push it out
  // of the list.
  const updatedAt = new Date(Date.now() + 60_000).toISOString();
  upsertGenerationTasks(
    Array.from({ length: 120 }, (_, place) => storedTask({ id: `${place}`, updatedAt, status: '已完成' })),
  );
  // Makes sure of the premise: from here on the list can't supply the id for the second press.
  expect(loadGenerationTasks().map(({ id }) => id)).not.toContain(ordered[0]);
  await press();
  await expect.poll(() => ordered).toHaveLength(2);
  expect(ordered[1]).toBe(ordered[0]);
});

test('a film gets the settings that showed, also when the service suggests others by the time of the press', async () => {
  const { press } = await motionButton({});
  const { field_schema: fields } = motionCapability;
  // The draft sets no frame rate, so it comes from the defaults: 24 in the view that was showing,
  // 12 in the one read during the press. The stored request must say 24.
  const frame_rate = { ...fields.frame_rate, default: 12 };
  const capability = { ...motionCapability, field_schema: { ...fields, frame_rate } };
  await press({}, { ...form, capability, view: parseMotionTransferCapability(capability) });
  await expect
    .poll(() => loadGenerationTasks()[0]?.regenerateRequest?.payload)
    .toMatchObject({ params: { frame_rate: 24 } });
});

test('the card of an order names its photo and the film whose movement it copies', async () => {
  const { press } = await motionButton({});
  await press();
  // `uploaded` names each material after its kind, so the expected words are the photo first, then
  // the film. There is no poll: the record must exist once the press resolves.
  expect(loadGenerationTasks().map(orderWords)).toEqual([['image', 'video']]);
});

test('a picture under an id that no order can name goes by its address', async () => {
  const { ordered, press } = await motionButton({});
  // `motionOrder` leaves out `asset_id` when `isAssetIdText` turns the id down, and the address
  // alone has to carry the picture through `buildMotionTransferRequest`.
  const material = { ...uploaded('image'), assetId: 'up/a.png' };
  await press({ draft: { ...form.draft, references: [{ material, startSeconds: 0 }] } });
  await expect.poll(() => ordered).toHaveLength(1);
});

test('an unsafe address that the service gives for a video is told in words, and the next press asks for another', async () => {
  // One address for each upload: the first press gets the `http` one and stops before ordering,
  // the second gets the `https` one. Keeping the first address for the same file would make the
  // second press fail too.
  const addresses = ['http://media.example/a.mp4', 'https://media.example/a.mp4'];
  const { ordered, says, press } = await motionButton({
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy', server_upload_url: '/client/upload/file' }),
    uploadViaServer: async () => ({ url: addresses.shift() }),
  });
  const video = { ...uploaded('video'), url: '', file: new File(['x'], 'a.mp4', { type: 'video/mp4' }) };
  const draft = { ...form.draft, video };
  await press({ draft });
  await expect.poll(says).toBe('动作参考视频必须使用安全的 HTTPS 地址');
  expect(ordered).toEqual([]);
  await press({ draft });
  await expect.poll(() => ordered).toHaveLength(1);
});

test('while a film is made, the same file taken out and put in again orders no second one, also after a restart', async () => {
  let uploads = 0;
  const service = {
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy', server_upload_url: '/client/upload/file' }),
    // Each upload gives another address and another id, so the same film can't be recognised by
    // either.
    uploadViaServer: async () => ({ url: `https://media.example/${++uploads}.mp4`, asset_id: `a${uploads}` }),
  };
  const pick = (name: string) => {
    // `lastModified` would otherwise be the current time, and two picks of one file would differ.
    // As it is, 杯 and 壶 differ in their names alone.
    const file = new File(['x'], `${name}.mp4`, { type: 'video/mp4', lastModified: 1 });
    return { draft: { ...form.draft, video: { ...uploaded('video'), url: '', file } } };
  };
  const answer = async () => ({ task_id: 'm1', status: 'queued' });
  const first = await motionButton(service, answer, answer);
  await first.press(pick('杯'));
  await expect.poll(() => first.ordered).toHaveLength(1);
  const pressAgain = async ({ press, says }: typeof first) => {
    await press(pick('杯'));
    return says();
  };
  await expect.poll(() => pressAgain(first)).toMatch('正在生成');
  await first.press(pick('壶'));
  await expect.poll(() => first.ordered).toHaveLength(2);

  // A second rendering has no state of the first and shares only what is stored, as after a
  // restart.
  const later = await motionButton(service, answer);
  await expect.poll(() => pressAgain(later)).toMatch('正在生成');
  expect([first.ordered, later.ordered]).toMatchObject([{ length: 2 }, { length: 0 }]);
});
