/*
 * Runs the canvas list page in a browser against a fake client and checks what presses lead to
 * while replies are late, refused or lost. `keep` lets the client serve an array that a test can
 * change afterwards, and `held` gives a reply that waits until the test lets it arrive. `shown`
 * reads the titles back in page order. Most waits before a press separate it from the one before,
 * which would otherwise count as a double click.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Layer } from '../../ui/index.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { doubleClickOnto } from '../../ui/second-click.fixture.ts';
import { CanvasListPage } from './canvas-list.tsx';
import { deletedCanvases, useCanvasList } from './use-canvas-list.ts';

/**
 * Rules only the client's first implementation of `listCanvases`; `keep` replaces that one and
 * ignores this flag.
 */
let isOnline = false;
const client = {
  listCanvases: vi.fn(async (_limit?: number): Promise<{ items: unknown[] }> => {
    if (!isOnline) throw new Error('网络连接失败');
    // Every field but the id has a wrong type, and a null follows. The tests expect two cards from
    // this reply: this one as untitled, and the readable one.
    const odd = { id: '2', title: { text: '夏季上新' }, node_count: [{}], updated_at: {}, cover_preview_url: 5 };
    return { items: [odd, null, { id: '1', title: '春季上新' }] };
  }),
  createCanvas: async () => ({}),
  duplicateCanvas: vi.fn(async () => ({})),
  deleteCanvas: vi.fn(async () => ({})),
};

const onOpen = vi.fn();

beforeEach(() => {
  isOnline = false;
  // This store lives outside the components, and the tests use the same ids again, so what one
  // test deleted must not reach the next.
  deletedCanvases.setState({ ids: [] });
  // Also drops replies that were queued but never used, and the list that `keep` has put in place.
  vi.resetAllMocks();
});

function List({ title = '创作画布' }) {
  return <CanvasListPage title={title} list={useCanvasList(client)} onOpen={onOpen} />;
}

/**
 * The label '打开画布：春季上新' gives '春季上新'. The role query matches part of a name, so it finds the cards
 * whatever their titles are.
 */
const shown = () =>
  page
    .getByRole('button', { name: '打开画布' })
    .elements()
    .map(({ ariaLabel }) => ariaLabel?.split('：')[1]);

/** The service has these, also when they change. */
function keep(count: number) {
  // The caller gets the very array that is served, so an `unshift` or `splice` shows in the next
  // reply. A limit of 50 with 60 canvases gives the first 50; without a limit all are sent.
  const canvases = Array.from({ length: count }, (_, index) => ({ id: `${index}`, title: `${index}` }));
  client.listCanvases.mockImplementation(async (limit) => ({ items: canvases.slice(0, limit) }));
  return canvases;
}

/** A reply that is on its way until it may arrive. */
function held<Reply>(reply: () => Reply) {
  // The promise runs its function at once, so `arrive` is the real one by the time it is returned.
  // `reply` runs only after that call: its changes to the data, or its throw, happen on arrival.
  let arrive = () => {};
  const coming = new Promise<void>((go) => {
    arrive = go;
  }).then(reply);
  return { coming, arrive };
}

const refuse = () => {
  throw new Error('画布正在生成，暂不能删除');
};

/** The buttons of a card come to a hand that has rested there. */
async function deleteAt(place: number): Promise<void> {
  await new Promise((later) => setTimeout(later, 600)); // or it would be the second click
  const remove = page.getByRole('button', { name: '删除' }).nth(place);
  await remove.hover();
  await remove.click();
}

test('canvases that could not be read are asked for again, and odd ones stand beside the others', async () => {
  render(<List />);
  await expect.element(page.getByRole('alert')).toBeVisible();
  isOnline = true;
  await page.getByRole('button', { name: '重新加载' }).click();
  await expect.element(page.getByRole('button', { name: '打开画布：春季上新' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: '打开画布：未命名画布' })).toBeVisible();
});

test('each press of a resting hand deletes a canvas, but not the second click of a double one', async () => {
  isOnline = true;
  render(<List />);
  const remove = page.getByRole('button', { name: '删除' });
  await expect.poll(() => remove.elements().length).toBe(2);
  doubleClickOnto(remove.first().element());
  doubleClickOnto(page.getByRole('button', { name: '打开画布：春季上新' }).element());
  // The calls of both mocks go into one list, so an empty one proves that nothing was deleted and
  // nothing opened.
  expect([client.deleteCanvas, onOpen].flatMap(({ mock }) => mock.calls)).toEqual([]);
  for (const left of [1, 0]) {
    await new Promise((later) => setTimeout(later, 600)); // or it would be the second click
    // The buttons of a card come to a hand that has rested there.
    await remove.first().hover();
    await remove.first().click();
    await expect.poll(() => remove.elements().length).toBe(left);
  }
  // Once '2' is gone, '1' moves up into the first place, so two presses on the same spot delete
  // both, in this order.
  expect(client.deleteCanvas.mock.calls).toEqual([['2'], ['1']]);
});

