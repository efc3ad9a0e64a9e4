import { type ReactNode, type UIEvent, useState } from 'react';

/** More than the highest window shows. */
const step = 60;

/**
 * For the rows of a table that scrolls: hands the first ones to `children`, and further ones as they are scrolled to. Most
 * visits need only what is on top.
 */
export function LongList<Row>({
  rows,
  children,
}: {
  rows: readonly Row[];
  children: (rows: readonly Row[]) => ReactNode;
}) {
  const [count, setCount] = useState(step);
  const reach = ({ target }: UIEvent) => {
    const { scrollHeight, scrollTop, clientHeight } = target as Element;
    const isNearEnd = scrollHeight - scrollTop < 3 * clientHeight;
    if (isNearEnd && count < rows.length) setCount(count + step);
  };
  return (
    <div style={{ display: 'contents' }} onScrollCapture={reach}>
      {children(rows.slice(0, count))}
    </div>
  );
}
