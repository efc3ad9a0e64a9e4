/*
 * Checks how references to material are filtered before a request is sent. Image references,
 * script references and writing assets are rebuilt from a few accepted fields, and an entry that
 * breaks a rule is dropped without an error. Video requests are treated differently: they are
 * walked to any depth and one bad value throws. Most tables therefore change a single thing in an
 * otherwise good entry, so that a failure points to one rule.
 */
import { describe, expect, test } from 'vitest';
import { buildHelpWriteBody, helpWriteAssets } from './help-write.ts';
import { normalizeImageRefsForSubmit, requestReferenceUrls } from './image-references.ts';
import { assertNoLocalVideoRefs } from './local-material.ts';
import { scriptImageRefs, scriptVideoRefs } from './script-references.ts';

const url = 'https://cdn.example.com/a.png';

test('inline pictures need a placeholder, a role and an uploaded identity', () => {
  // Good in every respect; the entries below spoil one property each. The spaces round the address
  // and the numeric id are there to be normalized.
  const kept = { label: '@图片1', role: 'product', imageUrl: ` ${url} `, file_name: 'a.png', id: 7, size: 3 };
  const refs = normalizeImageRefsForSubmit([
    kept,
    { ...kept, role: ' ' },
    { ...kept, label: '' },
    { ...kept, assetId: 'FILE:///a.png' },
    { label: 'x', role: 'product' },
    null,
  ]);
  // Comparing the JSON text also fixes the order of the keys, the id as the text "7", and the
  // absence of `size`, which toEqual on a looser object wouldn't all show.
  expect(JSON.stringify(refs)).toBe(
    `[{"placeholder":"@图片1","id":"7","url":"${url}","fileName":"a.png","label":"@图片1","role":"product"}]`,
  );
  expect(normalizeImageRefsForSubmit('x')).toEqual([]);
});

test('the addresses of a request are gathered once each, in the order of its fields', () => {
  const request = { urls: ['b', 'HTTP://b', url], image_urls: url, reference_image_urls: ['https://c', 'HTTP://b'] };
  // Addresses from the separate references follow those of the request; an entry without one and a
  // file address add nothing.
  expect(requestReferenceUrls(request, [{ url: 'https://d' }, {}, { url: 'file:///e' }])).toEqual([
    'HTTP://b',
    url,
    'https://c',
    'https://d',
  ]);
});

test('scripts carry the ids of the service only', () => {
  const product = { role: ' product_image ', assetId: 'a1', imageId: 'i1', placeholder: '@图片1', name: 'x' };
  const clean = { placeholder: '@图片1', asset_id: 'a1', image_id: 'i1', role: 'product_image' };
  // Laid over the good product one at a time. A forbidden key counts even when its value is null,
  // and an address as asset id drops the entry although its image id is fine.
  const dropped = [
    { url: null },
    { role: 'logo' },
    { assetId: 'https://x' },
    { assetId: '', imageId: '' },
    { model: 1 },
  ];
  expect(scriptImageRefs([product, ...dropped.map((change) => ({ ...product, ...change }))])).toEqual([clean]);
  // The image id isn't carried into a video reference, and the product is left out because its
  // role belongs to images.
  expect(scriptVideoRefs([{ role: 'scene_video', videoId: 'v1', image_id: 'i1' }, product])).toEqual([
    { video_id: 'v1', role: 'scene_video' },
  ]);
});

describe('help with writing', () => {
  // Each row is an element and the asset made of it, null meaning that it is dropped. An ftp
  // address is merely left out while an id remains, but a key such as `url` or `api_key`, or a
  // local path as video id, costs the whole element.
  test.each<[object, object | null]>([
    [
      { role: 'product', assetUrl: url, type: 'image', fileName: 'a.png', duration: 3.5 },
      { role: 'product', asset_url: url, asset_type: 'image', display_name: 'a.png', duration_seconds: 3.5 },
    ],
    [
      { role: 'product', asset_id: 'a1', asset_url: 'ftp://x', duration: '3' },
      { role: 'product', asset_id: 'a1' },
    ],
    [{ role: 'product', asset_url: 'ftp://x' }, null],
    [{ role: 'product', asset_id: 'a1', url }, null],
    [{ role: 'product', asset_id: 'a1', api_key: 'k' }, null],
    [{ role: 'product', asset_id: url }, null],
    [{ role: 'product', asset_id: 'a1', video_id: 'D:\\a.mp4' }, null],
    [{ role: '', asset_id: 'a1' }, null],
  ])('makes of %j the asset %j', (element, asset) => {
    expect(helpWriteAssets([element])).toEqual(asset ? [asset] : []);
  });

  test('puts texts, material and switches into one body', () => {
    // The newer `text_requirement` wins over `text`. The explicit false for audio outweighs
    // `analyze_audio` in the options, so the body has no audio switch, and `tone` isn't passed on.
    const request = {
      mode: 'selling_points',
      text: '旧',
      text_requirement: ' 新 ',
      options: { analyze_reference_video: true, analyze_audio: true, tone: 'x' },
      need_audio_analysis: false,
    };
    // Assets come before audio in the body, although audio is named first here.
    const material = { audioRefs: [{ role: 'b', audio_id: 'u1' }], assets: [{ role: 'a', asset_id: 'a1' }] };
    expect(buildHelpWriteBody(request, material)).toEqual({
      mode: 'selling_points',
      text_ideas: ['新'],
      assets: [
        { role: 'a', asset_id: 'a1' },
        { role: 'b', audio_id: 'u1' },
      ],
      need_video_breakdown: true,
    });
    // Ready-made ideas win over `text`; they are trimmed and blank ones removed.
    expect(buildHelpWriteBody({ text: 'x', text_ideas: [' a ', ''] }, {})).toEqual({ text_ideas: ['a'] });
    expect(buildHelpWriteBody({ text: ' ', options: [] }, {})).toEqual({});
  });
});

describe('a video request', () => {
  const local = '视频素材必须先上传并使用服务端引用，不能提交本地路径或内联数据';
  const unsafe = '视频素材地址不能包含凭证或非法字符';

  // Keys are compared in folded form, so 'Reference-List' counts as material, and so does
  // `anything` beneath it, whose own name says nothing. Local values are tested before addresses,
  // which is why the two messages never compete.
  test.each([
    [{ image_refs: [{ url: 'C:\\a.png' }] }, local],
    [{ first_frame_url: '/tmp/a.png' }, local],
    [{ params: { 'Reference-List': [{ anything: ' blob:https://x/1' }] } }, local],
    [{ audio: '\\\\nas\\a.mp3' }, local],
    [{ video_url: 'https://me@cdn.example.com/a.mp4' }, unsafe],
    [{ urls: ['https://cdn.example.com/a b.mp4'] }, unsafe],
    [{ urls: ['https://'] }, unsafe],
  ])('with %j does not leave', (request, message) => {
    // An Error object makes toThrow compare the full message; a plain text would pass as a mere
    // part of it.
    expect(() => assertNoLocalVideoRefs(request)).toThrow(new Error(message));
  });

  test('may have paths in its prompt and ids as material', () => {
    // The prompt's key names no material, so its path is never examined. 'a1' is neither a local
    // path nor a web address, and the number and null among the images aren't texts.
    const request = { prompt: '/a', first_frame_asset_id: 'a1', image_urls: [url], images: [3, null], duration: 5 };
    expect(assertNoLocalVideoRefs(request)).toBe(undefined);
  });
});
