/*
 * Pins down the older generation route from the page's side: which requests are refused locally,
 * how replies to a submit are read, and when a quote counts as one. Each client test scripts its
 * replies through `recordedClient` and inspects the result or the recorded requests. The last
 * group also checks the account switch that offers server quotes, which needs no client.
 */
import { describe, expect, it } from 'vitest';
import type { Fields } from '../../base/read-first.ts';
import { serverQuoteEnabledFor, serverQuoteLabel } from '../legacy-generation/quote.ts';
import { recordedClient } from './recorded-client.fixture.ts';

const address = 'https://media.example/a.png';
/**
 * A request that the submit tests below get accepted. The refusal cases spread it and alter a few
 * fields, so the message can be traced to those fields.
 */
const brand = {
  model: 'image_nanoBanana2_1',
  workspace: 'multi_image',
  output_count: 1,
  client_request_id: 'r1',
  prompt: '鞋',
  urls: [address],
};
/**
 * `urls` is inherited from `brand` and holds the product image alone, which agrees with the empty
 * reference list. A case that adds references must therefore give `urls` to match, unless an
 * earlier rule is meant to fire.
 */
const pack = {
  ...brand,
  workspace: 'image',
  task_type: 'sku_image',
  sku_quantity: 3,
  template_id: 'minimal_premium',
  product_image_url: address,
  reference_image_urls: [],
};
/**
 * Names the 2K size in both fields on purpose: a case below removes `resolution` and is refused
 * although `size` still says 2K.
 */
const white = { ...brand, model: 'image_ombrix2_5', workspace: 'white_bg', size: '2K', resolution: '2K' };
const video = { model: 'video_google_omni', workspace: 'video', client_request_id: 'r1' };

