/*
 * Renders the bound poses on a real workspace and tries to bind a template that the workspace
 * refuses. What counts is that the earlier pool stays on the screen and the refusal arrives as a
 * message.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { useStore } from 'zustand';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { render } from '../../ui/render.fixture.ts';
import { outfitComputer } from '../outfit-page.fixture.ts';
import { BoundPoses } from './bound-poses.tsx';
import { createPoseWorkspace, type PoseWorkspace } from './pose-workspace.ts';

/**
 * The pool is read from the store, so a change there is drawn at once. The one template offered
 * has a preview but no name, which is what gets it refused.
 */
function Fields({ work }: { work: PoseWorkspace }) {
  const { pool } = useStore(work.view, ({ form }) => form);
  const nameless = { templateId: 'b', effectPreviewUrl: 'https://media.example/b.webp' };
  const apiClient = { listPoseTemplates: async () => ({ items: [nameless] }) } as unknown as ApiClient;
  return <BoundPoses work={work} apiClient={apiClient} pool={pool} disabled={false} />;
}

test('poses that are refused when they are bound aren’t shown as if they were', async () => {
  const computer = outfitComputer();
  const work = createPoseWorkspace(computer.setup(), async () => new File(['x'], 'x'));
  work.start();
  await computer.pass(0);
  work.setPosePool([{ templateId: 'a', name: '站姿 1' }]);
  render(<Fields work={work} />);
  await page.getByRole('button', { name: '更换' }).click();
  await page.getByRole('button', { name: '绑定全部姿势' }).click();
  // Waiting for the message first makes sure that the binding was tried; before that, the missing
  // picture below would prove nothing.
  await expect.poll(() => work.view.getState().message).toBe('姿势条目信息无效');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(page.getByText('已绑定姿势集合')).toBeVisible();
  // Pose "a" has no preview address, so a picture here could come from the refused template.
  await expect.element(page.getByRole('img')).not.toBeInTheDocument();
});
