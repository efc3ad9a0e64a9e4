import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { emptyDocument } from '../document/document-state.ts';
import { useCanvasKeys } from './use-canvas-keys.ts';
import type { CanvasWorkspace } from './workspace.ts';

function Keys({ canvas, children }: { canvas: CanvasWorkspace; children: ReactNode }) {
  useCanvasKeys(canvas);
  return children;
}

const field = page.getByLabelText('秒数');

test.each([
  ['is switched off', <input key="field" aria-label="秒数" disabled />],
  ['is taken away', null],
])('when a field %s while somebody types in it, his next keys delete no card', async (_case, closed) => {
  const deleted: string[] = [];
  const canvas = {
    document: createStore(() => ({ ...emptyDocument, selectedId: 'paid' })),
    screen: createStore(() => ({ selectedEdgeId: null })),
    takeUndoSnapshot: () => {},
    removeNode: async (id: string) => deleted.push(id) > 0,
  } as unknown as CanvasWorkspace;
  const show = (content: ReactNode) => render(<Keys canvas={canvas}>{content}</Keys>);
  const open = <input key="field" aria-label="秒数" />;
  show(open);
  await field.click();
  await userEvent.keyboard('12{Backspace}');
  show(closed);
  await expect.poll(() => document.activeElement).toBe(document.body);
  await userEvent.keyboard('{Backspace}');
  show(open);
  await expect.element(field).toBeEnabled();
  await userEvent.keyboard('{Backspace}');
  expect(deleted).toEqual([]);

  await userEvent.click(document.body);
  await userEvent.keyboard('{Backspace}');
  expect(deleted).toEqual(['paid']);

  // Whoever leaves it himself means the card.
  await field.click();
  await userEvent.keyboard('3{Escape}');
  show(null);
  await expect.element(field).not.toBeInTheDocument();
  await userEvent.keyboard('{Backspace}');
  expect(deleted).toEqual(['paid', 'paid']);
});