// The message tells which rule fired, so the table also fixes the order of the checks: four
// references are refused for their number, not for disagreeing with `urls`. Some values sit just
// past a limit, such as 13 for a quantity of 1–12 and 11 for 1–10 pictures. The first row shows
// that spaces and capitals don't hide a retired model, and a prompt of one space counts as
// missing.
it.each<[request: Fields, message: string]>([
  [{ model_id: ' Video_Grok_Imagine ' }, '该视频模型已下线，请选择其他模型'],
  [{ model: 'image_gpt_2_5' }, 'Ombrix3.5 必须使用已验证的专用图片生成接口'],
  [{ model: 'video_minimax_h3' }, 'MiniMax H3 必须使用已验证的服务端能力合同提交'],
  [{ workspace: 'video' }, '请先选择视频模型'],
  [{ ...video, first_frame_url: 'blob:x' }, '视频素材必须先上传并使用服务端引用，不能提交本地路径或内联数据'],
  [{ ...video, first_frame_url: 'https://a:b@c/d' }, '视频素材地址不能包含凭证或非法字符'],

  [{ ...pack, model_id: 'image_ombrix2_5' }, '图片模型参数不一致'],
  [{ ...pack, output_count: 2 }, 'SKU 图片一次只支持生成一张'],
  [{ ...pack, client_request_id: ' r1' }, '图片请求编号不能为空'],
  [{ ...pack, size_tier: '2K', resolution: '1K' }, '图片清晰度参数不一致'],
  [{ ...pack, aspect_ratio: '1:1', ratio: '3:4' }, '图片比例参数不一致'],
  [{ ...pack, model: 'image_ombrix2_5', aspect_ratio: '4:5' }, '当前模型不支持所选 SKU 图片比例'],
  [{ ...pack, size_tier: '8K' }, '当前模型不支持所选分辨率，请重新选择'],
  [{ ...pack, sku_quantity: 13 }, 'SKU 数量必须是 1–12 的整数'],
  [{ ...pack, template_id: 'other' }, 'SKU 画面风格不合法'],
  [{ ...pack, reference_mode: 'other' }, 'SKU 参考方式不合法'],
  [
    { ...pack, reference_image_urls: Array(4).fill(address) },
    'SKU 商品图和参考图必须是已上传的 HTTPS 地址，参考图最多 3 张',
  ],
  [{ ...pack, reference_image_urls: [`${address}?1`], urls: [`${address}?1`, address] }, 'SKU 图片链接参数不一致'],

  [{ ...brand, model: 'image_gpt', model_id: 'image_ombrix3_1' }, '图片模型参数不一致'],
  [{ ...brand, workspace: 'detail' }, 'Ombrix2.1 普通图片仅支持海报、商品主图和套图生成'],
  [{ ...white, workspace: 'white' }, 'Ombrix2.5 仅支持普通图片、商品主图、套图和白底图生成'],
  [{ ...brand, model: 'image_ombrix3_1', workspace: 'poster' }, 'Ombrix3.1 当前仅支持图片生成'],
  [{ ...brand, prompt: ' ', user_requirements: '鞋' }, '请先输入图片提示词'],
  [{ ...brand, client_request_id: undefined }, '图片请求编号不能为空'],
  [{ ...brand, size: '1K', resolution: '2K' }, '图片清晰度参数不一致'],
  [{ ...brand, aspectRatio: '1:1', aspect_ratio: '3:4' }, '图片比例参数不一致'],
  [{ ...brand, ratio: '7:1' }, '当前分辨率不支持所选图片比例，请重新选择'],
  [{ ...white, resolution: undefined }, 'Ombrix2.5 白底图只支持 2K、1:1'],
  [{ ...brand, output_count: 11 }, '图片张数必须为 1–10 张'],
  [{ ...brand, workspace: 'poster', output_count: 2 }, '当前图片工作流只支持单张提交'],
  [{ ...brand, urls: ['http://media.example/a.png'] }, '参考图片必须是已上传的 HTTPS 地址'],
  [{ ...white, urls: [address, address] }, '参考图片必须是已上传的 HTTPS 地址'],
  [{ ...brand, workspace: 'white' }, 'Ombrix2.1 白底图只支持单张商品图、2K、1:1，请重新确认参数'],
])('%j is refused before anything is sent or heard of', async (request, message) => {
  const { client, requests } = recordedClient();
  // Collects what `onBody` is told. It has to stay empty as well, or a page would keep a record of
  // a request that was never sent.
  const heard: unknown[] = [];
  await expect(client.submitGeneration(request, (body) => heard.push(body))).rejects.toThrow(message);
  expect([requests, heard]).toEqual([[], []]);
});

describe('the reply to a submit', () => {
  it('tells the task and its points, wherever the service writes them', async () => {
    // The status lies under `data` and the rest at the top; the task comes back flat, without
    // `data`. The points stay the string `'0.5'`, unlike the estimate in a quote, which becomes a
    // number.
    const reply = { allowed: true, task_id: 't1', charged_points: '0.5', data: { status: 'submitted' } };
    const task = await recordedClient([200, reply]).client.submitGeneration(brand);
    expect(task).toEqual({ allowed: true, task_id: 't1', charged_points: '0.5', status: 'submitted' });
  });

  // A reply with HTTP status 200 can still be a failure. `allowed: false` rejects with that same
  // 200, while a report of an upstream failure becomes 422, at the top or under `data`. A task id
  // in the reply doesn't rescue it.
  it.each([
    [brand, { allowed: false, task_id: 't1', status: 'submitted', reason: '额度不足' }, 200],
    [brand, { task_id: 't1', status: 'submitted', message: '转发请求失败' }, 422],
    [{ ...brand, model: 'image_gpt' }, { data: { task_id: 't1', message: 'upstream_failed' } }, 422],
  ])('to %j may refuse it: %j', async (request, reply, status) => {
    const { client } = recordedClient([200, reply]);
    await expect(client.submitGeneration(request)).rejects.toMatchObject({ status });
  });
});

