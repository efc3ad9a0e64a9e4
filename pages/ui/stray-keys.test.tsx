/*
 * Plays mouse and keyboard against the controls in a browser and checks which keys still reach one
 * that was clicked, reached by Tab or typed on. A click marks a control and Tab takes the mark
 * away, so several tests send the same key before and after Tab. The outcome is read from two
 * mocks, the focus or the text of `Form`. Whether Tab is down is remembered beyond a single test,
 * so a key held here has to be let go again.
 */
import { type ReactNode, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  Button,
  Check,
  CloseButton,
  Dialog,
  DropTarget,
  Layer,
  Options,
  Picture,
  Segmented,
  Select,
  Switch,
  Viewer,
} from './index.ts';
import { render } from './render.fixture.ts';

const { keyboard } = userEvent;
const spend = vi.fn();
const remove = vi.fn();
// The mocks are shared by all tests, and their call counts have to start at zero in each.
beforeEach(() => {
  spend.mockClear();
  remove.mockClear();
});

/**
 * Without `exact`, '生成' would also find '仍然生成' in the dialog.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const focused = () => document.activeElement?.textContent;
/**
 * With nothing focused the active element is the body, for which `focused` would give the text of
 * the whole page.
 */
const hasNoFocus = () => document.activeElement === document.body;

/** A low page that scrolls. */
const Low = ({ children }: { children: ReactNode }) => (
  <div data-testid="page" style={{ height: 400, overflow: 'auto' }}>
    {children}
    <div style={{ height: 2000 }} />
  </div>
);

/** A press that costs points asks first. */
function Order({ asks }: { asks?: boolean }) {
  // With `asks`, the paid button only opens the question and `spend` is never called; tests of
  // that path look at the dialog and the focus instead.
  const [isAsking, setAsking] = useState(false);
  const close = () => setAsking(false);
  return (
    <Layer>
      <Low>
        <Button onClick={remove}>删除</Button>
        <Button kind="spend" onClick={() => (asks ? setAsking(true) : spend())}>
          生成
        </Button>
        <Button>下载</Button>
      </Low>
      {isAsking && (
        <Dialog
          title="再次生成？"
          unsaved={false}
          onClose={close}
          actions={
            <>
              <CloseButton>取消</CloseButton>
              <Button paid onClick={close}>
                仍然生成
              </Button>
            </>
          }
        />
      )}
    </Layer>
  );
}

test('after a click on a paid button the space bar scrolls, and orders only where Tab has led', async () => {
  render(<Order />);
  await button('生成').click();
  await keyboard('{Enter}');
  expect(spend).toHaveBeenCalledTimes(2);
  await keyboard(' ');
  await expect.poll(() => page.getByTestId('page').element().scrollTop).toBeGreaterThan(0);
  // The space bar went down on the button before the focus left it. `release` focuses and blurs it
  // once more, or it would go on looking pressed.
  expect(document.querySelector('button:active')).toBeNull();
  await keyboard('{Enter}');
  expect(spend).toHaveBeenCalledTimes(2);
  await keyboard('{Tab}');
  expect(focused()).toBe('下载');
  // Coming back by Tab clears the mark of the mouse, so now the space bar orders: the third call
  // after the click and the first Enter.
  await keyboard('{Shift>}{Tab}{/Shift} ');
  expect(spend).toHaveBeenCalledTimes(3);
});

test('a click counts as one, also where the window never heard that Tab was let go', async () => {
  render(<Order />);
  // A click waits for its button, but keys go to whatever is there, so the page must be drawn
  // first.
  await expect.element(button('生成')).toBeVisible();
  // Tab stays down during the click. `press` resets `isTabDown`; otherwise the focus that the
  // click brings would count as led by Tab, and the space bar would order a second time.
  await keyboard('{Tab>}');
  await button('生成').click();
  await keyboard(' ');
  expect(spend).toHaveBeenCalledOnce();
  await keyboard('{/Tab}');
});

test.each([
  ['the mouse', () => button('取消').click()],
  ['Escape', () => keyboard('{Escape}')],
  ['Tab and Enter', () => keyboard('{Tab}{Enter}')],
])('a question that %s closes gives a paid button the focus, but not the space bar', async (_, leave) => {
  render(<Order asks />);
  await button('生成').click();
  await expect.poll(focused).toBe('取消');
  await leave();
  // The closing dialog hands the focus back, not Tab, so the mark from the first click remains.
  await expect.poll(focused).toBe('生成');
  await keyboard(' ');
  expect(hasNoFocus()).toBe(true);
  expect(page.getByRole('dialog').elements()).toHaveLength(0);
});

