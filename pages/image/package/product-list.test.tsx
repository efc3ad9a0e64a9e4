import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { createPackageForm } from './package-form.ts';
import type { PackageWork } from './package-work.ts';
import { ProductList } from './product-list.tsx';

test('清空列表 asks only where a product name was typed, and who says no keeps all', async () => {
  const form = createPackageForm(() => undefined);
  const work = { show: () => undefined, forgetRows: () => undefined } as unknown as PackageWork;
  const names = () => form.state.getState().products.map(({ name }) => name);
  const photos = ['杯子.png', 'IMG_2.png'].map((name) => new File(['photo'], name, { type: 'image/png' }));
  render(
    <Layer>
      <ProductList work={work} form={form} isLocked={false} />
    </Layer>,
  );
  const clear = page.getByRole('button', { name: '清空列表' });
  form.addProducts(photos);
  await clear.click();
  await expect.poll(names).toEqual([]);

  form.addProducts(photos);
  await page.getByLabelText('商品名').last().fill('保温杯');
  await clear.click();
  const question = page.getByRole('dialog', { name: '清空列表？' });
  await question.getByRole('button', { name: '取消' }).click();
  await expect.element(question).not.toBeInTheDocument();
  expect(names()).toEqual(['杯子', '保温杯']);
  await clear.click();
  await question.getByRole('button', { name: '清空', exact: true }).click();
  await expect.poll(names).toEqual([]);
});
