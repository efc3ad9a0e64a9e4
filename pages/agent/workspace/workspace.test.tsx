/*
 * Tests the agent workspace in a real browser: first the tool cards alone, then the whole screen.
 * The tests of the screen begin with `open`, which puts it over a store whose actions do nothing
 * unless a test brings its own. The test then changes the store and watches the page follow.
 * Focus, composition, layout and scrolling are those of the browser, so many steps wait for a
 * frame or poll until the page has settled.
 */
import { expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { newAgentConversation } from '../conversation.ts';
import { createPromptBox } from '../prompt-box.ts';
import { type AgentToolStep, newAgentTurn } from '../stream/turn.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import { AgentToolCards } from './tool-cards.tsx';
import { AgentWorkspaceScreen } from './workspace-screen.tsx';

/**
 * A finished step unless `changes` says otherwise. Its name is its `callId` too, which is the key
 * of its card, so the steps of one turn need different names here.
 */
const step = (name: string, changes: Partial<AgentToolStep>): AgentToolStep => ({
  callId: name,
  runId: '',
  name,
  args: {},
  status: 'done',
  ...changes,
});

test('steps show what they made, their numbers and why they failed', async () => {
  const onUse = vi.fn();
  const onStop = vi.fn();
  // Each step takes another path: an entry with its own id, bare addresses, counts with a warning,
  // and the failure of a tool that has no label.
  const tools = [
    step('asset_search', {
      result: { items: [{ asset_id: 'a', name: '红鞋', kind: 'image', url: 'https://x.example/a' }] },
    }),
    step('video_trim', { result: { result_urls: ['https://x.example/b', 'http://x.example/c'], asset_ids: [] } }),
    step('outfit_generate', { result: { total: 10, completed: 7, failed: 1, not_started: 2, warnings: ['缺少模特'] } }),
    step('unknown', { status: 'failed', error: '素材类型与请求不一致' }),
  ];
  render(
    <AgentToolCards
      turn={{ ...newAgentTurn('t', 'c'), status: 'awaiting_local', tools }}
      onUse={onUse}
      onStop={onStop}
    />,
  );

  // Only the found shoe is a picture with an address, so the title matches one button.
  await page.getByTitle('继续使用这张图片').click();
  expect(onUse).toHaveBeenCalledWith('a');
  // No id came with the video, so it can be watched but not used again.
  await expect.element(page.getByRole('region', { name: '裁剪视频' }).getByRole('button')).toBeDisabled();
  // Of the two addresses only the https one becomes a video.
  expect(document.querySelectorAll('video')).toHaveLength(1);
  await expect.element(page.getByText('共 10 张 · 已完成 7 张 · 失败 1 张 · 尚未提交 2 张')).toBeVisible();
  await expect.element(page.getByText('缺少模特')).toBeVisible();
  await expect.element(page.getByRole('alert')).toHaveTextContent('素材类型与请求不一致');
  // The turn says `awaiting_local` but none of its steps does, so the line shows the label of
  // `running`.
  await expect.element(page.getByText('正在处理 · 可以继续发送消息')).toBeVisible();
  await page.getByRole('button', { name: '停止后续步骤' }).click();
  expect(onStop).toHaveBeenCalledOnce();
});

test('a turn waits for this computer only as long as one of its steps does', async () => {
  const tools = [step('video_trim', { status: 'awaiting_local' })];
  const turn = { ...newAgentTurn('t', 'c'), status: 'awaiting_local', tools };
  render(<AgentToolCards turn={turn} onUse={() => {}} onStop={() => {}} />);
  await expect.element(page.getByText('等待本地执行 · 可以继续发送消息')).toBeVisible();
});

test('pictures that are still being made when the seller stops are to be found in the history', async () => {
  // A search makes nothing new, so it gets no hint when the turn stops. The locator below expects
  // a single match and would fail on two.
  const tools = [step('image_generate', { status: 'running' }), step('asset_search', { status: 'running' })];
  const turn = { ...newAgentTurn('t', 'c'), tools };
  const show = (status: string) =>
    render(<AgentToolCards turn={{ ...turn, status }} onUse={() => {}} onStop={() => {}} />);
  const hint = page.getByText('可在国内电商的历史记录中保存到文件夹');
  show('running');
  await expect.element(page.getByText('停止后续步骤')).toBeVisible();
  // The line of the live turn has been awaited first, so the missing hint isn't just a page that
  // hasn't drawn yet.
  expect(hint.elements()).toEqual([]);
  show('stopped');
  await expect.element(hint).toBeVisible();
});

test('a finished step names its tasks as the history does, one that was under way names none of them', async () => {
  const made = (id: string, sourceTaskId: string) =>
    ({ asset_id: id, name: id, kind: 'image', url: `https://x.example/${id}`, sourceTaskId }) as const;
  // Two of the three pictures come from one task, whose code must appear only once.
  const result = { references: [made('a', 'task_e71f56'), made('b', 'task_0c3b9d'), made('c', 'task_0c3b9d')] };
  const show = (status: AgentToolStep['status'], turnStatus: string) => {
    const turn = { ...newAgentTurn('t', 'c'), status: turnStatus, tools: [step('image_generate', { status, result })] };
    render(<AgentToolCards turn={turn} onUse={() => {}} onStop={() => {}} />);
  };
  const hint = page.getByText('可在国内电商的历史记录中保存到文件夹');
  show('done', 'done');
  await expect.element(hint).toHaveTextContent(/文件夹：任务尾号 e71f56、0c3b9d$/);
  // The card of the running step takes over the end of its turn: `stopped` stays so, `completed`
  // becomes `done`. Both bring the hint, but `tasksOf` looks at the step's own status, which is
  // still `running`, and leaves the codes out.
  for (const end of ['stopped', 'completed']) {
    show('running', end);
    await expect.element(hint).toHaveTextContent(/文件夹$/);
  }
});

/**
 * The fixed height bounds the screen, so that a long conversation has to scroll inside the log.
 */
const Screen = ({ state }: { state: StoreApi<AgentWorkspaceState> }) => (
  <div style={{ height: 600, display: 'flex' }}>
    <AgentWorkspaceScreen state={useStore(state)} />
  </div>
);

/**
 * Waits past the next animation frame: the timeout set in it leaves room for layout and the size
 * observers before the test goes on.
 */
const frame = () => new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));

