/*
 * Checks in a browser that a press of the generate button reads the offer again and orders only
 * what the page had shown. `openPage` gives each test a page filled with photos and a prompt; the
 * test then changes the shared `offer` object or swaps a client method, so that the press meets
 * another reply than the first load did. `ordered` and `uploads()` record what has left the page.
 * Where a test presses the order button a second time, `pressElsewhere` comes in between.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { film, serviceWith, show } from './video-creation.fixture.tsx';

const full = film('full', true);
const schema = full.field_schema;
const button = page.getByRole('button', { name: '立即生成视频' });
const updated = page.getByText('价格或规格已更新，请确认后再次生成');

/** A page that has read its offer, and what it orders. The offer may change since. */
async function openPage(first: object = {}) {
  // The client methods below look into this object at the moment of each call, so assigning
  // `offer.model` or `offer.quote` later changes what the next read gets.
  const offer: { model: object; quote: number | undefined } = {
    model: { ...full, points_per_second: 1, ...first },
    quote: 4,
  };
  const ordered: Fields[] = [];
  let uploads = 0;
  // The mere presence of a `quoted` key in `first` switches on quotes by the service; without it
  // the page prices by the second.
  const models = { server_quote_v1: { video: { enabled: 'quoted' in first, models: ['video_full'] } } };
  const apiClient = Object.assign(
    serviceWith(() => [offer.model]),
    {
      fetchFeaturePermissions: async () => ({ feature_flags: models }),
      async quoteGeneration() {
        if (offer.quote === undefined) throw new Error('no connection');
        return { allowed: true, estimated_points: offer.quote };
      },
      fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
      uploadViaServer: async () => ({ url: `https://media.example/${++uploads}.png` }),
      async submitGeneration(body: Fields, onBody: (body: Fields) => unknown) {
        // The body is recorded only once `onBody` has finished, so an order whose `onBody` fails
        // never counts in `ordered`.
        await onBody(body);
        ordered.push(body);
        return { task_id: 'video_1', status: 'running' };
      },
    },
  );
  show(apiClient);
  const sample = await (await fetch('/service/samples/kettle.jpg')).blob();
  // Two photos, so that a model which takes one leaves exactly one over in the row on the number
  // of photos.
  const photos = ['a.jpg', 'b.jpg'].map((name) => new File([sample], name, { type: 'image/jpeg' }));
  await page.getByLabelText('添加参考图').upload(photos);
  await page.getByLabelText('提示词').fill('杯子落下');
  return { apiClient, offer, ordered, uploads: () => uploads };
}

// Each row changes one part of the offer. The film lasts 5 seconds at 1 point each, so the page
// first shows 5 points; at 2 points a second it must show 10.
test.each([
  ['price', { points_per_second: 2 }, '预计消耗 10 点'],
  ['length', { field_schema: { ...schema, duration: { enum: [8] } } }, '8 秒'],
  ['ratio', { field_schema: { ...schema, aspect_ratio: { enum: ['16:9'] } } }, '16:9'],
  ['resolution', { resolution: '480p' }, '480P'],
  ['number of photos', { field_schema: { ...schema, image_urls: { maxItems: 1 } } }, '还有 1 个素材，full 不会用到'],
])('a film of another %s than the page shows is ordered only by the next press', async (_, changes, shown) => {
  const { offer, ordered, uploads } = await openPage();
  await expect.element(page.getByText('预计消耗 5 点')).toBeVisible();
  offer.model = { ...offer.model, ...changes };
  await button.click();
  await expect.element(updated).toBeVisible();
  await expect.element(page.getByText(shown)).toBeVisible();
  // No upload may have started either: the offers are compared before the materials are sent.
  expect([uploads(), ordered.length]).toEqual([0, 0]);
  pressElsewhere();
  // The first press has put the new offer on the page, so now the shown and the offered film agree
  // and the order goes out.
  await button.click();
  await expect.poll(() => ordered).toHaveLength(1);
  await expect.element(updated).not.toBeInTheDocument();
});

test('a film of another length than was typed is ordered only by the next press', async () => {
  const { ordered } = await openPage({ field_schema: { ...schema, duration: { enum: [4, 5, 6] } } });
  const seconds = page.getByLabelText('时长');
  // The model takes 4 to 6 seconds, so the typed 30 ends as 6. That isn't what the seller typed,
  // and the press that corrects it must not order.
  await seconds.fill('30');
  await button.click();
  await expect.element(seconds).toHaveValue('6');
  pressElsewhere();
  await page.getByLabelText('提示词').fill('杯子立稳');
  await button.click();
  // Exactly one body, with the words typed after the first press, also proves that the first press
  // ordered nothing.
  await expect.poll(() => ordered).toEqual([expect.objectContaining({ duration: 6, prompt: '杯子立稳' })]);
});

