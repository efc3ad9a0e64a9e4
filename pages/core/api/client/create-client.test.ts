/*
 * Runs the methods of the whole API client against prepared replies and checks what goes out and
 * how failures come back. `recordedClient` answers with the given replies and keeps the requests;
 * some tests pass `createApiClient` a network of their own. Long tables run one rule over many
 * methods, so another method under the same rule needs only a row. The rules concern refusals
 * inside a successful status, the announcement of a changed balance and the check of the disk
 * before a paid request.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { isFullDisk } from '../../base/full-disk.ts';
import capabilities from '../../contracts/generation-v2/capabilities/capabilities.fixture.json';
import { messageForSeller } from '../error-texts/message-for-seller.ts';
import { quotaChangedEventName } from '../transport/quota-event.ts';
import { type ApiClient, createApiClient } from './create-client.ts';
import { recordedClient } from './recorded-client.fixture.ts';

// Removes the `window` that the balance test puts in place, so later tests start without it.
afterEach(() => vi.unstubAllGlobals());

it('signs in without a token and out with the given one', async () => {
  const { client, requests } = recordedClient([200, { access_token: 't' }]);
  await client.login({ username: 'a', password: 'b' });
  await client.logout('other');
  await client.fetchQuota();
  // Signing out with `other` doesn't change the client's own token, which the next call still
  // sends.
  expect(requests.map(({ call, body, headers }) => [call, body, headers.authorization])).toEqual([
    ['POST /account/login', { username: 'a', password: 'b' }, undefined],
    ['POST /account/logout', undefined, 'Bearer other'],
    ['GET /account/quota', undefined, 'Bearer own'],
  ]);
});

// Spaces around the checksum go and capitals become small; 63 characters are one too few, so
// nothing is kept.
it.each([
  [` ${'AB'.repeat(32)} `, 'ab'.repeat(32)],
  ['a'.repeat(63), ''],
  [undefined, ''],
])('keeps only a whole checksum of an update: %s', async (sha256, kept) => {
  const { client, requests } = recordedClient([200, { data: { latest_version: '3', sha256 } }]);
  expect(await client.checkAppVersion('2.2 015')).toEqual({ latest_version: '3', sha256: kept });
  // The space in the version is sent as a plus sign, as in a form.
  expect(requests[0]?.call).toBe('GET /client/app/version?appName=dwen&platform=windows&currentVersion=2.2+015');
});

it('fails by rejecting, whatever a method is given', async () => {
  const { client } = recordedClient();
  for (const method of Object.values(client)) {
    // Each method is called without arguments. One that throws at once instead of rejecting never
    // reaches `catch` and fails the test; how the promise settles doesn't matter.
    if (typeof method === 'function') await (method as () => Promise<unknown>)().catch(() => {});
  }
});

const posed = { mode: 'text', modelId: 'm', count: 1, sizeTier: '2K', generationMode: 'standard' } as const;
const posePrice = {
  modelId: 'm',
  pricingKey: 'k',
  expiresAt: 't',
  estimatedGenerationPoints: '2',
  depthPointsDue: '0',
};
const ordered = {
  model: 'image_gpt_2_5',
  business_mode: 'domestic',
  workspace: 'poster',
  prompt: '一双鞋',
  output_count: 1,
  aspect_ratio: '1:1',
};
/**
 * Names the same model, count and aspect ratio as `ordered`, so that it can pass as its quote.
 */
const price = {
  model_id: 'image_gpt_2_5',
  output_count: 1,
  estimated_points: 1.5,
  quote_fingerprint: 'a'.repeat(64),
  currency: 'points',
  price_source: 'server',
  normalized_parameters: { resolution: '1K', aspect_ratio: '1:1', aspectRatio: '1024x1024' },
};

