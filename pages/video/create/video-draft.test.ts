/*
 * Checks how a draft meets the limits of a model: what a script turns into, which materials and
 * settings reach the request, and what keeps a film from being ordered. The cases share one model,
 * built from `capability` by `tierModel`, and one script that asks for more than this model takes.
 * Where a case needs more room or frames, it spreads the model and overrides `most` or
 * `takesFrames`, so the shared one stays unchanged.
 */
import { expect, test } from 'vitest';
import { leftOutOfScript, settingsFor } from '../../forms/film-settings.ts';
import { tierModel } from '../models/tier-model.ts';
import type { VideoModel } from '../models/video-model.ts';
import { draftFault, filmRequest } from './film-request.ts';
import {
  draftOfScript,
  emptyDraft,
  type FilmMaterial,
  materialsFor,
  modeForMaterials,
  withMaterials,
  withPictures,
} from './video-draft.ts';

/**
 * The expected values below follow from these limits: 30 seconds become 12, and of two pictures
 * one is left.
 */
const capability = {
  model_id: 'video_swift_720p',
  display_name: '极速版 720P',
  tier: 'fast',
  resolution: '720p',
  points_per_second: 0.6,
  field_schema: {
    duration: { type: 'integer', minimum: 4, maximum: 12, default: 5 },
    aspect_ratio: { enum: ['9:16', '16:9'] },
    image_urls: { type: 'array', maxItems: 1 },
  },
};
const model: VideoModel = tierModel(capability);

const picture = (name: string) => ({ placeholder: name, url: `https://media.example/${name}.png`, asset_id: name });
const script = {
  scriptText: '杯子落下。',
  imageRefs: [picture('a'), picture('b')],
  settings: { durationSeconds: 30, aspectRatio: '16:9', resolution: '720P', generateAudio: true },
};

test('a script becomes a draft, and the seller reads what the model can’t take', () => {
  const draft = draftOfScript(emptyDraft, script);
  // The draft itself still holds the wish for 30 seconds. It is cut to 12 only when read for this
  // model, and '720P' comes out in the model's own spelling.
  expect(settingsFor(model, draft)).toEqual({ duration: 12, ratio: '16:9', resolution: '720p' });
  expect(materialsFor(model, draft).map(({ name }) => name)).toEqual(['a']);
  expect(leftOutOfScript(model, script)).toBe(
    '极速版 720P 不支持脚本中的：第 1 张之后的参考图、30 秒时长，已改用该模型的设置',
  );
  // With 12 seconds, the very maximum, and no pictures, nothing is left to report.
  const fitting = { ...script, imageRefs: [], settings: { ...script.settings, durationSeconds: 12 } };
  expect(leftOutOfScript(model, fitting)).toBe('');
});

test('a script without pictures leaves the photos of the product', () => {
  const photo = { id: 'a', kind: 'image', name: 'a', role: 'first_frame' } as const;
  // Without pictures in the script, mode and materials are both taken over from the draft before.
  // Were the mode to become 'references', the first frame would no longer be sent as a frame.
  const draft = draftOfScript({ ...emptyDraft, materials: [photo] }, { ...script, imageRefs: [] });
  expect(draft).toMatchObject({ prompt: '杯子落下。', materialMode: 'frames', materials: [photo] });
});

test('the pictures of a script take the place of pictures alone', () => {
  const add = (kind: 'image' | 'video' | 'audio') =>
    ({ id: kind, kind, name: kind, role: `reference_${kind}` }) as const;
  const draft = draftOfScript({ ...emptyDraft, materials: [add('image'), add('video'), add('audio')] }, script);
  // The script's pictures come first and the earlier image is gone, while the film and the sound
  // keep their order behind them.
  expect(draft.materials.map(({ name }) => name)).toEqual(['a', 'b', 'video', 'audio']);
});

test('what isn’t shown for a model isn’t sent either', () => {
  const draft = draftOfScript(emptyDraft, script);
  const [first] = materialsFor(model, draft);
  const own = { clientRequestId: 'r1', businessMode: 'domestic' } as const;
  // `first` and its `url` may be undefined by type. If no picture came through, the empty list
  // would fail the expectation on `image_urls`.
  const materials = first ? [{ ...first, url: first.url ?? '' }] : [];
  expect(filmRequest({ ...own, model, draft, materials })).toMatchObject({
    model_id: 'video_swift_720p',
    duration: 12,
    image_urls: ['https://media.example/a.png'],
  });
});

