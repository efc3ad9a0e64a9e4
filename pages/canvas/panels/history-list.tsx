/*
 * Draws the history grouped by day, a page of cards at a time. `count` is the only state of the
 * list: it limits which items get a card, and a marker at the end raises it when it scrolls near.
 * Each new count remounts the marker, whose fresh observer reports at once, so loading goes on
 * until the marker is out of reach or nothing is left.
 */
import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { Check } from '../../ui/index.ts';
import s from './canvas-history-panel.module.css';
import { HistoryCard } from './history-card.tsx';
import { historyDays } from './history-items.ts';
import type { HistoryBatch } from './use-history-batch.ts';

/** So many more are drawn each time the end of the list comes near. */
export const historyPageSize = 48;

interface HistoryListProps {
  items: readonly LibraryAsset[];
  columns: number;
  batch: HistoryBatch;
}

/** Day by day. Another order is another list, which starts at its top. */
export function HistoryList({ items, columns, batch }: HistoryListProps) {
  const [count, setCount] = useState(historyPageSize);
  const shown = new Set(items.slice(0, count));
  // Grouped from all items and not from the drawn ones, so a day's check counts and selects the
  // whole day: with 60 items on the first day and 48 drawn, it selects 60.
  const days = historyDays(items).filter((day) => day.items.some((item) => shown.has(item)));
  return (
    <div className={s.list} style={{ '--columns': columns } as CSSProperties}>
      {days.map(({ day, items: ofDay }) => (
        <section key={day}>
          <h3 className="num">{batch.isSelecting ? <DayCheck day={day} items={ofDay} batch={batch} /> : day}</h3>
          <ul>
            {ofDay
              .filter((item) => shown.has(item))
              .map((item) => (
                <HistoryCard key={item.id} asset={item} batch={batch} />
              ))}
          </ul>
        </section>
      ))}
      <EndOfList key={count} hasMore={count < items.length} onReached={() => setCount(count + historyPageSize)} />
    </div>
  );
}

function DayCheck({ day, items, batch }: { day: string; items: readonly LibraryAsset[]; batch: HistoryBatch }) {
  const chosen = items.filter(({ id }) => batch.selectedIds.has(id)).length;
  return (
    <Check
      aria-label={`选择 ${day} 的全部资产`}
      checked={chosen === items.length}
      partly={chosen > 0 && chosen < items.length}
      disabled={batch.running !== null || batch.isOutdated}
      onChange={() => batch.toggle(items)}
    >
      {day}
    </Check>
  );
}

function EndOfList({ hasMore, onReached }: { hasMore: boolean; onReached: () => void }) {
  const mark = useRef<HTMLParagraphElement>(null);
  // Calls the newest `onReached` without making it a dependency, which would rebuild the observer
  // on each render.
  const reach = useEffectEvent(onReached);
  useEffect(() => {
    const element = mark.current;
    if (!element || !hasMore) return undefined;
    // The parent is the list itself, so nearness is measured against its box, widened by 80
    // pixels.
    const near = { root: element.parentElement, rootMargin: '80px' };
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && reach(), near);
    observer.observe(element);
    return () => observer.disconnect();
  }, [hasMore]);
  return (
    <p ref={mark} className="hint">
      {hasMore ? '滚动加载更多' : '没有更多了'}
    </p>
  );
}
