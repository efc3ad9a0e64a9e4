/*
 * Drives the whole page in a real browser against a fake API client, from the typed text through
 * voice and audio to the film. Each test passes `show` the replies that it needs, acts as a seller
 * would, and checks what can be read on the page or what was ordered. The session and the download
 * mock are shared between the tests, so the hooks set up the account scope and the globals before
 * a test and clear them after it. Checks that wait come before those that read the page at once.
 */
import type {} from '@vitest/browser-playwright';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { Layer } from '../ui/index.ts';
import { render } from '../ui/render.fixture.ts';
import { pressElsewhere } from '../ui/second-click.fixture.ts';
import { DigitalHumanPage } from './digital-human-page.tsx';

const session = { access_token: 't', actor_user_id: 7 };
const film = { task_id: 'dhv_1', status: 'done', result: { video_url: '/film.mp4' } };
/**
 * Gives the same sound for whatever is asked, films included, since a video element can load a
 * plain sound file too.
 */
const downloadBinary = vi.fn(async () => ({ ok: true, bytes: silence(), contentType: 'audio/wav' }));

/** A tenth of a second that every player takes. */
function silence(): Uint8Array {
  // One byte for each sample at 8000 samples a second: 800 samples last 0.1 seconds, and the file
  // has 44 + 800 = 844 bytes.
  const samples = 800;
  const file = new DataView(new ArrayBuffer(44 + samples));
  const write = (at: number, text: string) =>
    [...text].forEach((letter, place) => {
      file.setUint8(at + place, letter.charCodeAt(0));
    });
  write(0, 'RIFF');
  // The size that follows RIFF leaves out the first 8 bytes: 844 - 8 = 836. `true` writes the low
  // byte first, as WAV wants it.
  file.setUint32(4, 36 + samples, true);
  write(8, 'WAVEfmt ');
  // Length of the format block, samples per second, bytes per second, length of the sound. Bytes
  // and samples per second are equal because a sample is one byte.
  for (const [at, value] of [
    [16, 16],
    [24, 8000],
    [28, 8000],
    [40, samples],
  ] as const)
    file.setUint32(at, value, true);
  // Plain PCM, one channel, one byte per frame, 8 bits per sample.
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    file.setUint16(at, value, true);
  write(36, 'data');
  // Samples of 8 bits are unsigned, so silence is the middle value 128 and not 0. Filling starts
  // behind the header, at 44.
  return new Uint8Array(file.buffer).fill(128, 44);
}

beforeEach(() => {
  beginAccountScope(session);
  vi.stubGlobal('pelorin', { downloadBinary });
});
// Takes back the `fetch` that one test stubs as well. Clearing the mocks empties the call list of
// the shared `downloadBinary` but keeps its reply, so a test counts just its own downloads.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

/**
 * `changes` is spread last, so a test's reply replaces the default of the same name. The cast
 * hides that the client has no other methods: a test whose steps call one has to pass it.
 */
function show(changes: object = {}) {
  const nothing = async () => ({});
  const apiClient = {
    getDigitalHumanOptions: async () => ({
      voice_list: [{ id: 'v1', name: '少女音色' }],
      video_generation_enabled: true,
    }),
    listDigitalHumanHistory: async () => ({ items: [film] }),
    listDigitalHumanTtsTasks: nothing,
    estimateDigitalHumanTask: nothing,
    fetchFeaturePermissions: nothing,
    ...changes,
  };
  render(
    <Layer>
      <DigitalHumanPage title="数字人口播" apiClient={apiClient as unknown as ApiClient} session={session} active />
    </Layer>,
  );
}

test('numbers are typed freely, and their limits apply when the field is left', async () => {
  show();
  await page.getByRole('tab', { name: '配音' }).click();
  await page.getByText('配音设置').click();
  const speed = page.getByLabelText('语速');
  await userEvent.fill(speed, '');
  // Typed key by key, so the field passes through '0' and '0.'. A limit applied at every key would
  // spoil the number before it is complete.
  await userEvent.type(speed, '0.8');
  await expect.element(speed).toHaveValue('0.8');
  await userEvent.fill(speed, '7');
  await userEvent.tab();
  await expect.element(speed).toHaveValue('2');
  // An empty field isn't brought to a limit like 7, which became 2, but goes back to 1.
  await userEvent.fill(speed, '');
  await userEvent.tab();
  await expect.element(speed).toHaveValue('1');
});

