/*
 * Checks in a real browser, with true keyboard focus, that an arriving card takes the selection
 * only when nobody is typing, and that such an arrival doesn't count as the user's own choice.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStore } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { createSelection } from './selection.ts';

test('cards that arrive are selected, but not while an instruction is being typed', async () => {
  const state = createStore<{ selectedId: string | null }>(() => ({ selectedId: 'written for' }));
  const parts = {
    document: { state },
    layout: { select: (selectedId: string) => state.setState({ selectedId }) },
    screen: createStore(() => ({ directGenerationNodeId: null })),
  };
  const { selectArrived, watchChoice, pressNode } = createSelection(
    parts as unknown as Parameters<typeof createSelection>[0],
  );
  render(<textarea aria-label="生成指令" />);
  await page.getByLabelText('生成指令').click();
  selectArrived('from the history');
  expect(state.getState().selectedId).toBe('written for');
  // Tab moves the focus out of the textarea, so the same call now goes through.
  await userEvent.keyboard('{Tab}');
  const hasChosenAnother = watchChoice();
  selectArrived('from the history');
  expect([state.getState().selectedId, hasChosenAnother()]).toEqual(['from the history', false]);
  // The card is selected already, so the selection stays as it is, but the press still counts as a
  // choice.
  pressNode('from the history', false);
  expect(hasChosenAnother()).toBe(true);
});
