import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { type ApiClient, createApiClient } from '../../pages/core/api/client/create-client.ts';
import { uploadMaterialFile } from '../../pages/core/api/uploads/upload-material.ts';
import type { LoginSession } from '../../pages/core/base/login-session.ts';
import { type Service, startService } from '../../service/service.ts';
import { serviceFetch } from './service-fetch.ts';

let folder: string;
let service: Service;
let client: ApiClient;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'service-client-'));
  service = await startService({ folder });
  const network = { fetch: serviceFetch(service) };
  const account = { username: 'demo', password: 'pelorin', device_id: 'd1' };
  const session = (await createApiClient({ network }).login(account)) as LoginSession;
  client = createApiClient({ accessToken: session.access_token, network });
});
afterAll(async () => {
  await service.stop();
  await rm(folder, { recursive: true });
});

describe('an uploaded picture comes back', () => {
  const picture = new File([Buffer.from('89504e470d0a1a0a00ff', 'hex')], '商品.png', { type: 'image/png' });
  const bytesOf = async (content: Blob | Response) => new Uint8Array(await content.arrayBuffer());
  const readBack = async (url: unknown) => bytesOf(await serviceFetch(service)(String(url)));

  test.each([
    ['over the road that the service prefers', []],
    ['when the first preparation breaks off', ['upload/prepare']],
    ['when the reply to the completion is lost', ['upload/complete']],
    ['when the settings can’t be read', ['upload/config']],
  ])('%s', async (_, broken) => {
    for (const part of broken) service.faults.order({ path: part, kind: 'drop-reply' });
    const asset = await uploadMaterialFile({ ...client }, picture, 'product');
    expect(await readBack(asset.url)).toEqual(await bytesOf(picture));
  });

  test('over the service itself when storage refuses', async () => {
    const uploads = { ...client, uploadToOss: () => Promise.reject(new Error('素材直传失败（HTTP 403）')) };
    const asset = await uploadMaterialFile(uploads, picture, 'product');
    expect(await readBack(asset.url)).toEqual(await bytesOf(picture));
  });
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
  await expect(client.submitGenerationV2(form)).rejects.toMatchObject({
    status: 0,
    payload: { code: 'network_error' },
  });
  const found = (await client.lookupGenerationV2Request('lost-1')) as { task_id: string };
  expect(await client.queryTask(found.task_id, 'v2', form.model)).toMatchObject({ client_request_id: 'lost-1' });
  expect(service.state.records.charges.filter((charge) => charge.clientRequestId === 'lost-1')).toHaveLength(1);
});

test('notices, tickets and the image contract pass between service and client', async () => {
  await client.createTicket({ type: 'other', title: '问题', content: '长'.repeat(6000) });
  expect(JSON.stringify(await client.listTickets())).toContain('问题');
  await client.fetchNotifications();
  await client.markTicketNoticesRead();
  const { models } = await client.getGenerationV2Capabilities();
  expect(models.map(({ model }) => model)).toContain('image_gpt_2_5');
});
