/*
 * Runs the motion page in a real browser, with sample files and a made-up service. The first test
 * follows films and a wrong file through the upload field, the second reads the summary of the
 * closed settings. The last one changes what the service offers while the page is open, and checks
 * that a press orders only at the price and frame rate that show.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { OnBody } from '../../core/api/client/send.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { parseMotionTransferCapability } from '../../core/contracts/video/motion-transfer/capability.ts';
import { drop } from '../../ui/drop.fixture.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { motionCapability } from './motion-capability.fixture.ts';
import { emptyMotion } from './motion-form.ts';
import { MotionSettingFields } from './motion-setting-fields.tsx';
import { MotionTransfer } from './motion-transfer.tsx';

test('of two films that are dropped together the first is taken, and another one takes its place', async () => {
  beginAccountScope(null);
  const inputs = { title: '动作迁移', businessMode: 'domestic', apiClient: {} as ApiClient, session: null } as const;
  render(
    <Layer active>
      <MotionTransfer {...inputs} active onTaskSettled={() => {}} />
    </Layer>,
  );
  // A real film is needed, because the page reads its length from the file.
  const film = await (await fetch('/service/samples/film.mp4')).blob();
  const files = ['a.mp4', 'b.mp4'].map((name) => new File([film], name, { type: 'video/mp4' }));
  await page.getByLabelText('上传动作视频').upload(files);
  // The length of the film is known a moment later.
  await expect.element(page.getByText('动作视频 0:04')).toBeVisible();
  await expect.element(page.getByText('超出数量，已略过 1 个文件')).toBeVisible();

  const shown = page.getByRole('button', { name: /^动作视频/ });
  // A picture dropped on the film is turned away and `a.mp4` stays; a film dropped there replaces
  // it, and the sentence about the picture goes.
  await drop(shown.element(), ['kettle.jpg']);
  await expect.element(page.getByText('格式不支持，已略过 1 个文件')).toBeVisible();
  await expect.element(shown).toHaveAccessibleName('动作视频 a.mp4');
  await drop(shown.element(), ['film.mp4']);
  await expect.element(shown).toHaveAccessibleName('动作视频 film.mp4');
  await expect.element(page.getByText('格式不支持，已略过 1 个文件')).not.toBeInTheDocument();
});

// The second case sets both strengths to their defaults, 1 and 0.3, so only the frame rate is
// named. In the third a strength of 0 must still show, and jitter comes before pose whatever the
// order in the draft.
test.each([
  [{}, '24 帧/秒'],
  [{ frame_rate: 20, pose_strength: 1, jitter_strength: 0.3 }, '20 帧/秒'],
  [{ pose_strength: 0, jitter_strength: 1 }, '24 帧/秒 · 抖动强度 1 · 姿势强度 0'],
])('closed, the further settings name what was chosen for the last film: %o', async (settings, summary) => {
  const view = parseMotionTransferCapability(motionCapability);
  if (!view) throw new Error('no capability');
  render(<MotionSettingFields view={view} draft={{ ...emptyMotion, settings }} onChange={() => {}} />);
  // The unit of the frame rate field has the same words, hence `first()`. The pattern covers the
  // whole text, so a strength too many would fail.
  await expect.element(page.getByText(/帧.秒/).first()).toHaveTextContent(new RegExp(`^${summary}$`));
});

test('no film is ordered at another price than shows, or another frame rate than was typed', async () => {
  const session = { access_token: 't', actor_user_id: 7 };
  beginAccountScope(session);
  // `offer` and `options` are looked up at each call, so assigning them later changes what the
  // open page reads next.
  let offer: Fields = motionCapability;
  let options = async (): Promise<unknown> => ({ data: offer });
  let uploads = 0;
  const ordered: Fields[] = [];
  const apiClient = {
    fetchVideoCapabilities: async () => ({ models: [offer] }),
    fetchMotionTransferOptions: () => options(),
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
    uploadViaServer: async () => ({ url: `https://media.example/${++uploads}` }),
    async submitMotionTransfer(body: Fields, _capability: unknown, onBody: OnBody) {
      // Awaited first, so a body that is turned down here counts as no order.
      await onBody(body);
      ordered.push(body);
      return { task_id: 'm1', status: 'running' };
    },
    // Never settles, so the task stays running for the rest of the test.
    queryTask: () => new Promise(() => {}),
  } as unknown as ApiClient;
  render(
    <Layer active>
      <MotionTransfer
        {...{ title: '动作迁移', businessMode: 'domestic', apiClient, session, active: true }}
        onTaskSettled={() => {}}
      />
    </Layer>,
  );
  const sample = async (name: string, type: string) =>
    new File([await (await fetch(`/service/samples/${name}`)).blob()], name, { type });
  await page.getByLabelText('上传动作视频').upload(await sample('film.mp4', 'video/mp4'));
  await page.getByLabelText('添加参考图').upload(await sample('kettle.jpg', 'image/jpeg'));
  const button = page.getByRole('button', { name: '立即生成视频' });
  const closed = page.getByText('动作迁移参数配置不可用');
  // The sample film shows as 0:04, and at 1.00 a second that makes 4 points.
  await expect.element(page.getByText('预计消耗 4 点')).toBeVisible();

  // The price doubles after the page has shown 4 points. The press has to notice before it uploads
  // or orders anything, so both counts stay 0.
  offer = { ...motionCapability, points_per_second: '2.00' };
  await button.click();
  await expect.element(closed.first()).toBeVisible();
  await expect.element(button).toBeDisabled();
  expect([uploads, ordered.length]).toEqual([0, 0]);

  offer = motionCapability;
  await page.getByRole('button', { name: '重新加载' }).click();
  await expect.element(button).toBeEnabled();
  await expect.element(closed).not.toBeInTheDocument();
  // From here on the options can't be read, and the order at the end has to go out all the same.
  options = () => Promise.reject(new Error('no connection'));
  await page.getByText('高级设置').click();
  // 60 is above the maximum of 30. The press brings the field down to 30, but must not order with
  // a number the seller hasn't seen.
  await page.getByLabelText('帧率').fill('60');
  await button.click();
  await expect.element(page.getByLabelText('帧率')).toHaveValue('30');
  pressElsewhere();
  await page.getByLabelText('姿势强度').fill('2');
  await button.click();
  // The list must hold exactly one order. One placed by the press that corrected the 60 would come
  // first, still with a pose strength of 1, and fail here.
  await expect.poll(() => ordered).toMatchObject([{ params: { frame_rate: 30, pose_strength: 2 } }]);
});
