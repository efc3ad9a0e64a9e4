/*
 * Runs the pages' API client against a service started in this process and checks that uploads,
 * lost replies, price quotes, notices and tickets come through correctly. One folder, one service
 * and one signed-in client serve the whole file, so charges, tickets and leftover faults of one
 * test stay visible to the next. A test first orders a fault at the service, then calls the
 * client, and finally looks at the service's records. An empty fault list at the end shows that
 * the ordered fault was really met.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import { uploadMaterialFile } from '../../pages/core/api/uploads/upload-material.ts';
import { ask } from '../../service/ask.ts';
import type { Fault } from '../../service/faults.ts';
import { type Service, startService } from '../../service/service.ts';
import { signedInClient } from './signed-in-client.ts';

let folder: string;
let service: Service;
let client: ApiClient;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'service-client-'));
  service = await startService({ folder });
  client = await signedInClient(service);
});
// The service stops first, so that it no longer uses the folder when that is removed.
afterAll(async () => {
  await service.stop();
  await rm(folder, { recursive: true });
});

/**
 * The constant type keeps `kind` a literal, so that rows can spread this into a fault. A row that
 * names its own `status` after the spread replaces the 403.
 */
const refused = { kind: 'refuse', status: 403, body: { detail: 'Request has expired' } } as const;

// `%s` takes the first value of a row as the end of the title. `times` has to match the requests
// that the client makes: with six refusals from storage, the upload must run into all six before
// the picture goes over the service, or the check for an empty fault list fails.
test.each<[circumstances: string, fault?: Fault]>([
  ['over the road that the service prefers'],
  ['when the settings can’t be read', { path: 'upload/config', kind: 'drop-reply' }],
  ['when the first preparation breaks off', { path: 'upload/prepare', kind: 'drop-reply' }],
  // A try that fails through the host is made by the page itself.
  ['when the first try to store it fails', { path: '/storage/', kind: 'drop-request', times: 2 }],
  ['when its signature has expired', { path: '/storage/', ...refused, times: 3 }],
  ['when the reply to the completion is lost', { path: 'upload/complete', kind: 'drop-reply' }],
  [
    'over the service itself when nothing can be prepared',
    { path: 'upload/prepare', ...refused, status: 503, times: 2 },
  ],
  ['over the service itself when storage always refuses', { path: '/storage/', ...refused, times: 6 }],
])('an uploaded picture comes back %s', async (_, fault) => {
  const bytes = Buffer.from('89504e470d0a1a0a00ff', 'hex');
  if (fault) service.faults.order(fault);
  const picture = new File([bytes], '商品.png', { type: 'image/png' });
  // Each copy of the client reads the settings anew.
  const asset = await uploadMaterialFile({ ...client }, picture, 'product');
  // The address is asked for at the service directly, so the comparison doesn't depend on the
  // client that did the upload.
  expect((await ask(service, String(asset.url))).bytes).toEqual(bytes);
  // A fault left over here would hit the next row, because the service is shared.
  expect(service.faults.list()).toEqual([]);
});

test('a paid request whose reply is lost is found again and charged once', async () => {
  const form = {
    model: 'image_gpt_2_5',
    business_mode: 'domestic',
    workspace: 'poster',
    client_request_id: 'lost-1',
    prompt: '一双鞋',
    output_count: 1,
    aspect_ratio: '1:1',
  };
  service.faults.order({ path: 'generation-v2/submit', kind: 'drop-reply' });
  // Only the reply gets lost: the service has taken the order by then, though the client sees
  // status 0. The request id chosen beforehand is the one handle left for finding the task.
  await expect(client.submitGenerationV2(form)).rejects.toMatchObject({
    status: 0,
    payload: { code: 'network_error' },
  });
  const found = (await client.lookupGenerationV2Request('lost-1')) as { task_id: string };
  expect(await client.queryTask(found.task_id, 'v2', form.model)).toMatchObject({ client_request_id: 'lost-1' });
  // Counting by request id keeps other charges in the shared service out of it. Exactly one means
  // that neither the lookup nor the query paid again.
  expect(service.state.records.charges.filter((charge) => charge.clientRequestId === 'lost-1')).toHaveLength(1);
});

test.each([
  [{ model: 'image_gpt_2_5', workspace: 'poster', aspect_ratio: '3:4' }, 1.5],
  [{ model: 'video_minimax_h3', workspace: 'video', duration: 8 }, 8],
])('a quote names the price of exactly this request: %j', async (form, points) => {
  // The row is spread last, so its fields win over the common ones. Eight seconds of film must be
  // quoted at 8 points, a 3:4 picture at 1.5.
  const quote = await client.quoteGenerationV2({ business_mode: 'domestic', prompt: '一双鞋', ...form });
  expect(quote.estimated_points).toBe(points);
});

test('notices, tickets and the image contract pass between service and client', async () => {
  await client.createTicket({ type: 'other', title: '问题', content: '长'.repeat(6000) });
  expect(JSON.stringify(await client.listTickets())).toContain('问题');
  // Each operation goes on under its older name.
  service.faults.order({ path: '/client/notifications', kind: 'refuse', status: 404, body: {}, times: 4 });
  expect(await client.fetchNotifications()).toMatchObject({ unread_count: 2 });
  await client.markNotificationsRead();
  expect(await client.fetchTicketNoticeState()).toEqual({ ticket_unread_count: 0 });
  await client.markTicketNoticesRead();
  // The four calls above have used up the four refusals, so the next fetch meets no fault. Its
  // count has gone from 2 to 0, which shows that marking under the older name also counts for the
  // newer one.
  expect(service.faults.list()).toEqual([]);
  expect(await client.fetchNotifications()).toMatchObject({ unread_count: 0 });
  const { models } = await client.getGenerationV2Capabilities();
  expect(models.map(({ model }) => model)).toContain('image_gpt_2_5');
});