test('a deleted canvas is away from the press on, and back in its place with the reason once the service refuses', async () => {
  isOnline = true;
  render(<List />);
  // The last card is the one that stays, so its button can be used while the first one's deletion
  // is pending.
  const copy = page.getByRole('button', { name: '复制' }).last();
  await expect.poll(shown).toHaveLength(2);
  const both = shown();
  const refused = held(refuse);
  client.deleteCanvas.mockReturnValueOnce(refused.coming);
  await deleteAt(0);
  await expect.poll(shown).toEqual(both.slice(1));

  // Copying makes the page read the list again. That reply still holds the canvas whose deletion
  // is under way, and it must not bring the card back.
  await copy.click();
  await expect.poll(() => client.listCanvases.mock.calls.length).toBe(2);
  await expect.element(copy).toBeEnabled();
  expect(shown()).toEqual(both.slice(1));

  // The refusal arrives while this second copy is still running. Its reason has to outlast the end
  // of the copy.
  const copied = held(() => ({}));
  client.duplicateCanvas.mockReturnValueOnce(copied.coming);
  await copy.click();
  refused.arrive();
  await expect.poll(shown).toEqual(both);
  copied.arrive();
  await expect.element(copy).toBeEnabled();
  // Place 0 in the wall is the tile for a new canvas, so item 1 is the first card.
  await expect.element(page.getByRole('listitem').nth(1)).toHaveTextContent('画布正在生成，暂不能删除');
});

// In both cases a card comes in ahead of the place being pressed: a copy at the front, or the
// first canvas after a refusal. The cards behind it move on by one, so the next press would meet
// another canvas.
test.each([
  ['a copy', 'duplicateCanvas', () => page.getByRole('button', { name: '复制' }).last().click()],
  ['one that the service has kept', 'deleteCanvas', () => deleteAt(0)],
] as const)('a resting hand deletes no canvas that %s has moved there', async (_, call, press) => {
  const canvases = keep(4);
  render(<List />);
  const moved = held(() => (call === 'deleteCanvas' ? refuse() : canvases.unshift({ id: '副本', title: '副本' })));
  client[call].mockReturnValueOnce(moved.coming);
  await press();
  await deleteAt(1);
  await deleteAt(1);
  // The calls are copied because the mock goes on adding to its own array. The copy is what the
  // last press is measured against.
  const [left, deleted] = [shown(), [...client.deleteCanvas.mock.calls]];
  moved.arrive();
  await expect.poll(shown).toHaveLength(left.length + 1);
  await deleteAt(1);
  // The first number holds however many presses got through: each deletion takes one of the four
  // cards. The second shows that the press after the move deleted nothing.
  expect([left.length, client.deleteCanvas.mock.calls]).toEqual([4 - deleted.length, deleted]);
});

test('a resting hand can try again where the service has kept the first canvas, also after it has deleted others there', async () => {
  const canvases = keep(3);
  render(<List />);
  // '0' really goes, then '1' is refused and returns to the first place. The third press there has
  // to reach '1' again, which gives the calls 0, 1, 1.
  client.deleteCanvas.mockImplementationOnce(async () => canvases.splice(0, 1));
  client.deleteCanvas.mockImplementationOnce(async () => refuse());
  await deleteAt(0);
  await deleteAt(0);
  await expect.element(page.getByText('暂不能删除')).toBeVisible();
  await deleteAt(0);
  expect(client.deleteCanvas.mock.calls).toEqual([['0'], ['1'], ['1']]);
});

// With the tile for a new canvas, 12 canvases make 13 places, so in rows of four canvas 11 stands
// alone. Once it goes, the page slides down by a row and brings canvas 7 under the pointer. In one
// column, deleting canvas 1 of 2 brings canvas 0 there.
test.each([
  ['a row of four', 12, 7, {}],
  ['the first row of one', 2, 0, { width: '260px' }],
])(
  'a resting hand deletes no canvas that slides under it when the last row has gone: %s',
  async (_row, count, under, size) => {
    keep(count);
    Object.assign(box.style, { height: '600px', overflow: 'auto', ...size });
    render(<List />);
    await expect.poll(shown).toHaveLength(count);
    // Only at the very end of the scroll range does a shorter page force the content to slide.
    box.scrollTo(0, box.scrollHeight);
    await deleteAt(count - 1); // the only one in its row
    await deleteAt(under);
    expect(client.deleteCanvas.mock.calls).toEqual([[`${count - 1}`]]);
  },
);

/** Each market has a page of its own, which stays behind the other. */
async function showMarket(name: '国内电商' | '跨境电商') {
  render(
    ['国内电商', '跨境电商'].map((market) => (
      <Layer key={market} active={market === name}>
        <List title={market} />
      </Layer>
    )),
  );
  await expect.element(page.getByRole('heading', { name })).toBeVisible();
}

