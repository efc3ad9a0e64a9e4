/*
 * Drives dialogs, menus and other overlays in a browser and checks where the focus goes, what
 * Escape closes and whether typed text survives. Each test mounts a tree inside `Layer`, acts by
 * pointer or keyboard and then mostly polls, since focus and mounting settle after the event.
 * `Page` and `NoteForm` hold the open state and the text themselves, as a dialog is opened by
 * rendering it. Tests that call `render` twice count on the mounted tree being updated, not
 * replaced.
 */
import { type ReactNode, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  Button,
  CloseButton,
  Dialog,
  Layer,
  Menu,
  Popover,
  Select,
  TextField,
  useConfirm,
  useDialogOpen,
  Viewer,
} from './index.ts';
import { render } from './render.fixture.ts';
import { doubleClickOnto, pressElsewhere } from './second-click.fixture.ts';

/**
 * A button is told by its text; an input has none, so `||` falls through to its `aria-label`.
 */
const focused = () => document.activeElement?.textContent || document.activeElement?.getAttribute('aria-label');

/** A page with a form dialog that asks before it deletes. */
function Page() {
  const [open, setOpen] = useState(false);
  const [name, setName] = useState('');
  const [answer, setAnswer] = useState('');
  const confirm = useConfirm();
  // Either answer leaves a text in the output, so a test can wait for a refusal as well as for a
  // deletion.
  const remove = async () =>
    setAnswer((await confirm({ title: '确定要删除吗？', action: '确认删除', danger: true })) ? '已删除' : '保留');
  return (
    <>
      <Button onClick={() => setOpen(true)}>编辑</Button>
      <Menu
        trigger={<Button>更多</Button>}
        items={[
          { label: '复制', run: () => setAnswer('已复制') },
          { label: '改名', run: () => setOpen(true) },
        ]}
      />
      <output>{answer}</output>
      {open && (
        <Dialog
          title="编辑名称"
          unsaved={false}
          onClose={() => setOpen(false)}
          actions={<Button onClick={remove}>删除</Button>}
        >
          <TextField aria-label="名称" value={name} onChange={setName} />
        </Dialog>
      )}
    </>
  );
}

test('a dialog takes the focus, keeps it and gives it back', async () => {
  render(
    <Layer>
      <Page />
    </Layer>,
  );
  await page.getByRole('button', { name: '编辑' }).click();
  await expect.poll(focused).toBe('名称');
  // Three Tabs must lead round to the field again; a focus that slipped out of the dialog would
  // end elsewhere.
  await userEvent.keyboard('{Tab}{Tab}{Tab}');
  await expect.poll(focused).toBe('名称');
  await userEvent.keyboard('{Escape}');
  await expect.poll(focused).toBe('编辑');
  expect(page.getByRole('dialog').elements()).toHaveLength(0);
});

// The flag says whether the control takes typing: only then does the dialog hand the focus back
// when it goes.
test.each([
  ['', false],
  ['编辑', false],
  ['名称', true],
  ['提示词', true],
])('a dialog that came unasked spares what was typed in, the next key and the focus: "%s"', async (label, isTyped) => {
  // The dialog sits last in a fixed slot, so the controls before it stay the same elements and can
  // be compared by identity below.
  const pageWith = (dialog: ReactNode) => (
    <Layer>
      <Button aria-label="编辑">编辑</Button>
      <input aria-label="名称" />
      {/* biome-ignore lint/a11y/useSemanticElements: prompts hold pictures */}
      <div role="textbox" tabIndex={0} aria-label="提示词" contentEditable="plaintext-only" />
      {dialog}
    </Layer>
  );
  render(pageWith(null));
  if (label) await page.getByLabelText(label).click();
  const { activeElement } = document;
  render(pageWith(<Dialog unasked title="发现新版本" unsaved={false} onClose={() => {}} />));
  // After typing, the sheet itself has the focus, so the next key presses no button. Otherwise the
  // focus lands on the close button, which has no `role` attribute, and `focused` reads its name.
  await expect.poll(() => document.activeElement?.role ?? focused()).toBe(isTyped ? 'dialog' : '关闭');
  render(pageWith(null));
  await expect.poll(() => document.activeElement).toBe(isTyped ? activeElement : document.body);
});

