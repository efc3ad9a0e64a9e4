/*
 * Feeds readVideoModels with a fixture of the v2 document and an older document that lists
 * nothing, so that a model found can only come from v2. The first tests look at the reason a model
 * carries and at isComplete. The last one takes the model on into draftFault and filmRequest, to
 * see by which name a material is ordered.
 */
import { expect, test } from 'vitest';
import type { Fields } from '../../core/base/read-first.ts';
import { transportError } from '../../core/base/request-errors.ts';
import document from '../../core/contracts/generation-v2/capabilities/capabilities.fixture.json';
import { assertMinimaxH3V2Capabilities } from '../../core/contracts/generation-v2/capabilities/views.ts';
import { draftFault, filmRequest } from '../create/film-request.ts';
import { emptyDraft } from '../create/video-draft.ts';
import { readVideoModels } from './read-models.ts';

const workflow = { id: 'video', workspace: 'video', available: true, disabled_reason: null };
/**
 * Lays the changes over the entry of video_minimax_h3 alone; the other models of the fixture stay
 * as they are.
 */
const withH3 = (changes: Fields) => ({
  ...document,
  models: document.models.map((model) => (model.model === 'video_minimax_h3' ? { ...model, ...changes } : model)),
});
const read = async (answer: () => unknown) => {
  const { models, isComplete } = await readVideoModels({
    fetchVideoCapabilities: async () => ({ models: [] }),
    getGenerationV2Capabilities: async () => assertMinimaxH3V2Capabilities(answer()),
  });
  return { isComplete, h3: models.find(({ family }) => family === 'h3') };
};
const unknownContract = '服务器能力合同无法识别或不完整，当前模型暂不可用，请稍后重试';

test.each([
  ['open', {}, ''],
  ['closed', { workflows: [{ ...workflow, available: false, disabled_reason: '视频维护中' }] }, '视频维护中'],
  ['unknown', { workflows: [{ ...workflow, id: 'film' }] }, unknownContract],
])('MiniMax H3 can be ordered only while its workflow is open: %s', async (_state, changes, reason) => {
  // A closed workflow is still a document that was read: the model stays in the list with its
  // reason, and isComplete stays true.
  expect(await read(() => withH3(changes))).toMatchObject({ isComplete: true, h3: { disabledReason: reason } });
});

test('a document that could not be read leaves the list of models incomplete', async () => {
  // This is no Refusal, so readH3 passes it on instead of listing a closed model. The older
  // document did arrive, so nothing is thrown.
  const lost = () => Promise.reject(transportError('network_error'));
  const client = { fetchVideoCapabilities: async () => ({ models: [] }), getGenerationV2Capabilities: lost };
  expect(await readVideoModels(client)).toEqual({ models: [], isComplete: false });
});

test('a material goes by an id that an order can name, else by its address, and an unsafe one is told in words', async () => {
  const { h3 } = await read(() => withH3({}));
  if (!h3) throw new Error('no model');
  const file = new File(['x'], 'a.png', { type: 'image/png' });
  const photo = { id: 'a', name: 'a', kind: 'image', role: 'first_frame', file } as const;
  const draft = { ...emptyDraft, prompt: '杯子落下', materials: [photo] };
  expect(draftFault(h3, draft)).toBe('');
  const own = { model: h3, draft, clientRequestId: 'r1', businessMode: 'domestic' } as const;
  // Gives the fault in words, or the references of the request when draftFault returns ''.
  const nameOf = (changes: { url: string; assetId?: string }) => {
    const materials = [{ ...photo, ...changes }];
    return draftFault(h3, draft, materials) || filmRequest({ ...own, materials }).image_refs;
  };
  const url = 'https://media.example/a.png';
  // An address without a host does no harm while the id can be used.
  expect(nameOf({ url: '/a.png', assetId: 'asset_1' })).toEqual([{ role: 'first_frame', asset_id: 'asset_1' }]);
  // The id with a slash is passed over for the address.
  expect(nameOf({ url, assetId: 'up/a.png' })).toEqual([{ role: 'first_frame', url }]);
  expect(nameOf({ url: 'http://127.0.0.1/a.png' })).toBe('素材必须使用服务端 ID 或安全的 HTTP(S) 地址');
});