// Each row takes its method off the client, so these methods must work without `this`.
it.each<[string, (client: ApiClient) => Promise<unknown>]>([
  ['a sign-in', ({ login }) => login({})],
  ['a ticket', ({ createTicket }) => createTicket({ content: '' })],
  ['an answer to a ticket', ({ replyTicket }) => replyTicket(1, {})],
  ['a new sub-account', ({ createSubaccount }) => createSubaccount({})],
  ['a changed sub-account', ({ updateSubaccount }) => updateSubaccount(1, {})],
  ['the conversations of the agent', ({ agentRuntimeJson }) => agentRuntimeJson('/client/agent/conversations')],
  ['the packages of points', ({ fetchRechargePackages }) => fetchRechargePackages()],
  ['the canvases', ({ listCanvases }) => listCanvases()],
  ['the models of the canvas', ({ getCanvasModelRoutes }) => getCanvasModelRoutes()],
  ['a changed card', ({ patchCanvasNode }) => patchCanvasNode(1, 2, {})],
  ['a new line between cards', ({ createCanvasEdge }) => createCanvasEdge(1, {})],
  ['the films with a presenter', ({ listDigitalHumanHistory }) => listDigitalHumanHistory()],
  ['their audios', ({ listDigitalHumanTtsTasks }) => listDigitalHumanTtsTasks()],
  ['the tickets', ({ listTickets }) => listTickets()],
  ['what a ticket says', ({ getTicket }) => getTicket(1)],
  ['the sub-accounts', ({ listSubaccounts }) => listSubaccounts()],
  ['the tasks of the account', ({ fetchAccountHistory }) => fetchAccountHistory()],
  ['what the account may do', ({ fetchFeaturePermissions }) => fetchFeaturePermissions()],
  ['the video models', ({ fetchVideoCapabilities }) => fetchVideoCapabilities()],
  ['the choices of motion transfer', ({ fetchMotionTransferOptions }) => fetchMotionTransferOptions()],
  ['the models of the newer route', ({ getGenerationV2Capabilities }) => getGenerationV2Capabilities()],
  ['a new template', ({ createTemplate }) => createTemplate({})],
  ['a changed template', ({ updateTemplate }) => updateTemplate(1, {})],
  ['a deleted template', ({ deleteTemplate }) => deleteTemplate(1)],
  ['the templates', ({ listTemplates }) => listTemplates()],
  ['the balance', ({ fetchQuota }) => fetchQuota()],
  ['whether the sign-in still holds', ({ checkSession }) => checkSession()],
  ['the way for a file', ({ prepareUpload }) => prepareUpload({})],
  ['an uploaded file', ({ completeUpload }) => completeUpload({})],
  ['a canvas', ({ getCanvas }) => getCanvas(1)],
  ['its groups', ({ listCanvasGroups }) => listCanvasGroups(1)],
  ['the notices', ({ fetchNotifications }) => fetchNotifications()],
  ['whether a ticket was answered', ({ fetchTicketNoticeState }) => fetchTicketNoticeState()],
  ['the poses', ({ listPoseTemplates }) => listPoseTemplates()],
  ['the seller’s own poses', ({ listPoseAssets }) => listPoseAssets()],
  ['pictures that he has uploaded for poses', ({ listPoseUploadedReferences }) => listPoseUploadedReferences()],
  ['a deleted picture of a pose', ({ deletePoseAsset }) => deletePoseAsset('a')],
  ['the price of a pose', ({ quotePose }) => quotePose(posed)],
  ['a price on the newer route', ({ quoteGenerationV2 }) => quoteGenerationV2(ordered)],
])('%s can be refused with the status of a success', async (_name, call) => {
  const message = '服务维护中';
  // A no can be a code other than 0, a `success` of false, or the same inside `data`.
  for (const refusal of [{ code: 402 }, { success: false, data: {} }, { code: 0, data: { success: false } }]) {
    const { client, requests } = recordedClient([200, { ...refusal, message }]);
    // The error keeps status 200, and the message gains a full stop.
    await expect(call(client)).rejects.toMatchObject({ status: 200, message: '服务维护中。' });
    // A refusal is an answer, so the request must not be sent again.
    expect(requests).toHaveLength(1);
  }
  // Holds fields that methods look for in a good reply, such as the `access_token` of a sign-in,
  // so one object serves all rows.
  const data = { access_token: 't', assetId: 'a', deleted: true, ...posePrice };
  // `code` and `data` come last, so they win over fields of the same name in the spreads. The rows
  // must accept this reply, which shows that the rejections above come from the no and not from
  // the call itself.
  const { client } = recordedClient([200, { ...capabilities, ...price, code: 0, data }]);
  await expect(call(client)).resolves.toBeDefined();
});

