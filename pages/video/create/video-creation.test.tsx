import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { VideoCreation } from './video-creation.tsx';

const session = { access_token: 't', actor_user_id: 7 };
beforeEach(() => void beginAccountScope(session));

const film = (tier: string, available: boolean) => ({
  ...{ model_id: `video_${tier}`, display_name: tier, tier, resolution: '720p', available },
  field_schema: { duration: { enum: [5] }, aspect_ratio: { enum: ['9:16'] } },
});

test('a model that was closed can be chosen once it is open, and the one in use stays', async () => {
  let isOpen = false;
  const apiClient = {
    fetchVideoCapabilities: async () => ({
      models: [film('mini', isOpen), film('full', true)],
    }),
    getGenerationV2Capabilities: () => Promise.reject(new Error('no connection')),
    fetchFeaturePermissions: async () => ({}),
  } as unknown as ApiClient;
  const show = (active: boolean) =>
    render(
      <Layer>
        <VideoCreation
          {...{ title: '视频生成', businessMode: 'domestic', apiClient, session, active }}
          smartScriptApplication={undefined}
          onSmartScriptApplied={() => {}}
          onTaskSettled={() => {}}
        />
        {!active && '另一页'}
      </Layer>,
    );
  show(true);
  const model = page.getByLabelText('模型');
  await expect.element(model).toHaveValue('video_full');
  await page.getByLabelText('提示词').fill('绕手冲壶半圈');

  show(false);
  await expect.element(page.getByText('另一页')).toBeVisible();
  isOpen = true;
  show(true);
  await expect.element(model.getByRole('option').first()).toBeEnabled();
  await expect.element(model).toHaveValue('video_full');
});
