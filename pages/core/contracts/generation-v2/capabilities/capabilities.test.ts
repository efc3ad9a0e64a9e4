/*
 * Runs the readers of the service's capability document against two fixtures, one without
 * resolution tiers and one with them. Most cases take a fixture, change one place by its path and
 * expect either the same result or a refusal with an exact text for the customer. First comes the
 * check of the whole document, then the narrower check for the video model, and after that what
 * pages ask for: a model and workflow, tiers, sizes, counts and prices. The fixtures are shared by
 * all cases, so a change has to be made on a copy.
 */
import { describe, expect, test } from 'vitest';
import { type Fields, isRecord } from '../../../base/read-first.ts';
// Both documents are written from the service's contract, not built by this program, so that its own mistakes show.
import standard from './capabilities.fixture.json';
import withTiers from './capabilities-tiers.fixture.json';
import {
  generationV2EcommerceCountOptions,
  generationV2ImagePriceLabel,
  generationV2ImageResolutionOptions,
  requireGenerationV2ImageSelection,
} from './options.ts';
import {
  assertGenerationV2Capabilities,
  assertMinimaxH3V2Capabilities,
  requireGenerationV2Capability,
  requireGenerationV2EcommerceManualCapability,
} from './views.ts';

/**
 * One text for every document that doesn't match the contract, whatever the fault. Cases that
 * expect it prove that a document is refused, not which rule refused it.
 */
const unknownContract = '服务器能力合同无法识别或不完整，当前模型暂不可用，请稍后重试';

/** A copy with one value replaced, or removed when it is undefined. List entries are found by their id or model. */
function changed(source: object, path: string, value: unknown): Fields {
  // The clone is deep, so replacing a nested value leaves the imported fixture as it was for the
  // next case.
  const copy: Fields = structuredClone({ ...source });
  const keys = path.split('/');
  const last = keys.pop() ?? '';
  // Walks down to the object that holds the last key. For "models/image_gpt_2_5/available" it goes
  // to the list, then to the entry whose model has that name, and `available` is left to be set.
  const holder = keys.reduce<unknown>((place, key) => {
    if (!Array.isArray(place)) return isRecord(place) ? place[key] : undefined;
    // A key that names no entry is tried as a position in the list.
    return place.find((entry) => [entry.id, entry.model, entry.resolution].includes(key)) ?? place[Number(key)];
  }, copy);
  // Without this a misspelt path would leave the document unchanged, or fail with an error that
  // doesn't tell which path was wrong.
  if (!isRecord(holder)) throw new Error(`nothing at ${path}`);
  // The key itself has to go: a key that is present with the value undefined isn't the same as a
  // missing field.
  if (value === undefined) delete holder[last];
  else holder[last] = value;
  return copy;
}

/** Every list turned round, and every schema explained. */
function turnedRound(value: unknown): unknown {
  // Turns the inner lists as well as the outer one, so acceptance can't depend on the order at any
  // depth. Keys of objects keep their order.
  if (Array.isArray(value)) return value.map(turnedRound).reverse();
  if (!isRecord(value)) return value;
  const copy = Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, turnedRound(entry)]));
  // Whatever has a `type` is taken for a schema and gets two explaining texts, which the check has
  // to overlook.
  return 'type' in value ? { ...copy, description: '说明', label: '名称' } : copy;
}

/**
 * Paths for `changed`; the second part is found by the entry's `model`, so they hold in whatever
 * order the models are listed.
 */
const image = 'models/image_gpt_2_5';
const video = 'models/video_minimax_h3';