/** The screen over a state that the test changes. */
function open(send: AgentWorkspaceState['send']) {
  const box = createPromptBox();
  const current = newAgentConversation();
  box.open(current.id);
  const nothing = async () => true;
  // The runtime is ready, and that lets messages go although `availableModels` is empty.
  const state = createStore<AgentWorkspaceState>(() => ({
    conversations: [current],
    current,
    activeId: current.id,
    setActiveId: () => {},
    error: '',
    uploading: false,
    availableModels: [],
    planning: false,
    box,
    create: nothing,
    send,
    addFile: async () => {},
    patch: () => {},
    recover: async () => {},
    runtime: { turns: [], ready: true, balance: '', resume: async () => {}, stop: async () => {} },
  }));
  render(<Screen state={state} />);
  return state;
}

test('Enter sends, and a text that did not leave comes back before what was typed since', async () => {
  // `send` stays pending until the test calls `fail`, which leaves time to type in between.
  let fail = () => {};
  const send = vi.fn(() => new Promise<boolean>((resolve) => (fail = () => resolve(false))));
  open(send);
  const input = page.getByLabelText('给 Agent 的消息');
  await input.fill('红色');
  // The starter joins 红色 on a new line and the focus returns to the box, so the keys below land
  // there.
  await page.getByRole('button', { name: '帮我规划一组服装品牌图' }).click();
  await expect.element(input).toHaveFocus();
  // Shift + Enter only breaks the line; the plain Enter at the end sends all three lines.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}蓝色{Enter}');
  expect(send).toHaveBeenCalledWith('红色\n帮我规划一组服装品牌图\n蓝色');
  await expect.element(input).toHaveValue('');
  await userEvent.keyboard('还有');
  fail();
  await expect.element(input).toHaveValue('红色\n帮我规划一组服装品牌图\n蓝色\n还有');
});

test('Escape closes the list over the conversation, also after a letter on one of its buttons', async () => {
  open(async () => true);
  // This needs a narrow window: a wide one starts with the list open, and the press would close
  // it.
  await page.getByRole('button', { name: '打开对话历史' }).click();
  const list = page.getByRole('navigation', { name: '对话历史' });
  await expect.element(list.getByRole('button', { name: '关闭对话历史' })).toHaveFocus();
  // The letter goes to the focused close button, which has no use for it. Escape must still be
  // heard after that.
  await userEvent.keyboard('a{Escape}');
  await expect.element(list).not.toBeInTheDocument();
});

