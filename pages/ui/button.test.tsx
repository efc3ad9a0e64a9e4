/*
 * Checks which clicks a paid button lets through to `spend`. The test presses for real first;
 * `follow` keeps that pointerup in `hand`, and `pays` forges a later click from it and tells from
 * the calls of `spend` whether it counted. Forged clicks send no pointerup, so the delays in a
 * test count from the same real press, not from each other. `Paid` puts things over one big
 * button, while `Cards` swaps the buttons under the hand.
 */
import type { ReactNode } from 'react';
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button, Card, CardStage, Dialog, Layer, Select, Wall } from './index.ts';
import { box, render } from './render.fixture.ts';
import { pressElsewhere } from './second-click.fixture.ts';

const spend = vi.fn();
// Without `void` the hook would return the mock, and Vitest calls a returned function as cleanup.
beforeEach(() => void spend.mockClear());

test('a key that is held down presses a button once', async () => {
  render(<Button onClick={spend}>立即生成</Button>);
  await expect.element(page.getByRole('button')).toBeVisible();
  await userEvent.keyboard('{Tab}');
  // Five keydowns before one release: the later ones carry `repeat`, which the button cancels.
  await userEvent.keyboard('{Enter>5/}');
  expect(spend).toHaveBeenCalledOnce();
  await userEvent.keyboard('{Enter}');
  expect(spend).toHaveBeenCalledTimes(2);
});

let hand: PointerEvent;
const follow = (event: PointerEvent) => {
  hand = event;
};
// Capturing on the window sees the pointerup before a handler further down could stop it.
window.addEventListener('pointerup', follow, true);

/** Whether the first paid button takes a click so much later and so far from where the hand pressed last. */
function pays(later = 400, away = 5, pointerType = 'mouse'): boolean {
  const place = { clientX: hand.clientX + away, clientY: hand.clientY };
  const click = new PointerEvent('click', { bubbles: true, detail: 1, pointerType, ...place });
  // The event's own `timeStamp` can't be set, so a property on the object hides it. That spares
  // the test the real wait.
  Object.defineProperty(click, 'timeStamp', { value: hand.timeStamp + later });
  // Dispatching runs the handlers before it returns, so comparing the counts right after it is
  // enough.
  const before = spend.mock.calls.length;
  box.querySelector('[data-paid]')?.dispatchEvent(click);
  return spend.mock.calls.length > before;
}

/** The paid button fills the window, so that everything else lies over it. */
const Paid = ({ children }: { children?: ReactNode }) => (
  <Layer>
    <Button kind="spend" onClick={spend} style={{ position: 'fixed', inset: 0, height: 'auto' }}>
      立即生成图片
    </Button>
    <div style={{ position: 'fixed', top: 100, left: 100 }}>{children}</div>
  </Layer>
);

function Question() {
  const [isOpen, setIsOpen] = useState(true);
  const close = () => setIsOpen(false);
  return (
    isOpen && (
      <Dialog title="选择姿势" unsaved={false} onClose={close} actions={<Button onClick={close}>按下</Button>} />
    )
  );
}

test('a double click orders once, and the next press orders again', async () => {
  render(<Paid />);
  await page.getByRole('button').click();
  expect(spend).toHaveBeenCalledOnce();
  expect(pays()).toBe(false);
  expect(pays(800)).toBe(false); // the third click of an impatient hand
  expect(pays(1400)).toBe(true);
  // Only 100 ms after the click that counted at 1400, but 40 pixels from the press instead of 5:
  // distance alone makes it a new one.
  expect(pays(1500, 40)).toBe(true);
  await userEvent.keyboard('{Enter}');
  expect(spend).toHaveBeenCalledTimes(4);
});

// The last column says whether the press on the upper button uses up the click that follows on the
// paid one.
test.each([
  ['a button that closes its dialog', Question, true],
  ['a button that is busy', () => <Button busy="按下">保存</Button>, true],
  ['a button that is disabled', () => <Button disabled>按下</Button>, false],
])('%s, and the paid one under it', async (_, Above, isTaken) => {
  render(
    <Paid>
      <Above />
    </Paid>,
  );
  // A busy or disabled button doesn't count as enabled, so the click would wait for it without
  // `force`.
  await page.getByRole('button', { name: '按下' }).click({ force: true });
  expect(pays()).toBe(!isTaken);
});

test('an option that closes its list, and the paid button under it', async () => {
  render(
    <Paid>
      <Select aria-label="模型" value="Ombrix3.0" options={['Ombrix3.0', 'Ombrix3.5']} onChange={() => {}} />
    </Paid>,
  );
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Ombrix3.5' }).click();
  expect(pays()).toBe(false);
});

const Cards = ({ names }: { names: readonly string[] }) => (
  <Wall>
    {names.map((name) => (
      <Card
        key={name}
        title={name}
        picture={<CardStage />}
        waiting
        actions={
          <Button paid onClick={spend}>
            重新生成
          </Button>
        }
      />
    ))}
  </Wall>
);

/** Presses on the first card, in whose place another one comes. */
async function pressFirstOfCards() {
  // The locator is looked up anew at each use, so after the second render it finds the other card.
  const first = page.getByRole('listitem').first();
  render(<Cards names={['红裙', '蓝裤']} />);
  await first.getByRole('button').click();
  expect(pays(2000)).toBe(true);
  // The names are keys, so React moves the existing buttons instead of relabelling them.
  render(<Cards names={['蓝裤', '红裙']} />);
  await expect.element(first).toHaveTextContent('蓝裤');
}

test('a card that moves under the resting hand takes no press, and the one that was meant does', async () => {
  await pressFirstOfCards();
  // The second try fails as well: neither time nor a refused click frees the button.
  expect([pays(30_000), pays(60_000)]).toEqual([false, false]);
  await userEvent.keyboard('{Shift}');
  expect(pays(90_000)).toBe(false);
  render(<Cards names={['红裙', '蓝裤']} />);
  await expect.element(page.getByRole('listitem').first()).toHaveTextContent('红裙');
  expect(pays(120_000)).toBe(true);
});

const second = () => page.getByRole('button').last();
test.each([
  ['has been elsewhere', () => second().hover()],
  ['has scrolled', async () => window.dispatchEvent(new WheelEvent('wheel'))],
  ['has scrolled with a key', () => userEvent.keyboard('{PageDown}')],
  ['has pressed beside everything', async () => pressElsewhere()],
])('a card that has moved takes the press of a hand that %s', async (_, act) => {
  await pressFirstOfCards();
  await act();
  expect(pays(30_000)).toBe(true);
});

test('a card that has moved takes keys and fingers', async () => {
  await pressFirstOfCards();
  expect(pays(30_000, 0, 'touch')).toBe(true);
  page.getByRole('button').first().element().focus();
  await userEvent.keyboard('{Enter}');
  // The real click, the one at 2000 ms, the touch and Enter make four.
  expect(spend).toHaveBeenCalledTimes(4);
});
