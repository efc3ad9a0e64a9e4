/*
 * Fills the prompt field in a real browser page and checks that the notice about its limit comes
 * and goes.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { useStore } from 'zustand';
import { render } from '../../ui/render.fixture.ts';
import { outfitComputer } from '../outfit-page.fixture.ts';
import { PoseFields } from './pose-fields.tsx';
import { createPoseWorkspace, type PoseWorkspace } from './pose-workspace.ts';

/**
 * Reads the form from the store, so that typed text returns to the field as it does on the page.
 */
function Fields({ work }: { work: PoseWorkspace }) {
  const form = useStore(work.view, (view) => view.form);
  return (
    <PoseFields work={work} apiClient={work.apiClient} form={form} isLocked={false} isBlocked={false} message="" />
  );
}

test('a prompt that is too long says so below the text that is left', async () => {
  const computer = outfitComputer();
  const work = createPoseWorkspace(computer.setup(), async () => new File(['x'], 'x'));
  work.start();
  await computer.pass(0);
  render(<Fields work={work} />);
  const prompt = page.getByLabelText('提示词');
  // These are 4725 + 11 = 4736 characters, of which 4726 stay.
  await prompt.fill(`${'长'.repeat(4725)}图片里不要出现任何文字`);
  await expect.element(page.getByText('已写满 4726 字，更多内容不会保留')).toBeVisible();
  // One character below the limit, the notice must go.
  await prompt.fill('长'.repeat(4725));
  await expect.element(page.getByText('已写满')).not.toBeInTheDocument();
});
