/*
 * Runs the whole panel in a browser and checks what it shows, what it writes to the draft and what
 * a submit passes on. The tests share one submit spy and one set of default props, and they find
 * fields by the labels that a seller sees. Between them they follow the form from a stored draft,
 * from untouched selections, from an applied template and from the tiers that the service offers.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { createRuntime } from '../../core/tasks/run-steps.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { loadFormDraft, saveFormDraft } from '../form-drafts.ts';
import { announceTemplateChange, applySavedTemplateToCurrentDraft } from '../templates/apply-template.ts';
import { normalizeTemplateRecord, type TemplateRecord } from '../templates/template-record.ts';
import type { MotherImageStatus } from './mother-image.ts';
import { PromptFieldsPanel, type PromptFieldsPanelProps } from './prompt-fields-panel.tsx';

const submitted = vi.fn();
beforeEach(() => {
  // The tests read lastCall, which could otherwise still be the submit of an earlier test.
  submitted.mockClear();
  beginAccountScope({ actor_user_id: 7 });
});

/**
 * The defaults stand for a domestic product page with image_gpt. Props are spread last, so a test
 * names only what differs.
 */
const show = (props: Partial<PromptFieldsPanelProps>) =>
  render(
    <PromptFieldsPanel
      apiClient={{ fetchFeaturePermissions: async () => ({}), quoteGeneration: vi.fn() }}
      loggedIn
      page="product"
      businessMode="domestic"
      detailCount={9}
      imageModel="image_gpt"
      videoModel="video_google_omni"
      runtime={createRuntime()}
      outputDir="D:\out"
      onOutputDirChange={() => undefined}
      onSubmit={submitted}
      {...props}
    />,
  );
/**
 * Kept in document order, so that a test can check the sequence of the fields as well as their
 * presence.
 */
const labels = () => [...box.querySelectorAll('label')].map((label) => label.textContent);
const field = (label: string) => screen.getByLabelText(label, { exact: true });

test('the fast model asks for one prompt where the draft left it to the service', async () => {
  // Neither stored value is on offer here: the fast form has no automatic mode, and its ratios are
  // 1:1, 3:4 and 9:16, so 16:9 gives way to the start value 1:1.
  saveFormDraft('product', 'domestic', {
    param_product_prompt_mode_提示词模式: 'AI智能匹配',
    param_1_输出比例: '16:9',
  });
  show({ imageModel: 'image_gpt_fast' });
  await expect.element(field('提示词模式')).toHaveValue('综合填写');
  await expect.element(field('输出比例')).toHaveValue('1:1');
  expect(labels()).toContain('主图综合提示词');
  expect(field('提示词模式').element().textContent).not.toContain('AI智能匹配');
  // The replaced mode must reach the draft too, not just the selection.
  expect(loadFormDraft('product', 'domestic').params.param_product_prompt_mode_提示词模式).toBe('综合填写');
});

test('a detail page leaves the prompts to the service until the seller writes them', async () => {
  show({ page: 'detail', businessMode: 'crossBorder' });
  await expect.element(field('生成方式')).toHaveValue('AI全自动匹配');
  // Platform and languages come first because of the crossBorder market. No scheme prompt may
  // stand between the mode and the sizes while the mode is automatic.
  const before = ['目标平台', '目标语言', '自定义语言', '商品名称 / 类型', '生成方式'];
  expect(labels()).toEqual([...before, '分辨率', '输出比例', '输出目录']);
  await field('生成方式').selectOptions('自由填写提示词');
  // Just one of the nine prompts is filled, and the blank ones must leave no trace in the text
  // that is sent.
  await field('详情页方案9提示词').fill('细节特写');
  await screen.getByRole('button', { name: /开始生成/ }).click();
  // Platform and ratio were never touched, yet their start values are expected among the params.
  expect(submitted.mock.lastCall?.[0]).toMatchObject({
    prompt: '细节特写',
    params: { param_cross_platform_目标平台: 'Amazon', param_detail_ratio_输出比例: '3:4' },
  });
});

test('an applied template fills the form; one for the other market leaves it alone', async () => {
  show({});
  await expect.element(field('提示词模式')).toHaveValue('分开控制');
  // Keeps the element itself: if the form were mounted anew, this node would leave the page and
  // isConnected would turn false.
  const typed = field('主图方案1提示词').element();
  announceTemplateChange({ page: 'product', businessMode: 'crossBorder' });
  const template = normalizeTemplateRecord({ id: 't', name: 't', payload: { prompt: '海边' } }) as TemplateRecord;
  // Nothing on screen should change, so there is nothing to wait for; the pause gives an unwanted
  // remount time to happen.
  await new Promise((pause) => setTimeout(pause, 20));
  expect(typed.isConnected).toBe(true);

  // Page and market match this time, so the form is mounted again and reads the draft. The single
  // prompt of the template brings up the combined field.
  applySavedTemplateToCurrentDraft('product', 'domestic', template);
  await expect.element(field('主图综合提示词')).toHaveValue('海边');
  await screen.getByRole('button', { name: /开始生成/ }).click();
  expect(submitted.mock.lastCall?.[0]).toMatchObject({ prompt: '海边' });
});

test('a tier without a size for the ratio is never lowered: nothing can be sent', async () => {
  const tier = (value: string, ratios: string[]) => ({
    value,
    label: value,
    disabled: false,
    disabledReason: '',
    aspectRatioSizes: Object.fromEntries(ratios.map((ratio) => [ratio, '2048x2048'])),
    ratioOptions: ratios.map((ratio) => ({ value: ratio, label: ratio })),
  });
  // Only 1K has a size for 3:4, the ratio that a detail page starts with, so sending is possible
  // at first and blocked at 4K.
  const status: MotherImageStatus = {
    resolutionOptions: [tier('1K', ['1:1', '3:4']), tier('4K', ['1:1'])],
    resolution: '1K',
    disabled: false,
    message: '1.50 点/张',
    submitLabel: '开始生成（1.50 点）',
    onResolutionChange: vi.fn(),
  };
  const detail = { page: 'detail', imageModel: 'image_gpt_2_5' };
  show({ ...detail, gpt25Status: status });
  const send = screen.getByRole('button', { name: '开始生成（1.50 点）' });
  await expect.element(send).toBeEnabled();
  await field('母图清晰度').selectOptions('4K');
  // The panel only reports the new tier. Its value belongs to the caller, so the test passes 4K
  // back in with a second show.
  expect(status.onResolutionChange).toHaveBeenCalledWith('4K');
  show({ ...detail, gpt25Status: { ...status, resolution: '4K' } });
  await expect.element(send).toBeDisabled();
  await expect.element(field('输出比例')).toHaveValue('3:4');
  await expect.element(screen.getByText('当前清晰度不支持此比例，请重新选择比例；不会自动降低清晰度。')).toBeVisible();
});
