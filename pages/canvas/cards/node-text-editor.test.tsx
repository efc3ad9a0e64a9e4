/*
 * Covers what the text field does when saving fails, is late or meets a text written elsewhere.
 * The tests play the part of the canvas: onCommit records what is sent and answers whether it was
 * saved, and a new render with another text stands for news from the document. Escape ends an edit
 * and so triggers a commit.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { NodeTextEditor } from './node-text-editor.tsx';

test('a text that could not be saved is sent once more when the canvas is left', async () => {
  const sent: string[] = [];
  const onCommit = async (typed: string) => {
    sent.push(typed);
    return false;
  };
  render(<NodeTextEditor text="" readOnly={false} onCommit={onCommit} />);
  await page.getByRole('textbox', { name: '节点正文' }).fill('新文案');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => sent).toEqual(['新文案']);
  // Taking the editor away must send the text again, because the first answer was false.
  render(null);
  await expect.poll(() => sent).toEqual(['新文案', '新文案']);
});

test('a text that could not be saved the last time shows again and is sent at once', async () => {
  const sent: unknown[] = [];
  // The push returns the new length, so the first send counts as failed and a second as saved.
  const onCommit = async (text: string, began: readonly string[]) => sent.push([text, began]) > 1;
  const unsaved = () => ({ text: '我的文案', began: ['旧文案'] });
  render(<NodeTextEditor text="别处的文案" readOnly={false} unsaved={unsaved} onCommit={onCommit} />);
  await expect.element(page.getByRole('textbox', { name: '节点正文' })).toHaveValue('我的文案');
  // The starting text kept with the unsaved one is sent along, not the text that the document
  // holds now.
  await expect.poll(() => sent).toEqual([['我的文案', ['旧文案']]]);
});

test('a text that could not be saved stays, survives news from elsewhere, and is sent again', async () => {
  const sent: string[] = [];
  let works = false;
  let sendAgain = async (): Promise<unknown> => undefined;
  const show = (text: string) =>
    render(
      <NodeTextEditor
        text={text}
        readOnly={false}
        onCommit={async (typed, _began, again) => {
          sent.push(typed);
          // Keeps the function that the editor hands over for a later retry, so the test can call
          // it as the owner would.
          sendAgain = again;
          return works;
        }}
      />,
    );
  show('旧文案');
  const field = page.getByRole('textbox', { name: '节点正文' });
  await field.fill('新文案');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => sent).toEqual(['新文案']);

  // The unsaved text must win over this news, or the user's words would be lost.
  show('别处的文案');
  await expect.element(field).toHaveValue('新文案');
  // Nothing is typed this time: leaving the field again is enough to resend a text that is still
  // unsaved.
  await field.click();
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => sent).toEqual(['新文案', '新文案']);
  works = true;
  await sendAgain();
  expect(sent).toHaveLength(3);

  // The document catches up with the saved text first. After that the field has nothing of its own
  // to protect and follows later news.
  show('新文案');
  show('后来的文案');
  await expect.element(field).toHaveValue('后来的文案');
});

test('of a text that is typed in several goes the last one decides what stays in the field', async () => {
  // Each commit stays open until the test answers it, so several can be under way together.
  const answers: ((isSaved: boolean) => void)[] = [];
  const onCommit = () => new Promise<boolean>((answer) => answers.push(answer));
  render(<NodeTextEditor text="旧文案" readOnly={false} onCommit={onCommit} />);
  const field = page.getByRole('textbox', { name: '节点正文' });
  // The first and third texts are equal on purpose: the success of the first must not pass for a
  // save of the third.
  for (const text of ['米白', '米白鞋底', '米白']) {
    await field.fill(text);
    await userEvent.keyboard('{Escape}');
  }
  answers[0]?.(true);
  answers[1]?.(true);
  answers[2]?.(false);
  await field.click();
  await userEvent.keyboard('{Escape}');
  // A fourth commit shows that the text still counted as unsaved after the last answer was false.
  await expect.poll(() => answers.length).toBe(4);
  await expect.element(field).toHaveValue('米白');
});

test('whoever cuts out a text that was written elsewhere meanwhile goes on with the newer one', async () => {
  const sent: unknown[] = [];
  const onCommit = async (text: string, began: readonly string[]) => sent.push([text, began]) > 1;
  const show = (text: string) => render(<NodeTextEditor text={text} readOnly={false} onCommit={onCommit} />);
  show('旧文案');
  const field = page.getByRole('textbox', { name: '节点正文' });
  await field.fill('我的文案');
  // Arrives during typing, so the commit below still names the old text as the one the edit began
  // from.
  show('别处的文案');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => sent).toEqual([['我的文案', ['旧文案']]]);
  // Emptying the field gives up the user's own text, and the newer one from the document takes its
  // place.
  await field.fill('');
  await expect.element(field).toHaveValue('别处的文案');
  await field.fill('别处的文案，我的文案');
  await userEvent.keyboard('{Escape}');
  // The next edit names the newer text as its beginning, no longer the old one.
  await expect.poll(() => sent.at(-1)).toEqual(['别处的文案，我的文案', ['别处的文案']]);
});
