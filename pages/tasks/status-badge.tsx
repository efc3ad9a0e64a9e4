import { isTaskDone, isTaskFailed } from '../core/base/status-words.ts';
import { Badge, type BadgeState } from '../ui/index.ts';

const waitsForSeller = ['等待继续生成', '价格已更新', '待保存结果'];

/** A status in the words that the seller reads, with its mark. */
export function StatusBadge({ children: status }: { children: string }) {
  return <Badge state={badgeOf(status)}>{status}</Badge>;
}

function badgeOf(status: string): BadgeState {
  if (status === '-') return 'none';
  if (status.includes('取消')) return 'cancelled';
  if (waitsForSeller.includes(status)) return 'wait';
  if (isTaskFailed(status)) return 'fail';
  return isTaskDone(status) ? 'done' : 'run';
}