test('what is typed on a button of a dialog leaves its keys as they are', async () => {
  render(<Order asks />);
  await button('生成').click();
  await expect.poll(focused).toBe('取消');
  await keyboard('hao {Enter}{Tab}');
  expect(focused()).toBe('仍然生成');
  await keyboard('{Tab}{Tab}');
  await expect.poll(focused).toBe('取消');
  // The letter takes the focus from the button, yet Escape must still reach the dialog.
  await keyboard('a{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('what is typed on a button of a viewer leaves it the arrow keys, and Tab its buttons', async () => {
  const move = vi.fn();
  render(
    <Layer>
      <Viewer title="红帆布鞋" position={2} count={3} onMove={move} onClose={() => {}}>
        <Button>下载</Button>
      </Viewer>
    </Layer>,
  );
  await button('下载').click();
  await keyboard('{Tab}{Enter}');
  expect(move).toHaveBeenCalledExactlyOnceWith(3);
  await keyboard('a{ArrowLeft}');
  // `move` is a mock, so the position stays 2: forward asked for 3, and back asks for 1.
  expect(move).toHaveBeenLastCalledWith(1);
});

test('what is typed on a button presses nothing, and Tab goes on from there', async () => {
  render(<Order />);
  await expect.element(button('删除')).toBeVisible();
  await keyboard('{Tab}');
  expect(focused()).toBe('删除');
  // Keys held with Ctrl, Alt or Meta are no typing and leave the focus alone.
  await keyboard('{Control>}c{/Control}');
  expect(focused()).toBe('删除');
  // The first letter already takes the focus away, so the space and Enter after it find no button.
  await keyboard('Steel thermos {Enter}');
  expect(remove).not.toHaveBeenCalled();
  await keyboard('{Tab}');
  expect(focused()).toBe('生成');
  await keyboard('5 {Shift>}{Tab}{/Shift} ');
  expect(remove).toHaveBeenCalledOnce();
  expect(spend).not.toHaveBeenCalled();
});

test('what is typed where files are added opens no list of files', async () => {
  const open = vi.fn();
  render(<DropTarget title="商品图" onPress={open} onFiles={() => {}} />);
  await expect.element(page.getByLabelText('商品图')).toBeVisible();
  await keyboard('{Tab}Steel thermos ');
  expect(open).not.toHaveBeenCalled();
  // Leaving and returning by Tab gives the focus back, and a space bar with no letter before it
  // opens the list.
  await keyboard('{Shift>}{Tab}{/Shift}{Tab} ');
  expect(open).toHaveBeenCalledOnce();
});

/** Each control, and what is chosen. */
function Form() {
  const [count, setCount] = useState('1 张');
  const [ratio, setRatio] = useState('3:4');
  const [packs, setPacks] = useState([2]);
  const [hasLogo, setLogo] = useState(true);
  const [saves, setSaves] = useState(true);
  const [hasPose, setPose] = useState(false);
  return (
    <Low>
      <Select label="数量" value={count} options={['1 张', '4 张']} onChange={setCount} />
      <Segmented label="比例" value={ratio} options={['1:1', '3:4', '9:16']} onChange={setRatio} />
      <Options label="件数" value={packs} options={[1, 2]} onChange={setPacks} />
      <Check checked={hasLogo} onChange={setLogo}>
        水印
      </Check>
      <Switch checked={saves} onChange={setSaves}>
        自动保存
      </Switch>
      <Picture alt="姿势" selected={hasPose} onOpen={() => setPose(!hasPose)} />
      <output>{[count, ratio, packs, hasLogo, saves, hasPose].join()}</output>
    </Low>
  );
}
/**
 * `output` has the role `status` and joins all six values, so one comparison notices a change in
 * any control. It starts as `1 张,3:4,2,true,true,false`.
 */
const chosen = () => page.getByRole('status').element().textContent;

const chooseFromList = async () => {
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: '4 张' }).click();
};
const chooseTallest = () => page.getByText('9:16').click();

// Each key would change the choice just made: after '4 张', typing 1 in the list leads back to '1
// 张'.
test.each([
  ['from a list', '1', chooseFromList],
  ['from a list', ' 1 ', chooseFromList],
  ['among buttons', '{ArrowUp}', chooseTallest],
  ['among buttons', '{ArrowDown}', chooseTallest],
  ['of several', ' ', () => page.getByText('1', { exact: true }).click()],
  ['by a tick', ' ', () => page.getByText('水印').click()],
  ['by a switch', ' ', () => page.getByText('自动保存').click()],
  ['among pictures', ' ', () => button('姿势').click()],
])('what the mouse has chosen %s is changed by "%s" only where Tab has led', async (_, keys, choose) => {
  render(<Form />);
  await expect.element(page.getByRole('status')).toBeVisible();
  const before = chosen();
  await choose();
  await expect.poll(chosen).not.toBe(before);
  const after = chosen();
  const control = document.activeElement;
  // The click must have left the focus on the control, or the same check after the keys would
  // prove nothing.
  expect(hasNoFocus()).toBe(false);
  await keyboard(keys);
  expect(hasNoFocus()).toBe(true);
  expect(chosen()).toBe(after);

  // One step on and one back: the control gets the focus by Tab, and the same keys that did
  // nothing before now change it.
  await keyboard('{Tab}{Shift>}{Tab}{/Shift}');
  expect(document.activeElement).toBe(control);
  await keyboard(keys);
  await expect.poll(chosen).not.toBe(after);
});
