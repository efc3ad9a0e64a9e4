import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { type CanvasNode, isLocalNode } from '../document/canvas-records.ts';
import { isSame } from '../document/document-state.ts';
import { isCloudAddress, isDeletedNode, isFilmNode } from '../document/node-reading.ts';
import { derivativeSpecOf } from '../video-actions/derivative-spec.ts';

export interface ConcatClip {
  source_node_id: string;
  /** In seconds of its video. Absent: from its start, to its end. */
  start_seconds?: number | undefined;
  end_seconds?: number | undefined;
}

export interface ConcatParams {
  /** In the order in which they are joined. */
  clips: readonly ConcatClip[];
  transition_seconds?: number | undefined;
}

export const mostClips = 8;
export const fewestClips = 2;
const longestTransition = 2;
const longestResult = 180;

const otherKinds = ['audio', 'image', 'markdown'];

function holdsFilm({ current_payload: payload }: CanvasNode): boolean {
  if (!payload) return false;
  const kinds = [payload.type, payload.media_type, payload.asset_type];
  const isOtherKind = kinds.some((kind) => otherKinds.includes(String(kind)));
  const hasOtherType = /^(?:audio|image|text)\//i.test(String(payload.mime_type ?? ''));
  return !isOtherKind && !hasOtherType && [payload.download_url, payload.preview_url].some(isCloudAddress);
}

/** The videos that can be joined. An order names them by the ids of the service. */
export const concatCandidates = (nodes: readonly CanvasNode[]) =>
  nodes.filter((node) => isFilmNode(node) && holdsFilm(node) && !isLocalNode(node.id) && !isDeletedNode(node));

/** In seconds. Undefined: only the service knows it. */
export function concatSourceDuration({ current_payload }: CanvasNode): number | undefined {
  const { attributes } = current_payload ?? {};
  const seconds = isRecord(attributes) ? attributes.duration_seconds : undefined;
  return typeof seconds === 'number' && Number.isFinite(seconds) && seconds >= 0 ? seconds : undefined;
}

function checkNumber(value: unknown, label: string): void {
  if (value === undefined || (Number.isFinite(value) && Number(value) >= 0)) return;
  throw new Refusal(`${label}必须是非负有限数字`);
}

/** The length of a clip, where it is known. Fails with the first rule that it breaks. */
function clipLength(clip: ConcatClip, number: number, transition: number, source: CanvasNode): number | undefined {
  checkNumber(clip.start_seconds, `片段 ${number} 开始时间`);
  checkNumber(clip.end_seconds, `片段 ${number} 结束时间`);
  const duration = concatSourceDuration(source);
  const start = clip.start_seconds ?? 0;
  const end = clip.end_seconds ?? duration;
  if (end !== undefined && end <= start) throw new Refusal(`片段 ${number} 结束时间必须大于开始时间`);
  if (duration !== undefined && (start >= duration || Number(end) > duration)) {
    throw new Refusal(`片段 ${number} 超出视频时长`);
  }
  const length = end === undefined ? undefined : end - start;
  if (length !== undefined && transition > 0 && transition >= length / 2) {
    throw new Refusal(`转场必须小于片段 ${number} 时长的一半`);
  }
  return length;
}

/** Whether the card was ordered with just these clips. */
export const isJoinedFrom = (node: CanvasNode, params: ConcatParams): boolean =>
  isSame(derivativeSpecOf(node)?.params, givenTimes(params));

/** Without those that were left empty. */
const givenTimes = ({ clips, transition_seconds }: ConcatParams): ConcatParams => ({
  clips: clips.map(({ source_node_id, start_seconds, end_seconds }) => ({
    source_node_id,
    ...(start_seconds !== undefined && { start_seconds }),
    ...(end_seconds !== undefined && { end_seconds }),
  })),
  ...(transition_seconds !== undefined && { transition_seconds }),
});

/** What is sent: the times that were given and no others. Fails with the reason why the clips can't be joined. */
export function validateConcatParams(params: ConcatParams, nodes: readonly CanvasNode[]): ConcatParams {
  const { clips, transition_seconds } = params;
  if (clips.length < fewestClips || clips.length > mostClips) throw new Refusal('请选择 2–8 个视频片段');
  checkNumber(transition_seconds, '转场时长');
  const transition = transition_seconds ?? 0;
  if (transition > longestTransition) throw new Refusal('转场时长必须在 0–2 秒之间');
  const candidates = concatCandidates(nodes);
  const lengths = clips.map((clip, index) => {
    const source = candidates.find(({ id }) => id === clip.source_node_id);
    if (!source) throw new Refusal('所选视频素材已不可用，请重新选择');
    return clipLength(clip, index + 1, transition, source);
  });
  // With an unknown length the sum is none either, and the service decides.
  const total = lengths.reduce<number>((sum, length) => sum + (length ?? Number.NaN), -transition * (clips.length - 1));
  if (total > longestResult) throw new Refusal('拼接总时长不能超过 180 秒');
  return givenTimes(params);
}
