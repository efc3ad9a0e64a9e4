import { isTaskDone, isTaskFailed } from '../core/base/status-words.ts';
import { publicQuoteStatus } from '../core/tasks/public-texts.ts';
import { Badge, type BadgeState } from '../ui/index.ts';
import { waitsForSeller } from './cards/card-state.ts';

/** A status as it was noted, in the words that the seller reads, with its mark. */
export function StatusBadge({ children }: { children: string }) {
  const status = publicQuoteStatus(children);
  return <Badge state={badgeOf(status)}>{status}</Badge>;
}

function badgeOf(status: string): BadgeState {
  if (status === '-') return 'none';
  if (status.includes('取消')) return 'cancelled';
  if (waitsForSeller.has(status)) return 'wait';
  if (isTaskFailed(status)) return 'fail';
  return isTaskDone(status) ? 'done' : 'run';
}
