/*
 * Checks the older road without any network: which body each model gets for a white background,
 * and which file name a photo's picture is saved under.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { olderWhiteBody, olderWhiteRequests, type WhiteOrder } from './white-requests.ts';

const address = 'https://up.example/p.png';
/**
 * The size is 4K so that models with a fixed size show that they ignore it, and the wishes have
 * spaces around them to show the trimming.
 */
const order: WhiteOrder = {
  apiClient: {} as ApiClient,
  session: null,
  businessMode: 'domestic',
  photos: [],
  requirements: ' 保温杯 ',
  model: 'image_nanoBanana2',
  tier: '4K',
  outputDir: 'D:\\out',
};

beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

test.each([
  ['image_nanoBanana2', { workspace: 'multi_image', size: '4K', aspectRatio: '1:1' }],
  ['image_gpt', { workspace: 'poster', size: '1024x1024' }],
  ['image_nanoBanana2_1', { workspace: 'white_bg', size: '2K', resolution: '2K' }],
  ['image_ombrix2_5', { workspace: 'white_bg', size: '2K', aspectRatio: '1:1' }],
])('%s draws a white background as it knows how', (model, body) => {
  // The address is handed in directly, so no upload runs and an empty client is enough.
  const sent = olderWhiteBody({ ...order, model }, 'r-1', address);
  expect(sent).toMatchObject({ ...body, model, output_count: 1, client_request_id: 'r-1', urls: [address] });
  expect(sent.prompt).toMatch(/不添加其他物品。补充要求：保温杯$/);
});

// The last case has 90 characters: 76 are kept, and the ending of 4 brings the name to exactly 80.
test.each([
  ['红色.帆布鞋.png', '红色.帆布鞋_白底图'],
  ['.png', 'material_白底图'],
  ['正面/侧面.png', '正面_侧面_白底图'],
  [`${'长'.repeat(90)}.png`, `${'长'.repeat(76)}_白底图`],
])('%s is saved as %s', (name, baseName) => {
  // Only the record is looked at; `body` is never called, so the photo isn't uploaded.
  const [request] = olderWhiteRequests({ ...order, photos: [new File([], name)] });
  expect(request?.task.saveAs?.baseName).toBe(baseName);
});
