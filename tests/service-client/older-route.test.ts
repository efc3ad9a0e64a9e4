/*
 * Sends requests through the page's API client to a running test service and checks both ends:
 * what the client makes of the answer, and which tasks and charges the service has recorded. The
 * tests share one service, one signed-in client and one uploaded photo, so records are told apart
 * by the client request id or by being the newest. Faults are ordered right before the call that
 * they are to hit, and results fall due when a test moves the service's clock.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import { uploadMaterialFile } from '../../pages/core/api/uploads/upload-material.ts';
import { ask } from '../../service/ask.ts';
import { type Service, startService } from '../../service/service.ts';
import { signedInClient } from './signed-in-client.ts';

let folder: string;
let service: Service;
let client: ApiClient;
let photo: string;

/**
 * The account whose balance a test lowers, and for which lost requests are looked up.
 */
const demo = 1001;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'older-route-'));
  service = await startService({ folder });
  client = await signedInClient(service);
  const file = new File([Buffer.from('89504e470d0a1a0a00ff', 'hex')], '商品.png', { type: 'image/png' });
  // Uploaded once for all tests, because the service refuses an order with a photo that it was
  // never given.
  photo = String((await uploadMaterialFile({ ...client }, file, 'product')).url);
});
afterAll(async () => {
  await service.stop();
  await rm(folder, { recursive: true });
});

const poster = (id: string) => ({
  model: 'image_gpt',
  workspace: 'multi_image',
  output_count: 1,
  client_request_id: id,
  prompt: '一双鞋',
  size: '768x1024',
  aspectRatio: '3:4',
});
const chargesOf = (id: string) => service.state.records.charges.filter((charge) => charge.clientRequestId === id);
const lookUp = (id: string) => client.lookupOriginalGenerationRequest(id, demo, 'image_gpt');
/**
 * Status 0 means that no HTTP answer came at all, so the client can't know whether the request
 * arrived.
 */
const isLost = { status: 0, payload: { code: 'network_error' } };

describe('a request whose reply is lost', () => {
  test('is found again, brings its picture and is charged once', async () => {
    // Both faults hit the same request: the service takes it but decides only after a minute, and
    // its reply never reaches the client.
    service.faults.order({ path: 'generation/submit', kind: 'outcome', outcome: 'complete', decideMs: 60_000 });
    service.faults.order({ path: 'generation/submit', kind: 'drop-reply' });
    await expect(client.submitGeneration(poster('lost-1'))).rejects.toMatchObject(isLost);
    // The minute has not passed, so the look-up can say only that the request has arrived and when
    // to ask again.
    expect(await lookUp('lost-1')).toEqual({ kind: 'accepting', source: 'lookup', retryAfterSeconds: 3 });

    service.clock.advance(60_000);
    const found = await lookUp('lost-1');
    if (found.kind !== 'accepted') throw new Error(`The request is ${found.kind}`);
    const task = await client.queryTask(found.taskId);
    expect(task).toMatchObject({ client_request_id: 'lost-1', status: 2, charged_points: 0.5 });
    const [address] = (task as { result_urls: [string] }).result_urls;
    const { bytes } = await ask(service, address);
    // A PNG holds its width at byte 16 and its height at byte 20, as big-endian numbers of 32
    // bits. They must match the `768x1024` of the order.
    expect([bytes.readUInt32BE(16), bytes.readUInt32BE(20)]).toEqual([768, 1024]);
    expect(chargesOf('lost-1')).toHaveLength(1);
  });

  test('is known to be refused, or not to have arrived, and costs nothing', async () => {
    const account = service.state.account(demo);
    const balance = account.image;
    // Too little for this order. The service counts in hundredths of a point, as the charges of
    // the videos below show, so 10 is a tenth of a point against a price of 0.5.
    account.image = 10;
    service.faults.order({ path: 'generation/submit', kind: 'drop-reply' });
    await expect(client.submitGeneration(poster('refused-1'))).rejects.toMatchObject(isLost);
    // Put back before the look-up, so `rejected` has to come from what the service remembers and
    // not from the present balance. The later tests need the points as well.
    account.image = balance;
    expect(await lookUp('refused-1')).toEqual({ kind: 'rejected', source: 'lookup' });

    // To the client this loss looks just like the one above. Only the look-up tells them apart:
    // `rejected` for what arrived and was refused, `not_found` for what never came.
    service.faults.order({ path: 'generation/submit', kind: 'drop-request' });
    await expect(client.submitGeneration(poster('lost-2'))).rejects.toMatchObject(isLost);
    expect(await lookUp('lost-2')).toMatchObject({ kind: 'unresolved', reason: 'not_found' });
    expect([...chargesOf('refused-1'), ...chargesOf('lost-2')]).toEqual([]);
  });
});