test('older conversations come at a press, and a second click opens none of them', async () => {
  const setActiveId = vi.fn();
  const state = open(async () => true);
  // Titles count from 0, so 第99款 is the hundredth and shows that the older ones have arrived.
  const listed = (count: number) =>
    Array.from({ length: count }, (_, index) => ({ ...newAgentConversation(), title: `第${index}款` }));
  const loadOlder = async () => state.setState({ conversations: listed(100), older: undefined });
  state.setState({ conversations: listed(50), older: { loading: false, hasFailed: true }, setActiveId, loadOlder });
  await page.getByRole('button', { name: '打开对话历史' }).click();
  // The first click makes the list grow, so the second may fall on a conversation that has taken
  // the button's place.
  await page.getByRole('button', { name: '加载失败，重试' }).dblClick();
  await expect.element(page.getByRole('button', { name: '第99款' })).toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('navigation', { name: '对话历史' })).not.toBeInTheDocument();
  expect(setActiveId).not.toHaveBeenCalled();
});

test.each(['stays', 'goes'])(
  'a text that comes back waits for the word that is being composed, or until the box %s',
  async (box) => {
    let fail = () => {};
    // As in the test of Enter, the message stays under way until `fail` is called, here in the
    // middle of a word.
    const state = open(() => new Promise<boolean>((resolve) => (fail = () => resolve(false))));
    const input = page.getByLabelText('给 Agent 的消息');
    await input.fill('画一个杯子');
    await userEvent.keyboard('{Enter}');
    // Plain key presses don't compose. The protocol of the browser sets an unfinished word as an
    // input method would.
    const compose = (text: string) =>
      cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
    await compose('bai');
    // The text is due back now, but writing it into the box would disturb the open word. The next
    // letters must still find `baise` alone.
    fail();
    await compose('baise');
    await expect.element(input).toHaveValue('baise');
    if (box === 'goes') {
      // The box goes before the word is finished. The cleanup of the prompt bar ends the
      // composition, and the letters typed so far stay behind the returned text.
      render(null);
      await expect.poll(() => state.getState().box.store.getState().text).toBe('画一个杯子\nbaise');
      return;
    }
    // This finishes the word: 白色 takes the place of `baise`, and only then does the earlier text
    // come before it.
    await cdp().send('Input.insertText', { text: '白色' });
    await expect.element(input).toHaveValue('画一个杯子\n白色');
  },
);

test('a long text stays whole, and leaves once it is short enough', async () => {
  const send = vi.fn(async () => true);
  open(send);
  const input = page.getByLabelText('给 Agent 的消息');
  const button = page.getByRole('button', { name: '发送消息' });
  // 5421 characters and a last sentence of 15 make 5436, which is 436 too many.
  const brief = `${'长'.repeat(5421)}图片里不要出现任何文字和模特。`;
  await input.fill(brief);
  expect((input.element() as HTMLTextAreaElement).value.length).toBe(5436);
  await expect.element(page.getByText('消息最多 5000 字，当前 5436 字，请缩短后发送')).toBeVisible();
  await expect.element(button).toBeDisabled();
  // Enter reaches `send` in spite of the disabled button, so `send` has to refuse by itself.
  await userEvent.keyboard('{Enter}');
  expect(send).not.toHaveBeenCalled();
  // The last 5000 characters are exactly the limit, which must still pass.
  await input.fill(brief.slice(-5000));
  await button.click();
  expect(send).toHaveBeenCalledWith(brief.slice(-5000));
});

test('lasting wishes say so when they are full', async () => {
  const state = open(async () => true);
  // `patch` does nothing here, so the wishes are set in the store instead of typed.
  const write = (length: number) =>
    state.setState(({ current }) => ({ current: current && { ...current, instructions: '长'.repeat(length) } }));
  const full = page.getByText('已写满 4000 字');
  write(3999);
  // The field must show the new text first. Otherwise the missing note could mean only that the
  // page hasn't followed yet.
  await expect.element(page.getByLabelText('始终保持的要求')).toHaveValue('长'.repeat(3999));
  expect(full.elements()).toEqual([]);
  write(4000);
  await expect.element(full).toBeInTheDocument();
});

test('pictures of the canvas are spoken of only when there are any', async () => {
  const state = open(async () => true);
  const show = (...ids: string[]) => {
    const picture = { name: '红鞋', url: 'https://x.example/a', kind: 'image', role: 'reference' } as const;
    const assets = ids.map((id) => ({ ...picture, id }));
    state.setState(({ current }) => ({ current: current && { ...current, canvasId: 'c1', assets } }));
  };
  const hint = page.getByText('已带入画布选中的素材');
  show('uploaded');
  // The count proves that the picture has arrived before the hint is found missing.
  await expect.element(page.getByText('1 个', { exact: true })).toBeInTheDocument();
  expect(hint.elements()).toEqual([]);
  // Both pictures are alike but for the id, and the conversation has the same `canvasId` as
  // before. It is the id `canvas-n1` that brings the hint.
  show('uploaded', 'canvas-n1');
  await expect.element(hint).toBeInTheDocument();
});

