/*
 * Deals poses out to the pictures of one piece, pass after pass through the distinct poses.
 */
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { shuffle } from '../allocate-pairs.ts';
import { distinctPoses, type PoseEntry } from './pose-entry.ts';

export type PoseMode = 'random' | 'sequence';

interface Draw {
  poses: readonly PoseEntry[];
  mode: PoseMode;
  count: number;
  random?: () => number;
}

/** The poses of one piece of clothing. None comes again before all have come. */
export function allocatePoseReferences({ poses, mode, count, random = Math.random }: Draw): PoseEntry[] {
  refuseUnless(isWholeNumber(count, 1, 100), '每批请选择 1–100 张图片');
  refuseUnless(mode === 'random' || mode === 'sequence', '请选择随机或顺序模式');
  const pool = distinctPoses(poses);
  // With an empty pool the division below would ask for endless passes.
  refuseUnless(pool.length > 0, '请先绑定至少一个姿势参考');
  const share = () => {
    const drawn = random();
    refuseUnless(drawn >= 0 && drawn < 1, '随机分配暂不可用');
    return drawn;
  };
  // Seven pictures from three poses take three passes, nine places, of which the last two are cut
  // off. In random mode each pass is shuffled anew.
  const passes = Array.from({ length: Math.ceil(count / pool.length) }, () =>
    mode === 'random' ? shuffle(pool, share) : pool,
  );
  return passes.flat().slice(0, count);
}