test('a voice at another speed than was typed is ordered only by the next press', async () => {
  const submitDigitalHumanTtsTask = vi.fn(async (_order: object) => ({ task_id: 'dhtts_1' }));
  show({ submitDigitalHumanTtsTask });
  await page.getByLabelText('文案内容').fill('你好');
  await page.getByRole('tab', { name: '配音' }).click();
  await page.getByText('配音设置').click();
  const [speed, button] = [page.getByLabelText('语速'), page.getByRole('button', { name: '生成音频' })];
  await speed.fill('7');
  // This press also leaves the field, which turns 7 into 2. The seller hasn't seen that number
  // yet, so the press mustn't order.
  await button.click();
  await expect.element(speed).toHaveValue('2');
  pressElsewhere();
  await speed.fill('1.5');
  await button.click();
  // Compares the whole list of calls: an order at speed 2 from the first press would make it two
  // calls and fail the test.
  await expect.poll(() => submitDigitalHumanTtsTask.mock.calls).toMatchObject([[{ speed: 1.5 }]]);
});

test('whoever has a text rewritten reads for which platform and how long', async () => {
  const rewriteDigitalHumanScript = vi.fn(async (_order: object) => ({ script: '新文案' }));
  show({ rewriteDigitalHumanScript });
  await page.getByText('帮我写文案').click();
  await userEvent.selectOptions(page.getByLabelText('平台'), '小红书');
  await page.getByLabelText('时长（秒）').fill('10');
  await page.getByLabelText('文案内容').fill('你好');
  await page.getByText('改写文案').first().click();
  // Read before the button that orders is pressed, so the seller knows platform and length before
  // he pays.
  await expect.element(page.getByText('按小红书、10 秒改写，平台和时长可在下方更改')).toBeVisible();
  await page.getByRole('button', { name: '改写文案' }).click();
  const order = { target_platform: '小红书', target_duration_seconds: 10 };
  expect(rewriteDigitalHumanScript).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(order));
});

/**
 * Puts an input method's unfinished word at the cursor, as when pinyin is typed. An empty text
 * gives the word up.
 */
const compose = (text: string) =>
  cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
/**
 * Commits a text in place of the unfinished word, as when a candidate is picked.
 */
const choose = (text: string) => cdp().send('Input.insertText', { text });

// The columns: how the word ends, the keys pressed before it, the step that ends it, the field's
// text at the end, and the drafts at the end. A chosen word belongs to the first draft, so the
// field stays there: '第一篇' + '呀' + '！'. A word that is given up lets the second draft into the
// field, and the '！' lands in that one.
test.each([
  ['is chosen', '{End}', () => choose('呀'), '第一篇呀！', ['第二篇', '第一篇呀！']],
  ['is given up', '{End}', () => compose(''), '第二篇！', ['第二篇！', '第一篇']],
  ['in place of the text is given up', '{Control>}a{/Control}', () => compose(''), '第二篇！', ['第二篇！', '第一篇']],
])('no text that was paid for is lost when a word %s after it has come', async (_what, keys, end, text, listed) => {
  // Each rewrite stays open until the test calls `answer`, which by then belongs to the latest
  // request. That is how the second reply can be made to come in the middle of a word.
  let answer = (_reply: object) => {};
  show({ rewriteDigitalHumanScript: () => new Promise((resolve) => (answer = resolve)) });
  const field = page.getByLabelText('文案内容');
  await field.fill('原文');
  await page.getByText('改写文案').first().click();
  const button = page.getByRole('button', { name: '改写文案' });
  await button.click();
  answer({ script: '第一篇' });
  await expect.element(field).toHaveValue('第一篇');

  pressElsewhere();
  await button.click();
  await field.click();
  await userEvent.keyboard(keys);
  await compose('ya');
  answer({ script: '第二篇' });
  const drafts = () => [...document.querySelectorAll('li > p')].map(({ textContent }) => textContent);
  // Waits until the second reply has arrived while the word is still unfinished. Ending the word
  // earlier would test another order of events.
  await expect.poll(drafts).toEqual(['第二篇', '第一篇']);
  await end();
  // One more character shows which draft the field now edits, since the list has to change along
  // with it.
  await userEvent.keyboard('！');
  await expect.element(field).toHaveValue(text);
  expect(drafts()).toEqual(listed);
});