test('a photo that no order can name by its address keeps the film from being ordered', () => {
  // Only the address differs between the calls. The prompt is filled in, so the fault can't come
  // from there: a scheme in capitals passes, a relative path doesn't.
  const fault = (url: string) => {
    const [photo] = materialsFor(model, draftOfScript(emptyDraft, script));
    return draftFault(model, { ...emptyDraft, prompt: '一' }, photo ? [{ ...photo, url }] : []);
  };
  expect([fault('HTTP://media.example/a.png'), fault('media/a.png')]).toEqual([
    '',
    '素材上传完成后未返回素材地址，请稍后重试',
  ]);
});

test('another model films what the last one had', () => {
  const references = { ...model, most: { image: 3, video: 0, audio: 0 } };
  const frames = { ...references, takesFrames: true };
  const add = (id: string, role: FilmMaterial['role']) => ({ id, role, kind: 'image', name: id }) as const;
  // Does what the form does on a change of model: sets the mode by the materials first, then reads
  // what the new model gets.
  const sent = (to: VideoModel, draft: typeof emptyDraft) => {
    const next = { ...draft, materialMode: modeForMaterials(draft) };
    return materialsFor(to, next).map(({ id, role }) => `${id} ${role}`);
  };
  const photos = { ...emptyDraft, materials: [add('a', 'reference_image'), add('b', 'reference_image')] };
  expect(sent(frames, photos)).toEqual(['a reference_image', 'b reference_image']);

  const ends = { ...emptyDraft, materials: [add('z', 'last_frame'), add('a', 'first_frame')] };
  // 'a' comes out first although 'z' was added first, because frames are read in the order first,
  // last. The model takes no frames, so both stand in as references.
  expect(sent(references, ends)).toEqual(['a reference_image', 'z reference_image']);
  expect(sent(frames, ends)).toEqual(['a first_frame', 'z last_frame']);
  // What stood in for references is one from the first change on.
  const [first] = materialsFor(references, ends);
  // Both frames were shown as references, so both give way to the replacement. Only 'a' is left,
  // now stored as a reference, and 'z' is gone.
  const kept = { ...ends, materials: withMaterials(references, ends, 'reference_image', first ? [first] : []) };
  expect(sent(frames, kept)).toEqual(['a reference_image']);

  const pictures = ['b', 'c', 'd', 'e'].map((id) => ({ id, kind: 'image', name: id }) as const);
  const added = (to: VideoModel, draft: typeof emptyDraft) =>
    withPictures(to, draft, pictures).map(({ id, role }) => `${id} ${role}`);
  // One frame is taken, so only the last one is free: 'b' gets it, and the other three are
  // dropped.
  expect(added(frames, { ...emptyDraft, materials: [add('a', 'first_frame')] })).toEqual([
    'a first_frame',
    'b last_frame',
  ]);
  // Room for three less the one kept leaves two places, for 'b' and 'c'.
  expect(added(references, kept)).toEqual(['a reference_image', 'b reference_image', 'c reference_image']);
});

test('a photo that is taken out makes room for the next one that the model had left out', () => {
  const add = (id: string) => ({ id, role: 'reference_image', kind: 'image', name: id }) as const;
  const pair = { ...model, most: { image: 2, video: 0, audio: 0 } };
  const draft = { ...emptyDraft, materials: ['a', 'b', 'c'].map(add) };
  // The model showed 'a' and 'b', and the replacement names only 'b', so 'a' goes. 'c' was never
  // shown and therefore stays in the draft, where it moves up into the second place.
  const materials = withMaterials(pair, draft, 'reference_image', [add('b')]);
  expect(materialsFor(pair, { ...draft, materials }).map(({ id }) => id)).toEqual(['b', 'c']);
});

// A prompt of spaces counts as empty. A model without any fields in its schema is as unavailable
// as one that says so itself.
test.each([
  ['请填写提示词', model, ' '],
  ['极速版 720P 暂不可用', tierModel({ ...capability, available: false }), '一'],
  ['极速版 720P 暂不可用', tierModel({ ...capability, field_schema: {} }), '一'],
  ['', model, '一'],
])('a draft has the fault "%s"', (fault, chosen, prompt) => {
  expect(draftFault(chosen, { ...emptyDraft, prompt })).toBe(fault);
});