test('a message that waits for its turn has a way of its own to take it back, until its answer begins', async () => {
  const state = open(async () => true);
  // `turnId` leads from a message to its turn, while `messageId` of a turn names its answer. The
  // two ids differ here, so mixing them up would show.
  const message = (role: 'user' | 'assistant', id: string) =>
    ({ id, role, content: id, createdAt: '', assetIds: [], turnId: `of ${id}` }) as const;
  const stop = vi.fn(async () => {});
  const show = (turn: object) => {
    const messages = [message('user', '画鞋'), message('user', '画包'), message('assistant', '好的')];
    // 画鞋 has its answer from the start; the turn of 画包 is given one only by the second `show`.
    const turns = [
      { ...newAgentTurn('of 画鞋', 'c'), messageId: '好的' },
      { ...newAgentTurn('of 画包', 'c'), ...turn },
    ];
    state.setState(({ current, runtime }) => ({
      current: current && { ...current, messages },
      runtime: runtime && { ...runtime, turns, stop },
    }));
  };
  const under = (text: string) => page.getByRole('article').filter({ hasText: text });
  show({ status: 'queued' });
  await expect.element(under('画包')).toHaveTextContent('等待上一轮完成');
  await under('画包').getByRole('button', { name: '停止后续步骤' }).click();
  expect(stop).toHaveBeenCalledExactlyOnceWith('of 画包');
  // The turn of 画鞋 is shown with its answer, so no button stands under the message itself.
  expect(under('画鞋').getByRole('button').elements()).toEqual([]);
  show({ status: 'running', messageId: '好的' });
  // Both turns now name 好的 as their answer, so both buttons stand there and 画包 has lost its own.
  await expect.poll(() => under('好的').getByRole('button').elements()).toHaveLength(2);
  expect(under('画包').getByRole('button').elements()).toEqual([]);
});

test('the log follows its end while the reader is there', async () => {
  const state = open(async () => true);
  const say = (count: number) => {
    const messages = Array.from({ length: count }, (_, index) => {
      const id = `${index}`;
      return { id, role: 'user', content: '一行\n'.repeat(5), createdAt: '', assetIds: [] } as const;
    });
    state.setState(({ current }) => ({ current: current && { ...current, messages } }));
  };
  await expect.element(page.getByRole('log')).toBeVisible();
  const log = page.getByRole('log').element();
  const distance = () => Math.round(log.scrollHeight - log.scrollTop - log.clientHeight);
  // More comes before the log tells of its last move.
  for (const count of [18, 19, 20]) {
    say(count);
    await frame();
  }
  await expect.poll(() => log.scrollHeight).toBeGreaterThan(log.clientHeight);
  await expect.poll(distance).toBe(0);
  // To the log this is a reader who scrolls up. The frame lets the scroll event come before more
  // is said.
  log.scrollTop = 100;
  await frame();
  say(21);
  await frame();
  expect(log.scrollTop).toBe(100);
  // A message on its way takes the log to its end, even from where the reader had scrolled to.
  state.setState({ planning: true });
  await expect.poll(distance).toBe(0);
});

test('the button that takes a message back stays under the hand while the turn of another one begins', async () => {
  const state = open(async () => true);
  const stop = vi.fn(async () => {});
  const texts = ['做一张图', '再画三张图', '再画两张图', '换成室内', '换成室外'];
  // Answers after the first are added at the end. With `begun` at 2 one more comes below, and
  // 再画三张图, which stands above the hovered button, gives up its own. Either could move that button
  // away from the hand.
  const show = (begun: number) => {
    const message = (role: 'user' | 'assistant', text: string) =>
      ({ id: `${role} ${text}`, role, content: text, createdAt: '', assetIds: [], turnId: text }) as const;
    const [first, ...others] = texts.map((text) => message('user', text));
    const [answer, ...later] = texts.slice(0, begun).map((text) => message('assistant', text));
    const messages = [first, answer, ...others, ...later].filter((one) => one !== undefined);
    const turns = texts.map((text, index) => ({
      ...newAgentTurn(text, 'c'),
      status: index < begun - 1 ? 'done' : 'queued',
      messageId: index < begun ? `assistant ${text}` : '',
    }));
    state.setState(({ current, runtime }) => ({
      current: current && { ...current, messages },
      runtime: runtime && { ...runtime, turns, stop },
    }));
  };
  show(1);
  const button = page.getByRole('article').filter({ hasText: '再画两张图' }).getByRole('button');
  await button.hover();
  // Noted before the change: the click below goes to this place, whatever stands there by then.
  const { x, y } = button.element().getBoundingClientRect();
  show(2);
  // Five messages and two answers: seven articles mean that the second answer is on the page.
  await expect.poll(() => page.getByRole('article').elements()).toHaveLength(texts.length + 2);
  await frame();
  // A click through the locator would find the button wherever it had gone and prove nothing about
  // its place.
  document
    .elementFromPoint(x + 9, y + 9)
    ?.closest('button')
    ?.click();
  expect(stop).toHaveBeenCalledExactlyOnceWith('再画两张图');
});

