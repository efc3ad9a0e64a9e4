/*
 * Runs the prompt editor in a browser and holds it to what a plain text area does with the same
 * input. `Example` renders both fields, and the shared `prompt` carries the editor's current text
 * and its setter out to the tests. Half-written words of an input method are sent through the
 * browser's DevTools protocol, while ordinary keys go through `userEvent`.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { numbersOf } from '../../../core/tasks/numbers.fixture.ts';
import { render } from '../../../ui/render.fixture.ts';
import { PromptEditor } from './prompt-editor.tsx';
import { PromptHistory } from './prompt-history.ts';

/**
 * Each render of `Example` writes the latest text and setter in here; before the first one
 * `replace` does nothing.
 */
const prompt = { current: '', replace: (_text: string) => {} };

/** Leaves everything as it is written. */
const rules = { segments: (text: string) => (text ? [{ text }] : []), normalize: (text: string) => text };

function Example({ start = '' }: { start?: string }) {
  const [text, setText] = useState(start);
  // Made once by the initializer, so the history outlasts the renders.
  const [history] = useState(() => new PromptHistory());
  Object.assign(prompt, { current: text, replace: setText });
  // Without images and with rules that change nothing, a difference from the text area can only
  // come from the editor's own handling.
  const edited = { prompt: text, images: [], rules, history, onChange: setText };
  return (
    <>
      <PromptEditor {...edited} ref={null} aria-label="提示词" placeholder="" editable />
      <textarea aria-label="普通文本" />
    </>
  );
}

const editor = page.getByRole('textbox', { name: '提示词' });
const plain = page.getByRole('textbox', { name: '普通文本' });

/** What an input method has half written. */
const draw = (text: string) =>
  cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
/**
 * Ends the composition: the text takes the place of what was half written, as 杯 does with "bei".
 */
const choose = (text: string) => cdp().send('Input.insertText', { text });

const acts = {
  type: () => userEvent.keyboard('a'),
  'type more': () => userEvent.keyboard('bc'),
  'begin a line': () => userEvent.keyboard('{Enter}'),
  'begin another line': () => userEvent.keyboard('{Enter}'),
  async compose() {
    await draw('b');
    await draw('bei');
    await choose('杯');
  },
  // An empty text gives the composition up, so the half-written letter must vanish.
  async 'give up a letter'() {
    await draw('m');
    await draw('');
  },
  async 'give up a word'() {
    await draw('m');
    await draw('ma');
    await draw('m');
    await draw('');
  },
  'take back': () => userEvent.keyboard('{Backspace}'),
  'go back': () => userEvent.keyboard('{ArrowLeft}'),
  'go up': () => userEvent.keyboard('{ArrowUp}'),
};

test('whatever is typed, composed and given up reads as in a plain text area', async () => {
  render(<Example />);
  for (let seed = 1; seed <= 20; seed += 1) {
    const random = numbersOf(seed);
    // Drawn once for each seed, before either field is touched, so both go through the same
    // fourteen steps.
    const steps = Array.from({ length: 14 }, () => {
      const all = Object.entries(acts);
      return all[Math.floor(random() * all.length)] as (typeof all)[number];
    });
    /** After each step. */
    async function textsOf(field: typeof editor, read: () => string): Promise<string[]> {
      // Both fields are rendered once for all seeds and must be emptied before each run.
      await field.fill('');
      const texts = [];
      for (const [name, act] of steps) {
        await act();
        // The text is kept after each step with the step's name, so a mismatch shows where the two
        // fields parted.
        texts.push(`${name}: ${read()}`);
      }
      return texts;
    }
    const wanted = await textsOf(plain, () => (plain.element() as HTMLTextAreaElement).value);
    // Read from what the editor reported through `onChange`, not from its elements.
    expect(await textsOf(editor, () => prompt.current)).toEqual(wanted);
  }
});

test('a word that is given up takes nothing back that was written from outside meanwhile', async () => {
  render(<Example start="杯子" />);
  await editor.click();
  await draw('m');
  // While "m" is half written the editor doesn't redraw, so the new prompt is known outside but
  // not yet shown.
  prompt.replace('晨光里的杯子');
  await expect.poll(() => prompt.current).toBe('晨光里的杯子');
  // No words came of it and the prompt has changed since the composition began, so the editor
  // shows the current prompt instead of restoring 杯子.
  await draw('');
  await expect.element(editor).toHaveTextContent('晨光里的杯子');
  await userEvent.keyboard('{Control>}{End}{/Control}，');
  await expect.poll(() => prompt.current).toBe('晨光里的杯子，');

  // What he has chosen is his.
  await draw('m');
  // Here the composition ends with a word, which is written into the text as it was when the
  // composition began; the emptying from outside is overruled.
  prompt.replace('');
  await choose('马');
  await expect.poll(() => prompt.current).toBe('晨光里的杯子，马');
});
