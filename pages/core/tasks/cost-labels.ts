import { isCancelledGenerationQuote, isTaskFailed } from '../base/status-words.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { videoModelOf } from '../base/video-options.ts';
import { isUnsent } from './image-requests/pending-request.ts';
import {
  compactPointText,
  formatExactPoints,
  formatVideoEstimatedPoints,
  hasPointValue,
  isZeroPointValue,
} from './points.ts';

/**
 * What a page says about cost before and after the work. The service decides every charge; where it quotes a request
 * itself, the page shows that quote instead of these estimates.
 */

const brandModels = { ombrix25: 'image_ombrix2_5', ombrix21: 'image_nanoBanana2_1' };
const waitingForEstimate = '等待服务端估算';
const settledByService = '最终扣点以服务端确认为准';

const ombrix21Points = new Map([
  ['1K', '0.50'],
  ['2K', '0.60'],
  ['4K', '0.80'],
]);

export function estimatedVideoPoints(model: string, duration = '6'): string {
  const seconds = Math.max(Number(duration) || 0, 0);
  if (model === 'video_omni') return '0';
  if (model === 'video_google_omni') return compactPointText(seconds * 0.5);
  if (model === 'video_grok_imagine') return seconds <= 6 ? '1' : String(Math.ceil(seconds / 5));
  return videoModelOf(model)?.points ?? '0.8';
}

export function estimatedPointsForPage(
  page: string,
  videoModel = 'video_google_omni',
  duration = '6',
  resolution = '4K',
  imageModel = 'image_gpt',
): string {
  if (page === 'video') return estimatedVideoPoints(videoModel, duration);
  if (page === 'poster' || page === 'product') {
    if (imageModel === brandModels.ombrix25) return '1.00';
    if (imageModel === brandModels.ombrix21) return ombrix21Points.get(resolution) ?? waitingForEstimate;
  }
  if (page === 'product' && imageModel === 'image_gpt_fast') return '2';
  if (page === 'poster') return /[12]K/.test(resolution.replace(/\s/g, '').toUpperCase()) ? '0.5' : '0.8';
  if (page === 'hot_clone' || page === 'xiaohongshu_note' || page === 'douyin_post') return waitingForEstimate;
  return '1.0';
}

/** How many pictures share the cost that a page names. */
function outputCountForCost(page: string): number {
  if (page === 'product' || page === 'buyer_show') return 4;
  return page === 'detail' ? 9 : 1;
}

/** The line under a submit button. */
export function submitCostLabelForPage(page: string, costText: string, imageModel = 'image_gpt'): string {
  const cost = costText.trim();
  if (cost === '' || page === 'video') return '';
  if (page === 'product' || page === 'poster') {
    const unit = page === 'product' ? '点/张母图' : '点/张';
    if (imageModel === brandModels.ombrix25) return `预计 1.00 ${unit}，实际扣点以服务端为准`;
    if (imageModel === brandModels.ombrix21) return `预计 ${cost} ${unit}，实际扣点以服务端为准`;
  }
  if (cost.includes('等待') || cost.includes('服务端')) return '扣点以服务端为准';
  const total = `预计 ${compactPointText(cost)} 点`;
  if ((page !== 'product' && page !== 'detail') || !Number.isFinite(Number(cost))) return total;
  return `单张 ${compactPointText(Number(cost) / outputCountForCost(page))} 点，${total}`;
}

export function submitLabelWithCost(label: string, cost: string): string {
  return cost.trim() ? `${label}（${cost.trim()}）` : label;
}

/** The points cell of a task row. */
export function taskPointDisplay(
  status: string,
  chargedPoints: unknown,
  estimatedPoints: unknown,
  isVideo: boolean,
  isCancelledQuote: boolean,
): string {
  const isCharged = hasPointValue(chargedPoints);
  const isFree = isZeroPointValue(chargedPoints);
  const isGivenUp = isCancelledQuote && (status === '已放弃报价' || status === '已取消报价');
  if ((isTaskFailed(status) && isFree) || (isGivenUp && (isFree || !isCharged))) return '未扣点';
  if (isVideo) return isCharged ? formatExactPoints(chargedPoints) : formatVideoEstimatedPoints(estimatedPoints);
  return isCharged && Number(chargedPoints) >= 0 ? formatExactPoints(chargedPoints) : settledByService;
}

/** The same for a task of the program's own list. One that only sums up others says where their cost stands. */
export function storedTaskCost(task: StoredGenerationTask): string {
  const { details, status = '', chargedPoints, estimatedPoints, page, generationSubmissionState: state } = task;
  // Refused for its price, or kept without a connection.
  if (state === 'quote_changed' && isUnsent(task)) return '未扣点';
  const isCancelled = isCancelledGenerationQuote(task);
  return details?.计费展示 ?? taskPointDisplay(status, chargedPoints, estimatedPoints, page === 'video', isCancelled);
}