describe('a quote', () => {
  it('asks about the page’s request under an id of its own', async () => {
    const { client, requests } = recordedClient([200, { data: { allowed: true, estimated_points: '1.50' } }]);
    // Three things change on the way out: `white` becomes `white_bg`, `r1` gives way to a fresh
    // id, and `actor_user_id` is left out. `business_mode` is filled in, as the request has none.
    const quote = await client.quoteGeneration({ workspace: 'white', client_request_id: 'r1', actor_user_id: 7 });
    expect(quote).toEqual({ allowed: true, estimated_points: 1.5 });
    expect(serverQuoteLabel(quote)).toBe('服务端预估 1.5 点');
    expect(requests[0]).toMatchObject({ call: 'POST /client/generation/quote', timeoutMs: 12_000 });
    // `toEqual` fails on extra fields, so this also proves that the user id didn't leave. The
    // pattern takes `quote-` and 36 characters, the length of a UUID with its hyphens.
    expect(requests[0]?.body).toEqual({
      workspace: 'white_bg',
      business_mode: 'domestic',
      client_request_id: expect.stringMatching(/^quote-[0-9a-f-]{36}$/),
    });
  });

  // The refusal may sit under `detail` or at the top of the payload. Its own reason becomes the
  // label; without one, a general text is shown and the 3 points are not.
  it.each([
    [402, { detail: { allowed: false, estimated_points: 0, reason: '点数不足' } }, '点数不足'],
    [503, { allowed: false, estimated_points: 3 }, '当前条件不可提交'],
  ])('is also given by a refusal with status %d', async (status, payload, label) => {
    const { client } = recordedClient([status, payload]);
    expect(serverQuoteLabel(await client.quoteGeneration({}))).toBe(label);
  });

  // On status 200 a malformed quote fails with a message about the field. With an error status,
  // the original error comes through unless the payload is a complete refusal: a 402 without
  // points, or one that says `allowed: true`, isn't. A 500 is passed on even with a complete one,
  // although the 503 above is read.
  it.each([
    [200, { estimated_points: 1 }, '服务端报价缺少 allowed'],
    [200, { allowed: false }, '服务端报价点数字段无效'],
    [200, { allowed: true, estimated_points: 1, charged_points: null }, '服务端报价点数字段无效'],
    [402, { allowed: false }, expect.objectContaining({ status: 402 })],
    [402, { allowed: true, estimated_points: 1 }, expect.objectContaining({ status: 402 })],
    [500, { allowed: false, estimated_points: 1 }, expect.objectContaining({ status: 500 })],
  ])('isn’t read out of status %d with %j', async (status, payload, expected) => {
    // Turns the rejection into a value. Should the quote succeed by mistake, `failure` holds the
    // quote and the comparison below fails.
    const failure = await recordedClient([status, payload])
      .client.quoteGeneration({})
      .catch((error: unknown) => error);
    if (typeof expected === 'string') expect(failure).toMatchObject({ message: expected });
    else expect(failure).toEqual(expected);
  });

  // A null balance is kept as null, so it can't be mistaken for zero. The table above shows that a
  // null `charged_points` is refused instead.
  it('keeps a balance that the service doesn’t tell', async () => {
    const { client } = recordedClient([200, { allowed: true, estimated_points: 1, billing_account_balance: null }]);
    expect(await client.quoteGeneration({})).toMatchObject({ billing_account_balance: null });
  });

  // The switch must be the boolean `true`, not the string, and the model must be listed in the
  // same letter case: `M` doesn't offer `m`. A missing list offers nothing.
  it.each([
    [{ enabled: true, models: ['m'] }, true],
    [{ enabled: 'true', models: ['m'] }, false],
    [{ enabled: true }, false],
    [{ enabled: true, models: ['M'] }, false],
  ])('is offered for a model when the account’s switch says %j: %s', (image, offered) => {
    const feature_flags = { server_quote_v1: { image } };
    // The same flags are tried at the top of the reply and under `data`, and both places must give
    // the same answer.
    const answers = [{ feature_flags }, { data: { feature_flags } }].map((reply) =>
      serverQuoteEnabledFor(reply, 'image', 'm'),
    );
    expect(answers).toEqual([offered, offered]);
  });
});
