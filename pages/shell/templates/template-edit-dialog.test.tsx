/*
 * Checks that the edit dialog neither loses typed text by accident nor accepts text that a save
 * would miss. The dialog runs in a real Layer with a client that has only the methods a test
 * needs, and onClose is a mock. Closing is therefore seen as a call, while the dialog itself stays
 * on the page.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { normalizeTemplateRecord, type TemplateRecord } from '../../forms/templates/template-record.ts';
import type { TemplateClient } from '../../forms/templates/template-requests.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { TemplateEditDialog } from './template-edit-dialog.tsx';

const name = page.getByLabelText('模板名称');

function show(client: Partial<TemplateClient>) {
  const template = normalizeTemplateRecord({ id: 'T1', name: '夏季主图', revision: 1 }) as TemplateRecord;
  const onClose = vi.fn();
  render(
    <Layer>
      <TemplateEditDialog template={template} client={client as TemplateClient} onClose={onClose} />
    </Layer>,
  );
  return onClose;
}

test('what was typed is not lost by a slip of the hand', async () => {
  const onClose = show({});
  // Nothing has been edited yet, so Escape closes without a question.
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);

  await name.fill('秋季主图');
  await userEvent.keyboard('{Escape}');
  await page.getByRole('button', { name: '继续编辑' }).click();
  await expect.element(name).toHaveValue('秋季主图');
  await userEvent.keyboard('{Escape}');
  // Still the one call from before the edit: the second and third Escape have only raised the
  // question.
  expect(onClose).toHaveBeenCalledOnce();
  await page.getByRole('button', { name: '仍然关闭' }).click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(2);
});

test('nothing can be typed that the save under way or just done would leave out', async () => {
  // Does nothing until updateTemplate is called; from then on it resolves that save.
  let answer = (_reply: object) => {};
  show({ updateTemplate: () => new Promise((resolve) => (answer = resolve)) });
  const area = page.getByLabelText('提示词区域 4');
  // Keys go to both fields, and neither may take them: the name keeps its filled text and the area
  // stays empty.
  async function typeOn() {
    for (const field of [name, area]) {
      await field.click();
      await userEvent.keyboard('白底');
    }
    await expect.element(name).toHaveValue('秋季主图');
    await expect.element(area).toHaveValue('');
  }
  await name.fill('秋季主图');
  await page.getByRole('button', { name: '保存修改' }).click();
  await expect.element(page.getByRole('button', { name: '保存中' })).toBeVisible();
  await typeOn();
  answer({});
  await expect.element(page.getByText('模板已保存')).toBeVisible();
  // The timer may call onClose meanwhile, but the mock removes nothing, so the fields are still
  // there to type into.
  await typeOn();
});
