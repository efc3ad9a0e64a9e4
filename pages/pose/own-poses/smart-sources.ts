/*
 * Picks the pose sources for a smart run at random, without repeats. The ids come from the system
 * templates or from the user's own ready poses, are trimmed and made unique, and must be enough
 * for the count before anything is drawn.
 */
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { isFilled, isMannequinCondition, type PoseTemplate, type ReadyPose } from '../assets/pose-condition.ts';
import type { PoseSource } from '../requests/pose-sources.ts';

interface SmartChoice {
  sourceMode: 'system' | 'mine';
  templates: readonly PoseTemplate[];
  references: readonly ReadyPose[];
  count: number;
  random?(): number;
}

/** Draws as many different poses as pictures are wanted. */
export function pickSmartPoseSources({
  sourceMode,
  templates,
  references,
  count,
  random = Math.random,
}: SmartChoice): PoseSource[] {
  refuseUnless(isWholeNumber(count, 1, 5), '智能换姿数量须为 1–5 张');
  const isSystem = sourceMode === 'system';
  const usable = references.filter((pose) => pose.status === 'ready' && isMannequinCondition({ ...pose }));
  const ids = isSystem ? templates.map(({ templateId }) => templateId) : usable.map(({ receiptId }) => receiptId);
  // Duplicates go before the count is checked, so "a" and " a " make one candidate, not two.
  const candidates = [...new Set(ids.filter(isFilled).map((id) => id.trim()))];
  refuseUnless(
    candidates.length >= count,
    `${isSystem ? '系统姿势' : '我的姿势'}可用素材只有 ${candidates.length} 张，不足 ${count} 张，请减少张数或切换来源`,
  );
  // Shuffles only the first places. With 4 candidates, place 1 and a draw of 0.5 give 1 +
  // floor(0.5 × 3) = 2, so places 1 and 2 swap. Earlier places are out of reach, which rules out
  // repeats.
  for (let place = 0; place < count; place += 1) {
    const other = place + Math.floor(random() * (candidates.length - place));
    const [here, there] = [candidates[place] ?? '', candidates[other] ?? ''];
    candidates[place] = there;
    candidates[other] = here;
  }
  return candidates.slice(0, count).map((id) => (isSystem ? { templateId: id } : { conditionReceiptId: id }));
}
