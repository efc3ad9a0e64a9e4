/*
 * Tests the video page in a browser: pasted and uploaded photos, scripts that take over the form,
 * models that open again, and films that were already ordered. Calling `show` again updates the
 * page already there and keeps its draft, which is how a test hides the page, brings it back or
 * hands it a script. Where an order is sent, the stub awaits `onBody` before it replies or fails.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { OnBody } from '../../core/api/client/send.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { transportError } from '../../core/base/request-errors.ts';
import { render } from '../../ui/render.fixture.ts';
import { film, serviceWith, show } from './video-creation.fixture.tsx';

test('a pasted picture becomes a reference wherever the focus is, and text stays text', async () => {
  const apiClient = serviceWith(() => [film('full', true)]);
  show(apiClient);
  const prompt = page.getByLabelText('提示词');
  const picture = new File(['x'], 'a.png', { type: 'image/png' });
  const paste = (files: File[], text = '') => {
    const clipboardData = new DataTransfer();
    for (const file of files) clipboardData.items.add(file);
    if (text) clipboardData.setData('text/plain', text);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    // `dispatchEvent` gives false when a handler has called `preventDefault`, so `paste` returns
    // true exactly when the page took the files. The event bubbles from whatever has the focus, or
    // from the body.
    return !(document.activeElement ?? document.body).dispatchEvent(event);
  };
  await expect.element(page.getByText('0/3')).toBeVisible();
  expect(paste([picture])).toBe(true);
  await expect.element(page.getByText('1/3')).toBeVisible();
  await prompt.click();
  // A clipboard with text beside the picture is left to the browser, and the picture isn't added.
  expect(paste([picture], '一行文字')).toBe(false);
  // One picture is in already, so two of these three fit into the limit of 3 and one is over. The
  // PDF is left out for its type and counted on its own.
  expect(paste([picture, picture, picture, new File(['x'], 'a.pdf', { type: 'application/pdf' })])).toBe(true);
  await expect.element(page.getByText('3/3')).toBeVisible();
  await expect
    .element(page.getByText('仅支持 JPG、PNG、WEBP 图片，已略过 1 个文件；超出数量，已略过 1 个文件'))
    .toBeVisible();
  await page
    .getByRole('button', { name: /移除|删除/ })
    .first()
    .click();
  await expect.element(page.getByText('超出数量')).not.toBeInTheDocument();
  // While another page is shown, this one must let a paste go by. It is polled, as the page may
  // stop listening a little after the text appears.
  show(apiClient, false);
  await expect.element(page.getByText('另一页')).toBeVisible();
  await expect.poll(() => paste([picture])).toBe(false);
});

test('photos that the next model doesn’t take are counted, and come in as far as there is room', async () => {
  // Differs from the first model only in its limit of one photo, where `mini` takes three.
  const small = film('full', true);
  const field_schema = { ...small.field_schema, image_urls: { type: 'array', maxItems: 1 } };
  show(serviceWith(() => [film('mini', true), { ...small, field_schema }]));
  await expect.element(page.getByText('0/3')).toBeVisible();
  const photos = ['a.png', 'b.png'].map((name) => new File(['x'], name, { type: 'image/png' }));
  await page.getByLabelText('添加参考图').upload(photos);
  await expect.element(page.getByText('2/3')).toBeVisible();
  const unused = page.getByText(/不会用到/);
  expect(unused.query()).toBeNull();
  // Two photos against a limit of one leave one unused. It stays in the form and is only counted,
  // not removed.
  await page.getByLabelText('模型').selectOptions('video_full');
  await expect.element(unused).toHaveTextContent(/^还有 1 个素材，.+ 不会用到$/);
  await page.getByRole('button', { name: /移除|删除/ }).click();
  await expect.element(unused).not.toBeInTheDocument();
  await expect.element(page.getByText('1/1')).toBeVisible();

  // Starts again from an empty form. This time the limit holds at the upload itself: one photo
  // comes in and the other is skipped.
  await page.getByRole('button', { name: /移除|删除/ }).click();
  await page.getByLabelText('添加参考图').upload(photos);
  await expect.element(page.getByText('1/1')).toBeVisible();
  await expect.element(page.getByText('超出数量，已略过 1 个文件')).toBeVisible();
});

test('once a photo is exchanged, he reads before the press that the words may speak of others', async () => {
  show(serviceWith(() => [film('full', true)]));
  const photo = (name: string) => new File(['x'], name, { type: 'image/png' });
  await page.getByLabelText('添加参考图').upload([photo('a.png'), photo('b.png')]);
  await page.getByLabelText('提示词').fill('图1放在图2上');
  const warning = page.getByText('参考图编号已变，请核对文字中提到的图片');
  expect(warning.query()).toBeNull();
  // With the first photo gone, the second is no longer number 2, so "图2" in the words would now
  // mean the photo added next.
  await page
    .getByRole('button', { name: /移除|删除/ })
    .first()
    .click();
  await page.getByLabelText('添加参考图').upload(photo('c.png'));
  await expect.element(warning).toBeVisible();
  // The warning only informs; the order stays possible.
  await expect.element(page.getByRole('button', { name: '立即生成视频' })).toBeEnabled();
  // Any edit of the words counts as having looked at them, and the warning goes.
  await page.getByLabelText('提示词').fill('图2放在图1上');
  await expect.element(warning).not.toBeInTheDocument();
});

test('nothing can be typed that a script would replace once the models are there', async () => {
  let answer = () => {};
  const apiClient = serviceWith(() => [film('full', true)]);
  const { fetchVideoCapabilities } = apiClient;
  // Holds back the list of models until `answer` is called, which is the time in which the script
  // can't be applied yet.
  apiClient.fetchVideoCapabilities = () => new Promise((resolve) => (answer = () => resolve(fetchVideoCapabilities())));
  const settings = { durationSeconds: 5, aspectRatio: '9:16', resolution: '720p', generateAudio: false };
  show(apiClient, true, { id: 1, scriptText: '镜头一', imageRefs: [], settings });
  const prompt = page.getByLabelText('提示词');
  await prompt.click();
  // Real key presses, which go to whatever has the focus. The field must not take them, since the
  // script would replace these words a moment later.
  await userEvent.keyboard('绕手冲壶半圈');
  await expect.element(prompt).toHaveValue('');
  answer();
  await expect.element(prompt).toHaveValue('镜头一');
  // Typed without another click, so the field must also have kept its focus while the script came
  // in.
  await userEvent.keyboard('，慢一点');
  await expect.element(prompt).toHaveValue('镜头一，慢一点');
});

test('a script takes the place of words that stand nowhere else only when the seller agrees', async () => {
  const apiClient = Object.assign(
    serviceWith(() => [film('full', true)]),
    {
      submitGeneration: async (body: Fields, onBody: OnBody) => {
        await onBody(body);
        return { task_id: 'video_1', status: 'running' };
      },
    },
  );
  const settings = { durationSeconds: 5, aspectRatio: '9:16', resolution: '720p', generateAudio: false };
  const applied = vi.fn();
  // Each script needs a new id, because `useScript` skips the one it applied last.
  const apply = (id: number) =>
    show(apiClient, true, { id, scriptText: `脚本 ${id}`, imageRefs: [], settings }, applied);
  const prompt = page.getByLabelText('提示词');
  const question = page.getByRole('dialog', { name: '替换已填写的提示词？' });
  show(apiClient);
  await prompt.fill('绕手冲壶半圈');
  await expect.element(page.getByLabelText('模型')).toHaveValue('video_full');
  apply(1);
  await question.getByRole('button', { name: '取消' }).click();
  await expect.element(question).not.toBeInTheDocument();
  await expect.element(prompt).toHaveValue('绕手冲壶半圈');
  // Declining leaves the words alone but still reports the script, so it isn't offered again.
  expect(applied).toHaveBeenLastCalledWith(1);
  apply(2);
  await question.getByRole('button', { name: '替换' }).click();
  await expect.element(prompt).toHaveValue('脚本 2');
  // No dialog here: the field still holds the text of script 2 unchanged, which the seller didn't
  // write himself.
  apply(3);
  await expect.element(prompt).toHaveValue('脚本 3');
  await prompt.fill('杯子落下');
  await page.getByRole('button', { name: '立即生成视频' }).click();
  // Waits until the page knows of the order. From then on a task holds these words, so script 4
  // may replace them without asking.
  await expect.element(page.getByText(/^同样要求的视频已有 1 条/)).toBeVisible();
  apply(4);
  await expect.element(prompt).toHaveValue('脚本 4');
});

test('a script keeps the reference film, and the seller reads so where the model takes it', async () => {
  // This model takes a reference video, unlike `full`, which is what the two halves of the test
  // compare.
  const omni = {
    ...{ model_id: 'video_google_omni', enabled: true, available: true, points_per_second: 0.5 },
    field_schema: {
      duration: { enum: [10] },
      aspect_ratio: { enum: ['9:16'] },
      resolution: { enum: ['720p'] },
    },
  };
  const apiClient = serviceWith(() => [film('full', true), omni]);
  show(apiClient);
  const model = page.getByLabelText('模型');
  await model.selectOptions('video_google_omni');
  await page.getByLabelText('添加参考图').upload(new File(['x'], 'a.png', { type: 'image/png' }));
  await page.getByLabelText('添加参考视频').upload(new File(['x'], 'a.mp4', { type: 'video/mp4' }));
  const kept = page.getByText('已保留原有的参考视频和音频，请确认仍要使用');
  const settings = { durationSeconds: 10, aspectRatio: '9:16', resolution: '720p', generateAudio: false };
  // The script brings a picture of its own, so it replaces the photo in the form, while the
  // reference video stays.
  const imageRefs = [{ placeholder: '商品图1', url: 'https://media.example/b.png' }];
  const apply = (id: number) => show(apiClient, true, { id, scriptText: `脚本 ${id}`, imageRefs, settings });
  apply(1);
  await expect.element(kept).toBeVisible();
  await expect.element(page.getByText('视频1', { exact: true }).first()).toBeVisible();

  await page.getByLabelText('提示词').fill('绕手冲壶半圈');
  // The words are typed by hand and never ordered, so the dialog appears. It names pictures as
  // well, since the form holds one and the script brings another.
  await model.selectOptions('video_full');
  apply(2);
  await expect.element(page.getByText('提示词和图片会换成脚本的内容。')).toBeVisible();
  await page.getByRole('button', { name: '替换' }).click();
  await expect.element(page.getByLabelText('提示词')).toHaveValue('脚本 2');
  // `full` doesn't use the video, so nothing is said about keeping it.
  expect(kept.query()).toBeNull();
});

test('a model that was closed can be chosen once it is open, and the one in use stays', async () => {
  let isOpen = false;
  // `isOpen` is read at each request, so the later change shows at the next reading.
  const apiClient = serviceWith(() => [film('mini', isOpen), film('full', true)]);
  show(apiClient);
  const model = page.getByLabelText('模型');
  await expect.element(model).toHaveValue('video_full');
  await page.getByLabelText('提示词').fill('绕手冲壶半圈');

  // Hiding the page and showing it again makes it read the models anew.
  show(apiClient, false);
  await expect.element(page.getByText('另一页')).toBeVisible();
  isOpen = true;
  show(apiClient);
  await expect.element(model.getByRole('option').first()).toBeEnabled();
  await expect.element(model).toHaveValue('video_full');
});

// In both rows the body was handed over before the reply, so a film may exist even where the
// connection broke. Either way a repeat must be pointed out as costing extra.
test.each([
  [
    'has lost its reply',
    async () => {
      throw transportError('network_error');
    },
  ],
  ['is being made', async () => ({ task_id: 'video_1', status: 'running' })],
])('a film that %s counts as there, in any model and after a restart', async (_state, reply) => {
  const apiClient = Object.assign(
    serviceWith(() => [film('full', true), film('mini', true)]),
    {
      submitGeneration: async (body: Fields, onBody: OnBody) => {
        await onBody(body);
        return reply();
      },
    },
  );
  show(apiClient);
  // Appears once the models have been read, because the fixture lets the other route fail. It also
  // shows that a partial reading doesn't stop an order.
  await expect.element(page.getByText('部分视频模型暂时无法读取')).toBeVisible();
  await page.getByLabelText('提示词').fill('杯子落下');
  const button = page.getByRole('button', { name: '立即生成视频' });
  await button.click();
  const line = page.getByText('同样要求的视频已有 1 条（含处理中、未保存），新视频另外扣点');
  await expect.element(line).toBeVisible();
  // The line is a hint and no lock: the same film may be ordered again.
  await expect.element(button).toBeEnabled();
  await page.getByLabelText('提示词').fill('杯子立稳');
  await expect.element(line).not.toBeInTheDocument();

  // As after a restart.
  render(null);
  await expect.element(button).not.toBeInTheDocument();
  show(apiClient);
  // The other model was never used for an order; the same words with the same settings are enough
  // to count as a repeat.
  await page.getByLabelText('模型').selectOptions('video_mini');
  await page.getByLabelText('提示词').fill('杯子落下');
  await expect.element(line).toBeVisible();
});
