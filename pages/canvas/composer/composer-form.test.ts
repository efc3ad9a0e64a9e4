/*
 * Checks what an image card offers, what the form keeps when the resolution or the model changes,
 * and how a price is worded. The functions are called directly on small handmade routes, without a
 * canvas or a page.
 */
import { expect, test } from 'vitest';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import type { CanvasGenerationForm, CanvasModelRoute } from '../settings/model-routes.ts';
import { composerChoices, withModel, withResolution } from './composer-form.ts';
import { modelPriceLabel } from './model-price.ts';

const image = canvasNode({ type: 'image' });

/**
 * The given fields are spread last, so a case names only what it is about.
 */
const form = (fields: Partial<CanvasGenerationForm>): CanvasGenerationForm => ({
  model: '',
  prompt: '',
  prompt_text: '',
  ratio: '',
  resolution: '',
  format: '',
  count: 1,
  image_refs: [],
  params: {},
  ...fields,
});

/** Its ratios depend on the resolution. */
const workflowModel: CanvasModelRoute = {
  key: 'image_gpt_2_5',
  enabled: true,
  workflows: [
    {
      id: 'poster',
      available: true,
      resolution_options: [
        { resolution: '1K', available: true, aspect_ratio_sizes: { '1:1': '1024x1024', '3:4': '768x1024' } },
        { resolution: '4K', available: true, aspect_ratio_sizes: { '16:9': '3840x2160' } },
      ],
    },
  ],
};

test('an image card offers only the ratios and sizes that sellers know, in their order', () => {
  // 8K and 5:4 are missing from the fixed lists for image cards and drop out. The rest follows the
  // order of those lists, not that of the route.
  const route = { key: 'plain', enabled: true, resolutions: ['8K', '2K', '1K'], aspect_ratios: ['5:4', '3:4', '1:1'] };
  expect(composerChoices(image, route, form({}))).toMatchObject({ ratios: ['1:1', '3:4'], resolutions: ['1K', '2K'] });
});

test('another resolution keeps the ratio when it can, and takes its own first one otherwise', () => {
  // The form starts with a pair that the model doesn't have: 3:4 exists at 1K, but 4K has only
  // 16:9.
  const chosen = form({ model: workflowModel.key, ratio: '3:4', resolution: '4K' });
  expect(withResolution(image, workflowModel, chosen, '1K').ratio).toBe('3:4');
  expect(withResolution(image, workflowModel, chosen, '4K').ratio).toBe('16:9');
});

test('another model keeps what it offers too, and begins with one picture', () => {
  const other = { key: 'other', enabled: true, resolutions: ['2K', '4K'], aspect_ratios: ['1:1', '3:4'] };
  // The node ran with 2K and 1:1 while the form says 4K and 3:4, so the result shows that the form
  // wins.
  const ran = canvasNode({ type: 'image', editor_state: { size: '2K', resolution: '2K', aspect_ratio: '1:1' } });
  const chosen = form({ model: workflowModel.key, prompt: '晨光', ratio: '3:4', resolution: '4K', count: 4 });
  const kept = { model: 'other', prompt: '晨光', ratio: '3:4', resolution: '4K', count: 1 };
  expect(withModel(ran, [workflowModel, other], chosen, 'other')).toMatchObject(kept);
  // The other model has no 1K. The expected 2K is both its first resolution and the one the node
  // ran with.
  const unknown = { ...chosen, resolution: '1K' };
  expect(withModel(ran, [workflowModel, other], unknown, 'other')).toMatchObject({ ...kept, resolution: '2K' });
});

test.each([
  ['the same model keeps it', 'image_gpt_2_5', 'high', 'high'],
  ['the same model lets go what it no longer offers', 'image_gpt_2_5', 'ultra', undefined],
  ['another model begins without one', 'other', 'high', undefined],
])('the quality: %s', (_case, key, quality, expected) => {
  // Both routes offer the same qualities, so in the last case 'high' is lost because the model
  // changed, not because it is missing there.
  const sharp = { enabled: true, request_fields: ['quality'], limits: { quality_options: ['standard', 'high'] } };
  const routes = [
    { ...workflowModel, ...sharp },
    { ...sharp, key: 'other' },
  ];
  const chosen = form({ model: workflowModel.key, params: { quality } });
  expect(withModel(image, routes, chosen, key)).toMatchObject({ model: key, params: { quality: expected } });
});

// A rate of 3 reads as 1.50 for each picture with the image model, while a film keeps its rate by
// the second. Without a rate, the label is taken from the charge rule if that names points per
// second.
test.each([
  ['1.50 点/张', { key: 'image_gpt_2_5', points_per_second: 3 }],
  ['0.8 点/秒', { key: 'film', points_per_second: 0.8 }],
  ['按 12 点/秒', { key: 'film', charge_rule: ' 生成成功后按 12 点/秒扣费 ' }],
  ['', { key: 'film', charge_rule: '按次扣费' }],
])('the price of a model reads "%s"', (label, route) => expect(modelPriceLabel(route)).toBe(label));
