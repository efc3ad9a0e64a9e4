/*
 * Drives the whole composer with real keys, pointer moves, clipboard and input method events.
 * `Example` owns the prompt as a form would and copies it to `prompt.current` at each render;
 * `expectPrompt` polls that copy, so most checks are about the text and not about how the editor
 * draws it. `write` first goes to the end of the text, and tests that need another place step back
 * from there with the arrow keys. Input methods are played through the DevTools protocol, so these
 * tests need a browser that speaks it.
 */
import { type ComponentProps, useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Layer, WorkPage } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { MultimodalImageComposer } from './multimodal-image-composer.tsx';

type Props = Partial<ComponentProps<typeof MultimodalImageComposer>>;

/**
 * Stands outside React so that a test can read the text of the latest render.
 */
const prompt = { current: '' };
const submit = vi.fn();

/**
 * `props` come last and so win over the defaults above them. `start` is only the first value;
 * after that the text changes through `onPromptChange`.
 */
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

const show = (props: Props & { start?: string } = {}) => render(<Example {...props} />);
/**
 * Finds the small editor only: the large one has a name of its own.
 */
const editor = page.getByRole('textbox', { name: '生成提示词' });
const picture = (name: string, type = 'image/png') => new File([name], name, { type });
const add = (...names: string[]) =>
  userEvent.upload(
    page.getByLabelText('上传参考图'),
    names.map((name) => picture(name)),
  );
/**
 * Polls, because the text arrives with a later render and not with the key itself.
 */
const expectPrompt = (text: string) => expect.poll(() => prompt.current).toBe(text);

/**
 * The click may put the caret anywhere in the text, so Control+End makes the place certain. With
 * an empty `text` it only sets focus and caret.
 */
async function write(text: string) {
  await editor.click();
  await userEvent.keyboard(`{Control>}{End}{/Control}${text}`);
}

