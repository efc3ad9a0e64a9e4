import { expect, test, vi } from 'vitest';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { savingHost } from '../core/tasks/saving/saving-host.fixture.ts';
import { Layer } from '../ui/index.ts';
import { render } from '../ui/render.fixture.ts';
import { PoseStudioPage } from './pose-studio-page.tsx';
import { posePage } from './workspace/pose-page.fixture.ts';

test('a picture that was paid for before the program ended is saved without anybody opening the page', async () => {
  const { api } = posePage();
  const host = savingHost();
  vi.stubGlobal('pelorin', host);
  const session = { access_token: 't', actor_user_id: 7 };
  beginAccountScope(session);
  const paid = {
    status: 'accepted',
    mainTaskId: 'v2_1',
    queryRoute: 'v2',
    body: { clientRequestId: 'a', mode: 'image' },
  };
  localStorage.setItem('pose:pending:actor-7', JSON.stringify({ items: [paid] }));
  const apiClient = api as unknown as ApiClient;
  render(
    <Layer active={false}>
      <PoseStudioPage apiClient={apiClient} session={session} businessMode="domestic" active={false} />
    </Layer>,
  );
  await expect.poll(() => host.saveGeneratedImages.mock.calls).toMatchObject([[{ baseName: 'pose_studio_v2_1' }]]);
  vi.unstubAllGlobals();
});
