/*
 * Checks the steps around a wish for scripts without rendering the desk: what the form opens with,
 * how pictures are named, and how a reply is read, whether it brings scripts or only a reason for
 * having none. The replies and ids are written out and passed through the same functions that the
 * desk uses.
 */
import { expect, test } from 'vitest';
import { scriptImageRefs } from '../../core/contracts/request-rules/script-references.ts';
import { materialsOf } from '../materials/material.ts';
import { openingForm, pictureWarning } from './desk-form.ts';
import { reasonWithoutScripts, scriptReferences, scriptRequest, scriptsOfReply } from './video-scripts.ts';

const request = { initialPrompt: '墨绿色保温杯', initialImageRefs: [], durationSeconds: 15, aspectRatio: '9:16' };

test('the form opens with what the desk offers', () => {
  const opened = (changes: object) => {
    const { durationSeconds, aspectRatio, resolution } = openingForm({ ...request, ...changes });
    return [durationSeconds, aspectRatio, resolution];
  };
  expect(opened({ durationSeconds: 60, aspectRatio: '21:9', resolution: '1080P' })).toEqual([60, '21:9', '1080p']);
  // None of these three is offered, so each falls back to the desk's own value, as 7.5 seconds
  // does below.
  expect(opened({ durationSeconds: 3, aspectRatio: '2:1', resolution: '4K' })).toEqual([15, '9:16', '720p']);
  expect(opened({ durationSeconds: 7.5 })).toEqual([15, '9:16', '720p']);
});

test('photos that were chosen again, in another order, are still those of the script', () => {
  // Makes new File objects at each call, so sameness cannot rest on identity. The time is fixed,
  // as a File otherwise gets the present one.
  const chosen = (...names: string[]) =>
    materialsOf(
      names.map((name) => new File([name], name, { lastModified: 1 })),
      'image',
    );
  expect(pictureWarning(chosen('b.jpg', 'a.jpg'), chosen('a.jpg', 'b.jpg'))).toBe('');
  expect(pictureWarning(chosen('a.jpg'), chosen('a.jpg', 'b.jpg'))).not.toBe('');
});

// An asset id goes before an image id, but not if it is an address. With neither usable, the
// picture is left out.
test.each([
  [{ assetId: 'asset_1', imageId: 'image_1' }, [{ asset_id: 'asset_1' }]],
  [{ imageId: 'image_1' }, [{ image_id: 'image_1' }]],
  [{ assetId: 'https://media.example/a.png', imageId: 'image_1' }, [{ image_id: 'image_1' }]],
  [{ assetId: 'https://media.example/a.png' }, []],
  [{}, []],
])('a picture that the service calls %j goes along as %j', (ids, names) => {
  const picture = { id: '1', kind: 'image', name: 'a.png', url: 'https://media.example/a.png', ...ids } as const;
  const own = { clientRequestId: 'id-1', businessMode: 'domestic' } as const;
  const { image_refs } = scriptRequest(openingForm(request), scriptReferences([picture]), own);
  const named = names.map((name) => ({ placeholder: '商品图1', role: 'product_image', ...name }));
  expect(scriptImageRefs(image_refs)).toEqual(named);
});

// The empty third entry is dropped for want of text. The second has no title and is named by its
// place, index 1 plus 1.
test('scripts are read with or without shots and settings; one without words is none', () => {
  const shot = { start_seconds: 0, end_seconds: 3, picture: '杯子落下。', voice_over: '别看它小。' };
  const parameters = { duration: 15, aspect_ratio: '9:16', resolution: '720p', generate_audio: true };
  const scripts = scriptsOfReply({
    data: { scripts: [{ title: '一', shots: [shot], parameters }, { content: '二' }, {}] },
  });
  expect(scripts).toMatchObject([
    {
      title: '一',
      text: '0–3 秒 杯子落下。 别看它小。',
      settings: { durationSeconds: 15, aspectRatio: '9:16', resolution: '720p', generateAudio: true },
    },
    { title: '脚本 2', text: '二', shots: [] },
  ]);
  // Asked separately, since toMatchObject says nothing of properties that it is not given.
  expect(scripts[1]?.settings).toBeUndefined();
});

// The third reply succeeds outside and is refused inside `data`, so the inner message must win.
// The last is no refusal and gets the general text.
test.each([
  [{ code: 402, message: '视频点余额不足，请充值。' }, '视频点余额不足，请充值'],
  [{ success: false, error: 'insufficient balance' }, '额度不足或扣点校验未通过'],
  [{ code: 0, message: '操作成功', data: { success: false, message: '点数不足，请充值' } }, '点数不足，请充值'],
  [{ code: 0, message: '成功', data: { scripts: [] } }, '服务端未返回脚本，请稍后重试'],
])('a reply without scripts, %j, says "%s"', (reply, text) => {
  expect(reasonWithoutScripts(reply)).toBe(text);
});
