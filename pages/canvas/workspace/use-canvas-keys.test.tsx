/*
 * Checks when Backspace and Delete remove the selected card, and when they must not because the
 * seller still believes himself in a text. The hook runs on a small canvas whose calls are written
 * to a list, and real clicks and keys drive it. Calling show again swaps the content under his
 * hands, and the list then tells whether a card was deleted. Several steps wait for the focus or
 * an element first, since a key pressed too early would test another state.
 */
import { type ReactNode, useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { Button, Dialog, Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { emptyDocument } from '../document/document-state.ts';
import { useCanvasKeys } from './use-canvas-keys.ts';
import type { CanvasWorkspace } from './workspace.ts';

function Keys({ canvas, children }: { canvas: CanvasWorkspace; children: ReactNode }) {
  useCanvasKeys(canvas);
  return children;
}

function Replacing() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>换素材</Button>
      {isOpen && <Dialog title="资产库" unsaved={false} onClose={() => setOpen(false)} />}
    </>
  );
}

/**
 * Locators look the element up at each use, so these two still work after the content has been
 * replaced.
 */
const field = page.getByLabelText('秒数');
const card = page.getByText('红色杯子');

/** A canvas on which the card "paid" is selected, and what its keys do. */
function paidCard() {
  const done: string[] = [];
  // Holds just what runKey touches for Backspace and Delete. Escape would also need
  // dropPendingLink, so the tests press it only in a field or under a dialog, where runKey isn't
  // reached.
  const canvas = {
    document: createStore(() => ({ ...emptyDocument, selectedId: 'paid' })),
    screen: createStore(() => ({ selectedEdgeId: null })),
    // Comes before the id in the list, so ['undo', 'paid'] also proves that the snapshot was taken
    // before the removal.
    takeUndoSnapshot: () => done.push('undo'),
    removeNode: async (id: string) => done.push(id) > 0,
  } as unknown as CanvasWorkspace;
  // With active false the layer rests, and a button outside it takes the focus as the sign-in view
  // does.
  const show = (content: ReactNode, active = true) =>
    render(
      <>
        <Layer active={active}>
          <Keys canvas={canvas}>{content}</Keys>
        </Layer>
        {!active && <Button autoFocus>返回工作台</Button>}
      </>,
    );
  return { done, show };
}

test.each([
  ['is switched off', <input key="field" aria-label="秒数" disabled />],
  ['is taken away', null],
])('when a field %s while somebody types in it, his next keys delete no card', async (_case, closed) => {
  const { done, show } = paidCard();
  // The same key as in the disabled one: React keeps the element and only switches it off, while
  // null removes it.
  const open = <input key="field" aria-label="秒数" />;
  show(open);
  await field.click();
  await userEvent.keyboard('12{Backspace}');
  show(closed);
  // The browser may move the focus a little later. Until then Backspace would still go to the
  // field.
  await expect.poll(() => document.activeElement).toBe(document.body);
  await userEvent.keyboard('{Backspace}');
  show(open);
  await expect.element(field).toBeEnabled();
  await userEvent.keyboard('{Backspace}');
  expect(done).toEqual([]);

  // A press outside any field clears the remembered one, so the next Backspace is meant for the
  // card.
  await userEvent.click(document.body);
  await userEvent.keyboard('{Backspace}');
  expect(done).toEqual(['undo', 'paid']);

  // Whoever leaves it himself means the card.
  await field.click();
  // Escape makes the hook forget the field while it still has the focus, so its removal afterwards
  // doesn't count as being cut off.
  await userEvent.keyboard('3{Escape}');
  show(null);
  await expect.element(field).not.toBeInTheDocument();
  await userEvent.keyboard('{Backspace}');
  expect(done).toEqual(['undo', 'paid', 'undo', 'paid']);
});

