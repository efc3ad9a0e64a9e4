/*
 * Runs the garment rows in a real browser and types into their number fields. One group checks
 * which count is left after odd input, the other that Tab leads from number to number.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { assetOf } from '../outfit-page.fixture.ts';
import { GarmentRows } from './garment-rows.tsx';

const garment = { id: 'a', assetId: 'a', name: '风衣', asset: assetOf('风衣') };

/**
 * Holds the count in state, as a page would, so each accepted keystroke comes back to the field as
 * its new value.
 */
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

// Every case starts from 4. Typing 150 passes through 1 and 15, then falls back to 4, not to 15.
// An emptied field counts as 0, and the arrow stops at 100.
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
  // Leaving the field must not change the number again.
  await userEvent.keyboard('{Tab}');
  await expect.element(field).toHaveValue(String(count));
  await expect.element(page.getByText(`共 ${count} 张`)).toBeVisible();
});

test('numbers that are typed with Tab between them go to one piece after the other', async () => {
  const garments = ['风衣', '毛衣', '长裙'].map((name) => ({ ...garment, id: name, name }));
  // A `Map` keeps a key's place when its value is set anew, so the values read out in row order.
  const ordered = new Map(garments.map(({ id }) => [id, 1]));
  const removed: string[] = [];
  render(
    <GarmentRows
      noun="衣服"
      garments={garments}
      quantities={Object.fromEntries(ordered)}
      disabled={false}
      onQuantity={(id, count) => ordered.set(id, count)}
      onRemove={(id) => removed.push(id)}
    />,
  );
  await userEvent.tripleClick(page.getByRole('textbox').first());
  // The last Tab is followed by a space, which would press a remove button if the focus had landed
  // on one.
  await userEvent.keyboard('5{Tab}3{Tab}2{Tab} ');
  expect([[...ordered.values()], removed]).toEqual([[5, 3, 2], []]);
});
