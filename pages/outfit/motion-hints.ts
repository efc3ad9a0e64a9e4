import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../core/contracts/whole-number.ts';

const motionHints = [
  '头部轻微转向左侧，视线自然移向旁边',
  '头部轻微转向右侧，下巴稍微降低',
  '一侧肩膀自然放松，同侧手臂略微弯曲',
  '一只可见的手小幅调整位置，手指自然放松',
  '上半身轻微向左转动，身体重心自然调整',
  '上半身轻微向右转动，一侧肩膀略微放松',
  '下巴轻微抬起，面部呈现自然放松的微表情',
  '一只可见的手轻轻靠近衣摆，手臂自然放松',
  '视线轻微改变方向，头肩呈现自然的过渡状态',
  '身体轻微前倾，肩膀自然舒展',
  '一只可见的手手腕轻微转动，头部稍微偏转',
  '一侧肩膀略微抬起，另一侧手臂自然放松',
] as const;

/** Walks through the movements, so that the pictures of a batch don't repeat one. Every batch begins at another place. */
export function outfitMotionHint(batchId: string, motionIndex: number): string {
  refuseUnless(isWholeNumber(motionIndex, 0, Number.MAX_SAFE_INTEGER), '换装动作序号无效');
  let start = 0;
  // Stored batches keep their movements: whole characters, and unsigned.
  for (const character of batchId) start = (Math.imul(start, 31) + (character.codePointAt(0) ?? 0)) >>> 0;
  return motionHints[((start % motionHints.length) + (motionIndex % motionHints.length)) % motionHints.length] ?? '';
}
