/*
 * Runs the product list in a browser with a real package form behind it and a stub for the work.
 * The tests click and type as a seller does, then read the names back from the form's state, so
 * they check which products are kept.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button, Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { createPackageForm } from './package-form.ts';
import type { PackageWork } from './package-work.ts';
import { ProductList } from './product-list.tsx';

/**
 * The cast hides that the stub has two methods only: a list that calls another one of `work` fails
 * here at run time. `add` is handed out so that a test can fill the list again after clearing it.
 */
function open(...photos: string[]) {
  const form = createPackageForm(() => undefined);
  const work = { show: () => undefined, forgetRows: () => undefined } as unknown as PackageWork;
  const add = () => form.addProducts(photos.map((name) => new File(['photo'], name, { type: 'image/png' })));
  add();
  render(
    <Layer>
      <ProductList work={work} form={form} isLocked={false} />
      <Button>下一步</Button>
    </Layer>,
  );
  return { add, names: () => form.state.getState().products.map(({ name }) => name) };
}

test('清空列表 asks only where a product name was typed, and who says no keeps all', async () => {
  const { add, names } = open('杯子.png', 'IMG_2.png');
  const clear = page.getByRole('button', { name: '清空列表' });
  await clear.click();
  // No question had to be answered: a name that came from the file doesn't count as typed.
  await expect.poll(names).toEqual([]);

  add();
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

test('quick clicks take no product whose name was typed, but the one that they began with', async () => {
  const { names } = open('杯子.png', 'IMG_2.png', '鞋子.png', '台灯.png');
  await page.getByLabelText('商品名').nth(1).fill('渔夫帽');
  const remove = page.getByRole('button', { name: '删除商品图' }).first();
  // The first click removes 杯子. The other two meet 渔夫帽, whose name was typed, and leave it.
  await remove.tripleClick();
  await expect.poll(names).toEqual(['渔夫帽', '鞋子', '台灯']);
  pressElsewhere();
  // A new beginning, so its first click may take 渔夫帽. The second takes 鞋子, which only has the name
  // of its file.
  await remove.dblClick();
  await expect.poll(names).toEqual(['台灯']);
});

test('who types one name after the other with Tab loses none, and Shift+Tab still reaches the bins', async () => {
  const { names } = open('杯子.png', 'IMG_2.png');
  await page.getByLabelText('商品名').first().click();
  await userEvent.keyboard(' 白色{Tab}Steel thermos{Tab}');
  await expect.element(page.getByRole('button', { name: '下一步' })).toHaveFocus();
  expect(names()).toEqual(['杯子 白色', 'Steel thermos']);
  // Shift+Tab goes back from the button to the last bin, and the space presses it.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift} ');
  await expect.poll(names).toEqual(['杯子 白色']);
});
