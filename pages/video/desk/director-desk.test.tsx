/*
 * Drives the desk in a real browser, with the service replaced by functions that each test hands
 * in. `open` renders the desk and gives back its two callbacks, so a test presses buttons as a
 * seller would, then looks at what was handed over and whether the desk closed. Where timing
 * matters, a test holds the reply in a promise and releases it through `answer` after the presses
 * in between.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { DirectorDesk } from './director-desk.tsx';

const session = { access_token: 'token', actor_user_id: 7 };
// The desk drops a reply when the account scope has changed since the press, so each test begins
// one of its own. `void` keeps the hook from returning anything: Vitest would run a returned
// function as cleanup.
beforeEach(() => void beginAccountScope(session));

const parameters = { duration: 15, aspect_ratio: '16:9', resolution: '1080p', generate_audio: false };

function open(generateVideoScript: (wish: object) => Promise<unknown>, uploads: object = {}) {
  const [onApply, onClose] = [vi.fn(), vi.fn()];
  render(
    <Layer>
      <DirectorDesk
        open
        apiClient={{ generateVideoScript, ...uploads } as unknown as ApiClient}
        session={session}
        businessMode="crossBorder"
        initialPrompt="保温杯"
        initialImageRefs={[]}
        durationSeconds={15}
        aspectRatio="16:9"
        resolution="1080P"
        initialGenerateAudio={false}
        onClose={onClose}
        onApply={onApply}
      />
    </Layer>,
  );
  return { onApply, onClose };
}

test('only a script with settings is handed over, and then the desk closes', async () => {
  // The first script of a reply is ticked by itself, so the one without parameters comes first: it
  // is the one that apply must refuse.
  const scripts = [
    { title: '无参数', content: '杯子落下。' },
    { title: '完整', content: '杯子立稳。', parameters },
  ];
  const generateVideoScript = vi.fn(async (_wish: object) => ({ data: { scripts } }));
  const { onApply, onClose } = open(generateVideoScript);
  const apply = page.getByRole('button', { name: '应用脚本' });
  await apply.click();
  await expect.element(page.getByText('请先选择一个脚本')).toBeVisible();

  const write = page.getByRole('button', { name: '生成脚本' });
  // The first press on the button turns 5.5 into 6 and sends nothing. Only the next one asks for
  // scripts, with the 6 that is then in the field.
  await page.getByLabelText('时长').fill('5.5');
  await write.click();
  await expect.element(page.getByLabelText('时长')).toHaveValue('6');
  expect(generateVideoScript).not.toHaveBeenCalled();
  pressElsewhere();
  await write.click();
  await expect.element(page.getByRole('radio', { name: '无参数' })).toBeChecked();
  // Matched in part, since the real wish also has a request id made at the press. The desk was
  // opened with crossBorder and 1080P; the service gets cross and 1080p.
  const wish = {
    business_mode: 'cross',
    prompt: '保温杯',
    duration_seconds: 6,
    aspect_ratio: '16:9',
    resolution: '1080p',
  };
  expect(generateVideoScript).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(wish));
  await apply.click();
  await expect.element(page.getByText(/该脚本缺少视频参数/)).toBeVisible();
  expect([onApply, onClose].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);

  await page.getByText('杯子立稳。').click();
  await apply.click();
  // The 15 seconds are those of the script's own parameters, not the 6 that the form asked for.
  const settings = { durationSeconds: 15, aspectRatio: '16:9', resolution: '1080p', generateAudio: false };
  expect(onApply).toHaveBeenCalledExactlyOnceWith('杯子立稳。', [], settings);
  expect(onClose).toHaveBeenCalledOnce();
});

test('scripts stay through later presses, each with the pictures that it was written from', async () => {
  const sample = await (await fetch('/service/samples/kettle.jpg')).blob();
  const photo = (name: string) => new File([sample], name, { type: 'image/jpeg' });
  const addPhoto = (name: string) => userEvent.upload(page.getByLabelText('上传参考图'), photo(name));
  const removePhoto = () => page.getByRole('button', { name: /移除|删除/ }).click();
  const texts = ['杯子落下。', '水壶冒气。', '水壶倒水。'];
  // Both replies give their script the id s1. The desk makes ids of its own, so the two can still
  // be ticked singly.
  const { onApply } = open(async () => ({ scripts: [{ id: 's1', content: texts.shift(), parameters }] }), {
    fetchUploadConfig: async () => ({}),
    prepareUpload: async ({ filename }: { filename: string }) => ({ upload_url: 'u', object_key: filename }),
    uploadToOss: async () => {},
    completeUpload: async ({ object_key: name }: { object_key: string }) => ({
      asset_id: name,
      url: `https://media.example.com/${name}`,
    }),
  });
  const write = page.getByRole('button', { name: '生成脚本' });
  const scripts = page.getByRole('radiogroup', { name: '脚本' });
  const chosen = scripts.getByRole('radio', { checked: true });
  const withoutPictures = page.getByText('所选脚本没有参考图，应用时不会带上这里的');
  const withOthers = page.getByText('所选脚本用的是生成时的参考图，不是这里的');

  await write.click();
  await expect.element(chosen).toBeVisible();
  await addPhoto('kettle.jpg');
  await expect.element(withoutPictures).toBeVisible();
  pressElsewhere();
  await write.click();
  await expect.element(page.getByText('水壶冒气。')).toBeVisible();
  // The later press stands above the earlier one. Its script has also taken the tick, and the
  // kettle is now in both script and form, so the warning goes.
  expect(scripts.element().textContent).toMatch(/水壶冒气.*杯子落下/);
  await expect.element(withoutPictures).not.toBeInTheDocument();

  await removePhoto();
  await expect.element(withOthers).toBeVisible();
  await addPhoto('pan.jpg');
  await expect.element(withOthers).toBeVisible();
  await page.getByText('杯子落下。').click();
  await expect.element(withoutPictures).toBeVisible();
  await expect.poll(() => chosen.elements().length).toBe(1);
  await page.getByText('水壶冒气。').click();
  await page.getByRole('button', { name: '应用脚本' }).click();
  // The form holds pan.jpg by now, yet the kettle goes along, because the ticked script was
  // written from it.
  const kettle = { placeholder: '商品图1', asset_id: 'kettle.jpg', url: 'https://media.example.com/kettle.jpg' };
  expect(onApply).toHaveBeenCalledExactlyOnceWith('水壶冒气。', [kettle], expect.anything());
});

test('once a photo is exchanged, he reads before the press that his words may speak of others', async () => {
  open(vi.fn());
  const photo = (name: string) => new File(['x'], name, { type: 'image/png' });
  // One after another, so that a.png is picture 1 and b.png picture 2. Removing the first makes
  // b.png picture 1, and the words now mean another photo.
  for (const name of ['a.png', 'b.png']) await userEvent.upload(page.getByLabelText('上传参考图'), photo(name));
  await page.getByLabelText('想拍什么').fill('商品图1放在木桌上');
  await page
    .getByRole('button', { name: /移除|删除/ })
    .first()
    .click();
  const warning = page.getByText('参考图编号已变，请核对文字中提到的图片');
  await expect.element(warning).toBeVisible();
  await page.getByLabelText('想拍什么').fill('商品图2放在木桌上');
  await expect.element(warning).not.toBeInTheDocument();
});

// Each row: what he does, the titles he clicks while the second reply is awaited, the script that
// must be applied, and a key if he uses one. Ticking the chosen card again counts as a choice, so
// the new script takes the tick only in the first row.
test.each([
  ['nothing', [], '新脚本'],
  ['another one', ['水壶冒气'], '水壶冒气'],
  ['another one, and the chosen one again', ['水壶冒气', '杯子落下'], '杯子落下'],
  ['the chosen one', ['杯子落下'], '杯子落下'],
  ['another one with the keyboard', [], '水壶冒气', '{ArrowDown}'],
  ['the chosen one with the keyboard', [], '杯子落下', ' '],
])('while new scripts are written he ticks %s', async (_, ticked, expected, key = '') => {
  const scriptsOf = (...texts: string[]) => ({ scripts: texts.map((text) => ({ title: text, text, parameters })) });
  let answer: (reply: unknown) => void = () => undefined;
  const later = new Promise((resolve) => {
    answer = resolve;
  });
  const replies = [Promise.resolve(scriptsOf('杯子落下', '水壶冒气')), later];
  const { onApply } = open(() => replies.shift() ?? Promise.reject());
  const write = page.getByRole('button', { name: '生成脚本' });
  await write.click();
  await expect.element(page.getByRole('radio', { name: '杯子落下' })).toBeChecked();

  pressElsewhere();
  await write.click();
  for (const title of ticked) await page.getByText(title).first().click();
  if (key) {
    // Focus alone is no choice. The arrow moves the tick to the next card, which the browser
    // reports as a click; the space bar on a ticked radio brings no click and reaches the desk
    // through the key handler.
    page.getByRole('radio', { name: '杯子落下' }).element().focus();
    await userEvent.keyboard(key);
  }
  answer(scriptsOf('新脚本'));
  await expect.element(page.getByRole('radio', { name: '新脚本' })).toBeVisible();
  await page.getByRole('button', { name: '应用脚本' }).click();
  expect(onApply).toHaveBeenCalledExactlyOnceWith(expected, [], expect.anything());
});

test('on a small laptop the button that writes is in sight, and with the keyboard no field is left below it', async () => {
  // 1280 x 640, without the bar of the window.
  await page.viewport(1280, 592);
  // Runs also when the test fails, so that later tests get their window size back.
  onTestFinished(() => page.viewport(1100, 720));
  open(() => Promise.reject(new ApiRequestError(402, {}, '点数不足')));
  // Looks at the middle of the element, 2 pixels above its lower edge: for a box at y 500 with
  // height 40, that is y 538. Something that covers this edge is found there instead, and outside
  // the window the browser finds null, which no element contains.
  const isInSight = (element: Element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height - 2));
  };
  const write = page.getByRole('button', { name: '生成脚本' });
  await expect.poll(() => isInSight(write.element())).toBe(true);
  await write.click();
  await expect.poll(() => isInSight(page.getByText(/点数不足/).element())).toBe(true);

  page.getByLabelText('想拍什么').element().focus();
  for (const label of ['时长', '画面比例', '1080p', '生成声音']) {
    await userEvent.keyboard('{Tab}');
    const field = page.getByLabelText(label).element();
    const shown = field.closest('label') ?? field;
    // The label is compared with itself only to name the field in a failure.
    expect([label, document.activeElement === field, isInSight(shown)]).toEqual([label, true, true]);
  }
});

test('scripts that are being written, or wait to be chosen, are not lost by a slip of the hand', async () => {
  let answer: (reply: unknown) => void = () => undefined;
  const { onClose } = open(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  await page.getByRole('button', { name: '生成脚本' }).click();
  await page.getByRole('button', { name: '取消' }).click();
  await page.getByRole('button', { name: '继续等待' }).click();
  answer({ data: { scripts: [{ title: '完整', content: '杯子立稳。', parameters }] } });
  await expect.element(page.getByText('杯子立稳。')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('脚本还没有应用')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
  await page.getByRole('button', { name: '仍然关闭' }).click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);
});

test.each([
  ['text', () => page.getByLabelText('想拍什么').fill('保温杯落进雪里，杯身结霜')],
  [
    'pictures',
    () => userEvent.upload(page.getByLabelText('上传参考图'), new File(['x'], '杯.png', { type: 'image/png' })),
  ],
])('nor is what they are written from: %s', async (_, fillIn) => {
  const { onClose } = open(vi.fn());
  await userEvent.keyboard('{Escape}');
  // Nothing was added to what the desk opened with, so it closes unasked. The callback is a stub
  // and `open` stays true, so the same desk is still there for the second half.
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);

  await fillIn();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('脚本还没有生成')).toBeVisible();
  // Still the one call from above: the second Escape only brought the question.
  expect(onClose).toHaveBeenCalledOnce();
});
