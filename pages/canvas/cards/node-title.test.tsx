/*
 * Holds a rename open with a promise in a real browser, so that the title can be looked at both
 * before and after the call settles.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import { NodeTitle } from './node-title.tsx';

test('a new name shows while it is being saved, and goes when it is refused', async () => {
  let refuse = () => {};
  const refused = new Promise<void>((resolve) => {
    refuse = resolve;
  });
  // It stands above its card.
  const card = { position: 'absolute', inset: '100px auto auto 0', width: 320 } as const;
  render(
    <div style={card}>
      <NodeTitle node={canvasNode({ title: '旧名字' })} onRename={() => refused} />
    </div>,
  );
  await page.getByText('旧名字').dblClick();
  await userEvent.keyboard('新名字{Enter}');
  await expect.element(page.getByText('新名字')).toBeVisible();
  // This resolves instead of rejecting. The node still carries 旧名字, so that name returns once the
  // sent one is dropped.
  refuse();
  await expect.element(page.getByText('旧名字')).toBeVisible();
});