test('the next step begins at its top, and its voices are one stop for the keyboard', async () => {
  // Numbers from 10 to 39 have two digits, so no name is part of another. `isOn` looks for a part
  // of the text, and '音色 1' would also be found in '音色 12'.
  const voice_list = Array.from({ length: 30 }, (_, place) => ({ id: `v${place}`, name: `音色 ${place + 10}` }));
  show({ getDigitalHumanOptions: async () => ({ voice_list }) });
  await page.getByLabelText('文案内容').fill('你好');
  await page.getByRole('button', { name: '下一步：配音' }).click();
  await expect.element(page.getByRole('button', { name: '生成音频' })).toBeEnabled();
  // The first Tab after the step has changed must reach the step's first button, which shows that
  // the focus didn't stay down where 下一步 was.
  await userEvent.tab();
  await expect.element(page.getByRole('button', { name: '修改文案' })).toHaveFocus();

  const tabUntil = async (isThere: () => boolean) => {
    let presses = 0;
    // Stops after 20 presses, so a target that can't be reached fails the test and doesn't hang
    // it.
    for (; !isThere() && presses < 20; presses++) await userEvent.tab();
    return presses;
  };
  const isOn = (name: string) => () => document.activeElement?.textContent?.includes(name) === true;
  await tabUntil(isOn('音色 10'));
  // Two down and one up end one below 音色 10, at 音色 11; Enter then chooses it.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}{Enter}');
  await expect.element(page.getByRole('button', { name: '音色 11' })).toHaveAttribute('aria-pressed', 'true');
  // One Tab leads from the voices to the button, although many voices come after the focused one.
  expect(await tabUntil(isOn('生成音频'))).toBe(1);
});

test('a closed history loads no film, and an open one lets them go when it is closed', async () => {
  show();
  const history = page.getByText('历史记录', { exact: true });
  // The count proves that the history has arrived. Without this wait the next check would pass
  // simply because nothing had been loaded yet.
  await expect.element(page.getByText('1 条')).toBeVisible();
  expect(downloadBinary).not.toHaveBeenCalled();
  const release = vi.spyOn(URL, 'revokeObjectURL');
  await history.click();
  // Above 0 means that the browser has read the file's header, so the address in `src` is one that
  // really was loaded.
  await expect.poll(() => document.querySelector('video')?.readyState).toBeGreaterThan(0);
  const address = document.querySelector('video')?.src;
  await history.click();
  // The very address that the film played from must be released; otherwise its bytes would stay in
  // memory after the history is closed.
  await expect.poll(() => release.mock.calls.flat()).toContain(address);
});

test('a closed service says why, and its fields can still be read', async () => {
  show({ getDigitalHumanOptions: async () => ({ enabled: false, message: '系统升级中' }) });
  await expect.element(page.getByText('系统升级中')).toBeVisible();
  await page.getByLabelText('文案内容').fill('你好');
  await page.getByRole('button', { name: '下一步：配音' }).click();
  // Typing and changing the step still worked; it is the paid action that is held back.
  await expect.element(page.getByRole('button', { name: '生成音频' })).toBeDisabled();
});

test('audios of one text name their voices, and without a text no price is awaited', async () => {
  const voices = ['少女音色', '播报男声'];
  // Both audios have the same text, so the voice's name is what tells their cards apart.
  const items = voices.map((_, place) => ({ task_id: `dhtts_${place}`, script_text: '你好', voice_id: `v${place}` }));
  show({
    getDigitalHumanOptions: async () => ({ voice_list: voices.map((name, place) => ({ id: `v${place}`, name })) }),
    listDigitalHumanTtsTasks: async () => ({ items }),
  });
  await page.getByRole('tab', { name: '配音' }).click();
  for (const name of voices) {
    await expect.element(page.getByRole('listitem').filter({ hasText: name })).toHaveTextContent('你好');
  }
  await page.getByRole('tab', { name: '视频' }).click();
  await expect.element(page.getByText('按勾选的音频扣点，以实际为准')).toBeVisible();
});

