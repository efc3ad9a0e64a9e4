import { isTaskDone, isTaskFailed } from '../core/base/status-words.ts';
import { Badge, type BadgeState } from '../ui/index.ts';
import { waitsForSeller } from './cards/card-state.ts';

/** A status in the words that the seller reads, with its mark. */
export function StatusBadge({ children: status }: { children: string }) {
  return <Badge state={badgeOf(status)}>{status}</Badge>;
}

function badgeOf(status: string): BadgeState {
  if (status === '-') return 'none';
  if (status.includes('取消')) return 'cancelled';
  if (waitsForSeller.has(status)) return 'wait';
  if (isTaskFailed(status)) return 'fail';
  return isTaskDone(status) ? 'done' : 'run';
}
