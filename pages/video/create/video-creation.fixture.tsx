/*
 * Gives the tests of the video page a film model, a client and a way to render the page. Importing
 * it also begins a fresh account scope before each test, for the same session that `show` passes
 * to the page. `serviceWith` takes a function, called at each read, so a test can change what the
 * service offers later on.
 */
import { beforeEach } from 'vitest';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { SmartScriptApplication } from '../../forms/workspace-page.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { VideoCreation } from './video-creation.tsx';

const session = { access_token: 't', actor_user_id: 7 };
beforeEach(() => void beginAccountScope(session));

export const film = (tier: string, available: boolean) => ({
  ...{ model_id: `video_${tier}`, display_name: tier, tier, resolution: '720p', available },
  field_schema: {
    duration: { enum: [5] },
    aspect_ratio: { enum: ['9:16'] },
    image_urls: { type: 'array', maxItems: 3 },
  },
});
export const serviceWith = (models: () => object[]) =>
  ({
    fetchVideoCapabilities: async () => ({ models: models() }),
    // This route always fails unless a test replaces it, so a reading is incomplete and models
    // missing from it stay open.
    getGenerationV2Capabilities: () => Promise.reject(new Error('no connection')),
    fetchFeaturePermissions: async () => ({}),
  }) as unknown as ApiClient;

export const show = (
  apiClient: ApiClient,
  active = true,
  script?: SmartScriptApplication,
  onApplied = (_id: number) => {},
) =>
  render(
    <>
      <Layer active={active}>
        <VideoCreation
          {...{ title: '视频生成', businessMode: 'domestic', apiClient, session, active }}
          smartScriptApplication={script}
          onSmartScriptApplied={onApplied}
          onTaskSettled={() => {}}
        />
      </Layer>
      {!active && '另一页'}
    </>,
  );