test('Escape answers the question on top and leaves the dialog below it open', async () => {
  render(
    <Layer>
      <Page />
    </Layer>,
  );
  await page.getByRole('button', { name: '编辑' }).click();
  await page.getByRole('button', { name: '删除' }).click();
  // The question starts on its harmless button, so a hasty Enter deletes nothing.
  await expect.poll(focused).toBe('取消');
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('保留')).toBeInTheDocument();
  await expect.element(page.getByRole('dialog', { name: '编辑名称' })).toBeVisible();
  await expect.poll(focused).toBe('删除');
  // This Enter works only because the focus came back to 删除: it asks the same question again.
  await userEvent.keyboard('{Enter}');
  await expect.poll(focused).toBe('取消');
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(page.getByText('已删除')).toBeInTheDocument();
});

test('the second click of a double one answers no question that the first has brought, and a later press does', async () => {
  render(
    <Layer>
      <Page />
    </Layer>,
  );
  await page.getByRole('button', { name: '编辑' }).click();
  await page.getByRole('button', { name: '删除' }).click();
  const question = page.getByRole('dialog', { name: '确定要删除吗？' });
  await expect.element(question).toBeVisible();
  // Tries every button of the question, since neither refusing nor confirming may happen by
  // accident.
  for (const answer of question.getByRole('button').elements()) doubleClickOnto(answer);
  await expect.element(question).toBeVisible();
  // A press elsewhere comes between, so that the next click is not taken for the second of a
  // double one.
  pressElsewhere();
  await question.getByRole('button', { name: '确认删除' }).click();
  await expect.element(page.getByText('已删除')).toBeInTheDocument();
});

/** A form of one field, and what becomes of it when its work is done. */
function NoteForm() {
  const [open, setOpen] = useState(false);
  // Lives outside the dialog, so closing does not clear it. While it is empty `unsaved` is false
  // and the dialog closes without asking.
  const [note, setNote] = useState('');
  const close = () => setOpen(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>写备注</Button>
      {open && (
        <Dialog
          title="备注"
          light
          unsaved={note !== '' && { title: '备注还没有保存', body: '现在关闭，写好的备注不会保留。', stay: '继续填写' }}
          onClose={close}
          actions={<CloseButton>取消</CloseButton>}
        >
          <TextField aria-label="备注" value={note} onChange={setNote} />
        </Dialog>
      )}
    </>
  );
}

/**
 * The held Escape sends four key-downs before one release: the first brings the question, and the
 * repeats must not answer it. The cross needs `exact` because 仍然关闭 contains its name too. The
 * press beside the dialog must hit its parent, the scrim, near the corner.
 */
const waysOut: Record<string, () => Promise<void>> = {
  Escape: () => userEvent.keyboard('{Escape}'),
  'a held Escape': () => userEvent.keyboard('{Escape>4/}'),
  'its cross': () => page.getByRole('button', { name: '关闭', exact: true }).click(),
  'its 取消': () => page.getByRole('button', { name: '取消' }).click(),
  'a press beside it': () =>
    userEvent.click(page.getByRole('dialog').element().parentElement as Element, { position: { x: 9, y: 9 } }),
};

test.each(Object.entries(waysOut))(
  '%s asks only when something would be lost, and then all stays',
  async (_, leave) => {
    render(
      <Layer>
        <NoteForm />
      </Layer>,
    );
    const field = page.getByRole('textbox', { name: '备注' });
    const open = page.getByRole('button', { name: '写备注' });
    await open.click();
    await expect.element(field).toBeVisible();
    // First round: nothing is typed, so the dialog goes at once.
    await leave();
    await expect.element(field).not.toBeInTheDocument();

    await open.click();
    await field.fill('轻拿轻放');
    await leave();
    await expect.poll(focused).toBe('继续填写');
    // Escape on the question means staying, so the form and its text must remain.
    await userEvent.keyboard('{Escape}');
    await expect.element(page.getByText('备注还没有保存')).not.toBeInTheDocument();
    await expect.element(field).toHaveValue('轻拿轻放');

    // The way out may be a click on the very spot pressed a moment ago, which could pass for a
    // double click.
    pressElsewhere();
    await leave();
    await page.getByRole('button', { name: '仍然关闭' }).click();
    await expect.element(field).not.toBeInTheDocument();
    await expect.poll(focused).toBe('写备注');
  },
);

