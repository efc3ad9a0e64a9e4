/*
 * Checks when the hook asks for a price and how it words the answers. A fake client records the
 * prompts it is asked about, so the final list shows both the waiting for a pause and the stop
 * after a refusal.
 */
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../ui/render.fixture.ts';
import { useServerQuoteEstimate } from './use-server-quote-estimate.ts';

type Client = Parameters<typeof useServerQuoteEstimate>[0];

const permissions = { feature_flags: { server_quote_v1: { image: { enabled: true, models: ['image_gpt'] } } } };

function Shown({ client, prompts, model = 'image_gpt' }: { client: Client; prompts: string[]; model?: string }) {
  const requests = prompts.map((prompt) => ({ prompt }));
  const { enabled, label } = useServerQuoteEstimate(client, permissions, 'image', model, requests);
  return <output>{`${enabled} ${label}`}</output>;
}

test('the service is asked about what stands in the form when the typing pauses', async () => {
  const asked: unknown[] = [];
  const client: Client = {
    quoteGeneration: async ({ prompt }) => {
      asked.push(prompt);
      if (prompt === 'lost') throw new Error('gone');
      // For other prompts this is false, and spreading false adds nothing.
      const refusal = prompt === 'dear' && { allowed: false, reason: '点数不足' };
      return { allowed: true, estimated_points: prompt === 'c' ? 0.1 : 1.5, ...refusal };
    },
  };
  const shows = (text: string) => expect.element(page.getByRole('status')).toHaveTextContent(text);
  // flushSync finishes each rendering before the next, so quick changes of the form arrive one
  // after another.
  const type = (...prompts: string[]) => flushSync(() => render(<Shown client={client} prompts={prompts} />));

  type();
  await shows('true 填写文案后显示预估');
  type('a');
  // This follows before the pause is over, so the first form is never asked about. The prices then
  // add up: 1.5 + 1.5 + 0.1 = 3.1.
  type('a', 'b', 'c');
  await shows('true 服务端预估 3.1 点');
  type('a', 'dear', 'b');
  await shows('true 点数不足');
  type('lost');
  await shows('true 服务端报价暂不可用，实际扣点以提交回执为准');
  // No "b" follows "dear": after a refusal the remaining requests are not asked about.
  expect(asked).toEqual(['a', 'b', 'c', 'a', 'dear', 'lost']);
  // This model is missing from the permitted ones, so the hook is off and asks nothing.
  render(<Shown client={client} prompts={['a']} model="image_gpt_2_5" />);
  await shows('false 等待服务端报价');
});