type Submit = 'submitGeneration' | 'submitDetailGeneration' | 'submitProductMainFast' | 'submitWhiteBgGpt';
const plain = { rows: 1, cols: 1 };
const four = { rows: 2, cols: 2 };
const nine = { rows: 3, cols: 3 };
/**
 * Asks for one big picture that the client cuts up later; `grid(nine)` means three rows of three
 * tiles.
 */
const grid = ({ rows, cols }: typeof plain) => ({
  slice_rows: rows,
  slice_cols: cols,
  tile_ratio: '3:4',
  client_result_flow: 'collage_then_client_slice',
});

// `pictures` has one entry for each file that the service draws, with the size of the whole file.
// Nine detail pages are a single entry: 3024 x 4032 in 3 x 3 gives tiles of 1008 x 1344, still
// 3:4. Four fast main pictures are four entries. `points` is the price of the whole order.
test.each<[kind: string, method: Submit, request: object, pictures: object[], points: number]>([
  [
    'a set of Ombrix2.0',
    'submitGeneration',
    { model: 'image_nanoBanana2', workspace: 'multi_image', output_count: 2, size: '2K', aspectRatio: '16:9' },
    Array(2).fill({ width: 2048, height: 1152, ...plain }),
    1,
  ],
  [
    'a set of Ombrix3.1',
    'submitGeneration',
    { model: 'image_ombrix3_1', workspace: 'multi_image', aspectRatio: '21:9' },
    [{ width: 1008, height: 432, ...plain }],
    1,
  ],
  [
    'four main pictures by Ombrix2.1, told by the prompt alone',
    'submitGeneration',
    { model: 'image_nanoBanana2_1', workspace: 'product', size: '4K', aspectRatio: '3:4', prompt: '一张 2×2 母图' },
    [{ width: 3072, height: 4096, ...four }],
    0.8,
  ],
  [
    'four main pictures by Ombrix3.0',
    'submitGeneration',
    { model: 'image_gpt', workspace: 'product', aspectRatio: '3:4', params: grid(four) },
    [{ width: 2160, height: 2880, ...four }],
    1,
  ],
  [
    'nine detail pages by Ombrix2.0',
    'submitGeneration',
    { model: 'image_nanoBanana2', workspace: 'detail', aspectRatio: '3:4', params: grid(nine) },
    [{ width: 3024, height: 4032, ...nine }],
    1,
  ],
  [
    'nine detail pages by Ombrix3.0',
    'submitDetailGeneration',
    { aspectRatio: '3:4', params: grid(nine) },
    [{ width: 2448, height: 3264, ...nine }],
    1,
  ],
  [
    'a pack by Ombrix2.5',
    'submitGeneration',
    { model: 'image_ombrix2_5', workspace: 'image', task_type: 'sku_image', aspectRatio: '3:4' },
    [{ width: 1536, height: 2048, ...plain }],
    1,
  ],
  [
    'a pack by Ombrix3.0',
    'submitGeneration',
    { model: 'image_gpt', workspace: 'image', task_type: 'sku_image', aspectRatio: '4:5' },
    [{ width: 768, height: 960, ...plain }],
    0.5,
  ],
  [
    'a white background by Ombrix2.1',
    'submitGeneration',
    { model: 'image_nanoBanana2_1', workspace: 'white', size: '2K', resolution: '2K', aspectRatio: '1:1' },
    [{ width: 2048, height: 2048, ...plain }],
    0.6,
  ],
  ['a white background by Ombrix3.0', 'submitWhiteBgGpt', {}, [{ width: 2048, height: 2048, ...plain }], 0.5],
  [
    'fast main pictures',
    'submitProductMainFast',
    { output_count: 4, aspectRatio: '3:4' },
    Array(4).fill({ width: 1536, height: 2048, ...plain }),
    2,
  ],
])('the service draws %s as ordered', async (kind, method, request, pictures, points) => {
  const pack = { product_image_url: photo, reference_image_urls: [], sku_quantity: 2, template_id: 'white_background' };
  const isPack = 'task_type' in request;
  const common = { client_request_id: kind, output_count: 1, prompt: '一双鞋', urls: [photo] };
  // The row is spread last, so its own values win over the common ones, such as an `output_count`
  // of 4 over 1, or the prompt with 2×2 that alone asks for a grid.
  const reply = await client[method]({ ...common, ...(isPack && pack), ...request });
  expect(reply).toMatchObject({ client_request_id: kind, charged_points: points });
  // The rows run one after another, so the newest task is the one just ordered.
  expect(service.state.records.tasks.at(-1)).toMatchObject({ clientRequestId: kind, outputs: pictures });
});

