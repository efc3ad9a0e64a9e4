/*
 * Checks how photos reach the designer page: picked files, replacements and entries of the
 * library, and how a text cites them. `open` builds a page with the given photos and returns
 * readers that fetch messages and roles at the moment they are called. The tests rely on the
 * fixture's upload answering with ids made from file names.
 */
import { expect, test } from 'vitest';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { designerPage, materialOf } from './designer.fixture.ts';
import { citedImages, relabelMaterials } from './materials.ts';
import { tokenText } from './token-text.ts';

/**
 * No type is given, so only the ending of the name can tell what the file is.
 */
const photo = (name: string) => new File([name], name);
const asset = (id: string, metadata = {}): LibraryAsset => {
  const url = `https://media.example/${id}.png`;
  const names = {
    name: id,
    originalFileName: `${id}.png`,
    url,
    previewUrl: url,
    thumbnailUrl: 'plrn-local://preview/t',
  };
  const facts = {
    type: 'image_reference' as const,
    kind: 'image' as const,
    source: 'imported',
    mimeType: 'image/png',
    size: 1,
    taskId: '',
  };
  const times = { createdAt: '', updatedAt: '', tags: [], favorite: false, usageCount: 0 };
  return { id, ...names, ...facts, ...times, metadata };
};

async function open(...names: string[]) {
  const page = designerPage();
  const work = page.open();
  // Gives the opened page a moment before the photos are put in.
  await page.pass(1);
  work.updateMaterials(() => names.map((name, place) => materialOf(name, place === 0 ? 'product' : 'reference')));
  const told = () => work.saidOfPhotos.getState().message;
  const toldOfOthers = () => work.saidOfOtherFiles.getState().message;
  const roles = () => work.view.getState().materials.map(({ token, role }) => `${token} ${role}`);
  return { work, told, toldOfOthers, roles };
}

test('the first photo is the product, and more than five are not taken in part', async () => {
  const { work, told, toldOfOthers, roles } = await open();
  // The files are offered as references, but a list without a product makes its first photo the
  // product. The gif is left out and told of apart.
  await work.uploadMaterials([photo('a.WEBP'), photo('b.gif'), photo('c.png')], 'reference');
  expect(roles()).toEqual(['@图片1 product', '@图片2 reference']);
  expect([told(), toldOfOthers()]).toEqual(['已上传 2 张图片', '仅支持 JPG、PNG、WEBP 图片，已略过 1 个文件']);
  await work.uploadMaterials(
    ['d', 'e', 'f', 'g'].map((name) => photo(`${name}.jpg`)),
    'product',
  );
  // Two photos leave room for three, so four are refused together. The earlier remark about the
  // gif is gone too.
  expect([told(), toldOfOthers()]).toEqual(['最多 5 张图片，当前已有 2 张，还可添加 3 张', '']);
  await work.uploadMaterials([photo('b.gif')], 'product');
  expect([told(), roles().length]).toEqual(['请上传 JPG、PNG 或 WEBP 图片，最多 5 张', 2]);
  work.removeMaterial(work.view.getState().materials[0]?.id ?? '');
  expect(told()).toBe('');
});

test('a replaced photo keeps its place and role', async () => {
  const { work, roles } = await open('cup', 'scene');
  const [cup] = work.view.getState().materials;
  if (!cup) throw new Error('There is no photo');
  await work.replaceMaterial(cup, [photo('lamp.png')]);
  expect(roles()).toEqual(['@图片1 product', '@图片2 reference']);
  expect(work.view.getState().materials[0]).toMatchObject({ asset_id: 'asset-lamp.png', fileName: 'lamp.png' });
});

test('entries of the library that the service has already are not uploaded', async () => {
  const { work, told, roles } = await open();
  // The metadata may spell the id in either way.
  const entries = [asset('mug', { asset_id: 's1' }), asset('lamp', { assetId: 's2' })];
  expect(await work.addLibraryMaterials(entries)).toBe('');
  expect([told(), roles()]).toEqual(['已从资产库添加 2 张图片', ['@图片1 product', '@图片2 reference']]);
  // Without a known id the entry has to be read from disk, which fails here; the list keeps its
  // two photos.
  const unread = { ...asset('unread'), filePath: 'D:\\library\\unread.png' };
  expect(await work.addLibraryMaterials([unread])).toBe('「unread」无法读取本地素材，请重新本地上传');
  expect(roles()).toHaveLength(2);
});

test('in a text the whole number names a photo, and no text is cut', () => {
  const images = citedImages(relabelMaterials([materialOf('cup', 'product')]));
  const segments = tokenText.segments('把@图片1放到@图片12旁', images);
  expect(segments.map(({ text, image }) => (image ? `[${text}]` : text))).toEqual([
    '把',
    '[@图片1]',
    '放到',
    '@图片12',
    '旁',
  ]);
  // 9,000 characters, four line breaks and one more character make 9,005; the breaks shrink to
  // two, which leaves 9,003.
  expect(tokenText.normalize(`${'长'.repeat(9_000)}\n\n\n\n末`)).toHaveLength(9_003);
});
