import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { emptyDocument } from '../document/document-state.ts';
import { useCanvasKeys } from './use-canvas-keys.ts';
import type { CanvasWorkspace } from './workspace.ts';

function Seconds({ canvas, isOff }: { canvas: CanvasWorkspace; isOff: StoreApi<boolean> }) {
  useCanvasKeys(canvas);
  return <input aria-label="秒数" disabled={useStore(isOff)} />;
}

test('when a field closes while somebody types in it, his next keys delete no card', async () => {
  const isOff = createStore(() => false);
  const deleted: string[] = [];
  const canvas = {
    document: createStore(() => ({ ...emptyDocument, selectedId: 'paid' })),
    screen: createStore(() => ({ selectedEdgeId: null })),
    takeUndoSnapshot: () => {},
    removeNode: async (id: string) => deleted.push(id) > 0,
  } as unknown as CanvasWorkspace;
  render(<Seconds canvas={canvas} isOff={isOff} />);
  const field = page.getByLabelText('秒数');
  await field.click();
  await userEvent.keyboard('12{Backspace}');
  isOff.setState(true, true);
  await expect.element(field).toBeDisabled();
  await userEvent.keyboard('{Backspace}');
  isOff.setState(false, true);
  await expect.element(field).toBeEnabled();
  await userEvent.keyboard('{Backspace}');
  expect(deleted).toEqual([]);

  await userEvent.click(document.body);
  await userEvent.keyboard('{Backspace}');
  expect(deleted).toEqual(['paid']);
});
