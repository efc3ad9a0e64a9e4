import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { emptyDocument } from '../document/document-state.ts';
import { CardMenu } from './card-menu.tsx';
import { OpenCanvasProvider } from './open-canvas.tsx';
import type { CanvasWorkspace } from './workspace.ts';

test('a right click opens the menu of a card, leaves that of a field to the system, and does nothing elsewhere', async () => {
  const canvas = {
    document: createStore(() => emptyDocument),
    screen: createStore(() => ({ contextMenu: null })),
  } as unknown as CanvasWorkspace;
  render(
    <OpenCanvasProvider canvas={canvas}>
      <CardMenu>
        <p>画布</p>
        <article data-canvas-node-shell-id="text">
          <b>文案</b>
          <textarea aria-label="节点正文" />
        </article>
      </CardMenu>
    </OpenCanvasProvider>,
  );
  const clicks: Event[] = [];
  // Keeps the events themselves, as their outcome is read at the end. Capturing on window comes
  // before the handlers inside the page, which may stop the event.
  const look = (event: Event) => clicks.push(event);
  window.addEventListener('contextmenu', look, { capture: true });
  const menu = page.getByRole('menuitem', { name: '创建副本' });
  await page.getByLabelText('节点正文').click({ button: 'right' });
  await page.getByText('画布').click({ button: 'right' });
  expect(menu.elements()).toEqual([]);
  await page.getByText('文案').click({ button: 'right' });
  await expect.element(menu).toBeVisible();
  window.removeEventListener('contextmenu', look, { capture: true });
  // In the order of the clicks: the field keeps the system's menu, the bare board suppresses it,
  // and the card replaces it.
  expect(clicks.map(({ defaultPrevented }) => defaultPrevented)).toEqual([false, true, true]);
});
