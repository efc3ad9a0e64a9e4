import type {} from '@vitest/browser-playwright';
import { type ReactNode, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Button, NumberField, Options, onEnter, Segmented, Select, TextField } from './index.ts';
import { box, render } from './render.fixture.ts';

/** An input method: letters that stand there until a word is chosen, or taken back with ''. */
const compose = async (...texts: string[]) => {
  for (const text of texts)
    await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
};
const choose = (text: string) => cdp().send('Input.insertText', { text });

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
    await compose(text);
    await expect.element(field).toHaveValue(text);
  }
  await choose('杯');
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

const { keyboard } = userEvent;

test.each<[what: string, type: () => Promise<unknown>, number: number]>([
  ['End goes to the end', () => keyboard('{End}{Backspace}6'), 6],
  ['Home goes to the beginning', () => keyboard('{Home}2'), 25],
  ['Shift and Home mark what stands before', () => keyboard('{End}0{ArrowLeft}{Shift>}{Home}{/Shift}7'), 70],
  ['a word takes the place of what is marked', () => compose('s', 'sa', 'san').then(() => choose('三')), 3],
  ['letters that are taken back leave it marked', () => compose('s', 'sa', 's', '').then(() => keyboard('3')), 3],
  [
    'a word that is no number leaves it marked',
    async () => {
      await compose('s', 'sh');
      await choose('山');
      await expect.element(page.getByText('共 5 秒')).toBeVisible();
      await keyboard('4');
    },
    4,
  ],
  ['letters that are left standing change nothing', () => compose('s', 'sa'), 5],
  ['a second decimal point changes nothing', () => keyboard('1.5').then(() => choose('。')), 1.5],
])('in a number field, %s', async (_what, type, number) => {
  render(
    <Form start={5}>
      {(seconds, setSeconds) => (
        <>
          <NumberField label="时长" min={0} max={100} value={seconds} onChange={setSeconds} />
          <output>{`共 ${seconds} 秒`}</output>
        </>
      )}
    </Form>,
  );
  const field = page.getByRole('textbox', { name: '时长' });
  await userEvent.tripleClick(field);
  await type();
  await page.getByText(/^共/).click();
  await expect.element(page.getByText(`共 ${number} 秒`)).toBeVisible();
  await expect.element(field).toHaveValue(String(number));
});

test.each<[what: string, before: number, type: () => Promise<unknown>, isSame: boolean]>([
  ['30', 5, () => keyboard('30'), false],
  ['1,5', 5, () => keyboard('1,5'), false],
  ['nothing', 5, () => keyboard('{Backspace}'), false],
  ['nothing in place of 0', 0, () => keyboard('{Backspace}'), true],
  ['letters that are left standing', 5, () => compose('s', 'sa'), false],
  ['8.0', 5, () => keyboard('8.0'), true],
  ['８', 5, () => choose('８'), true],
  ['八', 5, () => compose('b', 'ba').then(() => choose('八')), true],
])('a press orders no other number than was typed: %s', async (_what, before, type, isSame) => {
  const order = vi.fn();
  render(
    <Form start={before}>
      {(seconds, setSeconds) => (
        <>
          <NumberField label="时长" min={0} max={15} value={seconds} onChange={setSeconds} />
          <Button kind="spend" onClick={order}>
            立即生成视频
          </Button>
        </>
      )}
    </Form>,
  );
  await userEvent.tripleClick(page.getByLabelText('时长'));
  await type();
  await page.getByRole('button').click();
  expect(order).toHaveBeenCalledTimes(isSame ? 1 : 0);
  await keyboard('{Enter}');
  expect(order).toHaveBeenCalledTimes(isSame ? 2 : 1);
});

test.each([
  ['is inserted', () => choose('。')],
  ['is composed', () => compose('。').then(() => choose('。'))],
  ['is pasted', () => navigator.clipboard.writeText('。').then(() => userEvent.paste())],
])('a Chinese full stop that %s is the decimal point of every number', async (_how, type) => {
  render(
    <Form start={{ speed: 1, total: '' }}>
      {({ speed, total }, set) => (
        <>
          <NumberField label="语速" value={speed} onChange={(next) => set({ speed: next, total })} />
          <TextField label="总额度" type="number" value={total} onChange={(next) => set({ speed, total: next })} />
          <output>{`${speed} ${total}`}</output>
        </>
      )}
    </Form>,
  );
  for (const label of ['语速', '总额度']) {
    await userEvent.tripleClick(page.getByLabelText(label));
    await keyboard('1');
    await type();
    await keyboard('2');
  }
  await expect.element(page.getByText('1.2 1.2')).toBeVisible();
});

test('an amount stays, and stays marked, when nothing comes of a word that is composed over it', async () => {
  render(
    <Form start="100">{(text, set) => <TextField label="总额度" type="number" value={text} onChange={set} />}</Form>,
  );
  const field = page.getByLabelText('总额度');
  await userEvent.tripleClick(field);
  await compose('s', 'sa', 's', '');
  await expect.element(field).toHaveValue(100);
  await compose('s', 'sh');
  await choose('山');
  await expect.element(field).toHaveValue(100);
  await keyboard('2');
  await expect.element(field).toHaveValue(2);
});

test('a number keeps the zero behind its point while the next digit is typed', async () => {
  render(
    <Form start={1}>
      {(seconds, set) => (
        <TextField label="时长" type="number" value={String(seconds)} onChange={(text) => set(Number(text))} />
      )}
    </Form>,
  );
  await userEvent.tripleClick(page.getByLabelText('时长'));
  await keyboard('1.05');
  await expect.element(page.getByLabelText('时长')).toHaveValue(1.05);
});

test.each(['语速', '总额度'])('letters that are left standing in %s keep no key from the next field', async (label) => {
  render(
    <Form start={{ speed: 5, total: '5', name: '' }}>
      {({ speed, total, name }, set) => (
        <>
          <NumberField label="语速" value={speed} onChange={(next) => set({ speed: next, total, name })} />
          <TextField
            label="总额度"
            type="number"
            value={total}
            onChange={(next) => set({ speed, total: next, name })}
          />
          <TextField label="名称" value={name} onChange={(next) => set({ speed, total, name: next })} />
          <output>{`${speed} ${total} ${name}`}</output>
        </>
      )}
    </Form>,
  );
  await userEvent.tripleClick(page.getByLabelText(label));
  await compose('b', 'be');
  await page.getByLabelText('名称').click();
  await keyboard('cup');
  await expect.element(page.getByText('5 5 cup')).toBeVisible();
});

test('the wheel scrolls the page and leaves the number under it alone', async () => {
  box.style.height = '3000px';
  render(<Form start="">{(text, set) => <TextField label="总额度" type="number" value={text} onChange={set} />}</Form>);
  const field = page.getByLabelText('总额度');
  await field.click();
  await keyboard('100');
  const { x, y } = field.element().getBoundingClientRect();
  await cdp().send('Input.dispatchMouseEvent', { type: 'mouseWheel', x: x + 9, y: y + 9, deltaX: 0, deltaY: 100 });
  await expect.poll(() => scrollY).toBeGreaterThan(0);
  await expect.element(field).toHaveValue(100);
});