test('a price is named for the one audio that speaks the text, and for no others', async () => {
  const items = ['你好', '再见'].map((script_text) => ({
    ...{ task_id: `dhtts_${script_text}`, script_text, voice_id: 'v1', status: 'done' },
    result: { audio_url: '/a.wav' },
  }));
  show({
    listDigitalHumanTtsTasks: async () => ({ items }),
    // For any other text the estimate stays open for good, so the page has to show something
    // sensible without an answer.
    estimateDigitalHumanTask: async ({ script }: { script: string }) =>
      script === '你好' ? { estimated_points: 7.3, video_points: 6.8 } : new Promise(() => {}),
  });
  await page.getByLabelText('文案内容').fill('你好');
  // The clicks add up. First 你好 alone is ticked and matches the field, so its price is named. Then
  // both are ticked. The last click unticks 你好, and 再见 remains, which isn't the text in the field.
  for (const [text, price] of [
    ['你好', '7.3 点'],
    ['再见', '按勾选的音频扣点，以实际为准'],
    ['你好', '按勾选的音频扣点，以实际为准'],
  ] as const) {
    await page.getByRole('tab', { name: '配音' }).click();
    await page.getByRole('listitem').filter({ hasText: text }).getByRole('checkbox').click();
    await page.getByRole('tab', { name: '视频' }).click();
    await expect.element(page.getByText('预计扣点').element().parentElement).toHaveTextContent(price);
    expect(page.getByText('画面 6.8 点').query() !== null).toBe(price === '7.3 点');
  }
  // That of another text isn't shown while the service takes its time.
  await page.getByRole('tab', { name: '文案' }).click();
  // Now the ticked audio speaks the text again, but its estimate doesn't come. The 7.3 of the
  // other text mustn't appear in its place.
  await page.getByLabelText('文案内容').fill('再见');
  await page.getByRole('tab', { name: '视频' }).click();
  await expect.element(page.getByText('等待服务端估算')).toBeVisible();
});

test('the chosen voice stays on the screen, whatever search and filters hide', async () => {
  const voice_list = [
    { id: 'v1', name: '少女音色', language: 'zh-CN' },
    { id: 'james', name: 'James', language: 'en' },
  ];
  show({ getDigitalHumanOptions: async () => ({ voice_list }) });
  await page.getByRole('tab', { name: '配音' }).click();
  const current = page.getByRole('heading', { name: '当前音色' });
  const girl = page.getByRole('button', { name: '少女音色', pressed: true });
  await expect.element(girl).toBeVisible();
  // The heading is for a voice that the list doesn't show; here the list shows it, so it would
  // appear twice.
  expect(current.query()).toBeNull();
  await userEvent.selectOptions(page.getByLabelText('语言', { exact: true }), '英文');
  await expect.element(current).toBeVisible();
  await expect.element(girl).toBeVisible();
  // Counts James alone: the chosen voice that is kept in view doesn't count as a match.
  await expect.element(page.getByText(/^1 个音色/)).toBeVisible();
  await page.getByRole('searchbox').fill('没有的');
  await expect.element(page.getByText('没有匹配的音色。')).toBeVisible();
  await expect.element(girl).toBeVisible();
  await page.getByRole('searchbox').fill('');
  // The language filter still stands, and James passes it, so the separate heading has to go.
  await page.getByRole('button', { name: 'James' }).click();
  await expect.element(current).not.toBeInTheDocument();
});

test('before a film the seller reads when no audio has his text, or none has it in his voice', async () => {
  const audio = (id: string, script_text: string, status: string) => ({
    ...{ task_id: `dhtts_${id}`, script_text, voice_id: 'v2', status },
    result: { audio_url: '/a.wav' },
  });
  // Carries text and voice, so that 重新生成 can bring back both and the two agree with the first
  // audio.
  const film = { script: '你好', voice_id: 'v2', avatar_image_url: 'https://up.example/me.png' };
  const voice_list = ['v1', 'v2'].map((id) => ({ id, name: `音色 ${id}` }));
  show({
    getDigitalHumanOptions: async () => ({ voice_list, video_generation_enabled: true }),
    listDigitalHumanTtsTasks: async () => ({ items: [audio('1', '你好', 'done'), audio('2', '刚改的', 'running')] }),
    listDigitalHumanHistory: async () => ({ items: [{ task_id: 'dhv_1', status: 'done', ...film }] }),
  });
  const expectWarning = async (text: string) => {
    await page.getByRole('tab', { name: '视频' }).click();
    // `query` reads the page at once and gives null for what isn't there. Waiting for the button
    // first makes sure that the step is shown, so that '' really means no warning.
    await expect.element(page.getByRole('button', { name: '生成视频' })).toBeVisible();
    expect(page.getByText('视频仍按勾选的音频生成').query()?.textContent ?? '').toBe(text);
  };
  await page.getByText('历史记录', { exact: true }).click();
  await page.getByRole('button', { name: '重新生成' }).click();
  await expectWarning('');
  // The middle text has an audio that is still running, and that is enough to keep the warning
  // away.
  for (const [script, warning] of [
    ['还没配的', '当前文案还没有配音，视频仍按勾选的音频生成'],
    ['刚改的', ''],
    ['你好', ''],
  ] as const) {
    await page.getByRole('tab', { name: '文案' }).click();
    await page.getByLabelText('文案内容').fill(script);
    await expectWarning(warning);
  }
  await page.getByRole('tab', { name: '配音' }).click();
  // The text still has its audio, but in v2, so the warning now speaks of the voice and no longer
  // of the text.
  await page.getByRole('button', { name: '音色 v1' }).click();
  await expectWarning('当前音色还没有配音，视频仍按勾选的音频生成');
});