it.each<[string, (client: ApiClient) => Promise<unknown>]>([
  ['a new run', ({ runCanvasNode }) => runCanvasNode(1, 2, {})],
  ['a run under way', ({ refreshCanvasRun }) => refreshCanvasRun(1, 2)],
  ['a stopped run', ({ cancelCanvasRun }) => cancelCanvasRun(1, 2)],
])('%s of the canvas may bring paid pictures beside a no', async (_name, call) => {
  // The reply has to come back whole, `success: false` included, so that the caller can find the
  // run.
  const reply = { success: false, run: { run_id: 'r1' } };
  expect(await call(recordedClient([200, reply]).client)).toEqual(reply);
});

// The status is 402 unless a row gives its own; the second row sends 200 and leaves only the code
// 402 in the body to tell.
it.each<[string, readings: number, (client: ApiClient) => Promise<unknown>, status?: number]>([
  ['an order', 1, ({ generateContentPackage }) => generateContentPackage({})],
  ['an order, with the status of a success', 1, ({ generateContentPackage }) => generateContentPackage({}), 200],
  ['an upload', 1, ({ uploadViaServer }) => uploadViaServer('/client/upload', new Blob(['x']), 'product')],
  [
    'a message to the agent',
    1,
    ({ agentRuntimeStream }) => agentRuntimeStream('/client/agent/conversations/1/messages', { body: {} }),
  ],
  // It would be read for ever.
  ['the balance itself', 0, ({ fetchQuota }) => fetchQuota()],
])(
  '%s is refused for too few points: the balance is read again %i times',
  async (_name, readings, call, status = 402) => {
    const announced = vi.fn();
    // The announcement is an event on `window`, so a bare event target is enough to hear it.
    vi.stubGlobal('window', new EventTarget());
    window.addEventListener(quotaChangedEventName, announced);
    const network = { fetch: async () => Response.json({ code: 402, message: '点数不足' }, { status }) };
    // The rejection is dropped because only the number of announcements counts here.
    await call(createApiClient({ network })).catch(() => {});
    expect(announced).toHaveBeenCalledTimes(readings);
  },
);

// A sign-in counts only with an `access_token`. Without one the reason is looked for in the reply
// and in its `data`; texts that report a success, such as `登录成功`, are passed over, and the general
// message stands in when nothing is left.
it.each([
  [{ message: '账号已被停用' }, '账号已被停用。'],
  [{ code: 0, message: '账号已被停用', data: {} }, '账号已被停用。'],
  [{ code: 0, message: 'success', data: { message: '账号已被停用' } }, '账号已被停用。'],
  [{ code: 0, message: '操作成功', data: { access_token: '', reason: '账号已被停用' } }, '账号已被停用。'],
  [{ success: false, data: { message: '账号已被停用' } }, '账号已被停用。'],
  [{ code: 0, message: '登录成功', data: {} }, '操作失败，请稍后重试'],
  [{ code: 0, message: 'success', data: null }, '操作失败，请稍后重试'],
  [[], '操作失败，请稍后重试'],
])('a sign-in that brings no session is refused: %j', async (reply, message) => {
  const { client } = recordedClient([200, reply]);
  await expect(client.login({})).rejects.toMatchObject({ status: 200, message });
});

it('lets no paid request leave, nor its record say so, while the disk is full', async () => {
  const apiRequest = vi.fn();
  const onBody = vi.fn();
  const network = { bridge: { apiRequest, hasRoomForRecords: async () => false }, fetch };
  const client = createApiClient({ baseUrl: 'https://service.example', network });
  const body = { model: 'image_gpt', prompt: '鞋', client_request_id: 'r1' };
  // Turns the rejection into a value, so that one failure can be checked twice: for its kind and
  // for the text it gives the seller.
  const failure = await client.submitGeneration(body, onBody).catch((error: unknown) => error);
  expect([isFullDisk(failure), messageForSeller(failure)]).toEqual([true, '磁盘空间不足，请清理空间后重试']);
  expect([apiRequest, onBody].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
});