test('when the sign-in view comes and goes while somebody types a name, his next keys delete no card', async () => {
  const { done, show } = paidCard();
  show(<input aria-label="秒数" />);
  await field.click();
  await userEvent.keyboard('主');
  // The listeners must be gone before 返回工作台 gets the focus. Otherwise that focus would clear the
  // remembered field, and the Backspace below would delete the card.
  show(null, false);
  await expect.element(page.getByRole('button', { name: '返回工作台' })).toHaveFocus();
  show('主图');
  await expect.element(page.getByText('主图')).toBeVisible();
  await userEvent.keyboard('{Backspace}');
  expect(done).toEqual([]);
});

test('Enter ends the typing of a name, and the keys of the canvas work again', async () => {
  const { done, show } = paidCard();
  show(<input aria-label="秒数" />);
  await field.click();
  await userEvent.keyboard('主图{Enter}');
  show(null);
  await expect.element(field).not.toBeInTheDocument();
  await userEvent.keyboard('{Delete}');
  expect(done).toEqual(['undo', 'paid']);
});

// The flag is about Backspace alone: after a click on the card and "lan" the hook takes him to be
// writing, and a press on the card or Tab ends that.
test.each<[after: string, work: () => Promise<unknown>, deletes: boolean]>([
  ['a click on the card', () => card.click(), true],
  ['letters that reached no field', () => card.click().then(() => userEvent.keyboard('lan')), false],
  ['a click behind them', () => userEvent.keyboard('lan').then(() => card.click()), true],
  ['Tab behind them', () => card.click().then(() => userEvent.keyboard('lan{Tab}')), true],
  ['Ctrl and a letter', () => card.click().then(() => userEvent.keyboard('{Control>}c{/Control}')), true],
  ['a click on 生成', () => page.getByText('生成').click(), false],
  [
    'Tab behind it',
    () =>
      page
        .getByText('生成')
        .click()
        .then(() => userEvent.keyboard('{Tab}')),
    true,
  ],
  ['a click on a button of the card', () => page.getByText('重试').click(), true],
  [
    'a click in a dialog that such a button has opened',
    async () => {
      await page.getByText('换素材').click();
      // The press on 换素材 belongs to the card, but this one is in the dialog and counts as off the
      // cards, though the other listeners rest meanwhile.
      await page.getByText('资产库').click();
      await userEvent.keyboard('{Escape}');
      // While the dialog is open no key reaches the canvas, so a Backspace sent too early would
      // delete nothing for the wrong reason.
      await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    },
    false,
  ],
  [
    'a click on a button that is closed',
    () => card.click().then(() => page.getByText('停止').click({ force: true })),
    false,
  ],
  ['a name that Enter has ended', () => field.click().then(() => userEvent.keyboard('主图{Enter}')), true],
])('after %s Backspace deletes the card only if it is meant: %#', async (_after, work, deletes) => {
  const { done, show } = paidCard();
  show(
    <>
      <Button kind="spend">生成</Button>
      <Button disabled>停止</Button>
      <article data-canvas-node-shell-id="paid" aria-label="主图">
        红色杯子
        <Button>重试</Button>
        <Replacing />
      </article>
      <input aria-label="秒数" onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()} />
    </>,
  );
  await work();
  await userEvent.keyboard('{Backspace}');
  expect(done).toEqual(deletes ? ['undo', 'paid'] : []);
  // Delete isn't held back by typed letters, so it works in each case. Only the last entry is
  // compared, as Backspace may have left a pair before it.
  await userEvent.keyboard('{Delete}');
  expect(done.at(-1)).toBe('paid');
});

test('Delete that is held down deletes once, and nothing once Tab has led to another card', async () => {
  const { done, show } = paidCard();
  const cards = ['paid', 'other'].map((id) => (
    <button key={id} type="button" data-canvas-node-shell-id={id}>
      {id}
    </button>
  ));
  show(cards);
  await page.getByText('paid').click();
  // Three keydowns and one release: the first deletes, the other two are repeats and do nothing.
  await userEvent.keyboard('{Delete>3/}');
  expect(done).toEqual(['undo', 'paid']);
  // The selection stays on "paid" while Tab puts a visible focus on "other", and with the two at
  // odds Delete does nothing.
  await userEvent.keyboard('{Tab}{Delete}');
  await expect.element(page.getByText('other')).toHaveFocus();
  expect(done).toEqual(['undo', 'paid']);
});