test('older audios and films come with a press on either button, also after a failure, until there are no more', async () => {
  const done = { script_text: '你好', voice_id: 'v1', status: 'done' };
  const tasks = (count: number) => Array.from({ length: count }, (_, place) => ({ ...done, task_id: `dh_${place}` }));
  const [audios, films] = [tasks(60).map((task) => ({ ...task, task_type: 'tts' })), tasks(120)];
  // Serves pages as the service would: with 60 items, a limit of 50 and an offset of 50 give the
  // last 10.
  const list = (items: object[]) => async (limit: number, offset: number) => ({
    items: items.slice(offset, offset + limit),
  });
  const listDigitalHumanHistory = vi.fn(list(films));
  show({ listDigitalHumanHistory, listDigitalHumanTtsTasks: list(audios) });
  await page.getByRole('tab', { name: '配音' }).click();
  const cards = page.getByRole('listitem');
  await expect.poll(() => cards.elements()).toHaveLength(50);
  // It is the films that fail while the button for audios is pressed. The button still offers
  // another try, and the audios stay at 50.
  listDigitalHumanHistory.mockRejectedValueOnce(new Error('网络连接失败'));
  await page.getByRole('button', { name: '加载更早的音频' }).click();
  const again = page.getByRole('button', { name: '加载失败，重试' });
  await expect.element(again).toBeVisible();
  expect(cards.elements()).toHaveLength(50);
  await again.click();
  await expect.poll(() => cards.elements()).toHaveLength(60);
  await expect.element(page.getByRole('button', { name: '加载更早的音频' })).not.toBeInTheDocument();

  await page.getByText('历史记录', { exact: true }).click();
  // The 60 audio cards stay on the page, so the films add to them: after one successful further
  // load there are 100, and the next brings the last 20.
  await expect.poll(() => cards.elements()).toHaveLength(60 + 100);
  await page.getByRole('button', { name: '加载更早的视频' }).click();
  await expect.poll(() => cards.elements()).toHaveLength(60 + 120);
  await page.getByRole('tab', { name: '视频' }).click();
  await expect.element(page.getByText('120 条').first()).toBeVisible();
  expect(page.getByRole('button', { name: '加载更早的视频' }).query()).toBeNull();
});

test('films that couldn’t be listed come by themselves', async () => {
  // Just the two timeout functions are faked, and their clock also runs on with real time, so
  // short waits of the page still end by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  // Runs after a failure too, so the faked clock doesn't reach the tests that follow.
  onTestFinished(() => void vi.useRealTimers());
  const lost = new Error('网络连接失败');
  const listDigitalHumanHistory = vi.fn(async () => ({ items: [film] }));
  // Two calls fail and the third succeeds, so a single repeat isn't enough to bring the films.
  listDigitalHumanHistory.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost);
  show({ listDigitalHumanHistory });
  await expect.poll(() => listDigitalHumanHistory.mock.calls).toHaveLength(2);
  // Jumps 30 seconds ahead in place of waiting for them; the list must then come without any
  // press.
  vi.advanceTimersByTime(30_000);
  await expect.element(page.getByText('1 条')).toBeVisible();
});

test('quick clicks on 移除 take one text of the list, however many there are', async () => {
  show();
  for (const text of ['第一条', '第二条', '第三条']) {
    await page.getByLabelText('文案内容').fill(text);
    await page.getByRole('button', { name: '加入文案清单' }).click();
  }
  pressElsewhere();
  // Three clicks in quick succession, with three texts in the list: if each counted, the list
  // would end up empty, but two must remain.
  await page.getByRole('button', { name: '移除' }).first().tripleClick();
  await expect.poll(() => page.getByRole('button', { name: '移除' }).elements()).toHaveLength(2);
});

