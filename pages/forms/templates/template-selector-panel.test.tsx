/*
 * Drives the template panel in a real browser beside a prompt field, with a service that refuses
 * each call. The tests save the prompt under a name, choose the template again, and compare the
 * field, the stored templates and the form draft. They also change the library from outside the
 * panel and expect the select to follow.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { DraftBoundTextarea } from '../draft-bound-field.tsx';
import { loadFormDraft } from '../form-drafts.ts';
import { setTemplateLibraryUnlocked, setTemplateLock } from './template-lock.ts';
import type { TemplateClient } from './template-requests.ts';
import { TemplateSelectorPanel } from './template-selector-panel.tsx';
import { loadSavedTemplates, writeSavedTemplates } from './template-store.ts';

/**
 * Without a connection a save can only land on this computer, which is why the expected message
 * ends in 云端稍后同步.
 */
const noService = () => Promise.reject(new Error('no connection'));
const apiClient: TemplateClient = {
  listTemplates: noService,
  createTemplate: noService,
  updateTemplate: noService,
  deleteTemplate: noService,
};

// The second layer is inactive and holds a filled prompt. Saving must pass it over, or the first
// test would not be told that the form has nothing to save.
beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
  render(
    <>
      <Layer>
        <DraftBoundTextarea page="product" businessMode="domestic" name="prompt_主图综合提示词" label="提示词" />
        <TemplateSelectorPanel page="product" businessMode="domestic" apiClient={apiClient} />
      </Layer>
      <Layer active={false}>
        <input name="prompt_另一页" defaultValue="别的提示词" />
        <input name="phone" defaultValue="13800138000" />
      </Layer>
    </>,
  );
});

const prompt = page.getByLabelText('提示词');
/**
 * Exact, because the open dialog has a field labelled 模板名称, which a loose match would find too.
 */
const choice = page.getByLabelText('模板', { exact: true });

async function save(name: string) {
  await page.getByText('保存模板').click();
  await page.getByPlaceholder('模板名称').fill(name);
  // The dialog closes with it. The browser's driver may not have heard of its click by then, and would look for the button.
  await expect.element(page.getByText('确认保存')).toBeEnabled();
  // It has to bubble, since React listens at the root and not on the button.
  page
    .getByText('确认保存')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }));
}

test('the form in use becomes a template, which fills it again', async () => {
  await save('空表单');
  await expect.element(page.getByText('当前没有可保存的提示词内容，请先填写提示词后再保存模板')).toBeVisible();
  await page.getByText('取消').click();

  await prompt.fill('白底棚拍');
  // With the timeouts held, the dialog cannot close before the success message has been seen.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await save('棚拍');
  await expect.element(page.getByText('已保存：棚拍，云端稍后同步')).toBeVisible();
  // runAllTimers returns a truthy value, so each poll fires the closing timer and then looks for
  // the dialog.
  await expect.poll(() => vi.runAllTimers() && document.querySelector('[role=dialog]')).toBeNull();
  const [template] = loadSavedTemplates();
  expect(template).toMatchObject({
    payload: { prompt_主图综合提示词: '白底棚拍' },
    assetScope: ['场景图', '模特图'],
    protectedTemplate: true,
  });

  await prompt.fill('海边');
  await choice.selectOptions('棚拍');
  await expect.element(prompt).toHaveValue('白底棚拍');
  // A chosen template also locks the values it filled in, and 不使用模板 releases them.
  expect(loadFormDraft('product', 'domestic').locked).toMatchObject({ prompt_主图综合提示词: '白底棚拍' });
  await choice.selectOptions('不使用模板');
  expect(loadFormDraft('product', 'domestic').locked).toEqual({});
});

test('the choice follows the library and its lock', async () => {
  await expect.element(choice).toHaveTextContent('暂无可用模板');
  await prompt.fill('白底棚拍');
  await save('棚拍');
  await choice.selectOptions('棚拍');
  // Written past the panel: the event that the store sends is what tells the select.
  writeSavedTemplates([]);
  await expect.element(choice).toHaveTextContent('暂无可用模板');

  await setTemplateLock('abcdef');
  setTemplateLibraryUnlocked(false);
  await expect.element(choice).toBeDisabled();
  await expect.element(choice).toHaveTextContent('模板库已锁定');
  setTemplateLibraryUnlocked(true);
  await expect.element(choice).toBeEnabled();
});
