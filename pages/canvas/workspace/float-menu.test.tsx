/*
 * Renders a float menu with two entries and checks in a browser that its label isn't a heading and
 * that the arrow keys move the focus.
 */
import { Image, Video } from 'lucide-react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { FloatMenu, MenuItemButton } from './float-menu.tsx';

test('a menu on the board holds nothing but its entries, and the arrow keys go round them', async () => {
  const entry = { onClick: () => {} };
  render(
    <FloatMenu label="添加节点">
      <MenuItemButton icon={Image} label="图片" first {...entry} />
      <MenuItemButton icon={Video} label="视频" {...entry} />
    </FloatMenu>,
  );
  const menu = page.getByRole('menu', { name: '添加节点' });
  await expect.element(menu).toBeVisible();
  expect(menu.getByRole('heading').elements()).toEqual([]);
  // The entry marked `first` holds the focus at index 0, so the first press goes to (0 + 1) % 2 =
  // 1 and the second to (1 + 1) % 2 = 0.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(menu.getByRole('menuitem', { name: '视频' })).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(menu.getByRole('menuitem', { name: '图片' })).toHaveFocus();
});