test('Escape closes a film also from the buttons of its player', async () => {
  const closed = vi.fn();
  render(
    <Layer>
      <Viewer title="成片" onClose={closed}>
        {/* biome-ignore lint/a11y/useMediaCaption: a film without words */}
        <video aria-label="成片" src="/service/samples/film.mp4" controls />
      </Viewer>
    </Layer>,
  );
  const film = page.getByLabelText('成片', { exact: true });
  // The player has its real height only once the film's metadata is there, so this wait must
  // precede the measuring.
  await expect.poll(() => document.querySelector('video')?.readyState).toBeGreaterThan(0);
  const { clientHeight: height } = film.element();
  // Aims at the play button, 40 pixels above the lower edge: at a height of 400, y is 360. That
  // the film then plays proves the hit.
  await film.click({ position: { x: 30, y: height - 40 } });
  await expect.poll(() => document.querySelector('video')?.paused).toBe(false);
  await userEvent.keyboard('{Escape}');
  expect(closed).toHaveBeenCalledOnce();
});

test('a menu is run by the keyboard, and a dialog that it opens returns to its button', async () => {
  render(
    <Layer>
      <Page />
    </Layer>,
  );
  await page.getByRole('button', { name: '更多' }).click();
  // Opened by pointer, the menu has no item marked yet, so one ArrowDown reaches the first.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.element(page.getByText('已复制')).toBeInTheDocument();
  await expect.poll(focused).toBe('更多');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('menu')).toBeVisible();
  // Opened by Enter, it starts on the first item, so the same keys now run the second, 改名.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(focused).toBe('名称');
  await userEvent.keyboard('{Escape}');
  await expect.poll(focused).toBe('更多');
});

test('Escape closes what opened last', async () => {
  const closed = vi.fn();
  const copy = vi.fn();
  render(
    <Layer>
      <Dialog title="设置" unsaved={false} onClose={closed}>
        <Select label="模型" value="甲" options={['甲', '乙']} onChange={() => {}} />
        <Menu trigger={<Button>更多</Button>} items={[{ label: '复制', run: copy }]} />
        <Popover label="面板" trigger={<Button>公告</Button>}>
          内容
        </Popover>
      </Dialog>
    </Layer>,
  );
  for (const [control, opened] of [
    [page.getByRole('combobox'), page.getByRole('option', { name: '乙' })],
    [page.getByRole('button', { name: '更多' }), page.getByRole('menu')],
    [page.getByRole('button', { name: '公告' }), page.getByText('内容')],
  ] as const) {
    await control.click();
    await expect.element(opened).toBeVisible();
    await userEvent.keyboard('{Escape}');
    // Holds whether the closed part has left the document or is merely hidden in it.
    await expect.poll(() => opened.elements().some((element) => element.checkVisibility())).toBe(false);
  }
  // Three Escapes have passed by now, and each was used up by what lay above the dialog.
  expect(closed).not.toHaveBeenCalled();
  await page.getByRole('button', { name: '更多' }).click();
  await page.getByRole('menuitem').click();
  expect(copy).toHaveBeenCalledOnce();
  // Choosing the item has closed the menu, so this Escape reaches the dialog.
  await userEvent.keyboard('{Escape}');
  expect(closed).toHaveBeenCalledOnce();
});

function TopBar() {
  return <nav inert={useDialogOpen()}>充值</nav>;
}

test('a hidden tab keeps its dialog with the text in it and leaves screen and keyboard to the others', async () => {
  // Both tabs stay mounted and only `active` changes; unmounting one would lose its dialog and
  // text.
  const tabs = (current: 'a' | 'b') => (
    <Layer>
      <TopBar />
      <Layer active={current === 'a'}>
        <Page />
      </Layer>
      <Layer active={current === 'b'}>
        <input aria-label="别的页面" />
        <Button>下一个</Button>
      </Layer>
    </Layer>
  );
  const topBar = () => document.querySelector('nav')?.inert;
  render(tabs('a'));
  await page.getByRole('button', { name: '编辑' }).click();
  await page.getByRole('textbox', { name: '名称' }).fill('甲');
  await expect.poll(topBar).toBe(true);

  render(tabs('b'));
  await page.getByLabelText('别的页面').click();
  // Escape must not close the hidden dialog, nor may its focus trap catch the Tab.
  await userEvent.keyboard('{Escape}{Tab}');
  await expect.poll(focused).toBe('下一个');
  // An inactive layer takes its dialog off the list of open ones, which frees the top bar.
  expect(topBar()).toBe(false);
  // A dialog missing from the document would give undefined and fail here, so this also proves
  // that it is still mounted.
  expect(document.querySelector('[role="dialog"]')?.checkVisibility()).toBe(false);

  render(tabs('a'));
  await expect.element(page.getByRole('textbox', { name: '名称' })).toHaveValue('甲');
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // The focus returns to the field without a click.
  await expect.poll(focused).toBe('名称');
});
