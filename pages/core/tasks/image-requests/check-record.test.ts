/*
 * Checks which stored image requests are accepted when they are read for a page, and with which
 * message the others are refused. Each row starts from one valid poster request and changes only
 * what it names, in the record, the payload or the page. A row without a message must pass.
 */
import { expect, test } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { assertPendingImageRequest } from './check-record.ts';
import type { PendingImageRequest } from './pending-request.ts';
import { posterRequests } from './poster-requests.fixture.ts';

const account = beginAccountScope({ actor_user_id: 42 });
/**
 * Shared by all rows, which is why the check below spreads it into new objects and never writes to
 * it.
 */
const [poster] = posterRequests(1, '/out') as [PendingImageRequest];

/**
 * References come in two kinds, a stored asset with an id or a plain address; the rows for outfits
 * and poses turn on how many of each there are.
 */
const asset = (number: number) => ({ role: 'reference_image', asset_id: `asset-${number}` });
const address = (url: string) => ({ role: 'reference_image', url });
const picture = address('https://media.example/a.png');

const poseMismatch = '姿势参考生图原请求素材与版本不一致，请保留原记录';
const incomplete = '恢复请求参数不完整';

interface Case {
  page?: string;
  workspace?: string;
  record?: Partial<PendingImageRequest>;
  payload?: object;
}

// Where a row changes only the page, the payload stays that of a poster, which is how a poster
// ends up in place of a clone. The two poses without a version differ only in the path of their
// address: /a.png passes, /dwen/pose/1.png doesn't.
test.each<[string, Case, string?]>([
  ['a poster', {}],
  ['another mode', { record: { businessMode: 'crossBorder' } }, '恢复记录身份不完整'],
  ['a blank folder', { record: { outputDir: ' ' } }, '恢复记录身份不完整'],
  ['the second image of a task', { record: { resultIndex: 1 } }, '恢复记录身份不完整'],
  ['a request of another id', { payload: { client_request_id: 'other' } }, incomplete],
  ['a request of another mode', { payload: { business_mode: 'cross' } }, incomplete],
  ['a task under another address', { record: { taskId: 'v2_1', generationQueryPath: '/x' } }, incomplete],
  ['a receipt without a task', { record: { generationTerminalReceipt: {} } }, '终态凭据缺少已受理任务身份'],
  ['no prompt', { payload: { prompt: '' } }, '请填写有效生成提示词'],
  ['a poster in place of a clone', { page: 'hot_clone' }, incomplete],
  ['an outfit', { page: 'outfit_batch', payload: { image_refs: [asset(1), picture] } }],
  [
    'an outfit without a garment',
    { page: 'outfit_batch', payload: { image_refs: [asset(1)] } },
    '换装原普通图片请求需要两张完整的参考素材',
  ],
  ['a pose', { page: 'pose_generation', payload: { image_refs: [asset(1), picture] } }],
  [
    'a pose of version 3.5 with an address',
    {
      page: 'pose_generation',
      record: { details: { poseGenerationReferenceVersion: '3.5' } },
      payload: { image_refs: [asset(1), asset(2), picture] },
    },
    poseMismatch,
  ],
  [
    'a pose with a private picture',
    {
      page: 'pose_generation',
      payload: { image_refs: [asset(1), address('https://media.example/dwen/pose/1.png')] },
    },
    poseMismatch,
  ],
  [
    'a pose of an unknown version',
    { page: 'pose_generation', record: { details: { poseGenerationReferenceVersion: '4' } } },
    '姿势参考请求版本无法识别，请保留原记录',
  ],
  ['a page without a ledger', { page: 'video' }, '未登记的图片恢复工作流，不能跨页面读写原请求'],
])('%s', (_, { page = 'poster', workspace = 'poster', record, payload }, refusal) => {
  // The payload is merged one level deep, so a row that gives image_refs replaces the whole list.
  const regenerateRequest = {
    submitMethod: 'generation-v2' as const,
    payload: { ...poster.regenerateRequest.payload, ...payload },
  };
  // The row's record is spread last and can override even the page. The same page also goes into
  // the workflow argument, so the two agree unless a row says otherwise.
  const check = () =>
    assertPendingImageRequest({ ...poster, page, regenerateRequest, ...record }, 'domestic', account, {
      page,
      workspace,
    });
  // A string given to toThrow has to occur in the message, so a row may name just a part of it.
  if (refusal) expect(check).toThrow(refusal);
  else expect(check).not.toThrow();
});
