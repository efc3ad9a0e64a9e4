/*
 * Checks the rules for joining clips with three films: one of 61 seconds, one of 2 and one of
 * unknown length. The first table expects refusals, the second expects parameters to come back
 * unchanged, and the last test checks which cards are offered at all.
 */
import { expect, test } from 'vitest';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import { type ConcatParams, concatCandidates, validateConcatParams } from './concat-rules.ts';

/**
 * Leaving out `seconds` makes the length unknown. `payload` is spread last, so it can replace the
 * address or add a type.
 */
const film = (id: string, seconds?: number, payload = {}) =>
  canvasNode({
    id,
    type: 'video',
    current_payload: { download_url: 'https://cdn/film.mp4', attributes: { duration_seconds: seconds }, ...payload },
  });
const nodes = [film('minute', 61), film('short', 2), film('unknown')];
const of = (...ids: string[]): ConcatParams['clips'] => ids.map((source_node_id) => ({ source_node_id }));

// The rows follow the order of the checks. NaN needs its own check, as `NaN > 2` is false. A
// transition of 1 is refused because it equals half of the 2-second clip, and three films of 61
// make 183 seconds.
test.each<[string, ConcatParams]>([
  ['请选择 2–8 个视频片段', { clips: of('minute') }],
  ['请选择 2–8 个视频片段', { clips: of(...Array<string>(9).fill('short')) }],
  ['转场时长必须是非负有限数字', { clips: of('minute', 'minute'), transition_seconds: Number.NaN }],
  ['转场时长必须在 0–2 秒之间', { clips: of('minute', 'minute'), transition_seconds: 2.01 }],
  ['所选视频素材已不可用，请重新选择', { clips: of('minute', 'gone') }],
  ['片段 1 开始时间必须是非负有限数字', { clips: [{ source_node_id: 'minute', start_seconds: -1 }, ...of('short')] }],
  [
    '片段 2 结束时间必须大于开始时间',
    { clips: [...of('short'), { source_node_id: 'unknown', start_seconds: 3, end_seconds: 3 }] },
  ],
  ['片段 2 超出视频时长', { clips: [...of('minute'), { source_node_id: 'short', end_seconds: 2.5 }] }],
  ['转场必须小于片段 2 时长的一半', { clips: of('minute', 'short'), transition_seconds: 1 }],
  ['拼接总时长不能超过 180 秒', { clips: of('minute', 'minute', 'minute') }],
])('%s', (message, params) => {
  expect(() => validateConcatParams(params, nodes)).toThrow(message);
});

// These sit on the limits: 183 seconds less two transitions of 1.5 is exactly 180. In the second
// row the unknown film turns the sum into NaN, which is not over 180, so 244 known seconds still
// pass.
test.each<ConcatParams>([
  { clips: of('minute', 'minute', 'minute'), transition_seconds: 1.5 },
  { clips: of('minute', 'minute', 'minute', 'minute', 'unknown') },
  { clips: [{ source_node_id: 'minute', start_seconds: 0, end_seconds: 61 }, ...of('unknown')], transition_seconds: 2 },
])('is sent as it was given: %j', (params) => {
  expect(validateConcatParams(params, nodes)).toEqual(params);
});

// Each of the others breaks a different rule. 'Audio/mp4' has a capital because the type is
// matched regardless of case.
test('only videos that the service can reach are offered', () => {
  const others = [
    canvasNode({ ...film('sound'), editor_state: { media_type: 'audio' } }),
    film('soundtrack', 4, { media_type: 'audio' }),
    film('typed', 4, { mime_type: 'Audio/mp4' }),
    film('local', 4, { download_url: 'blob:film' }),
    canvasNode({ ...film('deleted'), status: 'deleted' }),
    canvasNode({ type: 'image' }),
  ];
  expect(concatCandidates([...others, ...nodes])).toEqual(nodes);
});
