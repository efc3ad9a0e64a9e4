/*
 * Times two functions of the page that run before a request is sent: the check of the capability
 * document and the building of request bodies. Both are called directly in this process, with no
 * browser or service, so there is nothing to clean up. The 100 requests are built once and shared
 * by all runs, which leaves only the calls themselves in the measured time.
 */
import { assertGenerationV2Capabilities } from '../../pages/core/contracts/generation-v2/capabilities/views.ts';
import { buildGenerationV2Body } from '../../pages/core/contracts/generation-v2/request/canonical-body.ts';
import { imageCapabilities } from '../../service/capability-document.ts';

/** What a batch costs the page before its first paid request leaves. Bare is reading and writing the same JSON. */
export function prepare() {
  const reply = JSON.stringify(imageCapabilities());
  // The page's check gets this one parsed document 100 times, while the bare side parses the text
  // anew each time and then visits every value.
  const document = JSON.parse(reply);
  const requests = Array.from({ length: 100 }, (_, index) => setOfTwelve(`request-${index}`));
  return {
    measurements: [
      {
        name: 'capability document compared 100 times',
        own: () => requests.map(() => assertGenerationV2Capabilities(document)),
        bare: () => requests.map(() => countValues(JSON.parse(reply))),
      },
      {
        name: '100 bodies for sets of 12 pictures',
        own: () => requests.map((request) => buildGenerationV2Body(request)),
        bare: () => requests.map((request) => JSON.stringify(request)),
      },
    ],
    cleanUp() {},
  };
}

/**
 * Counts a value and all that it contains, so that nothing parsed goes unread. For { a: [1, 2] }
 * that is 1 for the object, 1 for the list and 2 for the numbers, 4 in all. Null has the type of
 * an object, and so needs its own test.
 */
function countValues(value) {
  if (typeof value !== 'object' || value === null) return 1;
  return Object.values(value).reduce((count, entry) => count + countValues(entry), 1);
}

/**
 * The tokens in each item's references are those of the two assets below, and output_count is
 * taken from the items, so the parts of the body agree with each other.
 */
function setOfTwelve(id) {
  const items = Array.from({ length: 12 }, (_, index) => ({
    index: index + 1,
    image_type: '场景图',
    ratio: '3:4',
    references: ['@图片1', '@图片2'],
    prompt: '水杯放在木桌中央，自然光从左侧照入，背景是虚化的厨房，右上留白。'.repeat(10),
  }));
  return {
    model: 'image_gpt_2_5',
    business_mode: 'domestic',
    workspace: 'multi_image',
    client_request_id: id,
    task_type: 'ecommerce_set',
    output_count: items.length,
    input_mode: 'manual',
    assets: [
      { asset_id: 'asset-1', role: 'product', token: '@图片1' },
      { url: 'https://cdn.example.com/scene.png', role: 'scene', token: '@图片2' },
    ],
    mode: 'main_image_set',
    items,
  };
}
