import type {} from '@vitest/browser-playwright';
import { type ReactNode, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { NumberField, Options, onEnter, Segmented, Select, TextField } from './index.ts';
import { render } from './render.fixture.ts';

/** A form that holds one value. */
function Form<T>({ start, children }: { start: T; children: (value: T, set: (value: T) => void) => ReactNode }) {
  const [value, set] = useState(start);
  return children(value, set);
}

test('a form that reshapes its text does not break the composition of an input method', async () => {
  const send = vi.fn();
  const seen: string[] = [];
  render(
    <Form start="">
      {(name, setName) => (
        <TextField
          label="名称"
          value={name}
          onChange={(text) => {
            seen.push(text);
            setName(text.replaceAll(/[a-z]/g, ''));
          }}
          onKeyDown={onEnter(() => send(name))}
        />
      )}
    </Form>,
  );
  const field = page.getByLabelText('名称');
  await field.click();
  for (const text of ['b', 'be', 'bei']) {
    await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
    await expect.element(field).toHaveValue(text);
  }
  await cdp().send('Input.insertText', { text: '杯' });
  await expect.element(field).toHaveValue('杯');
  expect(seen).toEqual(['杯']);
  await userEvent.keyboard('{Enter}');
  expect(send).toHaveBeenCalledExactlyOnceWith('杯');
});

test('a select is worked by keyboard and never shows a choice that was not made', async () => {
  render(
    <Form start="下架的模型">
      {(model, setModel) => (
        <Select
          label="模型"
          value={model}
          options={['Ombrix2.0', { value: 'Ombrix2.5', label: 'Ombrix2.5 标准' }]}
          onChange={setModel}
        />
      )}
    </Form>,
  );
  const select = page.getByLabelText('模型');
  await expect.element(select).toHaveDisplayValue('下架的模型');
  await userEvent.keyboard('{Tab}{Enter}{ArrowDown}{Enter}');
  await expect.element(select).toHaveDisplayValue('Ombrix2.5 标准');
});

test('choices answer to arrow keys and space, and several keep their order', async () => {
  render(
    <Form start={{ ratio: '1:1', packs: [3] }}>
      {({ ratio, packs }, set) => (
        <>
          <Segmented value={ratio} options={['1:1', '3:4']} onChange={(next) => set({ ratio: next, packs })} />
          <Options value={packs} options={[1, 2, 3]} onChange={(next) => set({ ratio, packs: next })} />
          <output>{`${ratio} ${packs}`}</output>
        </>
      )}
    </Form>,
  );
  await expect.element(page.getByText('1:1 3')).toBeVisible();
  await userEvent.keyboard('{Tab}{ArrowRight}{Tab} ');
  await expect.element(page.getByText('3:4 1,3')).toBeVisible();
});

test('a number stays within its limits, and an emptied field returns to it', async () => {
  render(
    <Form start={5}>
      {(seconds, setSeconds) => (
        <>
          <NumberField label="时长" min={3} max={15} value={seconds} onChange={setSeconds} />
          <output>{`共 ${seconds} 秒`}</output>
        </>
      )}
    </Form>,
  );
  const field = page.getByRole('textbox', { name: '时长' });
  await field.fill('60');
  await userEvent.keyboard('{Tab}');
  await expect.element(field).toHaveValue('15');
  await expect.element(page.getByText('共 15 秒')).toBeVisible();
  await field.fill('');
  await userEvent.keyboard('{Tab}');
  await expect.element(field).toHaveValue('15');
});

test('an optional number may be left empty', async () => {
  const change = vi.fn();
  render(<NumberField label="种子" optional value={7} onChange={change} />);
  await page.getByRole('textbox', { name: '种子' }).fill('');
  expect(change.mock.lastCall?.[0]).toBeNull();
});
