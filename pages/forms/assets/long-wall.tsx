import { observeElementOffset, useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Wall } from '../../ui/index.ts';

type LongWallProps<Item> = {
  items: readonly Item[];
  /** Names the list when it can become another one, which is then shown from its start. */
  list?: string;
  /** The least width of a card in pixels. */
  min: number;
  /** Gives a `Card` with its key. All cards must be equally high. */
  card: (item: Item) => ReactNode;
};

/** A wall of thousands of cards that renders only those in sight. It lies directly in the element that scrolls. */
export function LongWall<Item>({ items, list, min, card }: LongWallProps<Item>) {
  const box = useRef<HTMLDivElement>(null);
  const [grid, setGrid] = useState<Grid>({ columns: 1, rowHeight: 300 });
  const { columns, rowHeight } = grid;
  const rowCount = Math.ceil(items.length / columns);
  const rows = useVirtualizer({
    count: rowCount,
    getScrollElement: () => box.current?.parentElement ?? null,
    estimateSize: () => rowHeight,
    overscan: 1,
    // A hidden page always says that it stands at its top. Shown again, it stands where it stood.
    observeElementOffset: (wall, tell) =>
      observeElementOffset(wall, (offset, isScrolling) => {
        if (wall.scrollElement?.clientHeight) tell(offset, isScrolling);
      }),
  });
  // On a hidden page nothing is in sight. The room for all rows stays, and with it the place in the list.
  const inSight = rows.getVirtualItems();
  const first = inSight[0]?.index ?? 0;
  const end = first + inSight.length;

  const hasCards = inSight.length > 0;
  useLayoutEffect(() => {
    const element = box.current;
    if (!element || !hasCards) return undefined;
    const measure = () => setGrid((known) => readGrid(element, known));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [hasCards]);

  const before = useRef({ list, grid });
  useLayoutEffect(() => {
    const { list: oldList, grid: old } = before.current;
    before.current = { list, grid };
    rows.measure();
    const scroller = rows.scrollElement;
    if (!scroller) return;
    if (list !== oldList) scroller.scrollTop = 0;
    // Other columns put the cards into other rows; those in sight stay there.
    else scroller.scrollTop *= (old.columns * grid.rowHeight) / (grid.columns * old.rowHeight);
  }, [rows, list, grid]);

  return (
    <div ref={box} style={{ paddingTop: first * rowHeight, paddingBottom: (rowCount - end) * rowHeight }}>
      <Wall min={min}>{items.slice(first * columns, end * columns).map(card)}</Wall>
    </div>
  );
}

interface Grid {
  columns: number;
  /** With the gap below it. */
  rowHeight: number;
}

function readGrid(box: Element, known: Grid): Grid {
  const wall = box.firstElementChild;
  const height = wall?.firstElementChild?.getBoundingClientRect().height;
  if (!wall || !height) return known;
  const style = getComputedStyle(wall);
  const columns = style.gridTemplateColumns.split(' ').length;
  const rowHeight = height + Number.parseFloat(style.rowGap);
  return columns === known.columns && rowHeight === known.rowHeight ? known : { columns, rowHeight };
}