test('whoever has more selling points than the service takes reads where the others go', async () => {
  show();
  await page.getByText('帮我写文案').click();
  const field = page.getByLabelText('核心卖点');
  // Twelve points, joined by the full-width semicolon, are still accepted without a word; the
  // thirteenth brings the hint.
  const twelve = Array.from({ length: 12 }, (_, place) => `卖点${place}`).join('；');
  await field.fill(twelve);
  await expect.element(field).toHaveAccessibleDescription('');
  await field.fill(`${twelve}；不要提价格`);
  await expect.element(field).toHaveAccessibleDescription('最多使用前 12 个卖点，其余请写在补充要求中');
});

test('listed texts and those of audios can be marked', async () => {
  const audio = { task_id: 'dhtts_1', script_text: '说过的话', voice_id: 'v1', status: 'done' };
  show({ listDigitalHumanTtsTasks: async () => ({ items: [audio] }) });
  await page.getByLabelText('文案内容').fill('写好的话');
  await page.getByRole('button', { name: '加入文案清单' }).click();
  for (const [step, text] of [
    ['文案', '写好的话'],
    ['配音', '说过的话'],
  ] as const) {
    await page.getByRole('tab', { name: step }).click();
    // A triple click marks a paragraph. The marking may take in white space at its end, hence the
    // `trim` below.
    await page.getByRole('listitem').getByText(text).tripleClick();
    expect(getSelection()?.toString().trim()).toBe(text);
  }
});

test('when the service withdraws the chosen voice, the seller reads which one speaks until he chooses himself', async () => {
  const voices = ['少女音色', '甜美女性音色'].map((name, place) => ({ id: `v${place + 1}`, name, enabled: true }));
  const said = {
    task_id: 'dhtts_1',
    script_text: '你好',
    voice_id: 'v1',
    status: 'done',
    result: { audio_url: '/a.wav' },
  };
  show({
    getDigitalHumanOptions: async () => ({ voice_list: voices, video_generation_enabled: true }),
    listDigitalHumanTtsTasks: async () => ({ items: [said] }),
  });
  await page.getByLabelText('文案内容').fill('你好');
  await page.getByRole('tab', { name: '配音' }).click();
  await page.getByRole('button', { name: '甜美女性音色' }).click();
  await page.getByRole('listitem').getByRole('checkbox').click();
  const withdrawn = page.getByText('所选音色已下线，将使用少女音色');
  expect(withdrawn.query()).toBeNull();
  // The fake client hands out these same objects at every request, so the change takes effect with
  // the next 刷新配置.
  if (voices[1]) voices[1].enabled = false;
  await page.getByRole('button', { name: '刷新配置' }).click();
  await expect.element(withdrawn).toBeVisible();

  await page.getByRole('tab', { name: '视频' }).click();
  await expect.element(page.getByRole('button', { name: '生成视频' })).toBeVisible();
  // The ticked audio is in v1, which now speaks in place of v2. The check has to go by the voice
  // that really speaks and not by the withdrawn choice.
  expect(page.getByText('当前音色还没有配音').query()).toBeNull();
  await page.getByRole('tab', { name: '配音' }).click();
  // v1 was already speaking, but as a replacement. Pressing it makes it the seller's own choice,
  // and the note goes.
  await page.getByRole('button', { name: '少女音色' }).click();
  await expect.element(withdrawn).not.toBeInTheDocument();
});

test('a voice that is tried goes on speaking while the service is away, and doesn’t begin anew once it is back', async () => {
  const voices = [{ id: 'v1', name: '少女音色' }];
  const getDigitalHumanOptions = vi.fn(async () => ({ voice_list: voices }));
  // Answers any `fetch` with a list that names a preview for v1, so the voice can be tried.
  vi.stubGlobal('fetch', async () => Response.json({ previews: { v1: 'v1.mp3' } }));
  show({ getDigitalHumanOptions });
  await page.getByRole('tab', { name: '配音' }).click();
  await page.getByRole('button', { name: '试听 少女音色' }).click();
  await expect.element(page.getByText('正在试听：少女音色')).toBeVisible();
  const player = document.querySelector('audio');
  // The first refresh fails, the second gets the usual reply. That reply doesn't switch video on,
  // which is why 视频合成未开放 marks the return of the service.
  getDigitalHumanOptions.mockRejectedValueOnce(new Error());
  for (const state of ['配置未返回', '视频合成未开放']) {
    await page.getByRole('button', { name: '刷新配置' }).click();
    await expect.element(page.getByText(state)).toBeVisible();
  }
  // Compares the element itself: a new player in the same place would look alike but start from
  // the beginning.
  expect(document.querySelector('audio')).toBe(player);
});