test('where the service quotes the film itself, another quote is ordered only by the next press', async () => {
  const { offer, ordered } = await openPage({ quoted: true });
  await expect.element(page.getByText('服务端预估 4 点')).toBeVisible();
  offer.quote = 8;
  await button.click();
  await expect.element(updated).toBeVisible();
  await expect.element(page.getByText('服务端预估 8 点')).toBeVisible();
  expect(ordered).toEqual([]);
  // From here on quotes fail. A check that fails counts as still right in `useFilmPrice`, so the
  // press orders at the 8 points last shown.
  offer.quote = undefined;
  pressElsewhere();
  await button.click();
  await expect.poll(() => ordered).toHaveLength(1);
  await expect.element(page.getByText('服务端预估 8 点')).toBeVisible();

  // Whoever presses before there is a price has read none that could be wrong.
  offer.quote = 9;
  await page.getByLabelText('提示词').fill('杯子立稳');
  pressElsewhere();
  await button.click();
  await expect.poll(() => ordered).toHaveLength(2);
});

// One read fails at once, the other never settles. Neither may keep the seller from ordering what
// he sees.
test.each([
  ['can’t be read', () => Promise.reject(new Error('no connection'))],
  ['doesn’t come', () => new Promise<never>(() => {})],
])('where the offer %s, the film is ordered as the page shows it', async (_, fetchVideoCapabilities) => {
  // Only timeouts are faked, and they still run along with real time. The jump of 10 seconds below
  // ends the wait for the reply that never comes.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const { apiClient, offer, ordered } = await openPage();
  offer.model = {};
  apiClient.fetchVideoCapabilities = fetchVideoCapabilities;
  await button.click();
  vi.advanceTimersByTime(10_000);
  await expect.poll(() => ordered).toHaveLength(1);
  await expect.element(page.getByText('预计消耗 5 点')).toBeVisible();
});

test('while the offer is read, the press shows, and nothing leaves once the seller has signed out', async () => {
  const { apiClient, ordered, uploads } = await openPage();
  // Taken out before the method is replaced; otherwise the held version would call itself.
  const { fetchVideoCapabilities } = apiClient;
  let answer = () => {};
  // Every call hangs until `answer` is called, and only then asks the real method. `answer`
  // belongs to the latest call.
  const isHeld = vi.fn(() => new Promise<unknown>((resolve) => (answer = () => resolve(fetchVideoCapabilities()))));
  apiClient.fetchVideoCapabilities = isHeld;
  await button.click();
  const busy = page.getByRole('button', { name: '准备中' });
  await expect.element(busy).toBeVisible();
  await expect.element(page.getByLabelText('提示词')).toBeDisabled();
  // Clicks the element directly while the first press is still at work. A second read of the offer
  // would show in the call count.
  (busy.element() as HTMLElement).click();
  expect(isHeld).toHaveBeenCalledOnce();
  // The account changes while the offer is still being read, so `press` must stop at its first
  // check of the account once the answer is in.
  beginAccountScope(null);
  answer();
  // There is no sign to wait for when nothing should happen, so a wrong upload or order gets a
  // moment to show itself.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([uploads(), ordered.length]).toEqual([0, 0]);
});

test('a model that the service has withdrawn since is closed by the press', async () => {
  const { apiClient, offer, ordered } = await openPage();
  offer.model = film('mini', true);
  // The fixture lets this route fail, and an incomplete reading closes no model. Only when both
  // routes answer does the missing model count as withdrawn.
  apiClient.getGenerationV2Capabilities = async () => ({ models: [] }) as never;
  await button.click();
  await expect.element(page.getByText('暂不可用').first()).toBeVisible();
  await expect.element(button).toBeDisabled();
  await page.getByLabelText('模型').selectOptions('video_mini');
  await expect.element(button).toBeEnabled();
  expect(ordered).toEqual([]);
});

test('a model that only one reply has lacked can be read again on the spot', async () => {
  const { apiClient, offer } = await openPage();
  const { model } = offer;
  // Both routes answer but neither names the model, so it is closed as if withdrawn. The real one
  // is kept aside to be offered again below.
  offer.model = {};
  apiClient.getGenerationV2Capabilities = async () => ({ models: [] }) as never;
  await button.click();
  await expect.element(button).toBeDisabled();
  offer.model = model;
  await page.getByRole('button', { name: '重新加载' }).click();
  await expect.element(button).toBeEnabled();
  await expect.element(page.getByText('暂不可用')).not.toBeInTheDocument();
});