describe('the whole document', () => {
  // Marks what may vary without closing the service: tiers, the number of models, order,
  // explanations and further limits. The case of the video model alone relies on the image model
  // being first in the fixture.
  test.each([
    ['without tiers', standard],
    ['with tiers', withTiers],
    ['of the video model alone', { ...standard, models: standard.models.slice(1) }],
    ['in another order and with explanations', { ...withTiers, models: turnedRound(withTiers.models) }],
    ['with further limits', changed(standard, `${image}/limits/per_minute`, 5)],
    ['with a translated workflow', changed(standard, `${image}/workflows/poster/input_schema/label`, 'Poster')],
  ])('is accepted %s', (_, document) => {
    // The very same object comes back, neither copied nor trimmed.
    expect(assertGenerationV2Capabilities(document)).toBe(document);
  });

  const tier = 'resolution_options/2K';
  // Each case alters a single place of a document that is accepted above, so the refusal must come
  // from that place. Some cases mark the edge of a tolerance: `label` beside a schema is an
  // explanation and may change, but `label` under `properties` is a real field and may not.
  test.each([
    ['the version is a text', changed(standard, 'contract_version', '2')],
    ['success is missing', changed(standard, 'success', undefined)],
    ['there are no models', changed(standard, 'models', [])],
    ['a model comes twice', changed(standard, 'models', [standard.models[1], standard.models[1]])],
    ['a third model is listed', changed(standard, `${video}/model`, 'video_other')],
    ['the video model differs', changed(standard, `${video}/limits/points_per_second`, '2.00')],
    ['a path differs', changed(standard, `${image}/submit_path`, '/client/generation-v3/submit')],
    ['a field is called label', changed(standard, `${image}/field_schema/image_refs/items/properties/label`, {})],
    ['a pixel size differs', changed(standard, `${image}/aspect_ratio_sizes/3:4`, '768x1024')],
    ['no reason is given', changed(standard, `${image}/workflows/poster/disabled_reason`, undefined)],
    ['an unavailable one has no reason', changed(standard, `${image}/workflows/poster/available`, false)],
    ['a workflow has another workspace', changed(standard, `${image}/workflows/sku_image/workspace`, 'poster')],
    [
      'a field is new',
      changed(standard, `${image}/workflows/poster/input_schema/properties/seed`, { type: 'integer' }),
    ],
    [
      'a limit is wider',
      changed(standard, `${image}/workflows/ecommerce_set/input_schema/properties/analysis_id/maxLength`, 90),
    ],
    [
      'other fields are allowed',
      changed(standard, `${image}/workflows/detail/input_schema/additionalProperties`, undefined),
    ],
    ['a workflow has tiers of its own', changed(standard, `${image}/workflows/poster/resolution_options`, [])],
    ['posters can be manual', changed(standard, `${image}/workflows/poster/input_modes`, ['analysis', 'manual'])],
    ['the manual mode is not named', changed(standard, `${image}/workflows/ecommerce_set/input_modes`, undefined)],
    [
      'the manual fields are missing',
      changed(standard, `${image}/workflows/ecommerce_set/manual_input_schema`, undefined),
    ],
    ['the tiers are empty', changed(standard, `${image}/resolution_aspect_ratio_sizes`, null)],
    ['a tier says more', changed(withTiers, `${image}/workflows/white_bg/${tier}/price`, '1.50')],
    ['a tier is named twice', changed(withTiers, `${image}/workflows/white_bg/${tier}/resolution`, '1K')],
    ['a tier without a price is open', changed(withTiers, `${image}/workflows/sku_image/${tier}/available`, true)],
  ])('is refused when %s', (_, document) => {
    expect(() => assertGenerationV2Capabilities(document)).toThrow(unknownContract);
  });
});

test('the video model stays usable while the image contract changes', () => {
  const newImages = changed(standard, `${image}/workflows/poster/input_schema`, {});
  // The image model is cut out and the rest of the document stays. The image contract is broken
  // only for image callers, as the next line shows.
  expect(assertMinimaxH3V2Capabilities(newImages)).toEqual({ ...standard, models: standard.models.slice(1) });
  expect(() => generationV2ImagePriceLabel(newImages, 'poster')).toThrow(unknownContract);

  // The narrower check is still strict about the video model, and it also looks at the names on
  // the image side: another model name or a workflow id with a leading space is refused. The
  // document with tiers passes the full check above but not this one.
  const refused = [
    changed(standard, `${video}/field_schema/duration/maximum`, 20),
    changed(standard, `${video}/workflows`, []),
    changed(standard, `${image}/model`, 'image_other'),
    changed(standard, `${image}/workflows/poster/id`, ' poster'),
    withTiers,
  ];
  for (const document of refused) expect(() => assertMinimaxH3V2Capabilities(document)).toThrow(unknownContract);
});

describe('asking for a model and a workflow', () => {
  // The reason is a blank, so asking for this model has to fall back to a general text.
  const closedModel = changed(changed(standard, `${image}/available`, false), `${image}/disabled_reason`, ' ');
  const poster = `${image}/workflows/poster`;
  // The spaces around the reason are there to be trimmed: the customer's text below has none.
  const closedPoster = changed(
    changed(standard, `${poster}/available`, false),
    `${poster}/disabled_reason`,
    ' 维护中 ',
  );

  // The closed model is asked for a workflow that doesn't exist, and the answer is still that the
  // model is closed: the model is judged before the workflow. A workflow missing from an open
  // model gives the general contract text.
  test.each([
    ['image_gpt_2_5', 'poster', standard, undefined],
    ['video_minimax_h3', 'video', standard, undefined],
    ['image_gpt_2_5', 'product_main_fast', standard, unknownContract],
    ['image_gpt_2_5', 'multi_image', withTiers, unknownContract],
    ['video_minimax_h3', 'video', withTiers, unknownContract],
    ['image_gpt_2_5', 'nothing', closedModel, '该模型尚未开放，请稍后重试'],
    ['image_gpt_2_5', 'poster', closedPoster, '维护中'],
  ])('%s for %s', (model, workflow, document, refusal) => {
    const ask = () => requireGenerationV2Capability(document, model, workflow).model;
    // Given an Error, `toThrow` compares the whole message; given a string, it would accept any
    // message that contains it.
    if (refusal) expect(ask).toThrow(new Error(refusal));
    else expect(ask()).toBe(model);
  });

  test('a closed model closes its tiers, with a reason of their own when it gives none', () => {
    // The closed tier keeps its ratios and sizes and is only marked as disabled. Its fallback
    // reason speaks of the tier, so it differs from the one for the model.
    expect(generationV2ImageResolutionOptions(closedModel, 'white_bg')).toEqual([
      {
        value: '1K',
        label: '1K',
        disabled: true,
        disabledReason: '该档位暂不可用',
        aspectRatioSizes: { '1:1': '1024x1024' },
        ratioOptions: [{ value: '1:1', label: '1:1' }],
      },
    ]);
    // A reason that the workflow does give is passed on to its tiers.
    expect(generationV2ImageResolutionOptions(closedPoster, 'poster')[0]).toMatchObject({ disabledReason: '维护中' });
  });
});

