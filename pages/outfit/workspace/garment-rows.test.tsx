import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { assetOf } from '../outfit-page.fixture.ts';
import { GarmentRows } from './garment-rows.tsx';

const garment = { id: 'a', assetId: 'a', name: '风衣', asset: assetOf('风衣') };

function Rows() {
  const [count, setCount] = useState(4);
  return (
    <>
      <GarmentRows
        noun="衣服"
        garments={[garment]}
        quantities={{ a: count }}
        disabled={false}
        onQuantity={(_id, next) => setCount(next)}
        onRemove={() => {}}
      />
      <output>{`共 ${count} 张`}</output>
    </>
  );
}

test.each([
  ['150', 4],
  ['2.5', 4],
  ['{Backspace}', 0],
  ['20{ArrowUp}', 21],
  ['99{ArrowUp}{ArrowUp}', 100],
])('typing %s leaves a count of %i', async (keys, count) => {
  render(<Rows />);
  const field = page.getByRole('textbox', { name: '风衣 的生成数量' });
  await userEvent.tripleClick(field);
  await userEvent.keyboard(keys);
  await expect.element(page.getByText(`共 ${count} 张`)).toBeVisible();
  await userEvent.keyboard('{Tab}');
  await expect.element(field).toHaveValue(String(count));
  await expect.element(page.getByText(`共 ${count} 张`)).toBeVisible();
});
