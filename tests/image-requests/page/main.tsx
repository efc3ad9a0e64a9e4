/*
 * Signs in with the account from the address and then shows one button that orders a single poster
 * through the image workflow hook. The hook's state is put on the page as plain elements: the
 * message in an `output`, which has the role status, and one list item for each pending request.
 * Tests find them by these roles, so changing the elements breaks the tests.
 */
import { useRef } from 'react';
import { createRoot } from 'react-dom/client';
import { createApiClient } from '../../../pages/core/api/client/create-client.ts';
import { publicApi } from '../../../pages/core/api/client/public-api.ts';
import { beginAccountScope } from '../../../pages/core/base/account-scope.ts';
import type { LoginSession } from '../../../pages/core/base/login-session.ts';
import { posterRequests } from '../../../pages/core/tasks/image-requests/poster-requests.fixture.ts';
import { useImageGenerationWorkflow } from '../../../pages/forms/use-image-generation-workflow.ts';

/** The smallest page that does paid image work. Its address names the account and the folder for the pictures. */
const settings = new URLSearchParams(location.search);
/**
 * Kept outside the component so that each render hands the hook the same object.
 */
const pendingWorkflow = { page: 'poster', workspace: 'poster' };

function PosterPage({ session }: { session: LoginSession }) {
  // The ref keeps the client of the first render; those created by later renders are dropped.
  const apiClient = useRef(createApiClient({ accessToken: session.access_token })).current;
  // There is no form to edit here, so the revision stays at 0.
  const draftRevisionRef = useRef(0);
  const { pending, message, capability, beginQuote } = useImageGenerationWorkflow({
    apiClient,
    session,
    businessMode: 'domestic',
    pendingWorkflow,
    capabilityWorkflowId: 'poster',
    draftRevisionRef,
  });
  return (
    <main>
      <button type="button" onClick={() => beginQuote(async () => posterRequests(1, settings.get('folder') ?? ''))}>
        生成
      </button>
      <p>{capability.message}</p>
      <output>{message}</output>
      <ul>
        {pending.map(({ id, status }) => (
          <li key={id}>{status}</li>
        ))}
      </ul>
    </main>
  );
}

/**
 * The device is the same for every account, as if several sellers shared one computer.
 */
const account = { username: settings.get('account') ?? 'demo', password: 'pelorin', device_id: 'one computer' };
const session = (await publicApi.login(account)) as LoginSession;
// Begun before the first render, so that the account scope is there when the hook starts.
beginAccountScope(session);
createRoot(document.getElementById('root') as HTMLElement).render(<PosterPage session={session} />);
