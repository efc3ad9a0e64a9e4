/*
 * Checks the rules for poses one by one, without a page: how they are dealt out, when two entries
 * are the same, how much room the prompt has, and what the two listings and imports accept. The
 * service is replaced by small objects that answer with prepared pages, and `wanted` never
 * objects, so what fails here fails because of the data.
 */
import { expect, test, vi } from 'vitest';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { characterCount } from '../../forms/composer/prompt-text.ts';
import { allocatePoseReferences } from './draw-poses.ts';
import { importOwnPose, listOwnPoses } from './own-poses.ts';
import { distinctPoses, type PoseEntry, poseEntryKey } from './pose-entry.ts';
import { poseGenerationPromptMaxCharacters, poseReferencePromptPreamble } from './pose-task.ts';
import { importPoseTemplate, listPoseLibraryTemplates } from './pose-templates.ts';

const pool = ['a', 'b', 'c'].map((templateId): PoseEntry => ({ templateId, name: templateId }));
const names = (entries: readonly PoseEntry[]) => entries.map(({ name }) => name).join('');
const wanted = () => {};

test('no pose comes again before all have come', () => {
  // Seven pictures from three poses: two whole rounds and then the first pose again.
  expect(names(allocatePoseReferences({ poses: pool, mode: 'sequence', count: 7 }))).toBe('abcabca');
  const drawn = names(allocatePoseReferences({ poses: pool, mode: 'random', count: 6 }));
  // Chance decides the order within a round only. Each half of the six is therefore sorted before
  // it is compared, and must hold a, b and c once.
  expect([drawn.slice(0, 3), drawn.slice(3)].map((pass) => [...pass].sort().join(''))).toEqual(['abc', 'abc']);
  // Math.random stays below 1. A source of chance that gives 1 is refused instead of picking a
  // place behind the end.
  const broken = () => allocatePoseReferences({ poses: pool, mode: 'random', count: 1, random: () => 1 });
  expect(broken).toThrow('随机分配暂不可用');
});

test('a pose that is bound twice counts once, under its later name', () => {
  // The second 'a' renames the first one and keeps its place: z, b, c.
  const twice = [...pool, { templateId: 'a', name: 'z' }];
  expect(names(distinctPoses(twice))).toBe('zbc');
  // An entry must be known by one id. Two at once are refused, and so is an id with a space behind
  // it.
  expect(() => poseEntryKey({ source: 'custom', assetId: 'x', templateId: 'y', name: '' })).toThrow('姿势条目标识无效');
  expect(() => poseEntryKey({ templateId: 'x ', name: '' })).toThrow('姿势条目标识无效');
});

test('the prompt of the seller gets what the fixed words leave', () => {
  // Both numbers add up to 5000, the limit for the whole prompt. Whoever edits the fixed words
  // changes the room of the seller, and this line with it.
  expect([characterCount(poseReferencePromptPreamble), poseGenerationPromptMaxCharacters]).toEqual([274, 4726]);
});

const refused = async () => {
  throw new ApiRequestError(422, {}, '不支持');
};
const pose = (id: string, status = 'uploaded', preview = `https://cdn.example/${id}.png`) => ({
  status,
  referenceAssetId: id,
  referencePreviewUrl: preview,
});

function ownPoses(pages: Record<string, object>, assets: object[] = []) {
  return {
    listPoseUploadedReferences: async (cursor = '') => pages[cursor],
    // Asked for a kind, this service answers 422. The listing has to go on with the request that
    // names none.
    listPoseAssets: async (_cursor?: string, kind?: string) => (kind ? refused() : { items: assets }),
  };
}

test('own poses are listed once, uploads first, also where the service knows no mannequins', async () => {
  // 'a' is in both lists and keeps the address of the upload. 'c' has failed and 'd' has no
  // preview, so both drop out, which leaves a, b and e.
  const api = ownPoses(
    { '': { items: [pose('a')], nextCursor: 'n' }, n: { items: [pose('b'), pose('c', 'failed')] } },
    [pose('a', 'ready', 'https://cdn.example/other.png'), pose('d', 'ready', ''), pose('e', 'ready')],
  );
  const poses = await listOwnPoses(api, wanted);
  expect(poses.map(({ assetId, previewUrl }) => [assetId, previewUrl])).toEqual(
    ['a', 'b', 'e'].map((id) => [id, `https://cdn.example/${id}.png`]),
  );
  // Page 'n' names itself as the next one, which would otherwise be read for ever.
  const circle = ownPoses({ '': { items: [], nextCursor: 'n' }, n: { items: [], nextCursor: 'n' } });
  await expect(listOwnPoses(circle, wanted)).rejects.toThrow('我的姿势分页异常');
  // An upload without an address refuses the whole list, whereas 'd' above, from the other list,
  // was merely passed over.
  await expect(listOwnPoses(ownPoses({ '': { items: [pose('a', 'uploaded', '')] } }), wanted)).rejects.toThrow(
    '我的姿势素材信息无效',
  );
});

test('an own pose that is no picture for the service, or is gone, is refused', async () => {
  const webp = new TextEncoder().encode('RIFF0000WEBP');
  vi.stubGlobal('window', { pelorin: { poseDownloadAsset: async () => webp } });
  const api = ownPoses({ '': { items: [pose('a')] } });
  // 'b' isn't in the listing, so it counts as gone. 'a' is listed and gets as far as the check of
  // its bytes.
  await expect(importOwnPose(api, 'b', wanted)).rejects.toThrow('我的姿势素材已失效，请刷新列表');
  await expect(importOwnPose(api, 'a', wanted)).rejects.toThrow('我的姿势图片格式无效，请重新上传');
  vi.unstubAllGlobals();
});

const template = (templateId: string, enabled = true) => ({ templateId, enabled, effectPreviewUrl: 'https://a/b' });

test('the library gives its open poses, each once', async () => {
  const listPoseTemplates = async ({ conditionKind, cursor }: Record<string, unknown> = {}) => {
    // 'a' comes under the mannequin kind and again in the general list, 'b' is switched off, and
    // 'c' is on the second page. That leaves a and c.
    if (conditionKind) return { items: [template('a'), template('b', false)] };
    return cursor ? { items: [template('c')] } : { items: [template('a')], nextCursor: '00012' };
  };
  const poses = await listPoseLibraryTemplates({ listPoseTemplates }, wanted);
  expect(poses.map(({ templateId }) => templateId)).toEqual(['a', 'c']);
  const withdrawn = importPoseTemplate({ listPoseTemplates }, 'b', wanted);
  await expect(withdrawn).rejects.toThrow('姿势模板已失效，请刷新姿势库');
  // A cursor must consist of digits, and '12a' doesn't.
  const broken = { listPoseTemplates: async () => ({ items: [], nextCursor: '12a' }) };
  await expect(listPoseLibraryTemplates(broken, wanted)).rejects.toThrow('姿势库分页异常');
  // Only a kind that the service doesn't know is forgiven. A failure of the service itself must
  // come through, or the library would look empty.
  const down = {
    listPoseTemplates: async () => {
      throw new ApiRequestError(500, {}, '服务异常');
    },
  };
  await expect(listPoseLibraryTemplates(down, wanted)).rejects.toThrow('服务异常');
});