test('quick clicks stop one message alone, and a later press the next one that has begun in its place', async () => {
  const state = open(async () => true);
  // Stopping one turn shows the next at once, so a button that looks the same takes the place of
  // the pressed one between the clicks.
  const stop = vi.fn(async (id: string) => show(id === '画鞋' ? '画包' : '画帽子'));
  const show = (running: string) => {
    const message = { id: running, role: 'assistant', content: '好的', createdAt: '', assetIds: [] } as const;
    const turns = [{ ...newAgentTurn(running, 'c'), messageId: running }];
    state.setState(({ current, runtime }) => ({
      current: current && { ...current, messages: [message] },
      runtime: runtime && { ...runtime, turns, stop },
    }));
  };
  show('画鞋');
  const button = page.getByRole('button', { name: '停止后续步骤' });
  // The second and third click come when 画包 may already be running, and must not stop it.
  await button.click({ clickCount: 3 });
  expect(stop.mock.calls).toEqual([['画鞋']]);
  // After this a click counts as a press of its own, and it stops 画包.
  pressElsewhere();
  await button.click();
  expect(stop.mock.calls).toEqual([['画鞋'], ['画包']]);
});

/** A message between two answers of so many lines. */
function showBetween(state: StoreApi<AgentWorkspaceState>, above: number, below: number, status = 'queued') {
  const message = (role: 'user' | 'assistant', id: string, content = id) =>
    ({ id, role, content, createdAt: '', assetIds: [], turnId: id }) as const;
  const answer = (id: string, lines: number) => message('assistant', id, '一行\n'.repeat(lines));
  const messages = [answer('above', above), message('user', '画包'), answer('below', below)];
  // The answers have no turn here, so the only stop button is that of 画包, and `stopped` takes it
  // away.
  const turns = [{ ...newAgentTurn('画包', 'c'), status }];
  state.setState(({ current, runtime }) => ({
    current: current && { ...current, messages },
    runtime: runtime && { ...runtime, turns },
  }));
  return page.getByRole('article').filter({ hasText: '画包' });
}

test('what the reader has scrolled up to stays in place under a resting hand, also once its button has gone', async () => {
  const state = open(async () => true);
  // The sixty lines below keep the log well away from its end once the message is scrolled to, so
  // nothing pulls it back there.
  const article = showBetween(state, 40, 60);
  await expect.element(article).toBeInTheDocument();
  article.element().scrollIntoView();
  await frame();
  await article.getByRole('button').hover();
  const top = () => Math.round(article.element().getBoundingClientRect().top);
  const show = async (lines: number) => {
    showBetween(state, lines, 60, 'stopped');
    await frame();
    await frame();
  };
  // The same forty lines: this call only takes the button from under the hand. The place is
  // measured after that, since the message itself may have changed its height.
  await show(40);
  const before = top();
  // Ten more lines above would push the message down. With its button gone nothing is held any
  // more, and the browser's own scroll anchoring has to be on again to make up for them.
  await show(50);
  // On a busy machine the browser moves the log later.
  await expect.poll(top).toBe(before);
});

test('the log follows its end again once the hand has left a button', async () => {
  const state = open(async () => true);
  await showBetween(state, 40, 3).getByRole('button').hover();
  let isOn = true;
  // Both answers grow by a line with each frame while the pointer travels to the text box, so the
  // hand leaves the button in the middle of constant change.
  const speech = (async () => {
    for (let more = 1; isOn; more++) {
      showBetween(state, 40 + more, 3 + more);
      await frame();
    }
  })();
  await page.getByLabelText('给 Agent 的消息').hover();
  isOn = false;
  // The loop has to be over first, or a late `showBetween` would replace the long answers below.
  await speech;
  // With 200 lines on either side, a button that was still held would keep its place and leave the
  // log far from its end.
  showBetween(state, 200, 200);
  const log = page.getByRole('log').element();
  await expect.poll(() => Math.round(log.scrollHeight - log.scrollTop - log.clientHeight)).toBe(0);
});
