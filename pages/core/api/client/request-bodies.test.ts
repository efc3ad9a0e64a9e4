/*
 * Pins what leaves the client for calls that reshape or check their input. The first table gives
 * for each call the single request and body expected, the second lists calls that must fail with a
 * given message and send nothing.
 */
import { expect, it } from 'vitest';
import type { ApiClient } from './create-client.ts';
import { recordedClient } from './recorded-client.fixture.ts';

/**
 * Account and routing fields as a page may mix them into its request. The video, digital human and
 * script calls must drop them all, while the help-write estimate keeps balance, charged and
 * permissions.
 */
const account = { actor_user_id: 1, balance: 2, charged: true, permissions: [], provider: 'p' };

it.each<[call: (client: ApiClient) => Promise<unknown>, request: string, body: unknown]>([
  [
    (client) => client.generateContentPackage({ platform: 'Douyin', tone: ' 轻松 ', offer: null, other: 1 }),
    'POST /client/content/generate',
    expect.objectContaining({ platform: 'xiaohongshu', tone: '轻松', offer: '' }),
  ],
  [(client) => client.queryHiddenWatermark('l'), 'POST /api/watermark/hidden/query', { link: 'l' }],
  [
    (client) => client.submitVideoUpscale({ ...account, mode: 'x', video: { url: 'u', api_key: 'k' } }),
    'POST /client/video/upscale/submit',
    { video: { url: 'u' } },
  ],
  [
    (client) => client.submitVideoReplace({ ...account, mode: 'x' }),
    'POST /client/video/replace/submit',
    { mode: 'x' },
  ],
  [
    (client) => client.estimateDigitalHumanTask({ ...account, text: 't' }),
    'POST /client/digital-human/estimate',
    { text: 't' },
  ],
  [
    (client) => client.analyzeVideoScriptImages({ ...account, image_refs: [{ role: 'unknown' }], topic: 't' }),
    'POST /client/video-script/analyze-images',
    { topic: 't', image_refs: [] },
  ],
  [
    (client) => client.estimateHelpWrite({ ...account, balance: 3, text: '想法' }),
    'POST /client/help-write/estimate',
    { balance: 3, charged: true, permissions: [], text_ideas: ['想法'] },
  ],
  [
    (client) => client.analyzeEcommerceSet({ mode: 'main_image_set', image_count: 3, balance: 5 }),
    'POST /client/ecommerce-set/analyze',
    expect.objectContaining({ mode: 'main_image_set', image_count: 3, language: 'zh', assets: [] }),
  ],
  [(client) => client.listVideoToolJobs(), 'GET /client/video/tools/jobs?limit=20', undefined],
])('%s', async (call, request, body) => {
  const { client, requests } = recordedClient();
  await call(client);
  // The whole list is compared, so an additional request fails the test too.
  expect(requests.map((sent) => [sent.call, sent.body])).toEqual([[request, body]]);
});

// The refused addresses come close to allowed ones: turnsx merely begins like turns, and %2e%2E is
// an encoded '..'. The address in the last row is accepted, but the recorded client's bridge has
// no streaming.
it.each<[call: (client: ApiClient) => Promise<unknown>, message: string]>([
  [(client) => client.listVideoToolJobs(0), 'invalid_history_cursor'],
  [(client) => client.listVideoToolJobs(1.5), 'invalid_history_cursor'],
  [(client) => client.lookupGenerationV2Request(' r1'), '原请求标识无效'],
  [(client) => client.generateEcommerceSet({ analysis_id: 'a1', items: [] }), '套图数量必须为 1–12 的整数'],
  [(client) => client.agentRuntimeJson('/client/agent/turnsx'), '无效的 Agent 接口'],
  [(client) => client.agentRuntimeJson('/client/agent/runs/%2e%2E/../templates'), '无效的 Agent 接口'],
  [(client) => client.agentRuntimeStream('/client/agent/runs/1'), '无效的 Agent 流地址'],
  [
    (client) => client.agentRuntimeStream('/client/agent/turns/1/events'),
    '当前客户端尚未加载流式通道，请重启新版开发客户端',
  ],
])('%s fails before anything is sent', async (call, message) => {
  const { client, requests } = recordedClient();
  // The call must return a rejected promise; a direct throw would fail the test before rejects
  // could see it.
  await expect(call(client)).rejects.toThrow(message);
  expect(requests).toEqual([]);
});