/** As an input method does it: letters first, then the words that replace them. */
async function compose(letters: string, words: string) {
  // "hao" is drawn as "h", "ha", "hao", each replacing the one before. With no letters the loop
  // does not run, and the words are inserted without any composition.
  for (let end = 1; end <= letters.length; end += 1) {
    const text = letters.slice(0, end);
    await cdp().send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  await cdp().send('Input.insertText', { text: words });
}

// Both chips and the words around them must survive each redraw. The blank before a reference
// comes with its insertion, while "放在" and "上" are written right behind a chip without one. Enter
// chooses from the menu where one is open, and breaks the line where none is.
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

test.each([
  ['composes', 'man jian'],
  ['inserts at once', ''],
])('a phrase of several lines that an input method %s keeps its line breaks', async (_how, letters) => {
  show({ start: '红色[鞋]木桌', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  // From the end, two steps pass "桌" and "木", and the third passes the chip as if it were one
  // character. The phrase therefore lands between "色" and the chip.
  await write('{ArrowLeft}{ArrowLeft}{ArrowLeft}');
  await compose(letters, '满 199 减 20\n5 折起');
  await expectPrompt('红色满 199 减 20\n5 折起[鞋]木桌');
  // The next letters follow it, and add no break.
  await userEvent.keyboard('！');
  // An empty line inside and a break at the end are the hard cases: "抢" must begin the line that
  // the last break opened.
  await compose('xian', '限\n\n时\n');
  await userEvent.keyboard('抢');
  const whole = '红色满 199 减 20\n5 折起！限\n\n时\n抢[鞋]木桌';
  await expectPrompt(whole);
  // The browser may put lines into blocks of its own while composing. Afterwards the editor must
  // hold plain breaks again, or later offsets would be counted from a different structure.
  expect(editor.element().querySelector('div, br')).toBeNull();

  await userEvent.keyboard('{Control>}{End}{/Control}');
  // Here the break is the last character of the prompt. The editor shows one more for the empty
  // line, which must not get into the text.
  await compose(letters, '1:1\n');
  await expectPrompt(`${whole}1:1\n`);
  await userEvent.keyboard('{Control>}a{/Control}');
  await userEvent.copy();
  // Written over the whole selection, so nothing of the old text may stay. The paste below then
  // brings back what was copied, with exactly one break at its end.
  await compose(letters, '甲\n乙');
  await expectPrompt('甲\n乙');
  await userEvent.paste();
  await expectPrompt(`甲\n乙${whole}1:1\n`);
});

test('undo takes back a phrase of several lines, and a cancelled one leaves the caret where it was', async () => {
  show({ start: '红色[鞋]', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  // Only puts the caret behind the chip, where both phrases are to begin.
  await write('');
  await compose('jia', '甲\n乙');
  await expectPrompt('红色[鞋]甲\n乙');
  // One step takes back the whole phrase, not its last line or letter.
  await userEvent.keyboard('{Control>}z{/Control}');
  await expectPrompt('红色[鞋]');
  await cdp().send('Input.imeSetComposition', { text: 'jia', selectionStart: 3, selectionEnd: 3 });
  // An empty composition is how an input method gives up. The text is as before, so only the next
  // key shows whether the caret still stands behind the chip.
  await cdp().send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 });
  await userEvent.keyboard('丙');
  await expectPrompt('红色[鞋]丙');
});

test('a phrase that begins with a line break while it is being composed stands there once, and so does what follows', async () => {
  show({ start: '红色[鞋]木桌', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  // Two steps back from the end: between the chip and "木".
  await write('{ArrowLeft}{ArrowLeft}');
  const draw = (text: string) =>
    cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  // Each drawing replaces the one before, and the final insert replaces them all. If one were
  // taken for new text, "满 199" would stand there twice.
  await draw('\n满 199');
  await draw('\n满 199\n减 20');
  await cdp().send('Input.insertText', { text: '\n满 199\n减 20' });
  await userEvent.keyboard('！');
  await expectPrompt('红色[鞋]\n满 199\n减 20！木桌');
  await draw('\n甲');
  await draw('');
  await userEvent.keyboard('乙');
  await expectPrompt('红色[鞋]\n满 199\n减 20！乙木桌');
  await draw('\n丙');
  // Losing the focus ends the composition without a final insert; what was drawn last stays in the
  // prompt.
  (editor.element() as HTMLElement).blur();
  await expectPrompt('红色[鞋]\n满 199\n减 20！乙\n丙木桌');
});

test('a pointer that rests where the menu opens chooses nothing', async () => {
  show({ externalImageRefs: ['鞋', '杯', '灯'].map((label) => ({ id: label, label })) });
  // Leaves the pointer below the line of text, where the menu is going to open under it.
  await editor.click({ position: { x: 40, y: 56 } });
  await userEvent.keyboard('@');
  await expect.element(page.getByRole('option', { name: '杯' })).toBeVisible();
  // Time for the browser to report the pointer over the new menu. Enter must still take the first
  // entry, "鞋", and not the one that came to lie under the pointer.
  await new Promise((shown) => setTimeout(shown, 100));
  await userEvent.keyboard('{Enter}');
  await expectPrompt('[参考图:鞋]');
  await userEvent.keyboard('@');
  // Now the pointer really moves, and the entry below it becomes the chosen one.
  await page.getByRole('option', { name: '灯' }).hover();
  await userEvent.keyboard('{Enter}');
  await expectPrompt('[参考图:鞋] [参考图:灯]');
});

test('letters that an input method writes behind an "@" close the menu; it is back once they are given up', async () => {
  show({ start: '把', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  await write('@');
  const option = page.getByRole('option', { name: '鞋' });
  await expect.element(option).toBeVisible();
  const draw = (text: string) =>
    cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  // The text behind the "@" is no longer empty, so it does not ask for a reference now.
  await draw('tu');
  await expect.element(option).not.toBeInTheDocument();
  await draw('tupian');
  // With the letters gone the "@" stands alone again. The click must replace just that "@",
  // although a composition came between.
  await draw('');
  await option.click();
  await expectPrompt('把 [参考图:鞋]');
  await userEvent.keyboard('@');
  await compose('tupian', '图片');
  // Once the words are there to stay, the "@" is ordinary text.
  await expectPrompt('把 [参考图:鞋]@图片');
  expect(option.elements()).toEqual([]);
});

test('the menu goes with an "@" that is undone, and comes back with it', async () => {
  show({ start: '把', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  // The undo removes "@" and menu together. Were the menu still open, Enter would choose "鞋"
  // instead of breaking the line.
  await write('@{Control>}z{/Control}{Enter}放');
  await expectPrompt('把\n放');
  // The undo turns the reference back into the "@" it replaced, and the menu opens again: the
  // second Enter chooses once more.
  await userEvent.keyboard('@{Enter}{Control>}z{/Control}{Enter}');
  await expectPrompt('把\n放 [参考图:鞋]');
});

test('the caret reaches every place beside references', async () => {
  show({ start: '一\n[鞋][鞋]二', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  // Writes before, between and behind two chips that touch. Each ArrowRight must pass exactly one
  // chip.
  await write('{Home}甲{ArrowRight}乙{ArrowRight}丙');
  await expectPrompt('一\n甲[鞋]乙[鞋]丙二');
  // Deletes "甲", breaks the line and writes "丁"; then passes the first chip, deletes "乙", and
  // selects the second chip to delete it like a character.
  await userEvent.keyboard('{Home}{Delete}{Enter}丁{ArrowRight}{Delete}{Shift>}{ArrowRight}{/Shift}{Delete}');
  await expectPrompt('一\n\n丁[鞋]丙二');
});

test('the cross of a chip takes away that chip, not one like it', async () => {
  show({ start: '一[参考图:鞋]二[鞋]三[鞋]', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  // All three chips show the same picture and two have the same token, so only the position tells
  // which one is meant.
  const third = editor.getByTitle('移除引用').nth(2);
  await third.click();
  await expectPrompt('一[参考图:鞋]二[鞋]三');
  // A doubled bracket is how `keyboard` types a single one. The typed "[鞋]" becomes a chip at
  // once, so there are three again and the next click means the one behind "二".
  await userEvent.keyboard('[[鞋]');
  await editor.getByTitle('移除引用').nth(1).click();
  await expectPrompt('一[参考图:鞋]二三[鞋]');
});

test('pasted text is plain, and references survive cut and paste', async () => {
  const source = document.body.appendChild(document.createElement('div'));
  source.style.userSelect = 'text';
  // Bold text and a line break element: pasting must keep the words and the break but none of the
  // elements.
  source.innerHTML = '<b>粗体</b><br>第二行';
  getSelection()?.selectAllChildren(source);
  await userEvent.copy();
  source.remove();

  show({ start: '头尾', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  await write('{ArrowLeft}');
  await userEvent.paste();
  await expectPrompt('头粗体\n第二行尾');
  expect(editor.element().querySelector('b, div, br')).toBeNull();

  // Selects everything, chip included. The clipboard has to carry the reference as text, from
  // which the paste below makes a chip again.
  await userEvent.keyboard('@{Enter}{Control>}a{/Control}');
  await userEvent.cut();
  await expectPrompt('');
  await userEvent.paste();
  await expectPrompt('头粗体\n第二行 [参考图:鞋] 尾');
  await expect.element(editor.getByTitle('移除引用')).toBeInTheDocument();
});

test('names in the prompt follow pictures that change places or go, and so does undo', async () => {
  show();
  await add('鞋.png', '杯.png', '灯.png');
  await write('@{Enter}配@{ArrowDown}{Enter}');
  await expectPrompt('[参考图:商品图1]配 [参考图:商品图2]');

  // The first picture goes to the third place, so the other two move up: 1 becomes 3 and 2 becomes
  // 1. The references keep their pictures and change their names.
  await page
    .getByRole('button', { name: '商品图1', exact: true })
    .dropTo(page.getByRole('button', { name: '商品图3', exact: true }));
  await expectPrompt('[参考图:商品图3]配 [参考图:商品图1]');
  // The keyboard does the same by one place: picture 1 becomes 2, and the name in the prompt goes
  // with it.
  page.getByRole('button', { name: '商品图1', exact: true }).element().focus();
  await userEvent.keyboard('{Control>}{ArrowRight}{/Control}');
  await expectPrompt('[参考图:商品图3]配 [参考图:商品图2]');

  // Cancelling the question must leave pictures and prompt alone.
  await page.getByRole('button', { name: '删除商品图2' }).click({ force: true });
  await page.getByRole('button', { name: '取消' }).click();
  await expectPrompt('[参考图:商品图3]配 [参考图:商品图2]');
  await page.getByRole('button', { name: '删除商品图2' }).click({ force: true });
  await page.getByRole('button', { name: '删除', exact: true }).click();
  // The deleted picture takes its reference along but leaves the blank before it, and picture 3 is
  // now picture 2.
  await expectPrompt('[参考图:商品图2]配 ');

  // Goes back to the "@" before the second reference was chosen. That older text was kept with
  // "商品图1" in it, and must by now name the same picture as "商品图2".
  await write('{Control>}z{/Control}');
  await expectPrompt('[参考图:商品图2]配@');
});

test('a picture that comes to lie under the pointer is shown large only once that has moved', async () => {
  show();
  const tile = page.getByLabelText('上传参考图');
  // The pointer rests on the upload tile. The new picture takes that place and pushes the tile on,
  // so it comes under the pointer without a move.
  await tile.hover({ position: { x: 20, y: 20 } });
  await add('鞋.png');
  const thumb = page.getByRole('button', { name: '商品图1', exact: true });
  await expect.poll(() => thumb.element().matches(':hover')).toBe(true);
  const panel = page.getByRole('button', { name: '预览商品图1' }).element().parentElement?.parentElement;
  // No animation has begun, so the large view is not on its way either. The small move below is
  // what opens it.
  expect(panel?.getAnimations()).toEqual([]);
  await thumb.hover({ position: { x: 24, y: 24 } });
  await expect.poll(() => panel && getComputedStyle(panel).opacity).toBe('1');
});

test('after a rest on a picture the first click lands in the prompt', async () => {
  render(
    <Layer>
      <WorkPage title="图片生成" settings={<MultimodalImageComposer onSubmit={submit} />}>
        {null}
      </WorkPage>
    </Layer>,
  );
  await add('鞋.png');
  const thumb = page.getByRole('button', { name: '商品图1', exact: true });
  // The first hover brings the pointer there, the second moves it on the picture, which opens the
  // large view.
  await thumb.hover({ position: { x: 20, y: 20 } });
  await thumb.hover({ position: { x: 24, y: 24 } });
  const preview = page.getByRole('button', { name: '预览商品图1' });
  const panel = preview.element().parentElement?.parentElement;
  await expect.poll(() => panel && getComputedStyle(panel).opacity).toBe('1');
  // A single click has to reach the editor, although the large view was open just before.
  await editor.click();
  await expect.element(editor).toHaveFocus();

  // What can be done with the picture is still in reach.
  await thumb.hover();
  await expect.poll(() => panel && getComputedStyle(panel).opacity).toBe('1');
  await preview.click();
  await expect.element(page.getByRole('dialog', { name: '参考图预览' })).toBeVisible();
});

test('a composer that keeps its pictures sends them, and releases them when it goes', async () => {
  const report = vi.fn();
  // Without `images` from outside the composer keeps its own. Two fill it, and only the first has
  // a role, which shows in its label "参考图1".
  show({ maxImages: 2, imageRoleForIndex: (index) => (index === 0 ? 'reference' : undefined), onImagesChange: report });
  const button = page.getByRole('button', { name: '立即生成' });
  await expect.element(button).toBeDisabled();
  await add('爆款.png', '自有.png');
  await expect.element(page.getByRole('button', { name: '商品图1', exact: true })).toBeVisible();
  await expect.element(page.getByLabelText('已达上限')).toBeDisabled();
  await write('白底');
  await button.click();

  const [submission, images] = submit.mock.lastCall ?? [];
  expect(submission).toMatchObject({ prompt: '白底', image_refs: [{ label: '参考图1' }, { fileName: '自有.png' }] });
  // The request holds only a description of the picture. The file itself comes in the second
  // argument, the same array that `onImagesChange` reported last.
  expect(submission.image_refs[0]).not.toHaveProperty('file');
  expect(images).toBe(report.mock.lastCall?.[0]);
  expect(images[0].file.name).toBe('爆款.png');

  // The address must work as long as the composer is there. Once it is released, `fetch` rejects,
  // which the poll below waits for.
  expect((await fetch(images[0].url)).ok).toBe(true);
  render(null);
  await expect
    .poll(() =>
      fetch(images[0].url).then(
        () => 'kept',
        () => 'released',
      ),
    )
    .toBe('released');
});

// Prompt and pictures are both empty here, which otherwise keeps the button disabled.
test('a prepared request can go on without any content', async () => {
  const goOn = vi.fn();
  show({ onContinuePreparedRequest: goOn, submitLabel: '继续生成' });
  await page.getByRole('button', { name: '继续生成' }).click();
  expect(goOn).toHaveBeenCalledOnce();
});

test('pictures can be dropped and pasted anywhere in the form, but another target in it keeps its own', async () => {
  show({ beforeConfigurationSlot: <input type="file" aria-label="模特图" /> });
  await write('白底');
  // Returns what `dispatchEvent` does: false when a listener has prevented the default, true when
  // the event was left to the browser.
  const bring = (type: 'drop' | 'paste', file: File, target = editor) => {
    const data = new DataTransfer();
    data.items.add(file);
    const init = { bubbles: true, cancelable: true };
    const event =
      type === 'drop'
        ? new DragEvent(type, { ...init, dataTransfer: data })
        : new ClipboardEvent(type, { ...init, clipboardData: data });
    return target.element().dispatchEvent(event);
  };
  bring('paste', picture('截图.png'));
  bring('drop', picture('鞋.png'));
  await expect.element(page.getByText('2/9', { exact: true })).toBeVisible();
  // True means that the form kept its hands off and the file input can take the picture.
  expect(bring('drop', picture('模特.png'), page.getByLabelText('模特图'))).toBe(true);
  bring('drop', picture('说明.pdf', 'application/pdf'));
  await expect.element(page.getByRole('status')).toHaveTextContent('仅支持 JPG、JPEG、PNG、WEBP 图片。');
  // Neither the pictures nor the refused file may leave anything in the text.
  expect(prompt.current).toBe('白底');
});

test('a full prompt says that the rest of a long text is lost, also in the large editor', async () => {
  // So low that the prompt ends below it.
  await page.viewport(1100, 280);
  // Runs also when the test fails, so that the next ones get the usual height.
  onTestFinished(() => page.viewport(1100, 720));
  // Two below the limit: "图" makes 4999 and gives no message. "图片" would make 5001, so its second
  // character is cut off and the message appears.
  const brief = '长'.repeat(4998);
  show({ start: brief });
  const full = page.getByText('已写满 5000 字，更多内容不会保留');
  await write('');
  await compose('tu', '图');
  await expectPrompt(`${brief}图`);
  expect(full.elements()).toEqual([]);
  await compose('tupian', '图片');
  await expectPrompt(`${brief}图图`);
  await expect.element(full).toBeInViewport();
  // Nothing fits any more, so this phrase is lost whole. Backspace then makes room for exactly one
  // character.
  await compose('tupian', '图片');
  await userEvent.keyboard('{Backspace}片');
  await expectPrompt(`${brief}图片`);
  await page.getByRole('button', { name: '展开' }).click();
  await expect.element(page.getByRole('dialog').getByText('已写满 5000 字')).toBeVisible();
  await userEvent.keyboard('{Backspace}');
  await expect.poll(() => full.elements()).toEqual([]);
});

test('the large editor goes on where the text ends, and Escape closes its menu first', async () => {
  show({ start: '白底', externalImageRefs: [{ id: 'a', label: '鞋' }] });
  await page.getByRole('button', { name: '展开' }).click();
  await expect.element(page.getByRole('textbox', { name: '完整生成提示词' })).toHaveFocus();
  await userEvent.keyboard('上@');
  await expect.element(page.getByRole('listbox')).toBeVisible();
  // The first Escape belongs to the menu and must not reach the dialog. Only the second, with no
  // menu open, closes the large editor.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument();
  await userEvent.keyboard('{Backspace}{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // Closing discards nothing: what was typed in the large editor is already the prompt of the
  // form.
  await expectPrompt('白底上');
});

test.each([true, false])(
  'a picture that is pasted beside the form comes onto a card that invites it: %s',
  async (uploadFirst) => {
    show({ uploadFirst });
    // Waits until the form stands, since an event sent earlier would find nobody listening.
    await expect.element(editor).toBeVisible();
    const clipboardData = new DataTransfer();
    clipboardData.items.add(picture('鞋.png'));
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    // Sent to the body, outside the form. Listeners run before `dispatchEvent` returns, so the
    // next line can already tell whether the picture was taken.
    document.body.dispatchEvent(event);
    expect(event.defaultPrevented).toBe(uploadFirst);
    if (uploadFirst) await expect.element(page.getByRole('button', { name: '商品图1', exact: true })).toBeVisible();
  },
);