test('tiers are offered as the service lists them', () => {
  // Squeezes each tier into its name, its number of ratios and its reason. An open tier has an
  // empty reason, hence the space at the end of "1K 15 ".
  const options = (workflow: string) =>
    generationV2ImageResolutionOptions(withTiers, workflow).map(
      ({ value, disabledReason, ratioOptions }) => `${value} ${ratioOptions.length} ${disabledReason}`,
    );
  expect(options('ecommerce_set')).toEqual(['1K 15 ', '2K 13 ', '4K 13 ']);
  // Tiers without a price stay in the list with no ratios and a reason, so that the page can show
  // them as closed.
  expect(options('sku_image')).toEqual(['1K 15 ', '2K 0 该档位价格待定', '4K 0 该档位价格待定']);
  expect(options('buyer_show')).toEqual(['1K 10 ', '2K 10 ', '4K 10 ']);
  // A document without tiers still yields an option, here with 15 ratios where the one with tiers
  // has 10.
  expect(generationV2ImageResolutionOptions(standard, 'buyer_show')[0]?.ratioOptions).toHaveLength(15);
});

test.each([
  ['ecommerce_set', '2K', '3:4', '1728x2304', undefined],
  ['ecommerce_set', '8K', '3:4', '1728x2304', '当前工作流不支持所选分辨率，请重新选择'],
  ['ecommerce_set', '2K', '1:3', '688x2048', '当前工作流的分辨率、比例与像素尺寸不一致，请重新选择'],
  ['ecommerce_set', '4K', '1:1', '2048x2048', '当前工作流的分辨率、比例与像素尺寸不一致，请重新选择'],
  ['ecommerce_set', '4K', undefined, undefined, '当前工作流的分辨率、比例与像素尺寸不一致，请重新选择'],
  ['sku_image', '2K', '1:1', '2048x2048', '该档位价格待定'],
])('%s at %s with %s as %s', (workflow, resolution, ratio, size, refusal) => {
  // The two similar names carry different things: `aspect_ratio` is the ratio, such as 3:4, and
  // `aspectRatio` is the pixel size, such as 1728x2304. Tier, ratio and size must fit together.
  // Leaving both out is a mismatch too, and a closed tier answers with its own reason instead of
  // the mismatch text.
  const selection = { resolution, aspect_ratio: ratio, aspectRatio: size };
  const choose = () => requireGenerationV2ImageSelection(withTiers, workflow, selection).value;
  if (refusal) expect(choose).toThrow(new Error(refusal));
  else expect(choose()).toBe(resolution);
});

// The same workflow differs between the fixtures: one allows each count from 1 to 12 and prompts
// by hand, the other four counts and no manual mode. Neither may be assumed without asking the
// document.
test('sets: how many pictures, and whether prompts may be written by hand', () => {
  expect(generationV2EcommerceCountOptions(standard)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]);
  expect(generationV2EcommerceCountOptions(withTiers)).toEqual([4, 6, 9, 12]);
  expect(requireGenerationV2EcommerceManualCapability(standard).id).toBe('ecommerce_set');
  expect(() => requireGenerationV2EcommerceManualCapability(withTiers)).toThrow(
    '服务端尚未开放Ombrix3.5套图手动提示词',
  );
});

test('pictures that are cut apart are paid for once', () => {
  const labels = ['poster', 'product_main', 'detail', 'buyer_show'].map((workflow) =>
    generationV2ImagePriceLabel(standard, workflow),
  );
  // Of these four workflows only the poster has the bare price; the other three add that cutting
  // the mother picture apart costs nothing more.
  expect(labels).toEqual(['1.50 点/张', ...Array(3).fill('1.50 点/张母图，裁切不另计')]);
});