test('what was made in one market is there in the other, and what was deleted is gone at once', async () => {
  const canvases = keep(3);
  await showMarket('国内电商');
  await expect.poll(shown).toEqual(['0', '1', '2']);
  await showMarket('跨境电商');
  await expect.poll(shown).toEqual(['0', '1', '2']);

  const refused = held(refuse);
  client.deleteCanvas.mockReturnValueOnce(refused.coming);
  await deleteAt(1);
  canvases.unshift({ id: '新', title: '新' });
  // This reply still contains '1', whose deletion is pending in the other market, beside the new
  // canvas.
  const late = held(() => ({ items: canvases }));
  client.listCanvases.mockReturnValueOnce(late.coming);
  await showMarket('国内电商');
  // Checked before the late list arrives: what was deleted in one market is left out of the
  // other's older items without a new read.
  expect(shown()).toEqual(['0', '2']);
  late.arrive();
  await expect.poll(shown).toEqual(['新', '0', '2']);
  refused.arrive();
  await expect.poll(shown).toEqual(['新', '0', '1', '2']);
});

test('a list that is read by itself moves nothing and keeps what the last press has led to, also when the line is cut', async () => {
  keep(60);
  await showMarket('国内电商');
  await expect.poll(shown).toHaveLength(50);
  // This refusal arrives while its page is behind the other. Its text must be there when the page
  // returns and stay after the failed read.
  const copy = held(refuse);
  client.duplicateCanvas.mockReturnValueOnce(copy.coming);
  await page.getByRole('button', { name: '复制' }).first().click();
  await showMarket('跨境电商');
  copy.arrive();
  await expect.poll(shown).toHaveLength(50);

  const cut = held((): { items: unknown[] } => {
    throw new Error('网络连接失败');
  });
  client.listCanvases.mockReturnValueOnce(cut.coming);
  await showMarket('国内电商');
  await expect.element(page.getByText('暂不能删除')).toBeVisible();
  // The height of the first card on the screen, taken before and after the read fails, shows
  // whether the message pushes the canvases down.
  const place = () => page.getByRole('button', { name: '打开画布' }).first().element().getBoundingClientRect().y;
  const before = place();
  cut.arrive();
  await expect.element(page.getByRole('button', { name: '重新加载' })).toBeVisible();
  expect(place()).toBe(before);
  await expect.element(page.getByText('暂不能删除')).toBeVisible();
});

test('canvases that are gone stay away though the replies got lost', async () => {
  const canvases = keep(3);
  render(<List />);
  const lost = held(refuse);
  // The service does remove the canvas, but both calls share one promise that later fails, so the
  // page is told the opposite of what happened.
  client.deleteCanvas.mockImplementation(() => {
    canvases.shift();
    return lost.coming;
  });
  await deleteAt(0);
  await deleteAt(0);
  client.listCanvases.mockResolvedValueOnce({ items: canvases });
  // The first read after the failures names '2' as the only one left; the next never answers. The
  // page has to show the right canvas without waiting for it.
  client.listCanvases.mockReturnValueOnce(new Promise(() => {}));
  lost.arrive();
  await expect.poll(() => client.listCanvases.mock.calls.length).toBe(3);
  await page.getByRole('button', { name: '打开画布' }).first().click();
  expect(onOpen).toHaveBeenCalledWith(expect.objectContaining({ id: '2' }));
});

test('older canvases come press by press, also after a failure, and a late list takes no copy away', async () => {
  const canvases = keep(120);
  render(<List />);
  const press = (name: string) => page.getByRole('button', { name }).first().click();
  await expect.poll(shown).toHaveLength(50);
  client.listCanvases.mockRejectedValueOnce(new Error('网络连接失败'));
  await press('加载更早的画布');
  await press('加载失败，重试');
  await expect.poll(shown).toHaveLength(100);

  // The slice is taken on arrival, when the copy already stands first. So it cuts off the copy and
  // leaves the 120 older canvases, like a list read before the copy was made.
  const late = held(() => ({ items: canvases.slice(1) }));
  client.listCanvases.mockReturnValueOnce(late.coming);
  await press('加载更早的画布');
  canvases.unshift({ id: '副本', title: '副本' });
  await press('复制');
  // 120 canvases and the copy: the read after copying has brought the rest as well, ahead of the
  // held one.
  await expect.poll(shown).toHaveLength(121);
  late.arrive();
  await press('打开画布');
  expect(onOpen).toHaveBeenCalledWith(expect.objectContaining({ id: '副本' }));
  await expect.element(page.getByRole('button', { name: '加载更早的画布' })).not.toBeInTheDocument();
});

test('a press in passing opens the canvas', async () => {
  isOnline = true;
  render(<List />);
  const remove = page.getByRole('button', { name: '删除' }).first();
  // The pointer starts away from the cards, so that no earlier rest on one counts.
  await userEvent.hover(page.getByRole('heading', { name: '我的创作' }));
  // However slow this machine is, the pointer hasn't rested there yet.
  const tools = (await remove.findElement()).parentElement as HTMLElement;
  tools.style.transitionDelay = '600s';
  // `force` skips the wait until the button can take a click. The press lands on its place and has
  // to open the canvas instead.
  await remove.click({ force: true });
  await expect.poll(() => onOpen.mock.calls.length).toBe(1);
  expect(client.deleteCanvas).not.toHaveBeenCalled();
});
