import { expect, it } from 'vitest';
import { recordedClient } from './recorded-client.fixture.ts';

const tooLong = [422, { detail: [{ type: 'string_too_long', loc: ['body', 'content'] }] }] as const;
const contentsOf = (requests: { body: unknown }[]) => requests.map(({ body }) => (body as { content: string }).content);

it('sends a content of the full length whole, and cuts a longer one to that length', async () => {
  const { client, requests } = recordedClient();
  const fitting = ` ${'长'.repeat(4500)} `;
  await client.createTicket({ content: fitting, title: 't', charged_points: 3 });
  await client.createTicket({ content: `${fitting.trim()}长` });
  const [whole, cut = ''] = contentsOf(requests);
  expect(requests[0]?.body).toEqual({ content: fitting, title: 't' });
  expect(whole).toBe(fitting);
  expect(cut).toHaveLength(4500);
  expect(cut).toMatch(/长\n\n\[诊断内容过长，客户端已自动截断。\]$/);
});

it.each([
  ['短', 27, '短\n\n[首次提交诊断内容超长，已用精简内容自动重试。]'],
  ['长'.repeat(3000), 2600, '长\n\n[诊断内容过长，客户端已自动截断。]'],
])('sends a refused content once more, shorter', async (content, length, ending) => {
  const { client, requests } = recordedClient(tooLong);
  await expect(client.createTicket({ content })).rejects.toMatchObject({ status: 422 });
  const [first, second = '', ...more] = contentsOf(requests);
  expect([first === content, second.length, more]).toEqual([true, length, []]);
  expect(second.endsWith(ending)).toBe(true);
});

it('never repeats a ticket that was refused for another reason', async () => {
  const { client, requests } = recordedClient([403, {}]);
  await expect(client.createTicket({ content: 'x' })).rejects.toMatchObject({ status: 403 });
  expect(requests).toHaveLength(1);
});
