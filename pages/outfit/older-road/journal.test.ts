/*
 * Checks the journal of open outfit requests against a storage kept in memory. Records come from
 * the same builder that the page uses, are written through one journal and read back through
 * another, so the two share nothing but that storage. The cases cover a damaged text, the limit on
 * the number of records, and payloads that the record check refuses, each told apart by its
 * message.
 */
import { beforeEach, expect, test } from 'vitest';
import { type AccountScopeSnapshot, beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { buildOutfitTaskRecord } from '../outfit-task.ts';
import { outfitPair } from '../pairs.ts';
import { assertOutfitLegacyRecord } from './check-record.ts';
import { createOutfitJournal } from './journal.ts';
import type { OutfitLegacyPendingRequest, OutfitPage } from './pending-outfit.ts';

const key = 'plrn.outfit.legacy.pending.v1:domestic:account:actor-42';
const session = { access_token: 't', actor_user_id: 42 };
let account: AccountScopeSnapshot;
let storage: ReturnType<typeof memoryStorage>;

beforeEach(() => {
  account = beginAccountScope(session);
  storage = memoryStorage();
});

function record(id: string, model = 'image_nanoBanana2', ratio = '3:4'): OutfitLegacyPendingRequest {
  const task = buildOutfitTaskRecord({
    id,
    batchId: 'b',
    pair: outfitPair(`g${id}`, 'm'),
    garment: { id: `g${id}`, name: '衣服' },
    model: { id: 'm', name: '模特' },
    garmentUrl: 'https://up.example/g.png',
    modelUrl: 'https://up.example/m.png',
    businessMode: 'domestic',
    session,
    settings: { model, resolution: '1K', ratio, requirements: '' },
    outputDir: '/out',
  });
  // The assertion also narrows the type for the return. `owner` is a const declared further down,
  // so this function can only be called once the module has loaded, as it is inside the tests.
  assertOutfitLegacyRecord(task, owner());
  return task;
}

const owner = (page: OutfitPage = 'outfit_batch') => ({ businessMode: 'domestic' as const, account, page });
const write = (...records: OutfitLegacyPendingRequest[]) =>
  createOutfitJournal(storage).writeOutfitLegacyPending(owner(), records, 'adds');
const read = () => createOutfitJournal(storage).readOutfitLegacyPending('domestic', account);

// Adding pads the text with blanks for the bodies to come. The first case trims before it cuts, or
// it would take off one blank and leave valid JSON.
test.each<[what: string, damage: (text: string) => string]>([
  ['is cut short', (text) => text.trim().slice(0, -1)],
  ['holds a record of another account', (text) => text.replace('actor-42', 'actor-7')],
  ['holds a record of the other page', (text) => text.replace('"outfit_batch"', '"pose_generation"')],
  ['holds another request', (text) => text.replace('"output_count":1', '"output_count":2')],
  ['holds a task of the newer road', (text) => text.replace('"id":"1"', '"taskId":"V2_1","id":"1"')],
])('a journal that %s bars everything and stays as it is', (_what, damage) => {
  write(record('1'));
  const damaged = damage(storage.texts.get(key) ?? '');
  storage.texts.set(key, damaged);
  const unreadable = '批量换装原请求无法读取，请保留本地数据并联系支持；为避免重复扣点暂不新建任务';
  expect(read).toThrow(unreadable);
  // Writing reads the known records first, so one unreadable record also stops an unrelated new
  // one.
  expect(() => write(record('2'))).toThrow(unreadable);
  expect(storage.texts.get(key)).toBe(damaged);
});

test('a thousand open requests are the most', () => {
  const one = record('1', 'image_ombrix3_1');
  const many = (count: number) =>
    Array.from({ length: count }, (_, place) => {
      const id = String(place);
      const payload = { ...one.regenerateRequest.payload, client_request_id: id, prompt: '换装' };
      return { ...one, id, regenerateRequest: { submitMethod: 'generation' as const, payload } };
    });
  expect(() => write(...many(1_001))).toThrow('未完成换装请求已达1000项');
  // The limit is inclusive: 1,000 passes, while 1,001 is refused before the storage is read or
  // written.
  write(...many(1_000));
  expect(read()).toHaveLength(1_000);
});

test.each<[message: string, changes: Fields]>([
  ['批量换装原请求参数不完整', { params: { options: [{ charged_points: 0 }] } }],
  ['批量换装原请求参数不完整', { aspect_ratio: '4:3' }],
  ['批量换装原请求参数不完整', { urls: ['https://up.example/m.png'] }],
  ['批量换装原请求参数不完整', { urls: ['https://up.example/m.png', 'https://user@up.example/g.png'] }],
  ['批量换装原普通图生图请求的提示词、清晰度或比例不完整', { size: '8K' }],
  ['原换装素材顺序不一致', { images: ['https://up.example/g.png', 'https://up.example/m.png'] }],
  ['原换装参考图不一致', { image_url: 'https://up.example/g.png' }],
])('%s: %j', (message, changes) => {
  // The spread is shallow, so a nested value such as `params` is replaced whole. The check is
  // called directly because reading through the journal would replace its message with the general
  // one about unreadable requests.
  const one = record('1');
  const payload = { ...one.regenerateRequest.payload, ...changes };
  const changed = { ...one, regenerateRequest: { submitMethod: 'generation', payload } };
  expect(() => assertOutfitLegacyRecord(changed, owner())).toThrow(message);
});