describe('the service refuses', () => {
  // Each case adds or changes a single field, so a refusal can be laid to that field.
  const body = {
    model: 'image_ombrix3_1',
    business_mode: 'domestic',
    workspace: 'multi_image',
    output_count: 1,
    client_request_id: 'wrong-1',
    prompt: '一双鞋',
    urls: [],
    size: '1K',
    aspectRatio: '1:1',
  };
  test.each([
    ['a field too many', { ...body, resolution: '1K' }],
    ['the page’s name of a market', { ...body, business_mode: 'crossBorder' }],
    ['a size that the model lacks', { ...body, size: '4K' }],
    ['a photo that was never uploaded', { ...body, urls: ['https://media.pelorin.example/up-1.png'] }],
    ['a model of the v2 route', { ...body, model: 'image_gpt_2_5' }],
    ['a body of another route', { ...body, model: 'image_gpt' }],
  ])('%s', async (_, sent) => {
    // Goes straight to the route and not through the client, which might change the body or stop
    // it first.
    const { status } = await ask(service, '/client/generation/submit', { token: client.accessToken, body: sent });
    expect(status).toBe(422);
    expect(chargesOf('wrong-1')).toEqual([]);
  });
});

test('a quote names what the request will cost, or that the points don’t suffice', async () => {
  const form = { model: 'image_gpt', workspace: 'product', output_count: 1, params: grid(four) };
  // The grid of four counts as one output and is quoted at 1 point, the same as it costs in the
  // table above.
  expect(await client.quoteGeneration(form)).toMatchObject({ allowed: true, estimated_points: 1 });
  expect(await client.quoteGeneration({ ...form, output_count: 10_000 })).toMatchObject({ allowed: false });
});

describe('a video', () => {
  const film = { workspace: 'video', output_count: 1, prompt: '镜头缓缓升起', business_mode: 'domestic' };

  test('of OMNI is ordered by the video page and by batches, paid by the second and comes as a film', async () => {
    const capability = (await client.fetchVideoCapabilities()) as { models: { model_id: string }[] };
    const omni = capability.models.find(({ model_id }) => model_id === 'video_google_omni');
    const common = { ...film, model: 'video_google_omni', aspect_ratio: '9:16' } as const;
    const order = { ...common, workspace: 'video', output_count: 1, duration: 10, resolution: '720p' } as const;
    const single = await client.submitOmbrix41(
      { ...order, business_mode: 'domestic', client_request_id: 'film-1' },
      omni,
    );
    // The form that batches send differs from that of the page: the duration is a text, the
    // resolution has a capital letter, and the photo is named in two fields.
    const line = { ...common, client_request_id: 'film-2', duration: '4', resolution: '1080P', urls: [photo] };
    await client.submitGeneration({ ...line, image_urls: [photo], params: { video_script: '镜头缓缓升起' } });
    // 10 seconds cost 500 and 4 seconds 200, so 50 a second at either resolution. These are
    // hundredths of a point: the quote for 10 seconds in the next test is 5.
    expect(service.state.records.charges.slice(-2).map(({ points, wallet }) => [points, wallet])).toEqual([
      [500, 'video'],
      [200, 'video'],
    ]);

    service.clock.advance(60_000);
    const { task_id } = single as { task_id: string };
    const { video_urls } = (await client.queryTask(task_id)) as { video_urls: [string] };
    // An MP4 file names its first box in bytes 4 to 7, and that name is `ftyp`.
    expect((await ask(service, video_urls[0])).bytes.toString('latin1', 4, 8)).toBe('ftyp');
  });

  test('has a price before it is ordered', async () => {
    const order = { ...film, model: 'video_google_omni', duration: 10, aspect_ratio: '9:16' };
    expect(await client.quoteGeneration(order)).toMatchObject({ allowed: true, estimated_points: 5 });
  });

  test('of a tier model takes the fields that its capability names', async () => {
    const order = { ...film, model_id: 'video_swift_fast_720p', client_request_id: 'film-3', image_urls: [photo] };
    const settings = { aspect_ratio: '1:1', resolution: '720p', client_no_video_input_spec: true };
    const submit = (duration: number) =>
      client.submitGeneration({ ...order, ...settings, duration, params: { capability_driven: true } });
    // Both calls carry the same request id, so this also shows that a refused order doesn't use
    // the id up: 13 seconds are turned down, then 5 are taken.
    await expect(submit(13)).rejects.toMatchObject({ status: 422 });
    expect(await submit(5)).toMatchObject({ charged_points: 3, status: 'submitted' });
  });
});
