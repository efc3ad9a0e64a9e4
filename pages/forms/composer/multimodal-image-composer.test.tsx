import { type ComponentProps, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Layer } from '../../ui/index.ts';
import { MultimodalImageComposer } from './multimodal-image-composer.tsx';

type Props = Partial<ComponentProps<typeof MultimodalImageComposer>>;

let root: Root;
let box: HTMLElement;
beforeEach(() => {
  box = document.body.appendChild(document.createElement('div'));
  root = createRoot(box);
});
afterEach(() => {
  root.unmount();
  box.remove();
});

const prompt = { current: '' };
const submit = vi.fn();

function Example({ start = '', ...props }: Props & { start?: string }) {
  const [text, setText] = useState(start);
  prompt.current = text;
  return (
    <Layer>
      <MultimodalImageComposer
        imageReorderable
        promptValue={text}
        onPromptChange={setText}
        onSubmit={submit}
        {...props}
      />
    </Layer>
  );
}

const show = (props: Props & { start?: string } = {}) => root.render(<Example {...props} />);
const editor = page.getByRole('textbox', { name: '生成提示词' });
const picture = (name: string, type = 'image/png') => new File([name], name, { type });
const add = (...names: string[]) =>
  userEvent.upload(
    page.getByLabelText('上传参考图'),
    names.map((name) => picture(name)),
  );
const expectPrompt = (text: string) => expect.poll(() => prompt.current).toBe(text);

async function write(text: string) {
  await editor.click();
  await userEvent.keyboard(`{Control>}{End}{/Control}${text}`);
}

/** As an input method does it: letters first, then the words that replace them. */
async function compose(letters: string, words: string) {
  for (let end = 1; end <= letters.length; end += 1) {
    const text = letters.slice(0, end);
    await cdp().send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  await cdp().send('Input.insertText', { text: words });
}

test('an input method writes between references without losing a character', async () => {
  show({ start: '让' });
  await add('鞋.png', '杯.png');
  await write('@{Enter}');
  await expectPrompt('让 [参考图:商品图1]');
  await compose('fang zai', '放在');
  await write('@{ArrowDown}{Enter}');
  await compose('shang', '上');
  await userEvent.keyboard('{Enter}');
  await compose('hao', '好');
  await expectPrompt('让 [参考图:商品图1]放在 [参考图:商品图2]上\n好');
  await expect.element(editor).toHaveTextContent(/商品图1.*放在.*商品图2.*上.*好/s);
});
