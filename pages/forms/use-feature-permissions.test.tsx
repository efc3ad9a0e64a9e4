/*
 * Checks that the hook never shows one client's switches under another, by changing the client
 * while a request is still open.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../ui/render.fixture.ts';
import { useFeaturePermissions } from './use-feature-permissions.ts';

type Client = Parameters<typeof useFeaturePermissions>[0];

function Shown({ client, enabled }: { client: Client; enabled?: boolean }) {
  // As JSON, null becomes a text that can be awaited, and the reply "own" keeps its quotes.
  return <output>{JSON.stringify(useFeaturePermissions(client, enabled))}</output>;
}

test('shows the switches of the current client only', async () => {
  // Takes over the resolve function of the slow request, so that the test decides when its answer
  // comes.
  let answerLate = (_: unknown) => {};
  const slow: Client = { fetchFeaturePermissions: () => new Promise((resolve) => (answerLate = resolve)) };
  const quick: Client = { fetchFeaturePermissions: async () => 'own' };
  const failing: Client = { fetchFeaturePermissions: async () => Promise.reject(new Error('gone')) };
  const output = page.getByRole('status');

  render(<Shown client={slow} />);
  await expect.element(output).toHaveTextContent('null');
  render(<Shown client={quick} />);
  await expect.element(output).toHaveTextContent('"own"');
  // This comes after the change to the quick client. The cleanup of the slow client's effect has
  // cleared isWanted, so the reply is dropped.
  answerLate('of another account');
  render(<Shown client={failing} />);
  await expect.element(output).toHaveTextContent('null');
  render(<Shown client={quick} enabled={false} />);
  await expect.element(output).toHaveTextContent('null');
  render(<Shown client={quick} />);
  await expect.element(output).toHaveTextContent('"own"');
});
