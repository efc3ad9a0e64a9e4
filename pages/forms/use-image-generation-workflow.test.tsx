/*
 * Runs the workflow hook in a real page against a fake image service and follows one order through
 * a lost connection. The page is closed while the order is pending and then opened again. It must
 * find the order, save its image and not send it a second time.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { transportError } from '../core/base/request-errors.ts';
import { imageService } from '../core/tasks/image-requests/image-service.fixture.ts';
import { posterRequests, posterWorkflow } from '../core/tasks/image-requests/poster-requests.fixture.ts';
import type { ImageWorkflowOptions } from '../core/tasks/image-requests/workflow-run.ts';
import { savingHost } from '../core/tasks/saving/saving-host.fixture.ts';
import { useImageGenerationWorkflow } from './use-image-generation-workflow.ts';

function PosterPage(options: ImageWorkflowOptions) {
  const { pending, message, beginQuote } = useImageGenerationWorkflow(options);
  return (
    <button type="button" onClick={() => beginQuote(async () => posterRequests(1, '/out'))}>
      {`${pending.length}: ${message}`}
    </button>
  );
}

test('a page that is opened again goes on where it was, also when it is mounted twice', async () => {
  const { saveGeneratedImages } = savingHost();
  const saves = () => saveGeneratedImages.mock.calls;
  // It is configurable so that the end of the test can delete it again.
  Object.defineProperty(window, 'pelorin', { value: { saveGeneratedImages }, configurable: true });
  const session = { access_token: 't', actor_user_id: 7 };
  // The scope must begin before the first rendering, because the hook reads the current account
  // while it renders.
  beginAccountScope(session);
  const service = imageService();
  const options = posterWorkflow(service.api, session);
  const box = document.body.appendChild(document.createElement('div'));
  const open = () => {
    const root = createRoot(box);
    const shown = <PosterPage {...options} />;
    // In development, StrictMode runs the effects, their cleanup and the effects again, so the
    // workflow has to work after start, stop and start.
    root.render(<StrictMode>{shown}</StrictMode>);
    return root;
  };
  const button = page.getByRole('button');

  // The working look-up is kept here, to be put back before the second opening.
  const { lookup } = service.answers;
  // The order is recorded as sent although its reply is lost, so it has to stay pending until a
  // look-up settles it.
  service.answers.submit = () => Promise.reject(transportError('network_error'));
  service.answers.lookup = () => Promise.reject(transportError('network_error'));
  const first = open();
  await expect.element(button).toHaveTextContent('0:');
  await button.click();
  // The first look-up fails right after the order, and says so.
  await expect.element(button).toHaveTextContent(/^1: .+不会重/);
  first.unmount();

  service.answers.lookup = lookup;
  const second = open();
  await expect.poll(saves).toMatchObject([[{ baseName: service.sent[0], outputDir: '/out' }]]);
  await expect.element(button).toHaveTextContent('0:');
  // Still one: the second opening looked the order up and did not submit it anew.
  expect(service.sent).toHaveLength(1);
  second.unmount();
  box.remove();
  Reflect.deleteProperty(window, 'pelorin');
});
