/*
 * Renders the whole parameter form in a browser and follows values from the saved draft through
 * the fields to the submit callback. The second test changes models and pages by rendering again,
 * which makes the form start anew with other options. Field names in the expectations contain the
 * position in the field list, so they change when a field is added or moved.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { createRuntime } from '../../core/tasks/run-steps.ts';
import { render } from '../../ui/render.fixture.ts';
import { loadFormDraft, saveFormDraft } from '../form-drafts.ts';
import { ParameterFields } from './parameter-fields.tsx';

beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

const submitted = vi.fn();

function show(page: string, businessMode: BusinessMode, models: { image?: string; video?: string } = {}) {
  render(
    <ParameterFields
      apiClient={{ fetchFeaturePermissions: async () => ({}), quoteGeneration: vi.fn() }}
      loggedIn
      page={page}
      businessMode={businessMode}
      imageModel={models.image ?? 'image_gpt'}
      videoModel={models.video ?? 'video_google_omni'}
      runtime={createRuntime()}
      outputDir="D:\out"
      onOutputDirChange={() => undefined}
      onSubmit={submitted}
    />,
  );
}

/**
 * Matched by part of its name, because the button's label also carries the estimated price.
 */
const submit = () => screen.getByRole('button', { name: /开始生成/ }).click();

test('what was typed is kept as the draft and sent; the template wins', async () => {
  // The same field has a draft value and a template value; the form has to start with the
  // template's.
  saveFormDraft(
    'detail',
    'crossBorder',
    { param_0_商品名称: '旧' },
    { 自定义提示词: '海边', param_0_商品名称: '模板名' },
  );
  show('detail', 'crossBorder');
  await expect.element(screen.getByLabelText('商品名称')).toHaveValue('模板名');
  await screen.getByLabelText('商品名称').fill('保温杯');
  // Picked by its visible label, while the draft below gets the option's value, Deutsch.
  await screen.getByLabelText('目标语言').selectOptions('德语');
  const { params } = loadFormDraft('detail', 'crossBorder');
  expect(params).toMatchObject({ param_0_商品名称: '保温杯', param_6_目标语言: 'Deutsch' });
  expect(Object.keys(params).join()).not.toContain('输出目录');

  await submit();
  // Ten cross-border fields take places 0 to 9, so the ratio is param_10, and 3:4 is its start on
  // the detail page.
  expect(submitted).toHaveBeenLastCalledWith({
    params: expect.objectContaining({
      param_0_商品名称: '保温杯',
      prompt_自定义提示词: '海边',
      param_10_输出比例: '3:4',
    }),
    locked: expect.objectContaining({ prompt_自定义提示词: '海边' }),
    prompt: '海边',
  });
});

test('price, size and offers follow the models, and a choice that left the list is not sent', async () => {
  show('poster', 'domestic', { image: 'image_nanoBanana2_1' });
  await expect.element(screen.getByRole('button', { name: /预计 0.50 点/ })).toBeVisible();
  await screen.getByLabelText('分辨率').selectOptions('4K');
  await screen.getByLabelText('输出比例').selectOptions('8:1');
  await expect.element(screen.getByRole('button', { name: /预计 0.80 点/ })).toBeVisible();

  // The default model doesn't offer 8:1 here, so the form falls back to the field's own start,
  // 1:1.
  show('poster', 'domestic');
  await expect.element(screen.getByLabelText('输出比例')).toHaveValue('1:1');

  show('video', 'domestic');
  const duration = screen.getByLabelText('视频时长');
  await expect.element(duration).toHaveValue('10');
  expect([...(duration.element() as HTMLSelectElement).options].map(({ value }) => value)).toEqual([
    '4',
    '6',
    '8',
    '10',
  ]);
});
