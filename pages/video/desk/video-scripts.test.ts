import { expect, test } from 'vitest';
import { scriptImageRefs } from '../../core/contracts/request-rules/script-references.ts';
import { openingForm } from './desk-form.ts';
import { scriptRequest, scriptsOfReply } from './video-scripts.ts';

const request = { initialPrompt: '墨绿色保温杯', initialImageRefs: [], durationSeconds: 15, aspectRatio: '9:16' };

test('the form opens with what the desk offers', () => {
  const opened = (changes: object) => {
    const { durationSeconds, aspectRatio, resolution } = openingForm({ ...request, ...changes });
    return [durationSeconds, aspectRatio, resolution];
  };
  expect(opened({ durationSeconds: 60, aspectRatio: '21:9', resolution: '1080P' })).toEqual([60, '21:9', '1080p']);
  expect(opened({ durationSeconds: 3, aspectRatio: '2:1', resolution: '4K' })).toEqual([15, '9:16', '720p']);
  expect(opened({ durationSeconds: 7.5 })).toEqual([15, '9:16', '720p']);
});

test('a request names its pictures so that none is dropped on the way', () => {
  const picture = { id: '1', kind: 'image', name: 'a.png', url: 'https://media.example/a.png', assetId: 'asset_1' };
  const own = { clientRequestId: 'id-1', businessMode: 'domestic' } as const;
  const { image_refs } = scriptRequest(openingForm(request), [{ ...picture, kind: 'image' }], own);
  expect(scriptImageRefs(image_refs)).toEqual([{ placeholder: '商品图1', role: 'product_image', asset_id: 'asset_1' }]);
});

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
  expect(scripts[1]?.settings).toBeUndefined();
});
